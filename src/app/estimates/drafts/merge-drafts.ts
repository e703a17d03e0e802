import { newTemporaryId } from '../../core/records';
import type { ServiceModel } from '../../signin/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { Draft, isLineSent, Progress, REMOVED, SENT } from './draft';

/** The fields that the server's draft has too, by the names under which they are sent. */
const sentFields = {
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
  pre_uploaded_client_files: 'clientFiles',
  estimate_pdf_files: 'estimatePdfFiles',
  presave_scheme: 'scheme',
} as const satisfies Record<string, keyof WorkingEstimate>;

/** Takes over what the server has of the draft: `server`, made of its record `raw`. */
export function takeFromServer(
  draft: Draft,
  server: Partial<WorkingEstimate>,
  raw: Record<string, unknown>,
): void {
  const items = server.items ?? [];
  const ids = items.flatMap(({ tempId }) => tempId ?? []);
  const own = draft.estimate.items.filter((line) => isLineSent(draft, line));
  const lines = Object.fromEntries([
    // another device has removed these
    ...own.map(({ tempId }) => [tempId, REMOVED]),
    ...ids.map((tempId) => [tempId, SENT]),
  ]);
  takeOver(
    draft,
    server,
    { fields: {}, lines, removed: [] },
    (name) => (raw[name] ?? null) !== null,
  );
}

/** Takes over what another tab has of the draft. */
export function takeFromTab(draft: Draft, other: Omit<Draft, 'key'>): void {
  takeOver(draft, other.estimate, other.progress, () => true);
  // both tabs save the same estimate
  draft.estimate.temporaryId ??= other.estimate.temporaryId;
}

/** In place: screens hold the estimate and its lines. What the user has changed here and what isn't sent yet stays. */
function takeOver(
  { estimate, progress }: Draft,
  other: Partial<WorkingEstimate>,
  others: Progress,
  has: (name: string) => boolean,
): void {
  const isKept = (name: string): boolean => {
    const [own, theirs] = [progress.fields[name], others.fields[name]];
    return !!own && (theirs ? own.time > theirs.time : 'value' in own);
  };
  const clientFiles = joinFiles(estimate.clientFiles, other.clientFiles ?? []);
  const values: Partial<WorkingEstimate> = { ...other, clientFiles };
  for (const [name, field] of Object.entries(sentFields)) {
    if (has(name) && !isKept(name)) Object.assign(estimate, { [field]: values[field] });
  }
  const kept = Object.entries(progress.fields).filter(([name]) => isKept(name));
  progress.fields = { ...progress.fields, ...others.fields, ...Object.fromEntries(kept) };

  const [mine, theirs] = [marksOf(estimate.items, progress), marksOf(other.items ?? [], others)];
  const lines = (progress.lines = { ...mine });
  for (const [tempId, mark] of Object.entries(theirs)) {
    const own = mine[+tempId] ?? mark;
    lines[+tempId] = [own, mark].includes(REMOVED) ? REMOVED : Math.max(own, mark);
  }
  const isOlder = ({ tempId }: ServiceModel) => mine[tempId!] <= theirs[tempId!];
  const isLeft = ({ tempId }: ServiceModel) => lines[tempId!] !== REMOVED;
  const items = joinLines(estimate.items, (other.items ?? []).filter(isLeft), isOlder);
  for (const line of estimate.items.filter(isLeft)) putLine(items, line);
  // the server finds a line by its tempId, so each gets one, and is sent with it
  for (const line of items) line.tempId ??= newTemporaryId();
  estimate.items = items;

  const isKnown = ({ tempId }: { tempId: number }) =>
    progress.removed.some((line) => line.tempId === tempId);
  progress.removed.unshift(...others.removed.filter((line) => !isKnown(line)));
}

/** A line that hasn't been changed since it was added has no mark; its `tempId` is the time of that. */
const marksOf = (items: ServiceModel[], { lines }: Progress): Progress['lines'] => ({
  ...Object.fromEntries(items.flatMap(({ tempId }) => (tempId ? [[tempId, tempId]] : []))),
  ...lines,
});

/** The other list, but with the own records of the lines that both have. `isOlder` tells which of these take the other's content. */
function joinLines(
  own: ServiceModel[],
  other: ServiceModel[],
  isOlder: (line: ServiceModel) => boolean = () => true,
): ServiceModel[] {
  return other.map((line) => {
    const known = own.find(({ tempId }) => tempId && tempId === line.tempId);
    if (!known || !isOlder(known)) return known ?? line;
    const items = line.items && joinLines(known.items ?? [], line.items);
    const files = joinFiles(known.files, line.files);
    return Object.assign(known, line, { files }, items && { items });
  });
}

/** As `joinLines`: an upload may be on its way. */
const joinFiles = <T extends { uuid?: string }>(own: T[], other: T[]): T[] =>
  other.map((file) => own.find(({ uuid }) => uuid && uuid === file.uuid) ?? file);

/** As the server does it: in place of a line without a `tempId`, else before the one that stands there. */
function putLine(lines: ServiceModel[], line: ServiceModel): void {
  if (lines.some(({ tempId }) => tempId === line.tempId)) return;
  const place = line.serviceIndex ?? lines.length;
  const isTaken = !!lines[place]?.tempId;
  lines.splice(place, isTaken ? 0 : 1, line);
}
