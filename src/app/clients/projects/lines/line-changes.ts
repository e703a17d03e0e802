import { areIdsEqual } from '../../../core/records';
import { withLineStatus } from '../../../estimates/lines/line-states';
import { COMPLETED } from '../../../fieldwork/job-items/job-line';
import type { InvoiceModel } from '../../../company/models/invoice.model';
import type { ServiceModel } from '../../../company/models/service.model';
import type { Project } from '../project.model';

/** Sets the status of a line, wherever the project has it. */
export function withStatus(project: Project, id: number | undefined, statusId: number): Project {
  const { estimate, invoices } = project;
  const changed = <Record extends { items?: ServiceModel[] }>(record: Record): Record => ({
    ...record,
    items: record.items && withLineStatus(record.items, id, statusId),
  });
  return { ...project, estimate: estimate && changed(estimate), invoices: invoices.map(changed) };
}

/** Adds an invoice that the server has just made over these lines, unless the project has it already. */
export function withInvoice(project: Project, invoice: InvoiceModel, lineIds: number[]): Project {
  const { estimate, invoices } = project;
  if (invoices.some(({ _id }) => areIdsEqual(_id, invoice._id))) return project;
  const items = estimate?.items?.map((line) =>
    lineIds.includes(line._id!) ? { ...line, invoiceId: invoice._id, statusId: COMPLETED } : line,
  );
  return {
    ...project,
    estimate: estimate && { ...estimate, items },
    invoices: [...invoices, invoice],
  };
}
