import type { ClientProject } from '../client-profile.service';

/** The filters of a client's projects. One that isn't set is absent. */
export interface ProjectFilters {
  /** The address to filter by, as `addressText` gives it. */
  address?: string;
  leadStatusId?: number;
  estimateStatusId?: number;
  workorderStatusId?: number;
  invoiceStatusId?: number;
}

/** A project's address as the filter offers it, such as "Summer house: 40 Elm Street". */
export const addressText = ({
  address,
  addressName,
}: Pick<ClientProject, 'address' | 'addressName'>) =>
  [addressName, address].filter(Boolean).join(': ');

/** The projects that pass all filters. The address is compared without its name, which may differ. */
export function filteredProjects<P extends ClientProject>(
  projects: readonly P[],
  filters: ProjectFilters,
): P[] {
  const place = filters.address?.toLowerCase();
  const isThere = (street: string) => place === street || !!place?.endsWith(`: ${street}`);
  const passes = (status: number | undefined, ...own: (number | undefined)[]) =>
    status === undefined || own.includes(status);
  return projects.filter(
    ({ address, statusId, estimate }) =>
      (!place || (!!address && isThere(address.toLowerCase()))) &&
      passes(filters.leadStatusId, statusId) &&
      passes(filters.estimateStatusId, estimate?.statusId) &&
      passes(filters.workorderStatusId, estimate?.workorder?.statusId) &&
      passes(
        filters.invoiceStatusId,
        ...(estimate?.invoices ?? []).map((invoice) => invoice.statusId),
      ),
  );
}
