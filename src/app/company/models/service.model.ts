import type { Line, LineAddon } from '../../../../server/estimates/records';
import type { FileRow } from '../../../../server/media/records';
import type { CatalogueItem, Crew } from '../../../../server/company/records';
import { newFileKey } from '../../core/files';
import { isRecord } from '../../core/records';
import type { MediaFile } from '../../core/media-file';
import type { ItemType } from '../configuration.model';
import { CrewModel, getFormattedCrew } from './crew.model';
import { clearUndefined, isFlagSet, toArray, parseList, Raw } from './raw';
import { createImageFromNewBackendResponse, fullAddress } from './server-image';
import {
  Attachment,
  attachedEquipment,
  EquipmentSet,
  getFormattedServiceEquipment,
  RawEquipment,
  TransportLookup,
} from './service-equipment';

/**
 * A priced line of work or goods: a service, a product or a bundle of the catalogue, or a line of a lead, an estimate,
 * an invoice or a job. Kept on the device as JSON.
 */
export interface ServiceModel {
  /** Id of the line; an item of the catalogue has none. */
  _id?: number;
  /** Id of the estimate that has the line. */
  estimateId?: number;
  /** Id of the catalogue item. */
  serviceId?: number;
  type: ItemType;
  name: string;
  description?: string;
  accountingCode?: string;
  categoryId?: number;
  classId?: number;
  class?: { id: number; name: string; integrationId: number | null; active: unknown };
  /** Position of the line on the estimate, or in its bundle. */
  position?: number;
  serviceIndex?: number;
  parentIndex?: number | null;
  parentId?: number;
  priority?: number;
  /** Status of the line: 0 new, 1 declined, 2 completed. */
  statusId?: number;
  isOptional: boolean;
  optionalType?: 'selected' | 'unselected';
  /** Whether a field worker has added the line. */
  is_additional_work: boolean;
  invoiceId?: number;
  scheduleDate?: string;

  // money
  cost?: number;
  price?: number;
  quantity?: number;
  oldQuantity?: number;
  nonTaxable?: boolean;
  /** Markup in per cent of `companyCost`. */
  markup?: number;
  companyCost: number;
  /** Price that results from the markup and the company's cost. */
  suggested?: number;
  /** Overhead for each man-hour. */
  overheadRate: number;
  /** Price of a man-hour. */
  mhr: number;
  expenses: { title: string; amount: number }[];
  areas: { measure: string; size: number; cost: number; points: unknown[] }[];
  addons?: LineAddon[];
  quantity_addons: number;
  // the estimate's pricing fills these
  totalForCrews: number;
  totalForCalculation: number;
  totalForVehicles: number;
  totalExpense: number;

  // work
  /** Hours of work. */
  time: number;
  travelTime: number;
  hrs: number;
  manHrs: number;
  crews: CrewModel[];
  crewIds: number[];
  defaultCrews?: number[] | string;
  attachments: Attachment[];
  equipments: EquipmentSet[];

  files: MediaFile[];
  isViewInPdf?: boolean;
  /** Lines of a bundle; other lines have none. */
  items?: ServiceModel[];

  // while an estimate is edited
  /** Identifies a line that the app has added, before and after the server gives it an `_id`. */
  tempId?: number;
  /** Whether the line has just been added from the catalogue, and the user hasn't kept it yet. */
  isNewItem?: boolean;
  /** Whether the user has typed the travel time, so that it no longer follows the hours. */
  travelLock?: boolean;
  totalForAreas?: number;
  totalForAddons?: number;
  /** Server paths of `files`. */
  images?: string[];
  /** Key under which the device stores the line's new pictures. */
  backupImagesKey?: string;

  // in the catalogue
  favouriteIcon?: string;
  favouriteShortcut?: string;
  isFavourite?: boolean;
  isCollapsed?: boolean;
  /** Whether the company no longer sells the item. */
  _disabled?: boolean;
  integrationId?: number;
  lastIntegrationSyncResult?: string | null;
  lastIntegrationTimeLog?: string | null;

  // made from a tree of the inventory
  tree_inventory?: Raw<TreeInventory>;
  TI?: {
    title: string;
    number: string;
    priority: string;
    cost: number;
    stump: number;
    dbh: string;
    treeSpecies: number;
    workTypes: number[];
    workTypesString: string;
  };
}

type TreeInventory = NonNullable<Line['tree_inventory']>;

/**
 * A record that a line can be made from: an item of the catalogue, a line of an estimate, or what the app itself has
 * saved.
 */
export type RawService = {
  [Key in Exclude<keyof CatalogueItem | keyof Line, 'service'>]?:
    | (Key extends keyof CatalogueItem ? Raw<CatalogueItem[Key]> : never)
    | (Key extends keyof Line ? Raw<Line[Key]> : never)
    | null;
} & {
  /** The catalogue item that the line was made from. */
  service?: RawService | null;
  name?: string | null;
  qty?: number | null;
  service_quantity?: number | null;
  services_crew?: (Raw<Crew> & { crew?: Raw<Crew> | null; crew_user_id?: number | null })[] | null;
  service_crew?: number[] | null;
  equipments?: RawEquipment[] | null;
  pre_uploaded_files?: RawUpload[] | null;
  serviceimages?: MediaFile[] | null;
  bundle?: { estimate_service?: RawService | null }[] | null;
  bundle_records?: RawService[] | string | null;
  bundles_services?: RawService[] | null;
};

/** The server's answer to an upload, or what the app has saved of it. */
type RawUpload = Raw<FileRow> & Partial<MediaFile>;

/** What a formatter of lines needs beside the record: the company's address, and its vehicles and trailers. */
export interface ServiceContext {
  config: { url: () => string };
  transport: TransportLookup;
}

/** Fields in which a line may differ from its catalogue item: the item's don't replace them. */
const own = new Set([
  'is_view_in_pdf',
  'service_status',
  'service_id',
  'service_description',
  'cost',
  'optional',
  'service_markup',
  'non_taxable',
  'accounting_code',
  'addons',
]);

/** Merges a line with its catalogue item, whose fields replace all of the line's but those in `own`. */
function withItem(line: RawService, item: RawService): RawService {
  const all: Record<string, unknown> = { ...line };
  for (const key of Object.keys(item) as (keyof RawService)[]) {
    if (!own.has(key)) all[key] = item[key];
  }
  return all;
}

/** Reads a service, product or bundle. `shown` lists the paths of the files that the client sees. */
export function getFormattedService(
  line: RawService,
  context: ServiceContext,
  shown?: string[],
): ServiceModel {
  const { service } = line;
  const raw = service ? withItem(line, service) : line;
  const companyCost = Number(raw.company_cost ?? undefined);
  const markup = Number(raw.service_markup || raw.service_markup_rate);
  const flag = (key: keyof RawService) => (key in raw ? isFlagSet(raw[key]) : undefined);

  return clearUndefined<ServiceModel>({
    _id: Number(raw.id) || undefined,
    estimateId: Number(raw.estimate_id) || undefined,
    serviceId: Number(raw.service_id),
    type: isFlagSet(raw.is_product) ? 'product' : isFlagSet(raw.is_bundle) ? 'bundle' : 'service',
    name: String(raw.estimate_service_ti_title || raw.name || raw.service_name || ''),
    description: raw.service_description || service?.service_description || '',
    accountingCode: raw.accounting_code ?? undefined,
    categoryId: Number(raw.category_id),
    classId: Number(raw.service_class_id || raw.estimate_service_class_id),
    class: classOf(raw),
    position: raw.position ?? undefined,
    serviceIndex: raw.serviceIndex ?? undefined,
    parentIndex: raw.parentIndex,
    parentId: Number(raw.service_parent_id),
    priority: Number(raw.service_priority),
    statusId: Number(raw.service_status),
    isOptional: isFlagSet(raw.optional) || Number(raw.optional) === 2,
    optionalType: optionalType(raw),
    is_additional_work: isFlagSet(raw.is_additional_work),
    invoiceId: Number(raw.invoice_id || raw.parent_invoice_id) || undefined,
    scheduleDate: raw.suggest_schedule_date || undefined,

    cost: Number(raw.cost),
    price: Number(raw.service_price ?? raw.cost),
    quantity: Number(raw.quantity ?? raw.service_quantity ?? raw.qty ?? 1),
    oldQuantity: raw.quantity_old ?? undefined,
    nonTaxable: flag('non_taxable'),
    markup,
    companyCost: cents(raw.company_cost),
    suggested: companyCost * (1 + Number(raw.service_markup ?? undefined) / 100),
    overheadRate: Number(raw.service_overhead_rate) || 0,
    mhr: cents(raw.mhr),
    expenses: toArray(raw.expenses).map((expense) => ({
      title: expense.ese_title ?? '',
      amount: Number(expense.ese_price),
    })),
    areas: toArray(raw.areas).map((area) => ({
      measure: area.area_measure ?? '',
      size: Number(area.area_size),
      cost: Number(area.cost),
      points: area.points ?? [],
    })),
    addons: (raw.addons as LineAddon[] | null) ?? undefined,
    quantity_addons: Number(raw.quantity_addons) || 1,
    totalForCrews: 0,
    totalForCalculation: 0,
    totalForVehicles: 0,
    totalExpense: 0,

    time: Number(raw.service_time) || 0,
    travelTime: Number(raw.service_travel_time) || 0,
    hrs: 0,
    manHrs: cents(raw.manHrs),
    ...crewsOf(raw),
    defaultCrews: raw.service_default_crews ?? undefined,
    attachments: parseList(raw.service_attachments),
    equipments: equipmentsOf(raw, context),

    files: filesOf(raw, context.config.url(), shown),
    isViewInPdf: flag('is_view_in_pdf'),
    items: contentsOf(raw)?.map((item) => getFormattedService(item, context, shown)),
    tempId: Number(raw.tempId) || undefined,
    backupImagesKey: raw.backupImagesKey || undefined,

    favouriteIcon: raw.service_favourite_icon ?? undefined,
    favouriteShortcut: raw.favouriteShortcut ?? undefined,
    isFavourite: flag('service_is_favourite'),
    isCollapsed: flag('service_is_collapsed'),
    _disabled: flag('_disabled'),
    integrationId: Number(raw.service_integration_id),
    lastIntegrationSyncResult: raw.service_last_integration_sync_result,
    lastIntegrationTimeLog: raw.service_last_integration_time_log,

    tree_inventory: raw.tree_inventory || undefined,
    TI: treeOf(raw.tree_inventory),
  });
}

const cents = (amount: unknown) => Number((Number(amount) || 0).toFixed(2));

function classOf({ classes }: RawService): ServiceModel['class'] {
  if (!classes) return undefined;
  return {
    id: Number(classes.class_id),
    name: classes.class_name ?? '',
    integrationId: classes.class_integration_id ?? null,
    active: classes.class_active,
  };
}

function optionalType({ service, optional, service_status }: RawService) {
  if (service && isFlagSet(optional) && isFlagSet(service_status)) return 'unselected';
  if (isFlagSet(service ? service.optional : optional)) return 'selected';
  return !service && Number(optional) === 2 ? 'unselected' : undefined;
}

/** What a line shows of its tree. */
export function treeOf(tree: RawService['tree_inventory']): ServiceModel['TI'] {
  const workTypes = tree?.tree_inventory_work_types;
  if (!tree || !workTypes) return undefined;
  return {
    title: tree.estimate_service_ti_title ?? '',
    number: tree.ties_number ?? '',
    priority: tree.ties_priority || 'medium',
    cost: Number(tree.ties_cost) || 0,
    stump: Number(tree.ties_stump_cost) || 0,
    dbh: tree.ties_size ?? '',
    treeSpecies: Number(tree.ties_type) || 0,
    // the app itself saves their ids
    workTypes: workTypes.map((type) =>
      Number(isRecord(type) ? (type as (typeof workTypes)[0]).work_type?.ip_id : type),
    ),
    workTypesString: tree.work_types_string ?? '',
  };
}

function crewsOf(raw: RawService): Pick<ServiceModel, 'crews' | 'crewIds'> {
  const named = raw.services_crew;
  const crews = (named ? named.map((one) => one.crew || one) : toArray(raw.crews)).map(
    getFormattedCrew,
  );
  const crewIds = named
    ? named.map((one) => Number(one.crew?.crew_id || one.crew_user_id))
    : crews.map(({ _id }) => _id);
  return { crews, crewIds: raw.service_crew || crewIds };
}

function equipmentsOf(raw: RawService, { transport }: ServiceContext): EquipmentSet[] {
  if (raw.equipments)
    return raw.equipments.flatMap((set) => getFormattedServiceEquipment(set) ?? []);
  return parseList<Attachment>(raw.service_attachments).map((attachment) =>
    attachedEquipment(attachment, transport),
  );
}

function filesOf(raw: RawService, companyUrl: string, shown?: string[]): MediaFile[] {
  if (raw.serviceimages) return raw.serviceimages;
  // a line that the app has saved names the paths of its uploads here
  const stored = toArray(raw.files).filter(isRecord) as RawUpload[];
  const uploaded = raw.pre_uploaded_files?.map(uploadedFile);
  if (!shown) {
    return uploaded ?? stored.map((file) => createImageFromNewBackendResponse(file, companyUrl));
  }
  return [
    ...(uploaded ?? []),
    ...stored.map((file) => ({
      filepath: file.full_path ?? '',
      show_client: shown.includes(file.full_path ?? ''),
      file: fullAddress(file.full_path, companyUrl),
      ext: file.extension ?? '',
      uuid: file.uuid || newFileKey(),
      id: file.id ?? undefined,
      type: file.mime_type || file.type || '',
      name: file.original_filename || file.name || '',
    })),
  ];
}

function uploadedFile(file: RawUpload): MediaFile {
  return {
    filepath: file.filepath ?? '',
    show_client: file.show_client ?? true,
    file: file.url || file.file,
    ext: file.extension || file.ext || '',
    uuid: file.uuid || newFileKey(),
    id: file.id ?? undefined,
    name: file.original_filename || file.name || '',
    isNew: true,
  };
}

/** Finds the lines of a bundle, whose place depends on where the bundle comes from. */
function contentsOf(raw: RawService): RawService[] | undefined {
  if (Array.isArray(raw.bundles_services)) return raw.bundles_services;
  if ('bundle_records' in raw) return parseList(raw.bundle_records);
  if (raw.bundle?.length) return raw.bundle.flatMap((one) => one.estimate_service || []);
  return undefined;
}
