import { newFileKey } from '../../core/files';
import { newDate } from '../../core/dates';
import { areIdsEqual, deepClone, isTemporaryId, newTemporaryId } from '../../core/records';
import type { TaxModel } from '../../signin/configuration.model';
import type { ClientModel } from '../../signin/models/client.model';
import type { EstimateDraftModel } from '../../signin/models/estimate-draft.model';
import type { EstimateModel } from '../../signin/models/estimate.model';
import type { FileModel } from '../../signin/models/file.model';
import type { LeadModel } from '../../signin/models/lead.model';
import { hasValue, omitBy } from '../../signin/models/raw';
import { allLines, setItemIndexes, setItemPositions } from '../lines/line-order';
import type { EstimateTotals, WorkingEstimate } from '../working-estimate.model';

/** What the company's configuration says for a new estimate. */
export interface CompanyDefaults {
  brandId: number;
  tax: TaxModel | null;
  hasTax(name: string): boolean;
}

export function blankEstimate(
  client: ClientModel,
  lead: LeadModel,
  company: CompanyDefaults,
): WorkingEstimate {
  const { client: _, ...own } = deepClone(lead);
  const local = client.tax ? undefined : lead.locationTax;
  const tax = client.tax ?? local ?? company.tax ?? { name: '', title: '', value: 0 };
  return {
    clientId: client._id,
    leadId: Number(lead._id || lead.tmp_lead_id),
    client,
    lead: own,
    brandId: client.brandId || company.brandId,
    ...{ items: [], emails: [], phones: [], tags: [...lead.tags] },
    ...{ clientFiles: [], estimatePdfFiles: [] },
    ...{ officeNotes: '', crewNotes: '' },
    createdAt: newDate({ asFormat: 'yyyy-MM-dd HH:mm' }),
    discount: { total: 0, amount: 0, isPercent: false, comment: '' },
    tax: { ...tax, isInclude: false },
    calculation: { totalServices: 0, totalDue: 0, companyCost: 0, companyProfit: 0 },
    ...{ taxByLocation: !!local, travelTime: 0, travelHrs: 0, scheme: {} },
    isOfflineLead: isTemporaryId(lead._id),
    createdOffline: true,
  };
}

/** A saved estimate or a draft, as the server sends it or as the device has kept it. */
export type Stored =
  | Partial<WorkingEstimate>
  | (Partial<EstimateDraftModel> & { calculation?: Partial<EstimateTotals> });

/** Makes it ready for the editor: what it lacks comes from its client, its lead and the company. */
export function openedEstimate(
  stored: Stored,
  client: ClientModel,
  lead: LeadModel,
  company: CompanyDefaults,
): WorkingEstimate {
  const blank = blankEstimate(client, lead, company);
  const own = omitBy(stored, (value) => !hasValue(value)) as Partial<WorkingEstimate>;
  const estimate: WorkingEstimate = {
    ...blank,
    ...own,
    ...{ clientId: blank.clientId, leadId: blank.leadId },
    brandId: own.brandId || blank.brandId,
    discount: { ...blank.discount, ...own.discount },
    calculation: { ...blank.calculation, ...own.calculation },
    tags: own.tags?.length ? own.tags : blank.tags,
    createdOffline: !!own.createdOffline,
  };
  const { tax, taxByLocation, _id } = estimate;
  if (!_id && !taxByLocation && !company.hasTax(tax.name)) {
    estimate.tax = { ...(company.tax ?? tax), isInclude: tax.isInclude };
  }
  fillContact(estimate);
  estimate.clientFiles = [...leadFiles(lead, estimate.clientFiles), ...estimate.clientFiles];
  for (const line of allLines(estimate.items)) {
    if (!line._id) line.tempId ??= newTemporaryId();
  }
  setItemIndexes(estimate.items);
  setItemPositions(estimate.items);
  return estimate;
}

/** Who gets the estimate, as long as nobody has been chosen. */
export function fillContact(estimate: WorkingEstimate): void {
  const { lead, client } = estimate;
  const contacts = client.contacts ?? [];
  lead.projectContact ??= contacts.find(({ _id }) => areIdsEqual(_id, lead.projectContactId));
  const [chosen, primary] = [lead.projectContact, client.primaryContact];
  if (!estimate.emails.length && primary?.email) estimate.emails = [chosen?.email || primary.email];
  if (!estimate.phones.length && primary?.phone) estimate.phones = [chosen?.phone || primary.phone];
}

const galleryActions = {
  ...{ allowHide: false, allowDelete: true, allowEditing: true, allowDownload: true },
};

/** The lead's files that the estimate doesn't show yet. */
function leadFiles({ files }: LeadModel, shown: FileModel[]): FileModel[] {
  const all = files.map((file) =>
    typeof file === 'string' ? { uuid: newFileKey(), file, filepath: file } : file,
  );
  return all
    .filter(({ file }) => !shown.some((one) => one.file === file))
    .map((file) => ({ ...file, galleryActions }));
}

/** The device's copy of a saved estimate, or of one whose save waits for the network. */
export const storedEstimate = (copy: EstimateModel): Stored => ({
  ...(deepClone(copy) as unknown as Stored),
  clientFiles: copy.files,
  scheme: copy.scheme ? { result: copy.scheme } : {},
});
