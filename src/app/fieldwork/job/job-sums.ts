import { cutUrlToServerPath } from '../../core/files';
import { areIdsEqual } from '../../core/records';
import { DECLINED } from '../job-items/job-line';
import type { JobRecord, JobService } from '../job.model';

export interface JobInvoice {
  id: number;
  no: string;
}

/** The invoices of a job's lines, each once. */
export function invoicesOf(services: JobService[]): JobInvoice[] {
  const invoiced = services.filter(({ invoice_id }) => Number(invoice_id));
  return invoiced
    .filter(
      (line, i) => i === invoiced.findIndex((it) => areIdsEqual(it.invoice_id, line.invoice_id)),
    )
    .map(({ invoice_id, invoice_no }) => ({
      id: Number(invoice_id),
      no: String(invoice_no ?? ''),
    }));
}

/** The job's files that don't belong to one of its lines. */
export function filesOfNoLine({
  files,
  services,
}: Pick<JobRecord, 'files' | 'services'>): string[] {
  const lines = services.flatMap((line) => [line, ...(line.items ?? [])]);
  const shown = new Set(lines.flatMap((line) => (line.files ?? []).map(pathOf)));
  return files.filter((file) => !shown.has(pathOf(file)));
}

/**
 * The job's files after the user has deleted some. `left` are the paths of the remaining files that belong to no line.
 */
export function withoutDeleted(
  job: Pick<JobRecord, 'files' | 'services'>,
  left: string[],
): string[] {
  const deleted = filesOfNoLine(job).filter((file) => !left.includes(pathOf(file)));
  return job.files.filter((file) => !deleted.includes(file));
}

const pathOf = (file: NonNullable<JobService['files']>[number]): string =>
  cutUrlToServerPath(
    typeof file === 'string' ? file : (file?.full_path ?? file?.file ?? file?.serverUrl),
  );

/** The sum of the lines' hours, including those of bundled lines. */
export function hoursOf(
  services: JobService[],
  kind: 'service_time' | 'service_travel_time',
): number {
  const hours = services
    .flatMap((line) => [line, ...(line.items ?? [])])
    .map((line) => Math.round((Number(line[kind]) || 0) * 100));
  return hours.reduce((sum, one) => sum + one, 0) / 100;
}

/** The total price of the lines that the client hasn't declined. */
export const totalOf = (services: JobService[]): number =>
  services
    .filter(({ service_status }) => Number(service_status) !== DECLINED)
    .reduce((sum, { service_price }) => sum + (Number(service_price) || 0), 0);
