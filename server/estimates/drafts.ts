/** Drafts: the unsaved content of the estimate editor, one for each lead. */
import { forFieldWorkers } from '../core/access.ts';
import { now } from '../core/clock.ts';
import {
  type Body,
  type Call,
  type CallRequest,
  type Domain,
  existing,
  type Reader,
  reading,
  Refusal,
  text,
} from '../core/domain.ts';
import { idOf, isGiven, listOf, numberOf, objectOf } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { leadRow } from '../leads/leads.rows.ts';
import { removeSchemeOf } from '../leads/removal.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { fileAt, fileRows, pathOf, removeFile } from '../media/files.ts';
import { contentsOf, isBundle, sentLine } from './lines.changes.ts';
import { lineRow } from './lines.rows.ts';
import type { Line } from './records.ts';
import { isSchemeOf } from './scheme.ts';
import { drafts, estimates, lineStatus, type StoredDraft, type StoredLine } from './tables.ts';

/**
 * Only these members of a request are stored. A field that is missing here is silently ignored
 * when it is sent, and `draftRow` gives back what is stored under the same names.
 */
const fieldNames = [
  ...['estimate_brand_id', 'estimate_office_notes', 'estimate_crew_notes', 'tags'],
  ...['emails', 'phones', 'send', 'sendsms', 'isCustomEmail'],
  ...['discount', 'estimate_hst_disabled', 'estimate_tax_name', 'estimate_tax_value'],
  ...['estimate_tax_rate', 'tax_label', 'tax_by_location'],
  ...['pre_uploaded_client_files', 'estimate_pdf_files', 'presave_scheme'],
];

export const draftsDomain: Domain = {
  calls: {
    'POST /estimates/getDraftEstimate': forFieldWorkers(
      reading((request) => {
        const lead = leadOf(request);
        const draft = lead && request.store.find(drafts, { lead: lead.id });
        // The id is echoed even if no lead was found, and an empty `lead` stands for "no draft" in
        // either case.
        return {
          lead_id: idOf(request.body.lead_id),
          lead: draft ? { estimate: draftRow(request, lead, draft) } : {},
        };
      }),
    ),

    'POST /estimates/setEstimateDraftField': changing(({ body }, { fields }) => {
      // A name that is present overwrites the old value even when it is null or empty, which is
      // how a field is cleared. Absent names keep theirs.
      for (const name of fieldNames) if (name in body) fields[name] = body[name];
    }),

    'POST /estimates/setEstimateDraftService': changing(({ body }, { lines }) => {
      putLine(lines, objectOf(body.estimates_service));
    }),

    'POST /estimates/deleteEstimateDraftItem': changing(({ body }, { lines }) => {
      const { serviceIndex, parentIndex } = objectOf(body.criteria);
      // Without an index nothing is removed, and an index beyond the end or a missing bundle
      // changes nothing either.
      listAt(lines, parentIndex)?.splice(numberOf(serviceIndex), isGiven(serviceIndex) ? 1 : 0);
    }),

    'POST /estimates/deleteDraftFile': changing((request, draft) => {
      const { store, body } = request;
      const path = pathOf(body.file);
      // An empty path must not get further, because `includes('')` below is true for any draft.
      if (!path) throw new Refusal(400, 'The file is missing');
      const file = fileAt(request, body.file, (copy) => !copy.ownerKind);
      // A picture of the scheme takes the scheme with it. `presave_scheme` is deleted by hand,
      // because `without` only drops entries of lists.
      if (file && isSchemeOf(store, draft.lead)(file)) {
        removeSchemeOf(store, draft.lead);
        delete draft.fields.presave_scheme;
      } else if (file) {
        // The file must have no owner yet and be mentioned in this draft. Otherwise the call is
        // refused as if the file did not exist.
        const isTheirs = !file.ownerKind && JSON.stringify(draft).includes(path);
        removeFile(store, existing(isTheirs ? file : undefined, 'file'));
      }
      // `without` returns a copy, which is written back into the same object, since `changing`
      // stores that one. This also runs when the file is already gone, so leftover references
      // still disappear.
      Object.assign(draft, without(draft, path));
    }),
  },
};

/** The lead of a request, if it belongs to the client in the request. */
function leadOf({ store, body }: CallRequest): StoredLead | undefined {
  // A lead of another client counts as not found.
  const lead = store.get(leads, idOf(body.lead_id));
  return lead?.client === idOf(body.client_id) ? lead : undefined;
}

/**
 * Makes a call that changes a draft in place with `change`. A late call after the lead has got its estimate changes
 * nothing.
 */
function changing(change: (request: CallRequest, draft: StoredDraft) => void): Call {
  return forFieldWorkers((request) => {
    const { store } = request;
    const lead = existing(leadOf(request), 'lead').id;
    // The call still succeeds, so an editor that sends its changes late gets no error and no draft
    // reappears.
    if (store.find(estimates, { lead })) return;
    const known = store.find(drafts, { lead });
    const draft = known ?? { id: 0, lead, fields: {}, lines: [], created: now() };
    change(request, draft);
    const { id, ...members } = draft;
    // A new draft is stored only if the change put something into it. A known one stays even when
    // it becomes empty.
    if (known) store.change(drafts, id, members);
    else if (members.lines.length || Object.keys(members.fields).length) store.add(drafts, members);
  });
}

/** The lines of a draft, or those of the bundle with this index. */
function listAt(lines: Body[], bundle: unknown): Body[] | undefined {
  if (!isGiven(bundle)) return lines;
  // Undefined if there is no line at this index or the line has no contents, which `putLine`
  // refuses and a deletion ignores.
  return lines[numberOf(bundle)]?.items as Body[] | undefined;
}

/** Inserts or replaces a line of a draft. A known line is recognised by its `tempId`, or else by its index. */
function putLine(lines: Body[], sent: Body): void {
  // The contents of a bundle may come under either of two names. They are kept as `items` only, so
  // a stored draft never holds them twice.
  const { bundles_services, ...line } = sent;
  if (isBundle(sent)) line.items = contentsOf(sent);

  const tempId = idOf(sent.tempId);
  // The `tempId` is looked for in the draft and in all its bundles before any index counts,
  // because the sent index may be out of date. A known line is replaced where it stands.
  for (const list of [lines, ...lines.map((_, place) => listAt(lines, place) ?? [])]) {
    const known = tempId ? list.findIndex((one) => idOf(one.tempId) === tempId) : -1;
    if (known >= 0) {
      list[known] = line;
      return;
    }
  }
  const list = listAt(lines, sent.parentIndex);
  if (!list) throw new Refusal(409, 'The bundle of this line is missing');
  const place = isGiven(sent.serviceIndex) ? numberOf(sent.serviceIndex) : list.length;
  // A line with another `tempId` at this place is pushed down instead of overwritten: D with 5
  // sent to place 0 of [A with 1] gives [D, A]. If either has no `tempId`, the sent line replaces
  // the one there.
  const isAnother = tempId && idOf(list[place]?.tempId);
  list.splice(place, isAnother ? 0 : 1, line);
}

/** Copies a value without references to a file. */
function without<T>(value: T, path: string): T {
  if (!value || typeof value !== 'object') return value;
  if (Array.isArray(value)) {
    // An entry is dropped whole if it is the path or a file with it. What remains is searched
    // further down, so files listed on a line are found too.
    return value.filter((one) => pathOf(one) !== path).map((one) => without(one, path)) as T;
  }
  const members = Object.entries(value).map(([name, member]) => [name, without(member, path)]);
  return Object.fromEntries(members);
}

/** Removes a file that was deleted elsewhere from all drafts. */
export function dropFromDrafts(store: Store, path: string): void {
  for (const draft of store.list(drafts)) {
    // Drafts that do not mention the path are not written again.
    if (!JSON.stringify(draft).includes(path)) continue;
    const { id, ...members } = without(draft, path);
    store.change(drafts, id, members);
  }
}

/** Converts a line of a draft to what saving it would store. */
const draftLine = (sent: Body): StoredLine => ({
  ...sentLine(sent),
  id: 0,
  estimate: 0,
  bundle: null,
  order: 0,
  invoice: null,
});

/** Converts all lines of a draft to what saving them would store. The lines of a declined bundle are declined, too. */
export function storedLinesOf({ lines }: StoredDraft): StoredLine[] {
  // The list is flat: a bundle is followed directly by its contents. If a bundle is declined, an
  // accepted line in it comes out as declined, too.
  return lines.flatMap((sent) => {
    const line = draftLine(sent);
    const contents = contentsOf(sent).map(draftLine);
    const isDeclined = line.status === lineStatus.declined;
    return [line, ...contents.map((own) => (isDeclined ? { ...own, status: line.status } : own))];
  });
}

/**
 * Numbers lines in two ways. `position` runs through the whole draft, while `serviceIndex` counts
 * within one list. For X, a bundle with Y, and Z, the positions are 0, 1, 2, 3, and Y has
 * `serviceIndex` 0 and `parentIndex` 1.
 */
export function draftLines(reader: Reader, { lead, lines }: StoredDraft): Line[] {
  let position = 0;
  const rows = (list: Body[], parentIndex: number | null): Line[] =>
    list.map((sent, serviceIndex) => {
      const at = { position: position++, serviceIndex, parentIndex };
      const row = {
        ...lineRow(reader, lead, draftLine(sent), at),
        pre_uploaded_files: listOf(sent.pre_uploaded_files),
        serviceimages: listOf(sent.serviceimages),
      };
      if (!isBundle(sent)) return row;
      const items = rows(contentsOf(sent), serviceIndex);
      // The contents go out under both names, matching the two under which `putLine` accepts them.
      return { ...row, bundles_services: items, items };
    });
  return rows(lines, null);
}

function draftRow(reader: Reader, lead: StoredLead, draft: StoredDraft) {
  const { fields } = draft;
  const maps = fileRows(reader.store, { kind: 'treeMap', id: lead.id }, reader.web);
  // The stored fields come first, so the members after them win. `phones` is added only if it was
  // stored, because a draft without it must not show an empty list. The tax fields are repeated
  // under shorter names.
  return {
    ...fields,
    ...('phones' in fields && { phones: listOf(fields.phones).map(text) }),
    client_id: lead.client,
    lead_id: lead.id,
    estimate_id: null,
    date_created: draft.created,
    tax_name: fields.estimate_tax_name,
    tax_value: fields.estimate_tax_value,
    tax_rate: fields.estimate_tax_rate,
    estimates_service: draftLines(reader, draft),
    lead: leadRow(reader, lead),
    client_files: maps,
    client_files_entity: maps,
  };
}
