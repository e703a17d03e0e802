import { cents } from '../../core/money';
import { isRecord } from '../../core/records';
import { digest } from '../../core/digest';
import {
  changedMembers,
  type MergeShape,
  type RowShape,
  saysSame,
  type Versions,
} from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { listIn, serverPathOf } from '../../offline/queue/save-body';
import { round, sum } from '../pricing/line-price';
import { addUp } from '../pricing/totals';
import type { WorkingEstimate } from '../working-estimate.model';

// How the saves of two people are merged. `openSave` gives a save the form that the shape describes: there, what the user
// has chosen is separate from what the app works out from it.

/** A line's price, its quantity, and all that these come from. The fields are merged as one. */
const PRICE = [
  ...['service_price', 'quantity', 'service_time', 'service_travel_time', 'service_markup_rate'],
  ...['expenses', 'areas', 'resources'],
];
/** The fields of a line that the app works out from others, or that tell in detail what `resources` names. */
const COSTS = [
  ...['cost', 'quantity_old', 'quantity_addons', 'service_overhead_rate', 'company_cost', 'total'],
  ...['hrs', 'manHrs', 'mhr_old', 'expense', 'total_crew', 'total_equipment'],
  ...['addons', 'crew', 'crews', 'equipments', 'tree_inventory', 'stump'],
];

/** What a line says of its tree. Only the tree's costs belong to the price, so the others are merged each by itself. */
const TREE = [
  ...['ties_number', 'ties_type', 'ties_size', 'ties_priority', 'ti_description'],
  ...['tree_inventory_work_types', 'work_types_string'],
];

const ownLine: RowShape = {
  id: 'id',
  newId: 'tempId',
  closedBy: 'invoice_id',
  groups: [
    [...PRICE, ...COSTS],
    ['optional', 'isDeclined', 'isOptional', 'service_status'],
    ['account', 'accounting_code'],
  ],
  // nobody can change `service_name`, and the server names a tree's work otherwise than the editor
  computed: [...COSTS, 'isOptional', 'service_status', 'accounting_code', 'service_name'],
  signedTexts: ['service_description'],
  fixed: [
    ...['client_id', 'lead_id', 'service_id', 'bundle_id', 'service', 'is_product', 'is_bundle'],
    ...['position', 'serviceIndex', 'parentIndex', 'service_priority', 'service_parent_id'],
    // a save names only new files, and the server keeps the others
    ...['files', 'pre_uploaded_files', 'backupImagesKey'],
    'pieces',
  ],
};

export const TAX = [
  'estimate_tax_name',
  'estimate_tax_value',
  'estimate_hst_disabled',
  'estimate_tax_rate',
];

export const estimateShape: MergeShape = {
  groups: [TAX, ['scheme', 'presave_scheme', 'estimate_scheme_source']],
  computed: ['estimate_tax_rate', 'presave_scheme', 'estimate_scheme_source'],
  texts: ['estimate_office_notes', 'estimate_crew_notes'],
  sets: ['lead_tags', 'estimate_pdf_files', 'hidden_photos'],
  // until the server has made the lead, the device doesn't know the id of its contact
  maybeUnknown: ['lead_contact_id'],
  rows: { estimates_service: { ...ownLine, rows: { bundles_services: ownLine } } },
  fixed: [
    ...['client_id', 'lead_id', 'tmp_lead_id', 'estimate_id', 'tmp_client', 'tmpEstId'],
    ...['lastemail', 'estimateFiles', 'pre_uploaded_client_files', 'removed_images', 'scheme_seen'],
    ...['signed_total', 'estimate_status', 'lead_status', 'invoices', 'invoicing', 'seen_at'],
  ],
};

/** How a draft's lines are merged: only the device gives them ids. */
const draftedLine: RowShape = {
  ...ownLine,
  ...{ id: 'tempId', newId: 'tempId', closedBy: 'tempId' },
  sets: ['photos'],
  fixed: [...ownLine.fixed!, 'id', 'invoice_id'],
};

/** How drafts are merged: their lines as in a save, their fields as `draftFieldsOf` gives them. */
export const draftShape: MergeShape = {
  groups: [[...TAX, 'tax_label', 'tax_by_location']],
  computed: ['estimate_tax_rate', 'tax_label', 'tax_by_location'],
  texts: ['estimate_office_notes', 'estimate_crew_notes'],
  sets: ['tags', 'emails', 'phones'],
  rows: { estimates_service: { ...draftedLine, rows: { bundles_services: draftedLine } } },
};

const linesIn = (body: Payload) => listIn(body.estimates_service);

/** The lines of a save, with those in bundles. */
const allLinesIn = (body: Payload) =>
  linesIn(body).flatMap((line) => [line, ...listIn(line.bundles_services)]);

/** Ids of the server's lines that the user has deleted: they are in `seen`, and no longer in `body`. */
export function deletedIn(body: Payload, saved: Payload, seen: Payload[]): unknown[] {
  const idsIn = (saves: Payload[]) => saves.flatMap(allLinesIn).map(({ id }) => id);
  const kept = new Set(idsIn([body]));
  const known = new Set(idsIn(seen));
  return idsIn([saved]).filter((id) => id && known.has(id) && !kept.has(id));
}

/** Whether a save takes back work that was still to be done: a line is gone, or declined now. */
export function takesBack(body: Payload, seen: Payload[]): boolean {
  const wanted = (saves: Payload[]) =>
    saves.flatMap(allLinesIn).filter((line) => line.id && !Number(line.service_status));
  const kept = new Set(wanted([body]).map(({ id }) => id));
  return wanted(seen).some(({ id }) => !kept.has(id));
}

/** Ids of the lines that the client had declined, or not chosen, when the user began. */
export const declinedIn = (seen: Payload[]): unknown[] =>
  seen
    .flatMap(allLinesIn)
    .filter(isDeclined)
    .map(({ id }) => id);

/** Adds to the lines of a save the day for which each is planned. `days`: by the ids of the lines. */
export function withPlan(save: Payload, days: Map<number, string>): Payload {
  const noted = (line: Payload): Payload => {
    const contents = listIn(line.bundles_services).map(noted);
    const planned =
      days.get(Number(line.id)) ?? contents.find((content) => content.planned)?.planned;
    return {
      ...line,
      ...(planned !== undefined && { planned }),
      ...(!!line.bundles_services && { bundles_services: contents }),
    };
  };
  return { ...save, estimates_service: linesIn(save).map(noted) };
}

const pick = (record: Payload, names: string[]): Payload =>
  Object.fromEntries(names.flatMap((name) => (name in record ? [[name, record[name]]] : [])));

/** Whether the client has declined the line, or hasn't chosen it. */
const isDeclined = ({ service_status }: Payload) => Number(service_status) === 1;

const isDone = (line?: Payload) => Number(line?.service_status) === 2;

/**
 * The total, with tax, that an estimate has once it is saved like this. `saved`: the estimate as the server has it, which
 * names its invoices.
 */
export function totalOf(save: Payload, saved: Payload): number {
  const invoiceOf = new Map(
    allLinesIn(saved).map(({ id, invoice_id }) => [id, Number(invoice_id)]),
  );
  const priced = linesIn(save)
    .filter((line) => !isDeclined(line))
    .flatMap((line): Payload[] => (line.is_bundle ? listIn(line.bundles_services) : [line]))
    .filter((line) => !isDeclined(line));
  const { discount_amount, discount_percents } = (save.discount ?? {}) as Payload;
  return addUp(
    priced.map(({ id, service_price, non_taxable }) => ({
      price: Number(service_price),
      nonTaxable: !!Number(non_taxable),
      invoiceId: invoiceOf.get(id),
    })),
    {
      discount: { amount: Number(discount_amount), isPercent: !!Number(discount_percents) },
      tax: {
        value: Number(save.estimate_tax_value),
        isInclude: Number(save.estimate_hst_disabled) === 2,
      },
      invoices: saved.invoices as WorkingEstimate['invoices'],
    },
  ).total;
}

/** Tax and discount of a saved estimate, if they can't be changed any more: its period is closed, or a line is invoiced. */
export function fixedTerms(saved: Payload, isPeriodClosed: boolean): Payload {
  if (!isPeriodClosed && !allLinesIn(saved).some(({ invoice_id }) => invoice_id)) return {};
  return Object.fromEntries(['discount', ...TAX].map((name) => [name, saved[name]]));
}

/** Brings a save into the form of the shape. `versions`: those with which it is merged. */
export const openSave = (body: Payload, versions?: Versions): Payload => ({
  ...body,
  scheme: schemeIn(body),
  estimates_service: linesIn(body).map((line) =>
    openLine(line.is_bundle && versions ? inMergedQuantity(line, versions) : line),
  ),
});

/**
 * Prices a bundle's lines for the quantity that the bundle will have, as they can be compared only then. Olivia sets the
 * bundle from 1 to 3, and Marcus adds a line at 350: that line costs 1050, whoever saves first.
 *
 * `pieces` says for which quantity the lines are priced. If both have changed the quantity, the lines have `pieces` too: until
 * the user has chosen one, the question can only show the price of one piece.
 */
function inMergedQuantity(bundle: Payload, { seen, mine, theirs }: Versions): Payload {
  const isSameBundle = ({ id, tempId }: Payload) =>
    id && bundle.id ? id === bundle.id : !!tempId && tempId === bundle.tempId;
  const quantitiesIn = (saves: Payload[]) =>
    saves
      .flatMap(linesIn)
      .filter(isSameBundle)
      .map(({ quantity }) => Number(quantity));
  const seenQuantities = quantitiesIn(seen);
  const [userQuantity] = quantitiesIn([mine]);
  const [serverQuantity] = quantitiesIn([theirs]);
  const isLeftByUser = seenQuantities.every((quantity) => quantity === userQuantity);
  const pieces = (isLeftByUser ? serverQuantity : userQuantity) || Number(bundle.quantity);
  const isClash =
    userQuantity !== serverQuantity &&
    ![userQuantity, serverQuantity].some((quantity) => seenQuantities.includes(quantity));
  const contents = listIn(bundle.bundles_services).map((line) => ({
    ...priceFor(line, Number(bundle.quantity), pieces),
    ...(isClash && { pieces }),
  }));
  return { ...bundle, pieces, bundles_services: contents };
}

/** A bundle's line, priced for another quantity of the bundle than `before`. The price of one piece isn't rounded. */
function priceFor(line: Payload, before: number, quantity: number): Payload {
  if (!before || !quantity || before === quantity) return line;
  const price = Number(line.service_price);
  const cost = Number(line.cost);
  const one = cents(cost * before) === price ? cost : price / before;
  return {
    ...line,
    quantity: line.is_product ? round((Number(line.quantity) / before) * quantity) : quantity,
    service_price: cents(one * quantity),
  };
}

/** Identifies the scheme's drawing, by its picture's path, or by a digest if it was drawn without network. */
function schemeIn({ presave_scheme: scheme }: Payload): string {
  const result = isRecord(scheme) && scheme.result ? String(scheme.result) : '';
  return serverPathOf(result) || (result.startsWith('data:') ? digest(result) : result);
}

/** The fields that are sent as soon as the user changes them, without a save. */
const SENT_AT_ONCE = ['lead_contact_id', 'estimate_pdf_files', 'hidden_photos'];

/** Whether the user has chosen the same in both saves. */
export const isSameSave = (a: Payload, b: Payload): boolean =>
  saysSame(chosenIn(openSave(a), estimateShape), chosenIn(openSave(b), estimateShape));

/**
 * Whether the first save of an estimate says the same as the server's estimate, which another device has made of the same draft. New
 * files count as a difference.
 */
export function isSavedAlike(save: Payload, saved: Payload): boolean {
  const filesIn = ({ pre_uploaded_client_files, pre_uploaded_files }: Payload) =>
    listIn(pre_uploaded_client_files ?? pre_uploaded_files);
  if ([save, ...allLinesIn(save)].some((part) => filesIn(part).length)) return false;
  // a save without a discount doesn't name it
  const own = { discount: undefined, ...openSave(save) };
  return !changedMembers(openSave(saved), own, estimateShape).length;
}

/** A save without what the app works out or sends by itself. */
function chosenIn(body: Payload, { fixed = [], computed = [], rows = {}, ...shape }: MergeShape) {
  const { newId = '' } = shape as Partial<RowShape>;
  const names = Object.keys(body).filter(
    (name) => ![...fixed, ...computed, ...SENT_AT_ONCE, newId].includes(name),
  );
  return Object.fromEntries(
    names.map((name): [string, unknown] => [
      name,
      rows[name] ? listIn(body[name]).map((row) => chosenIn(row, rows[name])) : body[name],
    ]),
  );
}

/** A save as the device keeps it until the user makes it, without a new drawing, which is held separately. */
export function keptSave(save: Payload): Payload {
  const { lastemail: _, estimateFiles: __, presave_scheme: scheme, ...kept } = save;
  const isHeld = isRecord(scheme) && String(scheme.result).startsWith('data:');
  return { ...kept, ...(!isHeld && { presave_scheme: scheme }) };
}

/** A save in short, with which later ones are compared. It is queued with them, so it leaves out what takes room. */
export function briefSave({ lastemail: _, estimateFiles: __, ...save }: Payload): Payload {
  const result = schemeIn(save);
  return {
    ...save,
    // before its first save, an estimate has no lines for the server
    ...(!!save.estimates_service && { estimates_service: linesIn(save).map(briefLine) }),
    ...(result && { presave_scheme: { result } }),
  };
}

function briefLine({
  items: _,
  equipments,
  bundles_services: contents,
  ...line
}: Payload): Payload {
  const sets = listIn(equipments).map(({ vehicle: _, trailer: __, ...set }) => set);
  return {
    ...line,
    ...(sets.length && { equipments: sets }),
    ...(!!contents && { bundles_services: listIn(contents).map(briefLine) }),
  };
}

function openLine({ items: _, ...line }: Payload): Payload {
  // "0" stands for none
  const account = String(line.accounting_code || 0);
  const own: Payload = {
    ...line,
    isDeclined: isDeclined(line),
    isDone: isDone(line),
    account,
    planned: line.planned ?? '',
    ...(isRecord(line.tree_inventory) && pick(line.tree_inventory, TREE)),
  };
  if (!line.is_bundle) return { ...own, resources: resourcesOf(line) };
  // its price is that of its lines
  const { service_price: __, ...bundle } = own;
  const contents = listIn(line.bundles_services).map(openLine);
  return { ...bundle, bundles_services: contents };
}

/** The people and equipment that a line needs, without what the company's records say of them. */
const resourcesOf = (line: Payload) => ({
  crews: listIn(line.crew).map(({ crew_id }) => crew_id),
  equipment: listIn(line.equipments).map((set) => [
    ...[set.equipment_item_id, set.equipment_item_option],
    ...[set.equipment_attach_id, set.equipment_attach_option, set.equipment_tools_option],
  ]),
  addons: listIn(line.addons).map(({ id, qty }) => [id, qty]),
  // without hours the rate makes no difference
  overhead: Number(line.service_time) ? line.service_overhead_rate : 0,
  tree: isRecord(line.tree_inventory) && [
    ...[line.tree_inventory.ties_cost || 0, line.tree_inventory.ties_stump_cost || 0],
  ],
});

/**
 * Puts the server's costs back into the body of a save. The app works them out anew when it opens an estimate, and a line
 * that nobody has changed must not get other costs by that.
 */
export function withSavedCosts(body: Payload, saved: Payload[]): Payload {
  const all = saved.flatMap((line) => [line, ...listIn(line.bundles_services)]);
  const own = ({ bundles_services: contents, ...line }: Payload): Payload => {
    const { mhr, ...known } = all.find(({ id }) => id === line.id) ?? {};
    const names = [...COSTS, 'service_name', 'accounting_code'].filter(
      (name) => !['crew', 'crews', 'equipments'].includes(name) && name in known,
    );
    return {
      ...line,
      ...Object.fromEntries(names.map((name) => [name, known[name]])),
      mhr_old: mhr,
      invoice_id: known.invoice_id,
      ...(!!contents && { bundles_services: listIn(contents).map(own) }),
    };
  };
  return { ...body, estimates_service: linesIn(body).map(own) };
}

/**
 * Turns a merged save back from `openSave`'s form, and works out what follows. `saved`: the server's version. `seen`: the
 * versions that the user knew.
 */
export function closeSave(
  { scheme, ...merged }: Payload,
  saved: Payload,
  seen: Payload[],
): Payload {
  // a colleague's drawing that is in no estimate yet isn't saved with this one: it stays with the lead
  const { presave_scheme: drawing } = saved as { presave_scheme?: { before?: unknown } };
  if (scheme && scheme === saved.scheme_seen) merged.presave_scheme = drawing?.before;
  const wasSeenDone = ({ id }: Payload) =>
    seen.flatMap(allLinesIn).some((line) => line.id === id && isDone(line));
  let position = 0;
  const closeLine = (line: Payload, before: Payload[], place: number, bundle?: number): Payload => {
    const { isDeclined, isDone: _, account: __, resources: ___, ...more } = line;
    const { invoice_id: ____, planned: _____, pieces, ...own } = more;
    const tree = pick(own, TREE);
    for (const name of TREE) delete own[name];
    const { estimate_service_ti_title: title } = own;
    const known = before.find(({ id }) => id && id === line.id);
    const closed: Payload = {
      ...own,
      position: position++,
      serviceIndex: place,
      service_priority: place,
      ...(isRecord(line.tree_inventory) && {
        tree_inventory: {
          ...line.tree_inventory,
          ...tree,
          ...(!!title && { estimate_service_ti_title: title }),
        },
      }),
      ...(bundle !== undefined && { parentIndex: bundle }),
      // work that is done stays done, unless the user knew that and has declined it
      ...(isDone(known) && !(isDeclined && wasSeenDone(line)) && { service_status: 2 }),
    };
    if (line.is_bundle) {
      const contents = listIn(line.bundles_services)
        .map((content) => priceFor(content, Number(pieces), Number(line.quantity)))
        .map((content, index) => closeLine(content, listIn(known?.bundles_services), index, place));
      const service_price = sum(contents, (content) => content.service_price);
      Object.assign(closed, { service_price, items: contents, bundles_services: contents });
    }
    const { service_markup_rate: service_markup, service_name, optional } = closed;
    const service = { service_name, service_markup, optional: Number(optional) };
    return { ...closed, service: { ...(closed.service as Payload), ...service } };
  };
  return {
    ...merged,
    estimate_id: merged.estimate_id || saved.estimate_id,
    estimates_service: linesIn(merged).map((line, place) => closeLine(line, linesIn(saved), place)),
  };
}
