import { withLineStatus } from '../../../estimates/lines/line-states';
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
