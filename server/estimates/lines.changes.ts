/** Reads an estimate's lines as the editor sends them, and changes lines and their statuses. */
import { type Actor, type Body, flag, Refusal, text } from '../core/domain.ts';
import { dayOf, idOf, isOn, listOf, numberOf, objectOf } from '../core/fields.ts';
import type { Store } from '../core/store.ts';
import { removeLine } from '../leads/removal.ts';
import { claimFiles, fileAt, files } from '../media/files.ts';
import type { Line, LineAddon } from './records.ts';
import { cents } from './sums.ts';
import { type EquipmentSet, lines, lineStatus, type StoredLine } from './tables.ts';

const recordsOf = (sent: unknown): Body[] => listOf(sent).map(objectOf);
const textsOf = (sent: unknown): string[] => listOf(sent).map(text);

/**
 * A flag on the line itself wins, even if it says no; the one on its service is used when the line
 * has none.
 */
export const isBundle = (sent: Body) => isOn(sent.is_bundle ?? objectOf(sent.service).is_bundle);

/**
 * Contents sent with a line that isn't a bundle are ignored. Replies carry them under both names,
 * so either is accepted here.
 */
export const contentsOf = (sent: Body): Body[] =>
  isBundle(sent) ? recordsOf(sent.bundles_services ?? sent.items) : [];

/** All lines of a save, each bundle followed by its own lines. */
export const allSentLines = (sent: unknown): Body[] =>
  recordsOf(sent).flatMap((line) => [line, ...contentsOf(line)]);

/**
 * Compares as text, so 1 and "1" find the same status. No match gives undefined, which the status
 * call refuses and sentLine replaces by a fallback.
 */
export const sentLineStatus = (sent: unknown) =>
  Object.values(lineStatus).find((status) => String(status) === text(sent));

/**
 * A vehicle or trailer that wasn't chosen is stored as null and not as 0. Tools arrive as an
 * object from tool to options, and keep that form.
 */
function sentEquipment(sent: Body): EquipmentSet {
  const tools = Object.entries(objectOf(sent.equipment_tools_option));
  return {
    vehicle: idOf(sent.equipment_item_id) || null,
    vehicleOptions: textsOf(sent.equipment_item_option),
    trailer: idOf(sent.equipment_attach_id) || null,
    trailerOptions: textsOf(sent.equipment_attach_option),
    tools: Object.fromEntries(tools.map(([tool, options]) => [tool, textsOf(options)])),
  };
}

function sentAddon(sent: Body): LineAddon {
  // What the addon is comes from the nested record, and the amounts come from the entry around it.
  // Without an originalQty the present one is taken, so a qty of 3 gives 3 for both.
  const { id, name, unit, price, typeId } = objectOf(sent.addon);
  const addon = {
    id: idOf(id),
    name: text(name),
    unit: text(unit),
    price: numberOf(price),
    typeId: idOf(typeId),
  };
  return {
    id: addon.id,
    addon,
    name: addon.name,
    unit: addon.unit,
    qty: numberOf(sent.qty),
    originalQty: numberOf(sent.originalQty ?? sent.qty),
    price: numberOf(sent.price),
    cost: cents(numberOf(sent.cost)),
    used: numberOf(sent.used),
    updated_at: text(sent.updated_at) || null,
  };
}

/**
 * The keys are those of the reply, since lineRow spreads this object into its result: renaming one
 * here changes what clients receive. The mhr is the exception on the way in, as it is read from
 * mhr_old.
 */
function keptOf(sent: Body, before?: StoredLine): StoredLine['kept'] {
  return {
    estimate_service_ti_title: text(sent.estimate_service_ti_title),
    // the editor doesn't send this back
    is_additional_work: isOn(sent.is_additional_work ?? before?.kept.is_additional_work),
    is_view_in_pdf: flag(isOn(sent.is_view_in_pdf)),
    accounting_code: text(sent.accounting_code),
    quantity_old: numberOf(sent.quantity_old),
    quantity_addons: numberOf(sent.quantity_addons),
    service_time: numberOf(sent.service_time),
    service_travel_time: numberOf(sent.service_travel_time),
    hrs: numberOf(sent.hrs),
    manHrs: numberOf(sent.manHrs),
    mhr: numberOf(sent.mhr_old),
    company_cost: numberOf(sent.company_cost),
    service_markup_rate: numberOf(sent.service_markup_rate),
    service_overhead_rate: numberOf(sent.service_overhead_rate),
    expenses: recordsOf(sent.expenses).map(({ ese_title, ese_price }) => ({
      ese_title: text(ese_title),
      ese_price: numberOf(ese_price),
    })),
    areas: recordsOf(sent.areas).map((area) => ({
      area_measure: text(area.area_measure),
      area_size: numberOf(area.area_size),
      cost: numberOf(area.cost),
      price: numberOf(area.price),
      points: listOf(area.points),
    })),
    addons: recordsOf(sent.addons).map(sentAddon),
    ...(!!sent.tree_inventory && { tree_inventory: sent.tree_inventory as Line['tree_inventory'] }),
  };
}

/**
 * The omitted fields are set by setLines and not read from the sent line, so a request can't move
 * a line to another estimate or mark it as invoiced.
 */
export type LineDetails = Omit<StoredLine, 'id' | 'estimate' | 'bundle' | 'order' | 'invoice'>;

/**
 * Fields are taken from the line first and from its nested service second. The sent cost is the
 * price of one unit, and service_price that of the whole line. A status that is missing or unknown
 * falls back to the line's earlier one, then to new; this uses ?? so that a status of 0 isn't
 * skipped.
 */
export function sentLine(sent: Body, before?: StoredLine): LineDetails {
  const service = objectOf(sent.service);
  const isProduct = isOn(sent.is_product ?? service.is_product);
  return {
    item: idOf(sent.service_id ?? service.service_id),
    kind: isBundle(sent) ? 'bundle' : isProduct ? 'product' : 'service',
    name: text(sent.service_name ?? service.service_name),
    description: text(sent.service_description),
    quantity: numberOf(sent.quantity ?? 1),
    unitPrice: numberOf(sent.cost),
    price: cents(numberOf(sent.service_price)),
    nonTaxable: isOn(sent.non_taxable),
    status: sentLineStatus(sent.service_status) ?? before?.status ?? lineStatus.new,
    optional: isOn(sent.optional),
    suggested: dayOf(sent.suggest_schedule_date),
    class: idOf(sent.estimate_service_class_id) || null,
    crews: recordsOf(sent.crews ?? sent.crew).map(({ crew_id }) => idOf(crew_id)),
    equipment: recordsOf(sent.equipments).map(sentEquipment),
    tempId: numberOf(sent.tempId) || (before?.tempId ?? null),
    heldPictures: text(sent.backupImagesKey),
    kept: keptOf(sent, before),
  };
}

/**
 * Replaces an estimate's lines by the sent ones, in this order. A known line is recognised by its id, or by the
 * editor's temporary one. Invoiced lines stay as they are, even if they weren't sent.
 */
export function saveLines(actor: Actor, estimate: number, client: number, sent: unknown): void {
  // Passing all present lines as before is what makes this a replacement: those that no sent line
  // matches are removed.
  setLines(actor, { estimate, client, sent, before: actor.store.list(lines, { estimate }) });
}

/** Adds lines after an estimate's existing ones. The result doesn't include the lines in bundles. */
export function addLines(
  actor: Actor,
  estimate: number,
  client: number,
  sent: unknown,
): StoredLine[] {
  // The -1 lets an estimate without lines start at 0. With orders 0, 1 and 2 the next line gets 3.
  const last = Math.max(-1, ...actor.store.list(lines, { estimate }).map(({ order }) => order));
  // With nothing in before, no sent line is recognised and none is removed, so each one becomes a
  // new row even if it has an id.
  return setLines(actor, { estimate, client, sent, before: [], firstOrder: last + 1 });
}

/** Replaces the lines in `before` by the sent ones. */
function setLines(
  actor: Actor,
  change: {
    estimate: number;
    client: number;
    sent: unknown;
    before: StoredLine[];
    /**
     * Counts for top lines. The contents of a bundle are numbered from 0 within it.
     */
    firstOrder?: number;
  },
): StoredLine[] {
  const { store } = actor;
  const { estimate, client, sent, before, firstOrder = 0 } = change;
  // Holds the old lines that weren't matched yet. Taking each match out means that an id sent
  // twice updates the line once and then adds a new one, and what is left at the end wasn't sent.
  const missing = new Set(before);

  const save = (sent: Body, order: number, bundle?: StoredLine): StoredLine => {
    // The id goes first, and the temporary one is tried only for a line without an id. A stored
    // line that has no temporary id holds null, which equals no number, so two lines without one
    // aren't mistaken for each other.
    const known =
      [...missing].find(({ id }) => id === idOf(sent.id)) ??
      [...missing].find(({ tempId }) => !idOf(sent.id) && tempId === numberOf(sent.tempId));
    if (known) missing.delete(known);
    const details = { ...sentLine(sent, known), order, bundle: bundle?.id ?? null };
    // A declined bundle overrules the statuses sent for its contents.
    if (bundle?.status === lineStatus.declined) details.status = lineStatus.declined;
    // An invoiced line takes over its new place and nothing else from the request. The others are
    // overwritten in full.
    const line = known
      ? store.change(lines, known.id, known.invoice ? { order } : details)
      : store.add(lines, { ...details, estimate, invoice: null });

    const named = [...listOf(sent.pre_uploaded_files), ...listOf(sent.files)];
    // Has to follow the save, because a new line has no id to own files before that.
    claimFiles(actor, named, { owner: { kind: 'line', id: line.id }, client });
    // a line that is sent anew without any id keeps the files that it names
    for (const file of named.flatMap((name) => fileAt(actor, name) ?? [])) {
      // Moves a file from an old line that is still unmatched. This must happen before the loop
      // below removes that line.
      if (
        !known &&
        file.ownerKind === 'line' &&
        [...missing].some(({ id }) => id === file.ownerId)
      ) {
        store.change(files, file.id, { ownerId: line.id });
      }
    }
    return line;
  };

  // The bundle is saved before its contents, as they need its id and its status.
  const top = recordsOf(sent).map((one, order) => {
    const line = save(one, firstOrder + order);
    contentsOf(one).forEach((content, place) => save(content, place, line));
    return line;
  });

  const invoiced = before.filter(({ invoice }) => invoice);
  // Includes the contents of bundles, so invoiced lines that weren't sent land behind all sent
  // ones: with 4 sent lines, an old order of 1 becomes 5.
  const count = allSentLines(sent).length;
  for (const { id, order } of missing) {
    // A bundle stays too if one of its lines is invoiced, since that line still points to it.
    const stays = invoiced.some((line) => line.id === id || line.bundle === id);
    if (stays) store.change(lines, id, { order: count + order });
    else removeLine(store, id);
  }
  return top;
}

/** Changes the status of a line. The lines of a bundle change with it, and a bundle follows its lines. */
export function setLineStatus(store: Store, line: StoredLine, status: StoredLine['status']): void {
  // Sending an invoiced line the status it already has is no error.
  if (line.invoice && line.status !== status) {
    throw new Refusal(200, 'This line is invoiced already', { exists_unfinished: true });
  }
  const { id, estimate, kind } = line;
  // For a line that isn't a bundle the list adds nothing. Invoiced contents are left out, so
  // declining a bundle doesn't touch them.
  for (const one of [line, ...store.list(lines, { estimate, bundle: id, invoice: null })]) {
    store.change(lines, one.id, { status });
  }
  // one of a bundle's lines may be invoiced already, and keeps its status
  const bundle = kind === 'bundle' ? id : line.bundle;
  // Runs after the loop and may correct the status just written: if a bundle is declined while an
  // invoiced line in it is completed, the bundle ends up as completed.
  if (bundle) followContents(store, store.need(lines, bundle));
}

/** Updates a bundle's status from its lines: it is new while one of them is, and declined only if all are. */
export function followContents(store: Store, { id, estimate }: StoredLine): void {
  const contents = store.list(lines, { estimate, bundle: id });
  // The order of this array is the rule, as the first status found among the lines wins. One
  // declined and one completed line give completed.
  const status = [lineStatus.new, lineStatus.completed, lineStatus.declined].find((status) =>
    contents.some((line) => line.status === status),
  );
  store.change(lines, id, { status });
}
