import type { ServiceModel } from '../../signin/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';

/** An estimate that isn't saved yet. The server and the device each keep one for a lead. */
export interface Draft {
  /** Where the device keeps it. */
  key: string;
  estimate: WorkingEstimate;
  progress: Progress;
}

/** What has been changed, and how much of it the server has. */
export interface Progress {
  /** By the names under which they are sent. The `value` leaves when the server has it. */
  fields: Record<string, { time: number; value?: unknown }>;
  /** By the `tempId`. The lines of a bundle are sent with it. */
  lines: Record<number, LineChange>;
  /** The removed lines that the server may still have. */
  removed: number[];
}

export interface LineChange {
  time: number;
  /** The server has the line as it is. */
  isSent?: boolean;
  /** Noted for good: another tab may still have the line. */
  isRemoved?: boolean;
}

export const newDraft = (key: string, estimate: WorkingEstimate): Draft => ({
  key,
  estimate,
  progress: { fields: {}, lines: {}, removed: [] },
});

/** Of a line that is as it was added, its `tempId` tells the time. */
export const changeOf = ({ lines }: Progress, tempId: number): LineChange =>
  lines[tempId] ?? { time: tempId };

export const isLineSent = ({ progress }: Draft, { tempId }: ServiceModel) =>
  !!changeOf(progress, tempId!).isSent;

/** As they are sent. */
export const unsentFields = ({ progress }: Draft): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(progress.fields).flatMap(([name, field]) =>
      'value' in field ? [[name, field.value]] : [],
    ),
  );

export const isSent = (draft: Draft) =>
  draft.estimate.items.every((line) => isLineSent(draft, line)) &&
  !draft.progress.removed.length &&
  !Object.keys(unsentFields(draft)).length;

/** The server has no draft, or none any longer. */
export function forgetSent({ progress }: Draft): void {
  for (const change of Object.values(progress.lines)) delete change.isSent;
}
