import type { Line, LineAddon } from '../../../../server/estimates/records';
import type { GivenPhoto } from '../../media/photos/photo-list';
import type { Raw } from '../../company/models/raw';

export const NEW = 0;
export const DECLINED = 1;
export const COMPLETED = 2;

export type JobAddon = Raw<Pick<LineAddon, 'id' | 'name' | 'unit' | 'qty' | 'used' | 'addon'>>;

/** A service, a product or a bundle of a job. */
export interface JobLine extends Raw<
  Pick<
    Line,
    | 'estimate_id'
    | 'service_name'
    | 'job_estimate_service_ti_title'
    | 'estimate_service_ti_title'
    | 'service_description'
    | 'job_service_description'
    | 'is_product'
    | 'is_bundle'
    | 'is_additional_work'
    | 'quantity'
    | 'service_price'
    | 'invoice_id'
  >
> {
  id: number;
  service_status: number;
  addons?: JobAddon[];
  files?: GivenPhoto[];
  /** The lines in a bundle. */
  items?: JobLine[];
  /** Whether the line waits in the queue. The server doesn't know it yet, so it has no photos and its status stays. */
  isWaiting?: boolean;
}

/** What the component for a job's lines needs to know about the job. */
export interface LinesJob {
  id: number;
  date?: string;
  woId?: number | null;
  estimate_creation_date?: string | number | null;
  /**
   * Whether "Work is done" is ticked in the summary. Saving it completes the lines, so they show as completed already.
   */
  isWorkDone?: boolean;
  /** Called with the id of a line that the user has set back to "New". */
  onReopened?: (line: number) => void;
}

const STATUS_LOOKS: Record<number, { colour: string; state: string } | undefined> = {
  [NEW]: { colour: 'cl-orange', state: '_warning' },
  [DECLINED]: { colour: 'cl-red', state: '_danger' },
  [COMPLETED]: { colour: 'cl-green', state: '_ok' },
};

/** The CSS classes of a line's status, for its icon and for its text. */
export const lookOf = (status: number) => STATUS_LOOKS[status];

export const isNew = (line: JobLine) => Number(line.service_status) === NEW;
export const isBundle = (line: JobLine) => !!Number(line.is_bundle);
export const isProduct = (line: JobLine) => !!Number(line.is_product);

export const iconOf = (line: JobLine) =>
  isBundle(line) ? 'layout' : isProduct(line) ? 'cart' : 'briefcase';

export const titleOf = (line: JobLine) =>
  line.job_estimate_service_ti_title || line.estimate_service_ti_title || line.service_name || '';

export const descriptionOf = (line: JobLine) =>
  line.service_description && (line.job_service_description || line.service_description);

export const hasPrice = (line: JobLine) => parseFloat(String(line.service_price)) >= 0;

/** The status that a line shows, which "Work is done" may change before it is saved. */
export const statusOf = ({ service_status }: JobLine, job?: LinesJob) =>
  job?.isWorkDone && service_status !== DECLINED ? COMPLETED : service_status;

/** Whether a line can no longer change: it is invoiced, or was completed in a closed accounting period. */
export const isSettled = (line: JobLine, areBooksClosed: boolean) =>
  !!Number(line.invoice_id) || (areBooksClosed && Number(line.service_status) === COMPLETED);

/**
 * Sets the status of a line, and of a bundle's lines as the server does. These get a new list, so that they are
 * redrawn.
 */
export function setStatus(line: JobLine, status: number): void {
  line.service_status = status;
  line.items &&= line.items.map((item) => ({ ...item, service_status: status }));
}
