import type { ClientProject } from '../client-profile.service';

/** What the user wants to see of a client's projects. A filter that isn't set is absent. */
export interface ProjectFilters {
  /** The text of one of the projects' addresses, see `addressText`. */
  address?: string;
  leadStatusId?: number;
  estimateStatusId?: number;
  workorderStatusId?: number;
  invoiceStatusId?: number;
}

/** A project's place as the filter offers it: "Summer house: 40 Elm Street". */
export const addressText = ({
  address,
  addressName,
}: Pick<ClientProject, 'address' | 'addressName'>) =>
  [addressName, address].filter(Boolean).join(': ');
