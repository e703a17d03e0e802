import { isTemporaryId } from '../../core/records';
import { snapshot } from '../../offline/queue/offline-request';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import type { PersonModel } from '../../company/models/person.model';
import type { ServiceModel } from '../../company/models/service.model';
import { getTeamRequirement, WorkorderModel } from '../../company/models/workorder.model';
import type { StoredEstimate, WorkingEstimate } from '../working-estimate.model';
import { isKnown } from './estimate-payload';
import type { LineContext } from './item-for-backend';
import { isDeclined, savedSums } from './saved-sums';

interface Circumstances {
  /** Id of the estimate; temporary until the server has it. */
  id: number;
  /** What the device knew of the estimate before the save. */
  before?: Partial<EstimateModel>;
  /** The user who saves the estimate. */
  user: PersonModel;
  /** The status for an estimate that is new. */
  status: { id: number; confirmed: boolean };
  /** The present time in the company's time zone. */
  now: string;
  crew: LineContext['crew'];
}

/** The cached record of an estimate after a save. An older one keeps its number, status, date and estimator. */
export function waitingEstimate(
  estimate: WorkingEstimate,
  { id, before, user, status, now, crew }: Circumstances,
): StoredEstimate {
  const { calculation, discountTotal, taxTotal } = savedSums(estimate);
  const { scheme, clientFiles, tax, discount, items } = estimate;
  const isUpdate = isKnown(estimate);
  const saved = (line: ServiceModel): ServiceModel => ({
    ...line,
    crews: (line.crewIds ?? []).flatMap((one) => crew(one) ?? []),
    statusId: isUpdate ? line.statusId : Number(isDeclined(line)),
    ...(line.items && { items: line.items.map(saved) }),
  });
  return snapshot({
    clientPayments: [],
    crews: [],
    reviewDate: '',
    ...before,
    ...estimate,
    _id: id,
    no: before?.no ?? '',
    dateCreated: before?.dateCreated ?? now,
    statusId: before?.statusId ?? status.id,
    statuses: before?.statuses ?? { confirmed: status.confirmed ? '1' : '0' },
    reasonStatusId: before?.reasonStatusId ?? 0,
    estimator: before?.estimator ?? estimate.estimator ?? user,
    items: items.map(saved),
    calculation,
    discount: { ...discount, total: discountTotal },
    tax: { ...tax, rate: tax.rate ?? 1 + tax.value / 100, total: taxTotal },
    scheme: scheme.result,
    schemeState: scheme,
    files: clientFiles,
  } as StoredEstimate);
}

/** The cached record of the work order that a save will make. */
export function waitingWorkorder(
  estimate: StoredEstimate,
  { id, status, now }: { id: number; status?: { id: number; name: string }; now: string },
): WorkorderModel {
  const { lead, client, calculation, estimator, crewNotes, officeNotes, estimatePdfFiles } =
    estimate;
  const { _id: leadId = 0, address, city, state } = lead ?? {};
  const no = isTemporaryId(leadId) ? '' : `${leadId}-W`;
  return {
    _id: id,
    no,
    workorderNo: no,
    dateCreated: now,
    daysFromCreation: 0,
    leadId,
    address: address ?? '',
    city: city ?? '',
    state: state ?? '',
    statusId: status?.id ?? 1,
    status: { woStatusId: status?.id, woStatusName: status?.name },
    crewNotes,
    officeNotes,
    requireStartForm: false,
    requireFinishForm: false,
    files: [],
    workorderPdfFiles: estimatePdfFiles,
    schedules: [],
    estimator,
    client,
    lead,
    estimate,
    totalDue: calculation.totalDue,
    teamRequirements: getTeamRequirement({ estimate }),
  };
}

/** The cached record of the invoice that a save will make. Its id is temporary, whatever the estimate's is. */
export function waitingInvoice(
  estimate: StoredEstimate,
  { id, statusId, now }: { id: number; statusId: number; now: string },
): InvoiceModel {
  const { lead, client, calculation, estimator, discount, tax, items } = estimate;
  return {
    // its number comes from the server
    _id: id,
    no: '',
    estimateId: estimate._id,
    dateCreated: now,
    statusId,
    lead,
    client,
    estimate,
    estimator,
    items,
    discount,
    tax,
    calculation,
    totalForList: calculation.total,
    totalDue: calculation.totalDue,
    phoneForList: client?.primaryContact?.phone ?? undefined,
    lastEmail: [],
    invoicePdfFiles: estimate.estimatePdfFiles,
  };
}
