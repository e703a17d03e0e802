/*
 * Turns an estimate line into the record that a save or a server draft carries, without changing
 * the line. `itemForBackend` sets the common keys, then spreads the tree data and either the
 * bundle or the cost keys over them, so the order within the returned object matters. A bundle
 * calls it again for its own lines, with the same context and options. Some values, such as
 * `addons` and the vehicles, go into the payload by reference, so changing them there would change
 * the line too.
 */
import { serverPathOf } from '../../offline/queue/save-body';
import type { CrewModel } from '../../company/models/crew.model';
import type { EquipmentSet } from '../../company/models/service-equipment';
import type { ServiceModel } from '../../company/models/service.model';

/** The estimate's data that the payload of a line needs. */
export interface LineContext {
  clientId: number;
  leadId: number;
  /** Whether the server has the estimate. */
  isKnown: boolean;
  /**
   * May give undefined for an id; such a crew is then left out of the payload.
   */
  crew(id: number): CrewModel | undefined;
}

export interface LineOptions {
  /** Whether the estimate is being saved; otherwise the line goes to the server's draft. */
  isSave?: boolean;
  /** Whether the server has the files of saved lines already, so that they aren't named again. */
  skipPreUploaded?: boolean;
}

/**
 * The compiler checks no key by name, so a misspelt one goes unnoticed.
 */
export type LinePayload = Record<string, unknown>;

/**
 * Any falsy value gives way to the fallback, so an accounting code of 0 or '' goes out as '0',
 * while 4010 becomes '4010'.
 */
const textOr = (value: unknown, otherwise: string) => (value ? String(value) : otherwise);
const flag = (value: unknown) => (value ? 1 : 0);

/** Converts a line to the format of the server's drafts and estimates. */
export function itemForBackend(
  line: ServiceModel,
  context: LineContext,
  options: LineOptions = {},
): LinePayload {
  const { isSave, skipPreUploaded } = options;
  const kind = { is_product: line.type === 'product', is_bundle: line.type === 'bundle' };
  // Only matters while the server lacks the estimate: an unselected option then goes out with
  // `service_status` 1 and any other line with 0. Once the estimate is known, the line's own
  // `statusId` is sent instead.
  const isUnselected = line.isOptional && line.optionalType === 'unselected';
  // A file that has a server path and isn't marked new is left out, so saving an old line again
  // gives an empty `files` list.
  const newFiles = line.files.filter((file) => file.isNew || !addressOf(file));
  // `flatMap` drops the ids without a crew: of [4, 9], with only 4 found, one row remains.
  const crews = (line.crewIds ?? []).flatMap((id) => context.crew(id) ?? []);
  const crewRows = crews.map(({ _id, name, fullName, rate }) => ({
    crew_id: _id,
    crew_name: name,
    crew_full_name: fullName,
    crew_rate: rate,
  }));

  // `tempId` and `backupImagesKey` travel with the line beside its `id`. The price of an area is
  // worked out here from its size and cost: 12 at 2.5 gives 30. With no crews, `crew` is null but
  // `crews` is missing altogether.
  return {
    client_id: context.clientId,
    lead_id: context.leadId,
    position: line.position,
    accounting_code: textOr(line.accountingCode, '0'),
    ...kind,
    service: {
      ...kind,
      service_markup: line.markup,
      service_name: line.name,
      service_id: line.serviceId,
      optional: flag(line.isOptional),
      service_status: 0,
    },
    quantity_addons: Number(line.quantity_addons) || 0,
    service_id: line.serviceId,
    id: line._id,
    estimate_service_class_id: line.classId || null,
    suggest_schedule_date: line.scheduleDate,
    service_priority: line.serviceIndex,
    service_name: line.name,
    service_description: line.description ?? '',
    service_price: line.price,
    serviceIndex: line.serviceIndex,
    parentIndex: line.parentIndex,
    is_view_in_pdf: !!line.isViewInPdf,
    cost: line.cost,
    optional: line.isOptional ? '1' : '0',
    ...(line.isOptional && { isOptional: `Opt. ${line.optionalType}` }),
    service_status: context.isKnown ? line.statusId : flag(isUnselected),
    equipments: line.equipments?.length ? line.equipments.map(equipmentPayload) : null,
    quantity: line.quantity,
    quantity_old: line.oldQuantity,
    service_parent_id: null,
    addons: line.addons,
    ...(isSave
      ? { files: newFiles.map((file) => addressOf(file) || file.storedUrl || file.name) }
      : { serviceimages: line.files }),
    ...(!(skipPreUploaded && line._id) && { pre_uploaded_files: newFiles.map(uploadPayload) }),
    areas: (line.areas ?? []).map(({ measure, size, cost, points }) => ({
      area_measure: measure,
      area_size: size,
      cost,
      points,
      price: size * cost,
    })),
    crew: crewRows.length ? crewRows : null,
    ...(crewRows.length && { crews: crewRows }),
    tempId: line.tempId,
    ...(line.backupImagesKey && { backupImagesKey: line.backupImagesKey }),
    ...treePayload(line),
    ...(line.type === 'bundle' ? bundlePayload(line, context, options) : costPayload(line)),
  };
}

/**
 * A bundle gets none of the keys of `costPayload`; those go with its own lines. The same array is
 * sent under two keys. Both are missing if the bundle has no `items`, but an empty list is still
 * sent as one.
 */
function bundlePayload(line: ServiceModel, context: LineContext, options: LineOptions) {
  const items = line.items?.map((own) => itemForBackend(own, context, options));
  return {
    bundle_id: line.serviceId,
    expenses: null,
    ...(items && { bundles_services: items, items }),
  };
}

/**
 * An empty list of expenses is sent as null, just like a missing one.
 */
function costPayload(line: ServiceModel): LinePayload {
  const expenses = line.expenses?.map(({ title, amount }) => ({
    ese_title: title,
    ese_price: amount,
  }));
  return {
    expenses: expenses?.length ? expenses : null,
    expense: line.totalExpense,
    mhr_old: line.mhr || 0,
    total: line.suggested,
    non_taxable: line.nonTaxable,
    company_cost: line.companyCost,
    manHrs: line.manHrs,
    hrs: line.hrs,
    total_crew: line.totalForCrews,
    total_equipment: line.totalForVehicles,
    service_markup_rate: line.markup,
    service_overhead_rate: line.overheadRate,
    service_time: line.time,
    service_travel_time: line.travelTime,
    estimate_service_ti_title: line.TI?.title ?? '',
    tree_inventory_service: !!line.TI?.title,
  };
}

/**
 * Its `cost` replaces the line's own, because it is spread after that. A line without `TI` adds
 * nothing, and keeps its cost.
 */
function treePayload({ TI, tree_inventory }: ServiceModel): LinePayload | undefined {
  if (!TI) return undefined;
  // The zeros come first so that the line's own values win: { ti_cost: 80 } keeps 80, and the
  // other three stay 0.
  const costs = { ti_stump_cost: 0, ti_cost: 0, ties_stump_cost: 0, ties_cost: 0 };
  return { cost: TI.cost, stump: TI.stump, tree_inventory: { ...costs, ...tree_inventory } };
}

/**
 * The keys of `tools` are sent as a list and the whole object as the options. A set without a
 * trailer has no attached id and an empty list of its options.
 */
const equipmentPayload = ({ vehicle, trailer, tools = {} }: EquipmentSet) => ({
  equipment_attach_tool: Object.keys(tools),
  equipment_tools_option: tools,
  equipment_item_id: vehicle?._id,
  equipment_item_option: vehicle?.options ?? [],
  equipment_attach_id: trailer?._id,
  equipment_attach_option: trailer?.options ?? [],
  vehicle,
  trailer,
});

/** The path of a file on the server. A file without one is still on the device, and the save has to wait for it. */
const addressOf = ({ filepath, file }: ServiceModel['files'][number]) =>
  serverPathOf(filepath) || serverPathOf(file);

/**
 * Only the fields named here reach the server, so a new field of a file has to be added.
 * `filepath` goes as it stands, unlike in `files`, where `addressOf` has shortened it to a server
 * path.
 */
const uploadPayload = (file: ServiceModel['files'][number]) => ({
  ext: file.ext,
  file: file.file,
  filepath: file.filepath,
  id: file.id,
  isNew: file.isNew,
  loaded: true,
  name: file.name,
  show_client: file.show_client,
  type: file.type,
  uuid: file.uuid,
  editedUrl: file.editedUrl,
});
