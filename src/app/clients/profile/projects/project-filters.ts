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

/** The projects that pass all filters. By its address a project counts under whatever name the place has. */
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
