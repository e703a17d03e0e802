import type { ServiceModel } from '../../../signin/models/service.model';
import type { Project } from '../project.model';

/** Sets the status of a line, wherever the project has it. A bundle's lines get the status too. */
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
