/** An estimate's lines in the form in which replies contain them, equal in all records. */
import { flag, type Reader } from '../core/domain.ts';
import type { Path } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { invoiceNo } from '../leads/project.ts';
import { fileRows } from '../media/files.ts';
import type { FileRow } from '../media/records.ts';
import { crewRow, crewTypes, transport, transportRow } from '../company/catalogue.ts';
import { company } from '../company/company.ts';
import type { ClassNode } from '../company/records.ts';
import { invoices } from '../clients/invoices/tables.ts';
import type { Equipment, Line } from './records.ts';
import { sumOf } from './sums.ts';
import {
  type EquipmentSet,
  lines,
  lineStatus,
  type StoredEstimate,
  type StoredLine,
} from './tables.ts';

export const shownPaths = (files: FileRow[]): Path[] =>
  files.filter(({ checked }) => checked).map(({ filepath }) => filepath);

/** All lines, each bundle followed by its own lines. */
export const flatLines = (tree: Line[]): Line[] =>
  tree.flatMap((line) => [line, ...(line.items ?? [])]);

/** The lines of an estimate without the bundles that contain them, in the order in which they are shown. */
export function singleLines(store: Store, estimate: number): StoredLine[] {
  const all = store.list(lines, { estimate }).sort((one, other) => one.order - other.order);
  const contentsOf = (line: StoredLine) => all.filter(({ bundle }) => bundle === line.id);
  return all
    .filter(({ bundle }) => !bundle)
    .flatMap((line) => (line.kind === 'bundle' ? contentsOf(line) : line));
}

function equipmentRow(store: Store, set: EquipmentSet): Equipment {
  // An id that is null or no longer in the catalogue gives undefined, which the defaults turn into
  // null. The row then has no vehicle or trailer, but still shows the stored options.
  const [vehicle = null, trailer = null] = [set.vehicle, set.trailer].map((id) => {
    const machine = store.get(transport, id ?? 0);
    return machine && transportRow(machine);
  });
  return {
    name: vehicle?.vehicle_name ?? '',
    equipment: vehicle,
    equipment_item_id: vehicle?.vehicle_id ?? null,
    equipment_item_option: set.vehicleOptions,
    attachment: trailer,
    equipment_attach_id: trailer?.vehicle_id ?? null,
    equipment_attach_option: set.trailerOptions,
    equipment_tools_option: set.tools,
  };
}

function classRow(store: Store, id: number | null): Line['classes'] {
  // Classes form a tree, so it is flattened first, each node before its children; a class at any
  // depth can be found by its id.
  const all = (nodes: ClassNode[]): ClassNode[] => nodes.flatMap((n) => [n, ...all(n.children)]);
  const found = all(company(store).classes).find((node) => node.id === id);
  if (!found) return null;
  return {
    class_id: found.id,
    class_name: found.text,
    class_integration_id: null,
    class_active: found.active,
  };
}

/** Total price of the lines in a bundle; declined ones cost nothing. */
export const priceOf = (contents: Line[]): number =>
  sumOf(
    contents
      .filter(({ service_status }) => service_status !== lineStatus.declined)
      .map(({ service_price }) => service_price),
  );

/**
 * The position counts through all lines of the estimate, while serviceIndex counts among the lines
 * of one level. The parentIndex is the serviceIndex of the bundle around a line, or null at the
 * top.
 */
type Position = Pick<Line, 'position' | 'serviceIndex' | 'parentIndex'>;

export function lineRow(
  { store, web }: Reader,
  lead: number,
  line: StoredLine,
  at: Position,
): Line {
  const { id, kept, status } = line;
  const invoice = store.get(invoices, line.invoice ?? 0);
  const files = fileRows(store, { kind: 'line', id }, web);
  // Goes into the row twice, nested as service and spread flat, which matches sentLine: it reads
  // the flat fields first and the nested ones as a fallback.
  const service = {
    service_id: line.item,
    service_name: line.name,
    is_product: flag(line.kind === 'product'),
    is_bundle: flag(line.kind === 'bundle'),
    service_markup: kept.service_markup_rate,
    optional: flag(line.optional),
    service_status: status,
  };
  // Reaches the reply for optional lines only; the others get an empty text.
  const choice = status === lineStatus.declined ? 'Opt. unselected' : 'Opt. selected';
  return {
    id,
    estimate_id: line.estimate,
    service,
    ...service,
    ...at,
    ...kept,
    service_description: line.description,
    job_service_description: line.description,
    job_estimate_service_ti_title: kept.estimate_service_ti_title,
    service_price: line.price,
    cost: line.unitPrice,
    quantity: line.quantity,
    isOptional: line.optional ? choice : '',
    non_taxable: line.nonTaxable,
    service_priority: at.serviceIndex,
    service_parent_id: line.bundle,
    suggest_schedule_date: line.suggested,
    estimate_service_class_id: line.class,
    classes: classRow(store, line.class),
    crews: line.crews.flatMap((crew) => store.get(crewTypes, crew) ?? []).map(crewRow),
    equipments: line.equipment.map((set) => equipmentRow(store, set)),
    files,
    invoice_pdf_files: shownPaths(files),
    invoice_id: line.invoice,
    parent_invoice_id: line.invoice,
    invoice_no: invoice ? invoiceNo(lead, invoice.part) : null,
    ...(line.tempId && { tempId: line.tempId }),
    ...(line.heldPictures && { backupImagesKey: line.heldPictures }),
  };
}

export function lineRows(reader: Reader, estimate: StoredEstimate): Line[] {
  const all = reader.store
    .list(lines, { estimate: estimate.id })
    .sort((one, other) => one.order - other.order);
  // Shared by all levels of the recursion below, so that the numbers run on from a bundle into its
  // contents and out again.
  let position = 0;
  const listIn = (bundle: number | null, parentIndex: number | null): Line[] =>
    all
      .filter((line) => line.bundle === bundle)
      .map((line, serviceIndex) => {
        // Must be taken before the contents are listed, so that a bundle is numbered ahead of
        // them. A bundle with two lines, then a service, get positions 0, 1, 2, 3, with
        // serviceIndex 0, 0, 1, 1 and parentIndex null, 0, 0, null.
        const at = { position: position++, serviceIndex, parentIndex };
        const row = lineRow(reader, estimate.lead, line, at);
        // Without the items key, which is how someLines tells a plain line from a bundle.
        if (line.kind !== 'bundle') return row;
        const contents = listIn(line.id, serviceIndex);
        // Both names hold the same array. The price of the bundle is still the stored one here.
        return { ...row, bundles_services: contents, items: contents };
      });
  return listIn(null, null);
}

/**
 * The `wanted` lines, within their bundles and with their old positions. The price of a bundle is that of its remaining
 * lines.
 */
export function someLines(tree: Line[], wanted: (line: Line) => boolean): Line[] {
  return tree.flatMap((line) => {
    // The test is put to plain lines and to contents, not to a bundle itself, which stays as long
    // as one of its lines does.
    if (!line.items) return wanted(line) ? line : [];
    const contents = line.items.filter(wanted);
    // With lines of 100, 50 and 30 of which the 50 isn't wanted, the bundle costs 130, or 100 if
    // the 30 is declined. The new price goes into a copy, so the given tree keeps its own.
    const service_price = priceOf(contents);
    return contents.length
      ? { ...line, service_price, bundles_services: contents, items: contents }
      : [];
  });
}
