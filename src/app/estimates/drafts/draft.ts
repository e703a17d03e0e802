import type { ServiceModel } from '../../signin/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';

/** An estimate that isn't saved yet. The server and the device each keep one for a lead. */
export interface Draft {
  /** Where the device keeps it. */
  key: string;
  estimate: WorkingEstimate;
  progress: Progress;
}

/** How much of it the server has. */
export interface Progress {
  /** When each field was changed last, by the name under which it is sent; its `value` leaves when the server has it. */
  fields: Record<string, { time: number; value?: unknown }>;
  /** By its `tempId`, a mark of each line's last change, `SENT` or `REMOVED`. The lines of a bundle are sent with it. */
  lines: Record<number, number>;
  /** Those that the server may still have, in the order in which the user removed them. */
  removed: { tempId: number; serviceIndex: number }[];
}

/** The server has the line as it is. */
export const SENT = 0;
/** Noted for good: another tab may still have the line. */
export const REMOVED = -1;

export const newDraft = (key: string, estimate: WorkingEstimate): Draft => ({
  ...{ key, estimate },
  progress: { fields: {}, lines: {}, removed: [] },
});

export const isLineSent = ({ progress }: Draft, { tempId }: ServiceModel) =>
  progress.lines[tempId!] === SENT;

export const isSent = (draft: Draft) =>
  draft.estimate.items.every((line) => isLineSent(draft, line)) &&
  !draft.progress.removed.length &&
  !Object.keys(unsentFields(draft)).length;

/** As they are sent. */
export const unsentFields = ({ progress }: Draft): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(progress.fields).flatMap(([name, field]) =>
      'value' in field ? [[name, field.value]] : [],
    ),
  );

/** The server has no draft, or none any longer. */
export function forgetSent({ progress }: Draft): void {
  const marks = Object.entries(progress.lines).filter(([, mark]) => mark !== SENT);
  progress.lines = Object.fromEntries(marks);
}
