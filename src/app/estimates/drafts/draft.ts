import { deepEqual, newTemporaryId } from '../../core/records';
import type { ServiceModel } from '../../signin/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';

/** An estimate that isn't saved yet. The server and the device each keep one for a lead. */
export interface Draft {
  /** Where the device keeps it. */
  key: string;
  estimate: WorkingEstimate;
  unsent: Unsent;
}

/** The changes that the server's draft lacks. A line in a bundle is sent with its bundle. */
export interface Unsent {
  /** As they are sent. */
  fields: Record<string, unknown>;
  /** A mark of the last change of each line, by the line's `tempId`. */
  lines: Record<number, number>;
  removed: { tempId?: number; serviceIndex: number }[];
}

const nothing = (): Unsent => ({ fields: {}, lines: {}, removed: [] });

export const newDraft = (key: string, estimate: WorkingEstimate): Draft => ({
  ...{ key, estimate },
  unsent: nothing(),
});

export const isSent = ({ unsent }: Draft) => deepEqual(unsent, nothing());

export const isUnsent = ({ unsent }: Draft, { tempId }: ServiceModel) =>
  !!tempId && tempId in unsent.lines;

/** For a draft that the server doesn't have, or has no longer. */
export function markUnsent({ estimate, unsent }: Draft): void {
  for (const { tempId } of estimate.items) unsent.lines[tempId!] ??= newTemporaryId();
}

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

/**
 * Takes over what another device or another tab has changed, in place. `other`: the draft as the server or the other tab has
 * it; `isKnown` tells of a field, by its sent name, whether it stands there. What the user has changed here and what isn't
 * sent yet stays.
 */
export function takeOver(
  draft: Draft,
  other: Partial<WorkingEstimate>,
  isKnown: (name: string) => boolean,
): void {
  const { estimate, unsent } = draft;
  const fields = Object.entries(sentFields).filter(
    ([name]) => isKnown(name) && !(name in unsent.fields),
  );
  const clientFiles = joinFiles(estimate.clientFiles, other.clientFiles ?? []);
  const values: Partial<WorkingEstimate> = { ...other, clientFiles };
  Object.assign(estimate, Object.fromEntries(fields.map(([, field]) => [field, values[field]])));

  const isChanged = (line: ServiceModel) => isUnsent(draft, line);
  const isRemoved = ({ tempId }: ServiceModel) =>
    !!tempId && unsent.removed.some((line) => line.tempId === tempId);
  const changed = estimate.items.filter(isChanged);
  const lines = (other.items ?? []).filter((line) => !isRemoved(line));
  estimate.items = joinLines(estimate.items, lines, isChanged);
  for (const line of changed) putLine(estimate.items, line);
  // the server finds a line by its tempId, so each gets one
  for (const line of estimate.items.filter(({ tempId }) => !tempId)) {
    line.tempId = newTemporaryId();
    unsent.lines[line.tempId] = line.tempId;
  }
}

/** The other list, but with the own records of the lines that both have: screens hold them. */
function joinLines(
  own: ServiceModel[],
  other: ServiceModel[],
  isChanged: (line: ServiceModel) => boolean = () => false,
): ServiceModel[] {
  return other.map((line) => {
    const known = own.find(({ tempId }) => tempId && tempId === line.tempId);
    if (!known || isChanged(known)) return known ?? line;
    const items = line.items && joinLines(known.items ?? [], line.items);
    return Object.assign(
      known,
      line,
      { files: joinFiles(known.files, line.files) },
      items && { items },
    );
  });
}

/** As `joinLines`: an upload may be on its way. */
const joinFiles = <T extends { uuid?: string }>(own: T[], other: T[]): T[] =>
  other.map((file) => own.find(({ uuid }) => uuid && uuid === file.uuid) ?? file);

/** As the server does it: in place of the same line or of one without a `tempId`, else before the one that stands there. */
function putLine(lines: ServiceModel[], line: ServiceModel): void {
  if (lines.some(({ tempId }) => tempId === line.tempId)) return;
  const place = line.serviceIndex ?? lines.length;
  const isTaken = !!lines[place]?.tempId;
  lines.splice(place, isTaken ? 0 : 1, line);
}
