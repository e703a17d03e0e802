import { deepClone, deepEqual } from '../../core/records';
import { mergeThree } from '../../offline/merge/three-way';
import { serverPathOf } from '../../offline/queue/save-body';
import { isScheme } from '../../company/models/estimate.model';
import type { FileModel } from '../../company/models/file.model';
import type { ServiceModel } from '../../company/models/service.model';
import { allLines } from '../lines/line-order';
import { isPicked } from '../saving/estimate-payload';
import type { WorkingEstimate } from '../working-estimate.model';
import type { SavedEstimate } from './opened-estimate';
import { changeOf, Draft, keysOf, Progress } from './draft';
import { FILES } from './draft-fields';
import { createPayloadForDraftFilesWithPdf } from './draft-files';

/** The fields that are merged with the server's draft member by member, by the names under which they are sent. */
export const mergedFields = {
  estimate_brand_id: 'brandId',
  estimate_office_notes: 'officeNotes',
  estimate_crew_notes: 'crewNotes',
  tags: 'tags',
  emails: 'emails',
  phones: 'phones',
  send: 'isSendEmail',
  sendsms: 'isSendSms',
  isCustomEmail: 'isCustomEmail',
  discount: 'discount',
  estimate_tax_value: 'tax',
  tax_by_location: 'taxByLocation',
} as const satisfies Record<string, keyof WorkingEstimate>;

/** All fields of the estimate that the server's draft has too. */
const sentFields = {
  ...mergedFields,
  [FILES]: 'clientFiles',
  estimate_pdf_files: 'estimatePdfFiles',
  presave_scheme: 'scheme',
} as const satisfies Record<string, keyof WorkingEstimate>;

/**
 * Adds the files that another device has put into the server's draft to this device's list, if that has changed too: when it
 * is sent, it replaces the server's list, and the other device's files would be lost.
 */
export function addFilesOf({ estimate, progress }: Draft, files: FileModel[]): void {
  const own = estimate.clientFiles;
  const known = new Set([...(progress.files ?? []), ...own.flatMap(keysOf)]);
  progress.files = [...new Set([...known, ...files.flatMap(keysOf)])];
  locateFiles(own, files);
  const change = progress.fields[FILES];
  if (!change || !('value' in change)) return;

  const isNew = (file: FileModel) => !keysOf(file).some((key) => known.has(key));
  // the drawing of the scheme is a field of its own
  own.push(...files.filter((file) => isNew(file) && !isScheme(file.filepath)));
  noteFiles({ estimate, progress });
}

/** Notes that the server lacks the list of files as it is now. */
export function noteFiles({ estimate, progress }: Omit<Draft, 'key'>): void {
  const { time = 0 } = progress.fields[FILES] ?? {};
  for (const [name, value] of Object.entries(createPayloadForDraftFilesWithPdf(estimate)))
    progress.fields[name] = { time, value: deepClone(value) };
}

/**
 * Notes where the server has files that another device has uploaded since this one heard of them. Olivia opens a draft at her desk
 * while her phone still sends its photos: until then, the draft names them by their places on the phone.
 */
export function locateFiles(own: FileModel[], others: FileModel[]): void {
  const isUploaded = ({ filepath }: FileModel) => !!serverPathOf(filepath);
  for (const file of own.filter((file) => !isUploaded(file))) {
    Object.assign(
      file,
      others.filter(isUploaded).find(({ uuid }) => !!uuid && uuid === file.uuid),
    );
  }
}

/**
 * Merges another tab's version of the draft into this one. True when that version lacks a change of this tab, and so has to
 * be written again: the other tab hadn't heard of the change yet.
 */
export function takeFromTab(draft: Draft, other: Omit<Draft, 'key'>): boolean {
  const isMissing = hasNewer(draft, other);
  takeOver(draft, other.estimate, other.progress);
  // both tabs save the same estimate
  draft.estimate.temporaryId ??= other.estimate.temporaryId;
  return isMissing;
}

function hasNewer({ estimate, progress }: Draft, other: Omit<Draft, 'key'>): boolean {
  const isNewerField = ([name, { time }]: [string, { time: number }]) =>
    time > (other.progress.fields[name]?.time ?? 0);
  const others = new Set(other.estimate.items.map(({ tempId }) => tempId));
  const timeOf = (id: number) => other.progress.lines[id]?.time ?? (others.has(id) ? id : 0);
  const lines = [...estimate.items.map(({ tempId }) => tempId), ...Object.keys(progress.lines)];
  const isNewerLine = (id: number) => {
    const [own, theirs] = [changeOf(progress, id), other.progress.lines[id]];
    return own.time > timeOf(id) && !(own.isRemoved && theirs?.isRemoved);
  };
  return (
    Object.entries(progress.fields).some(isNewerField) ||
    lines.some((id) => isNewerLine(Number(id)))
  );
}

/**
 * Adds to a saved estimate the lines, notes and files that the user had drafted for its lead before they heard of it.
 * False when it has all these lines, as after a save of their own. Only a draft that the server has refused is known to
 * be unsaved: files are added from it even when there are no new lines. Otherwise a file that the estimate lacks may have
 * been deleted since the save. Discount and tax are those of the whole estimate, and stay. `shared`: see `sharedBefore`.
 * `hasNotes`: whether the estimate has the draft's notes already, as far as its user has changed them. `added`: `tempId`s of the
 * lines that were added before, to which it adds the others. The user has deleted those that the estimate lacks.
 */
export function addDrafted(
  estimate: WorkingEstimate,
  draft: SavedEstimate,
  {
    isRefused = false,
    hasNotes = false,
    shared = new Set<unknown>(),
    added = new Set<unknown>(),
  } = {},
): boolean {
  const known = new Set(allLines(estimate.items).map(({ tempId }) => tempId));
  const isKnownLine = ({ tempId }: ServiceModel) => !!tempId && known.has(tempId);
  const drafted = draft.items ?? [];
  // a colleague may also have made an estimate of their own, without this draft
  const deleted = drafted.some(isKnownLine) ? shared : new Set();
  const isDeleted = ({ tempId }: ServiceModel) => deleted.has(tempId) || added.has(tempId);
  const items = drafted.filter((line) => !line._id && !isKnownLine(line) && !isDeleted(line));
  const isKnown = ({ filepath }: FileModel) =>
    estimate.clientFiles.some((file) => file.filepath === filepath);
  const picked = (draft.clientFiles ?? []).filter(
    (file) => isPicked(file) && !isKnown(file) && !keysOf(file).some((key) => deleted.has(key)),
  );
  if (!items.length && !(isRefused && picked.length)) return false;
  estimate.items.push(...deepClone(items));
  for (const { tempId } of items) if (tempId) added.add(tempId);

  const notesOf = ({ officeNotes, crewNotes }: SavedEstimate) => ({ officeNotes, crewNotes });
  const texts = ['officeNotes', 'crewNotes'];
  const [drafts, saved] = [draft, estimate as SavedEstimate].map(notesOf);
  if (!hasNotes) Object.assign(estimate, mergeThree([{}], drafts, saved, { texts }).merged);
  estimate.clientFiles.push(...deepClone(picked));
  if (!estimate.scheme.result) estimate.scheme = draft.scheme ?? {};
  return true;
}

/**
 * The `uuid`s of a draft's files that the server has, though the queue keeps them until this device saves the draft. Olivia saves it
 * at her desk instead: the estimate has them under other `uuid`s, or she has deleted them there. `shared`: see `sharedBefore`.
 */
export function sentFiles(
  estimate: WorkingEstimate,
  draft: WorkingEstimate,
  shared = new Set<unknown>(),
): string[] {
  const lines = new Set(allLines(estimate.items).map(({ tempId }) => tempId));
  // a colleague may also have made an estimate of their own, without this draft
  const isOfDraft = draft.items.some(({ tempId }) => !!tempId && lines.has(tempId));
  const known = new Set([...(isOfDraft ? shared : []), ...filesOf(estimate).flatMap(keysOf)]);
  const isSent = ({ filepath }: FileModel) => known.has(serverPathOf(filepath));
  return filesOf(draft).flatMap((file) => (isSent(file) && file.uuid) || []);
}

const filesOf = ({ clientFiles, items }: WorkingEstimate): FileModel[] => [
  ...clientFiles,
  ...allLines(items).flatMap(({ files }) => files),
];

/**
 * Adds to a saved estimate the files of its draft that only this device had: whoever has saved the draft can't have deleted them.
 * `held`: their `uuid`s.
 */
export function addHeldFiles(
  { clientFiles, items }: WorkingEstimate,
  draft: WorkingEstimate,
  held: string[],
): void {
  const lines = allLines(items);
  const known = [clientFiles, ...lines.map(({ files }) => files)].flat().map(({ uuid }) => uuid);
  const isMissing = ({ uuid = '' }: FileModel) => held.includes(uuid) && !known.includes(uuid);
  clientFiles.push(...draft.clientFiles.filter(isMissing));
  for (const { tempId, files } of allLines(draft.items)) {
    const line = lines.find((one) => !!tempId && one.tempId === tempId);
    line?.files.push(...files.filter(isMissing));
  }
}

/**
 * Removes files from a draft that an earlier run of the app has sent to its saved estimate: that has them by their paths on the
 * server. `isHere` tells, by its `uuid`, a file that still waits or has just been sent.
 */
export function dropFollowed(draft: WorkingEstimate, isHere: (uuid: string) => boolean): void {
  const isLeft = ({ uuid = '', file, filepath }: FileModel) =>
    !!(serverPathOf(filepath) || serverPathOf(file)) || isHere(uuid);
  draft.clientFiles = draft.clientFiles.filter(isLeft);
  for (const line of allLines(draft.items)) line.files = line.files.filter(isLeft);
}

/** The discount of a draft that was added to a saved estimate, if that has another one. */
export function leftDiscount(
  estimate: WorkingEstimate,
  { discount }: SavedEstimate = {},
): SavedEstimate['discount'] {
  const { amount, isPercent } = estimate.discount;
  const isSame = discount?.amount === amount && !!discount.isPercent === !!isPercent;
  return discount?.amount && !isSame ? discount : undefined;
}

/** The tax of a draft that was added to a saved estimate, if that has another one, or one that its prices don't contain. */
export function leftTax({ tax }: WorkingEstimate, draft: SavedEstimate = {}): SavedEstimate['tax'] {
  const isSame = draft.tax?.value === tax.value && !!draft.tax.isInclude === !!tax.isInclude;
  // nobody has chosen a tax that only stands in for the local one
  return isSame || draft.tax?.isAssumed ? undefined : draft.tax;
}

/**
 * Merges another version into a draft, in place, because screens hold its records. A change of this draft stays if it is newer
 * than the other version's, or hasn't been sent yet.
 */
function takeOver(
  { estimate, progress }: Draft,
  other: Partial<WorkingEstimate>,
  others: Progress,
): void {
  const isKept = (name: string): boolean => {
    const [own, theirs] = [progress.fields[name], others.fields[name]];
    return !!own && (theirs ? own.time > theirs.time : 'value' in own);
  };
  const clientFiles = joinFiles(estimate.clientFiles, other.clientFiles ?? []);
  const values: Partial<WorkingEstimate> = { ...other, clientFiles };
  for (const [name, field] of Object.entries(sentFields)) {
    if (!isKept(name)) Object.assign(estimate, { [field]: values[field] });
  }
  const kept = Object.entries(progress.fields).filter(([name]) => isKept(name));
  progress.fields = { ...progress.fields, ...others.fields, ...Object.fromEntries(kept) };

  const lines = { ...progress.lines };
  const older = new Set<ServiceModel>();
  for (const { tempId = 0 } of other.items ?? []) others.lines[tempId] ??= { time: tempId };
  for (const [id, theirs] of Object.entries(others.lines)) {
    const line = estimate.items.find(({ tempId }) => tempId === +id);
    const own = line ? changeOf(progress, +id) : progress.lines[+id];
    const isOlder = !own?.isRemoved && (!own || theirs.isRemoved || own.time <= theirs.time);
    // with the same time it is the same change, which the other tab may have sent
    if (isOlder) lines[+id] = own?.time === theirs.time ? { ...own, ...theirs } : theirs;
    if (line && isOlder) older.add(line);
  }
  const isLeft = ({ tempId }: ServiceModel) => !lines[tempId!]?.isRemoved;
  const items = joinLines(estimate.items, (other.items ?? []).filter(isLeft), (line) =>
    older.has(line),
  );
  for (const line of estimate.items.filter(isLeft)) {
    if (!items.includes(line)) items.splice(line.serviceIndex ?? items.length, 0, line);
  }
  estimate.items = items;
  progress.lines = lines;
  progress.removed = [...new Set([...others.removed, ...progress.removed])];
  progress.files = [...new Set([...(others.files ?? []), ...(progress.files ?? [])])];
  progress.parted ??= others.parted;
  progress.partedAt ??= others.partedAt;
  const seen = [progress.seen ?? {}, others.seen ?? {}];
  progress.seen = Object.fromEntries(
    seen.flatMap(Object.keys).map((key) => {
      const versions = seen.flatMap((one) => one[key] ?? []);
      const isFirst = (version: unknown, place: number) =>
        versions.findIndex((one) => deepEqual(one, version)) === place;
      return [key, versions.filter(isFirst)];
    }),
  );
}

/**
 * The lines of the other list. Of a line that both lists have, the record in `own` stays, as a screen may show it; if
 * `isOlder` says so, it takes the other's content.
 */
function joinLines(
  own: ServiceModel[],
  other: ServiceModel[],
  isOlder: (line: ServiceModel) => boolean = () => true,
): ServiceModel[] {
  return other.map((line) => {
    const known = own.find(({ tempId }) => tempId === line.tempId);
    if (!known || !isOlder(known)) return known ?? line;
    const items = line.items && joinLines(known.items ?? [], line.items);
    const files = joinFiles(known.files, line.files);
    return Object.assign(known, line, { files }, items && { items });
  });
}

/** The files of the other list. Of a file that both lists have, the record in `own` stays, as its upload may be under way. */
export const joinFiles = <T extends { uuid?: string }>(own: T[], other: T[]): T[] =>
  other.map((file) => own.find(({ uuid }) => uuid && uuid === file.uuid) ?? file);
