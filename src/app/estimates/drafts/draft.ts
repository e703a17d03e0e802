import { deepClone } from '../../core/records';
import type { ServiceModel } from '../../company/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf } from './draft-fields';

/** An estimate that isn't saved yet. The server and the device each keep one for a lead. */
export interface Draft {
  /** Key under which the device stores the draft. */
  key: string;
  estimate: WorkingEstimate;
  progress: Progress;
}

/** What has been changed in a draft, and how much of it the server has. */
export interface Progress {
  /** The changed fields, by the names under which they are sent. Each `value` is deleted once the server has it. */
  fields: Record<string, { time: number; value?: unknown }>;
  /** The changed lines, by their `tempId`. The lines of a bundle are sent with it. */
  lines: Record<number, LineChange>;
  /** The `tempId`s of removed lines that the server may still have. */
  removed: number[];
  /**
   * What the server had of the fields and lines when this device last heard of them, by their names and `tempId`s: more
   * than one version each while an answer is missing. `null` stands for a new line that the server may not have got.
   */
  seen?: Record<string, unknown[]>;
  /**
   * `seen` at the time when the server's draft was gone although this device had sent it: another device may have saved it
   * before that.
   */
  parted?: Record<string, unknown[]>;
  /** Fields and lines that another device has changed in another way. They aren't sent until the user has decided. */
  disputed?: string[];
  /** Keys of the files that this device has known. Of these, the user has removed those that the estimate lacks. */
  files?: string[];
}

export interface LineChange {
  time: number;
  /** Whether the server has the line as it is. */
  isSent?: boolean;
  /** Whether the line was removed. This is noted for good, as another tab may still have the line. */
  isRemoved?: boolean;
}

export const newDraft = (key: string, estimate: WorkingEstimate): Draft => ({
  key,
  estimate,
  progress: {
    ...{ fields: {}, lines: {}, removed: [] },
    seen: Object.fromEntries(
      Object.entries(draftFieldsOf(estimate)).map(([name, value]) => [name, [deepClone(value)]]),
    ),
  },
});

/** The last change of a line. The `tempId` tells the time of a line that is still as it was added. */
export const changeOf = ({ lines }: Progress, tempId: number): LineChange =>
  lines[tempId] ?? { time: tempId };

export const isLineSent = ({ progress }: Draft, { tempId }: ServiceModel) =>
  !!changeOf(progress, tempId!).isSent;

/** Whether the user has changed a field since the server has had it. */
export const isUnsent = ({ progress }: Draft, name: string) =>
  'value' in (progress.fields[name] ?? {});

/** Whether the user first has to decide what counts in a field or line. */
export const isDisputed = ({ progress }: Draft, key: string | number) =>
  !!progress.disputed?.includes(String(key));

/** The fields that the server lacks, by the names under which they are sent. */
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

/** Notes that the server has no draft, or none any longer, so that all lines are sent again. */
export function forgetSent({ progress }: Draft): void {
  const { lines, seen = {} } = progress;
  progress.disputed = [];
  // what is sent from now on may reach no draft, so only the first time tells what the server had
  if (Object.keys(lines).some((id) => seen[id]?.some(Boolean))) progress.parted ??= { ...seen };
  for (const [id, change] of Object.entries(lines)) {
    delete change.isSent;
    delete seen[id];
  }
}
