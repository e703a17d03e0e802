import type { ServiceModel } from '../../../signin/models/service.model';
import type { Project } from '../project.model';

/** A line's new status, wherever the project has that line. A bundle's lines go with it. */
export function withStatus(project: Project, id: number | undefined, statusId: number): Project {
  const changed = (lines?: ServiceModel[]) =>
    lines?.map((line) =>
      line._id === id
        ? { ...line, statusId, items: line.items?.map((one) => ({ ...one, statusId })) }
        : line,
    );
  const { estimate, invoices } = project;
  return {
    ...project,
    estimate: estimate && { ...estimate, items: changed(estimate.items) },
    invoices: invoices.map((invoice) => ({ ...invoice, items: changed(invoice.items) })),
  };
}
