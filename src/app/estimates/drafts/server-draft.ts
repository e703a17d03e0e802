import { digest } from '../../core/digest';
import { deepEqual } from '../../core/records';
import { type Choices, type Clash, mergeThree, saysSame } from '../../offline/merge/three-way';
import { type Payload, snapshot } from '../../offline/queue/offline-request';
import { listIn, serverPathOf } from '../../offline/queue/save-body';
import { galleryActions } from '../../company/models/estimate-draft.model';
import type { FileModel } from '../../company/models/file.model';
import type { ServiceModel } from '../../company/models/service.model';
import { allLines } from '../lines/line-order';
import { briefSave, closeSave, draftShape, openSave } from '../merging/estimate-shape';
import type { WorkingEstimate } from '../working-estimate.model';
import { changeOf, type Draft, isLineSent, isUnsent, keysOf, type Progress } from './draft';
import { draftFieldsOf, FILES } from './draft-fields';
import { addFilesOf, joinFiles, locateFiles, mergedFields, noteFiles } from './merge-drafts';

/** Converts a line to the form in which it is sent, and back. */
export interface LineForm {
  save(line: ServiceModel): Payload;
  read(row: Payload): ServiceModel;
}

/**
 * Merges the fields and lines of the server's draft into the device's, in place, as screens hold it. `server` is made from
 * the server's record `raw`. Where the user and another device have changed the same, each keeps its value until `choices`
 * say what counts; `clashes` are those that are left. `changedBack`: see `linesChangedBack`.
 */
export function takeFromServer(
  draft: Draft,
  server: Partial<WorkingEstimate>,
  raw: Record<string, unknown>,
  form: LineForm,
  choices: Choices = {},
): { clashes: Clash[]; isChanged: boolean; changedBack: string[] } {
  const { estimate, progress } = draft;
  // while the server has a draft, nobody has saved it
  delete progress.parted;
  delete progress.partedAt;
  const items = server.items ?? [];
  const named = new Set(items.flatMap(({ tempId }) => tempId ?? []));
  nameLines(items, estimate.leadId);
  const [ownFiles, theirFiles] = [estimate.items, items].map((lines) =>
    allLines(lines).flatMap(({ files }) => files),
  );
  locateFiles(ownFiles, theirFiles);

  const told = Object.fromEntries(
    Object.entries(mergedFields).flatMap(([name, field]) =>
      (raw[name] ?? null) === null ? [] : [[field, server[field]]],
    ),
  );
  const mine = bodyOf(estimate, form);
  const theirs = bodyOf({ ...estimate, ...told, items }, form);
  const seen = versionsOf(draft, mine, theirs);
  const open = (body: Payload) => openSave(body, { seen, mine, theirs });
  const joined = mergeThree(seen.map(open), open(mine), open(theirs), draftShape, choices);
  const [before, merged] = [open(mine), joined.merged].map((it) => closeSave(it, theirs, seen));

  for (const field of Object.values(mergedFields)) {
    const names = Object.keys(draftFieldsOf({ [field]: estimate[field] }));
    if (names.every((name) => saysSame(merged[name], before[name]))) continue;
    const isWhole = field === 'tax' || field === 'discount';
    Object.assign(estimate, { [field]: isWhole ? told[field] : merged[names[0]] });
  }
  const fields = snapshot(draftFieldsOf(estimate));
  const toldNames = Object.keys(draftFieldsOf(told));
  // If the server has the same, nothing is sent: on a slow line, that would undo what another device sends meanwhile. A call
  // without an answer may still bring another value, so that this one has to follow.
  const isThere = (name: string, value: unknown) =>
    (toldNames.includes(name) || value === '') &&
    saysSame(value, theirs[name]) &&
    (progress.seen?.[name]?.length ?? 0) <= 1;
  for (const [name, value] of Object.entries(fields)) {
    if (!isUnsent(draft, name)) continue;
    const { time } = progress.fields[name];
    progress.fields[name] = isThere(name, value) ? { time } : { time, value };
  }

  const former = estimate.items;
  estimate.items = takeLines([former, items], [rowsOf(before), rowsOf(merged)], form);
  const has = (list: ServiceModel[], id?: number) => list.some(({ tempId }) => tempId === id);
  for (const { tempId } of former) {
    const { time } = changeOf(progress, tempId!);
    // another tab may still have the line, and learns here that it was removed
    if (!has(estimate.items, tempId)) progress.lines[tempId!] = { time, isRemoved: true };
  }
  for (const { tempId = 0 } of estimate.items.filter((line) => !has(former, line.tempId))) {
    const time = progress.lines[tempId]?.time ?? 0;
    progress.lines[tempId] = { time, isSent: named.has(tempId) };
  }
  progress.removed = progress.removed.filter((id) => !has(estimate.items, id));

  const clashes = joined.clashes.filter(({ key }) => !(key in choices));
  // the key of a clash in a line begins with the name of the list and the line's id
  progress.disputed = clashes.flatMap(({ key, list }) =>
    list ? [key.split(' ')[1]] : key.split(','),
  );
  const known: Record<string, unknown> = Object.fromEntries([
    ...toldNames.map((name) => [name, theirs[name]]),
    ...rowsOf(briefSave(theirs)).map((row) => [row.tempId, row]),
  ]);
  const isLeft = (key: string) =>
    progress.disputed!.includes(key) || !(key in known || /^\d/.test(key));
  progress.seen = {
    ...Object.fromEntries(Object.entries(known).map(([key, value]) => [key, [value]])),
    ...Object.fromEntries(Object.entries(progress.seen ?? {}).filter(([key]) => isLeft(key))),
  };
  const changedBack = linesChangedBack(progress, before, merged);
  return { clashes, isChanged: !saysSame(before, merged), changedBack };
}

/** Names of the lines to which the merge has given back a price, a description or photos that this device had replaced. */
function linesChangedBack({ replaced }: Progress, before: Payload, merged: Payload): string[] {
  const isBack = (row: Payload) => {
    const own = rowsOf(before).find(({ tempId }) => tempId === row.tempId) ?? row;
    const former = replaced?.[Number(row.tempId)] ?? [];
    return changedTerms(own, row).some((term) => former.includes(term));
  };
  return rowsOf(merged)
    .filter(isBack)
    .map(({ service_name }) => String(service_name));
}

/**
 * Notes the price, description and photos that the server loses when it gets a line as `row`. If they are back later, a user has
 * changed them back. Or a phone has changed only another part of the line, but it sends the whole line, and its call was on its way
 * for so long that it has undone this one. Nobody can tell the two apart, so the user gets to know.
 */
export function noteReplaced(progress: Progress, id: number, row: Payload): void {
  const before = progress.seen?.[id]?.at(-1) as Payload | null | undefined;
  const former = (progress.replaced ??= {})[id] ?? [];
  if (before) progress.replaced[id] = [...new Set([...former, ...changedTerms(row, before)])];
}

/** Digests of the price, description and photos in `row`, as far as they differ from those in another version of the line. */
function changedTerms(other: Payload, row: Payload): string[] {
  const names = ['service_price', 'service_description', 'photos'];
  const changed = names.filter((name) => !saysSame(other[name], row[name]));
  return changed.map((name) => digest(`${name} ${row[name]}`));
}

const rowsOf = (body: Payload): Payload[] => listIn(body.estimates_service);

/**
 * The files that this device has known in the server's draft, but that its list lacks. Either another device has deleted them, which
 * deletes them on the server too, or its list was still on its way when this device sent its own.
 */
export function unlistedFiles(
  { estimate, progress }: Draft,
  { clientFiles = [] }: Partial<WorkingEstimate>,
): FileModel[] {
  const [known, listed] = [new Set(progress.files), new Set(clientFiles.flatMap(keysOf))];
  return estimate.clientFiles.filter((file) => {
    const isIn = (keys: Set<string>) => keysOf(file).some((key) => keys.has(key));
    // who deletes a copy from the company's library doesn't delete the file at its address
    const isDeletable =
      !!file.id && galleryActions(file.filepath).allowDelete && !isOfLibrary(file.filepath);
    return isDeletable && isIn(known) && !isIn(listed);
  });
}

const isOfLibrary = (path: unknown) => /file_library/.test(String(path));

/**
 * Takes over the files of the server's draft, and the drawing of its scheme, unless the user has changed them. `lost`: files that
 * the server's list lacks although nobody has deleted them. They stay, and the list is sent again.
 */
export function takeFiles(
  draft: Draft,
  server: Partial<WorkingEstimate>,
  raw: Record<string, unknown>,
  lost: FileModel[] = [],
): void {
  const { estimate } = draft;
  const files = [...withPresentMap(server, estimate.clientFiles), ...lost];
  addFilesOf(draft, files);
  const clientFiles = joinFiles(estimate.clientFiles, files);
  const { estimatePdfFiles, scheme } = server;
  // a map of the trees that the draft was made of stands among the other files
  const isThere = raw[FILES] || listIn(raw['client_files']).length;
  if (isThere && !isUnsent(draft, FILES)) {
    Object.assign(estimate, { clientFiles });
    if (lost.length) noteFiles(draft);
  }
  if (raw['estimate_pdf_files'] && !isUnsent(draft, 'estimate_pdf_files'))
    Object.assign(estimate, { estimatePdfFiles });
  if (raw['presave_scheme'] && !isUnsent(draft, 'presave_scheme'))
    Object.assign(estimate, { scheme });
}

const isTreeMap = (path: unknown) => /tree_inventory_map/.test(String(path));

/**
 * The files of the server's draft, with the present map of the trees that it was made of. Olivia makes an estimate of her
 * trees, adds a photo, and makes it anew after a tree was moved: the list that was sent with the photo still names the
 * former map, which is gone. `own`: the device's files, of which a known map keeps its record.
 */
function withPresentMap(
  { clientFiles = [], files = [] }: Partial<WorkingEstimate>,
  own: FileModel[],
): FileModel[] {
  const maps = files.filter(({ file }) => isTreeMap(file));
  if (!maps.length) return clientFiles;
  const present = maps.map((map) => {
    const isIt = ({ filepath }: FileModel) => serverPathOf(filepath) === serverPathOf(map.file);
    const projectFileData = { entityType: 'estimate', entityId: undefined };
    const galleryFile = { galleryActions: galleryActions(map.file), projectFileData };
    return (
      clientFiles.find(isIt) ?? own.find(isIt) ?? { ...map, filepath: map.file, ...galleryFile }
    );
  });
  return [...present, ...clientFiles.filter(({ filepath }) => !isTreeMap(filepath))];
}

/**
 * Gives an id to the lines that were made on the web, as the server finds a line by it. It is the same one at each reading
 * until the server has the line with it.
 */
function nameLines(items: ServiceModel[], leadId: number): void {
  const lines = allLines(items);
  const taken = new Set(lines.map(({ tempId }) => tempId));
  lines.forEach((line, place) => {
    let id = 1e12 + leadId * 1000 + place;
    while (!line.tempId && taken.has(id)) id++;
    taken.add((line.tempId ??= id));
  });
}

function bodyOf(estimate: WorkingEstimate, form: LineForm): Payload {
  const lines = estimate.items.map((line) => rowOf(line, form));
  return { ...snapshot(draftFieldsOf(estimate)), estimates_service: lines };
}

/** A line as it is merged. Of its photos only their keys count. */
function rowOf(line: ServiceModel, form: LineForm): Payload {
  const contents = line.items?.map((own) => rowOf(own, form));
  return {
    ...snapshot(form.save(line)),
    // a new line doesn't say it
    is_view_in_pdf: !!line.isViewInPdf,
    photos: line.files.map(photoKey),
    ...(contents && { items: contents, bundles_services: contents }),
  };
}

/** A line as `Progress.seen` notes it. */
export const briefRow = (line: ServiceModel, form: LineForm): Payload =>
  rowsOf(briefSave({ estimates_service: [rowOf(line, form)] }))[0];

const photoKey = ({ uuid, filepath, file }: ServiceModel['files'][number]) =>
  uuid || serverPathOf(filepath) || serverPathOf(file);

/**
 * What the server may have had when the user began, for `mergeThree`. A field or line that the user hasn't changed since it
 * was sent is there as it is now; for any other, `progress.seen` knows the versions.
 */
function versionsOf(draft: Draft, mine: Payload, theirs: Payload): Payload[] {
  const { estimate, progress } = draft;
  const { seen = {}, removed } = progress;
  const { estimates_service: _, ...fields } = mine;
  const known = Object.entries(fields).map(([name, value]): [string, unknown[]] => [
    name,
    isUnsent(draft, name) ? (seen[name] ?? []) : [value],
  ]);
  const lines = [
    ...estimate.items.map((line, place) =>
      isLineSent(draft, line) ? [rowsOf(mine)[place]] : (seen[line.tempId!] ?? []),
    ),
    ...removed.map((id) => seen[id] ?? rowsOf(theirs).filter(({ tempId }) => tempId === id)),
  ];
  const count = Math.max(1, ...[...known.map(([, all]) => all), ...lines].map((it) => it.length));
  return Array.from({ length: count }, (_, place) => ({
    ...Object.fromEntries(known.map(([name, all]) => [name, all[place] ?? all[0]])),
    estimates_service: lines.flatMap((all) => all[place] ?? []) as Payload[],
  }));
}

/**
 * Turns merged rows back into lines. A line that the user had keeps its record, as a screen may show it. `own`, `others`: the
 * lines of the user and of the server's draft; `before`, `merged`: the user's rows before and after the merge.
 */
function takeLines(
  [own, others]: ServiceModel[][],
  [before, merged]: Payload[][],
  form: LineForm,
): ServiceModel[] {
  return merged.map((row) => {
    const isIt = ({ tempId }: { tempId?: unknown }) => tempId === row.tempId;
    const [line, other, former] = [own.find(isIt), others.find(isIt), before.find(isIt)];
    if (!line || !former) return other!;
    const [was, now] = [former, row].map((it) => form.read(it) as unknown as Payload);
    const { items: _, files: __, ...values } = { ...was, ...now };
    for (const name of Object.keys(values))
      if (!deepEqual(was[name], now[name])) Object.assign(line, { [name]: now[name] });
    const files = [...line.files, ...(other?.files ?? [])];
    const fileOf = (key: unknown) => files.find((file) => photoKey(file) === key) ?? [];
    if (!saysSame(former.photos, row.photos)) line.files = listIn(row.photos).flatMap(fileOf);
    if (line.items) {
      const rows = [former, row].map((it) => listIn(it.bundles_services));
      line.items = takeLines([line.items, other?.items ?? []], rows, form);
    }
    return line;
  });
}
