import { type ConfigurationLookups, ESTIMATED } from './configuration-lookups';
import type { LeadStatus } from './configuration.model';

/** Whether the status of a lead says that it has an estimate. One that the company doesn't list counts as that too. */
export function isEstimated(config: ConfigurationLookups, statusId?: number | string | null) {
  if (!statusId) return false; // a lead that was made without network
  const { estimated, name } = config.leadStatus(statusId);
  return !!estimated || name === ESTIMATED;
}

/** The status of a lead that only the device has: the company's draft, or else the one that the server will give it. */
export function unsentLeadStatus(config: ConfigurationLookups): LeadStatus | undefined {
  const statuses = config.leadStatuses();
  return statuses.find(({ id }) => id === 0) ?? statuses.find((status) => status.default);
}
