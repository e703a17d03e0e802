import type { ChainReply } from '../../../../server/leads/records';
import type { SaveType, WorkingEstimate } from '../working-estimate.model';
import { isKnown } from './estimate-payload';

/** What the screen after a save tells and offers. */
export interface NavigationInfo {
  /** When the estimate was made: a text of the server's, or milliseconds. */
  dateCreated: string | number;
  estimate_id?: number;
  estimate_no?: string;
  estimate_status_id?: number;
  /** Id of the lead; temporary until the server has it. */
  lead_id: number;
  client_id: number;
  client_name?: string;
  cc_email?: string;
  cc_phone?: string;
  workorder_id?: number;
  workorder_no?: string;
  invoice_id?: number;
  invoice_no?: string;
  totalDue?: number;
  /** The amount that is still to be paid; empty for nothing. */
  payment: number | '';
  /** Set when the save waits on the device. The ids are then those of the cached records. */
  offline?: true;
}

export function navigationInfo(
  { client, dateCreated, calculation }: WorkingEstimate,
  made: ChainReply,
): NavigationInfo {
  const { workorder_id, workorder_no, invoice_id, invoice_no } = made;
  return {
    ...aboutClient(client),
    dateCreated: dateCreated || Date.now(),
    estimate_id: made.estimate_id,
    estimate_no: made.estimate_no,
    estimate_status_id: made.estimate_status_id,
    lead_id: made.lead_id,
    ...(workorder_id && { workorder_id, workorder_no }),
    ...(invoice_id && { invoice_id, invoice_no }),
    totalDue: calculation.totalDue,
    payment: paymentOf(calculation),
  };
}

export function waitingInfo(estimate: WorkingEstimate, type: SaveType): NavigationInfo {
  const { client, leadId, calculation, temporaryId } = estimate;
  return {
    ...aboutClient(client),
    dateCreated: Date.now(),
    estimate_id: isKnown(estimate) ? estimate._id : temporaryId,
    lead_id: leadId,
    ...(type !== 'estimate' && { [`${type}_id`]: temporaryId }),
    payment: paymentOf(calculation),
    offline: true,
  };
}

const aboutClient = ({ _id, name, primaryContact }: WorkingEstimate['client']) => ({
  client_id: _id,
  client_name: name ?? '',
  cc_email: primaryContact?.email ?? undefined,
  cc_phone: primaryContact?.phone ?? undefined,
});

const paymentOf = ({ total = 0, totalPaid = 0 }: WorkingEstimate['calculation']) =>
  total - totalPaid || '';
