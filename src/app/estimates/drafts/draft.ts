import { deepClone } from '../../core/records';
import type { Payload } from '../../offline/queue/offline-request';
import { listIn, serverPathOf } from '../../offline/queue/save-body';
import type { FileModel } from '../../company/models/file.model';
import type { ServiceModel } from '../../company/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf, FILES, SHARED_FIELDS } from './draft-fields';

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
  /** The time of the last change that the server had before it was gone. */
  partedAt?: number;
  /** Fields and lines that another device has changed in another way. They aren't sent until the user has decided. */
  disputed?: string[];
  /** Digests of what this device has replaced on the server in each line, by its `tempId`: see `noteReplaced`. */
  replaced?: Record<number, string[]>;
  /** Keys of the files that this device has known. Of these, the user has removed those that the estimate lacks. */
  files?: string[];
}

export interface LineChange {
  time: number;
  /** Whether the server has the line as it is. */
  isSent?: boolean;
  /** Whether the server has all of the line but photos that only this device has. */
  lacksPhotos?: boolean;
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

/** Whether the server has had any of the draft's lines or photos. */
export const wasSent = ({ lines, seen = {} }: Progress): boolean =>
  [...Object.keys(lines), FILES].some((key) => seen[key]?.some(Boolean));

/**
 * Whether the server has answered that it has any of them. On a bad line, the calls may have been lost on their way, or only
 * their answers.
 */
export const hasArrived = ({ lines, seen = {} }: Progress): boolean =>
  [...Object.keys(lines), FILES].some((key) => !!seen[key]?.[0]);

/**
 * Whether the user has gone on with the draft after another device got it: Olivia corrects a price in a garden without network,
 * and saves the estimate at her desk with the old one.
 */
export function isAhead({ estimate, progress }: Draft): boolean {
  const { lines, partedAt, removed, parted = progress.seen } = progress;
  if (hasLateField(progress, SHARED_FIELDS)) return true;
  // the other device may have saved a removed line only if the server had it
  const wasThere = (id: number | string) => !!parted?.[id]?.some(Boolean);
  if (partedAt !== undefined)
    return Object.entries(lines).some(
      ([id, { time, isRemoved }]) => time > partedAt && (!isRemoved || wasThere(id)),
    );
  const isHeard = ({ isSent, lacksPhotos }: LineChange) => !!isSent || !!lacksPhotos;
  const areHeard = estimate.items.every(({ tempId }) => isHeard(changeOf(progress, tempId!)));
  return wasSent(progress) && (!areHeard || removed.some(wasThere));
}

/** Whether the user has changed the estimate's own photos after another device got the draft. */
export const hasLateFiles = ({ progress }: Draft): boolean => hasLateField(progress, [FILES]);

/** Whether the user has drawn the scheme after another device got the draft. */
export const hasLateDrawing = ({ progress }: Draft): boolean =>
  hasLateField(progress, ['presave_scheme']);

const hasLateField = (progress: Progress, names: string[]): boolean =>
  names
    .flatMap((name) => progress.fields[name] ?? [])
    .some((field) =>
      progress.partedAt === undefined
        ? 'value' in field && wasSent(progress)
        : field.time > progress.partedAt,
    );

/** What is noted of a draft that another device has saved. */
export type Parting = Pick<Progress, 'parted' | 'partedAt'>;

/** What is to be noted if another device saves the draft as the server has it now. */
export function partingOf({ fields, lines, seen }: Progress): Parting {
  const sentFields = Object.values(fields).filter((field) => !('value' in field));
  const sentLines = Object.values(lines).filter((line) => line.isSent || line.lacksPhotos);
  const times = [...sentFields, ...sentLines].map(({ time }) => time);
  return { parted: { ...seen }, partedAt: Math.max(0, ...times) };
}

/** How long another device may take to hear of a change, in milliseconds. The clocks of two devices may differ, too. */
const HEARD_AFTER = 2 * 60_000;

/**
 * The lines and files of the draft that the server had before another device made an estimate of it at `savedAt`: `tempId`s, and
 * `uuid`s and paths; of the lines' files, only paths. What the estimate lacks of them was deleted on that device.
 */
export function sharedBefore(
  { estimate, progress }: Omit<Draft, 'key'>,
  savedAt: number,
): Set<unknown> {
  const { parted = {}, partedAt = 0 } = progress.parted ? progress : partingOf(progress);
  const isHeard = (time: number) => time <= partedAt && time + HEARD_AFTER < savedAt;
  const ids = estimate.items.map(({ tempId }) => tempId!);
  const lines = ids.filter((id) => parted[id]?.[0] && isHeard(changeOf(progress, id).time));
  if (!isHeard(partedAt)) return new Set(lines);
  const files = listIn<FileModel>(parted[FILES]?.[0]).flatMap(keysOf);
  return new Set<unknown>([
    ...[...lines, ...files],
    ...ids.flatMap((id) => uploadedIn((parted[id]?.[0] ?? {}) as Payload)),
  ]);
}

/** The server's paths of the files that a line had when it was sent, and of those in the lines of a bundle. */
const uploadedIn = ({
  pre_uploaded_files: files,
  bundles_services: contents,
}: Payload): string[] => [
  ...listIn<FileModel>(files).flatMap(({ filepath }) => serverPathOf(filepath) || []),
  ...listIn(contents).flatMap(uploadedIn),
];

/**
 * Whether the server had the last change of a field, but a device that made an estimate of the draft at `savedAt` may not have
 * heard of it.
 */
export function isUnheard(progress: Progress, name: string, savedAt: number): boolean {
  const { partedAt = 0 } = progress.parted ? progress : partingOf(progress);
  const change = progress.fields[name];
  if (!change || 'value' in change || change.time > partedAt) return false;
  return change.time + HEARD_AFTER >= savedAt;
}

/** What tells a file from others. The lead's files have another `uuid` on each device. */
export const keysOf = ({ uuid, filepath }: FileModel): string[] =>
  [uuid ?? '', serverPathOf(filepath)].filter(Boolean);

/** Notes that the server has no draft, or none any longer, so that all lines are sent again. */
export function forgetSent({ progress }: Draft): void {
  progress.disputed = [];
  // what is sent from now on may reach no draft, so only the first time tells what the server had
  if (!progress.parted && wasSent(progress)) Object.assign(progress, partingOf(progress));
  for (const id of Object.keys(progress.lines)) forgetLine(progress, Number(id));
}

/** Notes that the server has a line no longer, so that it is sent again. */
export function forgetLine({ lines, seen }: Progress, id: number): void {
  delete lines[id]?.isSent;
  delete lines[id]?.lacksPhotos;
  delete seen?.[id];
}
