import { newDate } from '../../core/dates';
import { newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import { areIdsEqual, deepClone } from '../../core/records';
import { serverPathOf } from '../../offline/queue/save-body';
import { taxModel } from '../../company/configuration';
import type { TaxModel } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateDraftModel } from '../../company/models/estimate-draft.model';
import type { FileModel } from '../../company/models/file.model';
import type { LeadModel } from '../../company/models/lead.model';
import { hasValue, omitBy } from '../../company/models/raw';
import type { ServiceModel } from '../../company/models/service.model';
import { allLines, setItemIndexes, setItemPositions } from '../lines/line-order';
import { type CompanyTaxes, usualTax } from '../pricing/usual-tax';
import { emailsOf, phonesOf } from '../recipients';
import type {
  EstimateTax,
  EstimateTotals,
  SchemeState,
  StoredEstimate,
  WorkingEstimate,
} from '../working-estimate.model';

/** The company's settings that an estimate begins with. */
export interface CompanyDefaults extends CompanyTaxes {
  brandId: number;
  /** Brands that the company has given up, though clients still bear them. */
  formerBrands: number[];
  taxes: TaxModel[];
}

export function blankEstimate(
  client: ClientModel,
  lead: LeadModel,
  company: CompanyDefaults,
): WorkingEstimate {
  return {
    clientId: client._id,
    leadId: Number(lead._id || lead.tmp_lead_id),
    client,
    lead: withoutClient(lead),
    brandId: (!company.formerBrands.includes(client.brandId) && client.brandId) || company.brandId,
    items: [],
    emails: [],
    phones: [],
    tags: [...lead.tags],
    clientFiles: [],
    estimatePdfFiles: [],
    officeNotes: '',
    crewNotes: '',
    createdAt: newDate({ asFormat: 'yyyy-MM-dd HH:mm' }),
    discount: { total: 0, amount: 0, isPercent: false, comment: '' },
    calculation: { totalServices: 0, totalDue: 0, companyCost: 0, companyProfit: 0 },
    travelTime: 0,
    travelHrs: 0,
    scheme: {},
    ...usualTax(client, lead, company),
  };
}

export function withoutClient(lead: LeadModel): WorkingEstimate['lead'] {
  const { client: _, ...own } = deepClone(lead);
  return own;
}

/** A saved estimate as the server sends it for the editor, or as the device has kept it. */
export type SavedEstimate = Partial<
  Omit<EstimateDraftModel, 'scheme' | 'tax' | 'workorder' | 'invoices'>
> & {
  scheme?: SchemeState;
  tax?: EstimateTax;
  workorder?: WorkingEstimate['workorder'];
  invoices?: WorkingEstimate['invoices'];
  statusId?: number;
  signedAt?: string;
  calculation?: Partial<EstimateTotals>;
  /** The lead and the client as they were when the device cached the estimate. */
  lead?: LeadModel;
  client?: ClientModel;
};

export function savedEstimate(
  saved: SavedEstimate,
  client: ClientModel,
  lead: LeadModel,
  company: CompanyDefaults,
): WorkingEstimate {
  const blank = blankEstimate(client, lead, { ...company, hasLocalTaxes: false });
  const own = omitBy(saved, (value) => !hasValue(value)) as Partial<WorkingEstimate>;
  return {
    ...blank,
    taxByLocation: false,
    ...own,
    clientId: blank.clientId,
    leadId: blank.leadId,
    client,
    lead: blank.lead,
    brandId: own.brandId || blank.brandId,
    discount: { ...blank.discount, ...own.discount },
    calculation: { ...blank.calculation, ...own.calculation },
  };
}

/** Reads the cached record of an estimate that was listed, or whose save waits for the network. */
export function storedEstimate(copy: StoredEstimate): SavedEstimate {
  const { files, scheme, schemeState, tax, ...own } = deepClone(copy);
  const projectFileData = { entityType: 'estimate', entityId: own._id };
  return {
    ...(own as SavedEstimate),
    files,
    clientFiles: files.map((file) => ({ filepath: file.file, projectFileData, ...file })),
    scheme: schemeState ?? (scheme ? { result: scheme } : {}),
    tax: {
      isInclude: !!tax.isInclude,
      ...(tax.isAssumed && { isAssumed: true }),
      ...taxModel(tax.name ?? '', tax.value, tax.rate),
    },
  };
}

/**
 * Applies a queued save to a saved estimate. The save names only the new files of its lines, so all else that the
 * office has added to the lines stays. `copy`: the cached record of that save, which knows more of new files.
 */
export function withChanges(
  saved: SavedEstimate,
  changed: SavedEstimate,
  copy?: Pick<StoredEstimate, 'items'>,
): SavedEstimate {
  const { brandId, officeNotes, crewNotes, tags, discount, tax, scheme, items = [] } = changed;
  const lines = allLines(saved.items ?? []);
  const copies = allLines(copy?.items ?? []);
  const joined = (line: ServiceModel): ServiceModel => {
    const isIt = (other: ServiceModel) =>
      line._id ? other._id === line._id : !!line.tempId && other.tempId === line.tempId;
    const known = lines.find(isIt);
    const picked = copies.find(isIt)?.files.filter(({ isNew }) => isNew) ?? [];
    const saved = known?.files ?? [];
    const isAdded = (file: MediaFile) => !saved.some((one) => isSameFile(one, file));
    const files = [...saved, ...line.files.filter(isAdded)];
    return {
      ...known,
      ...line,
      // a save doesn't contain this flag
      is_additional_work: known?.is_additional_work ?? line.is_additional_work,
      files: [...files, ...picked.filter((file) => !files.some((it) => isSameFile(it, file)))],
      ...(line.items && { items: line.items.map(joined) }),
    };
  };
  return {
    ...saved,
    brandId,
    officeNotes,
    crewNotes,
    tags,
    discount,
    tax,
    ...(scheme?.result && { scheme }),
    items: items.map(joined),
  };
}

const isSameFile = (one: MediaFile, other: MediaFile) =>
  (!!one.uuid && one.uuid === other.uuid) || (!!one.filepath && one.filepath === other.filepath);

/** Fills in what an opened estimate lacks for the editor, from its client, its lead and the company. */
export function completeEstimate(estimate: WorkingEstimate, company: CompanyDefaults): void {
  const { client, lead, tax } = estimate;
  const usual = usualTax(client, lead, company);
  const isKnown = [...company.taxes, usual.tax].some(
    ({ name, value }) => name === tax.name && value === tax.value,
  );
  // the company has given up the tax since
  if (!estimate._id && !estimate.taxByLocation && !isKnown) Object.assign(estimate, usual);

  const contacts = client.contacts ?? [];
  lead.projectContact ??= contacts.find(({ _id }) => areIdsEqual(_id, lead.projectContactId));
  estimate.emails = emailsOf(estimate);
  estimate.phones = phonesOf(estimate);

  estimate.clientFiles = [...missingFiles(lead, estimate.clientFiles), ...estimate.clientFiles];
  setItemIndexes(estimate.items);
  setItemPositions(estimate.items);
}

/**
 * Removes files of the lead that were on the device alone and no longer wait there, by the `uuid`s of those that do. The
 * server lists them under other keys, so the lead's record brings them once more.
 */
export function dropSentFiles(estimate: WorkingEstimate, waiting: string[]): void {
  const isSent = (file: FileModel) =>
    file.projectFileData?.entityType === 'lead' && !pathOf(file) && !waiting.includes(file.uuid!);
  estimate.clientFiles = estimate.clientFiles.filter((file) => !isSent(file));
}

/** The lead's files that the estimate doesn't show yet. */
function missingFiles(
  { _id: entityId, files }: Pick<LeadModel, '_id' | 'files'>,
  shown: FileModel[],
): FileModel[] {
  // a lead that waits on the device doesn't say it of its files
  const projectFileData = { entityType: 'lead', entityId };
  const galleryActions = {
    allowHide: false,
    allowDelete: true,
    allowEditing: true,
    allowDownload: true,
  };
  return files
    .map((file) => (typeof file === 'string' ? { uuid: newFileKey(), file, filepath: file } : file))
    .filter((file) => !shown.some((one) => keyOf(one) === keyOf(file)))
    .map((file) => ({ projectFileData, ...file, galleryActions }));
}

/** Tells a file from others: a draft has its whole address where the lead has the path alone. */
const keyOf = (file: FileModel) => pathOf(file) || file.file;

const pathOf = ({ file, filepath }: FileModel) => serverPathOf(filepath) || serverPathOf(file);
