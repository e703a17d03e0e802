/*
 * Works out which record of a project receives new files at a given stage, and with which request
 * and file types. There are two degrees of refusal: undefined leaves no target at all, while
 * canAdd set to false keeps the target but stops uploads to it. Temporary ids and the connection
 * decide between them.
 */
import { areIdsEqual, isTemporaryId } from '../../../core/records';
import type { AllowedFileTypes } from '../../../media/photos/photo-list';
import type { UploadRequest } from '../../../offline/queue/sync-endpoints';
import type { Project, ProjectStage } from '../project.model';

/** The record of a stage that gets new files, and how they are uploaded. */
export interface FilesTarget {
  stage: ProjectStage;
  /**
   * Id of the stage's own record, such as the work order.
   */
  id: number;
  /**
   * Id of the lead, which stands for the whole project; a late answer is matched to the open
   * project by it.
   */
  projectId: number;
  request: UploadRequest;
  allowed: AllowedFileTypes;
  /** Whether the record is known well enough to get files now. */
  canAdd: boolean;
}

/** The record of a stage that gets new files; undefined if they couldn't reach the server, which hides the files. */
export function filesTarget(
  { client, lead, estimate, workorder, invoices }: Project,
  stage: ProjectStage,
  isOnline: boolean,
  invoiceId?: number,
): FilesTarget | undefined {
  const invoice = invoices.find(({ _id }) => areIdsEqual(_id, invoiceId));
  const record = { lead, estimate, workorder, invoice }[stage];
  if (!record) return undefined;

  // A project without a loaded client still has the client's id in its lead.
  const client_id = client?._id ?? lead.clientId;
  const ids = { lead_id: lead._id, client_id };
  const estimate_id = estimate?._id;
  const isNew = isTemporaryId;
  const documents = { doc: true, pdf: true, txt: true };
  // All four entries are built on each call and one is picked, so those of other stages must bear
  // missing records, hence the optional chaining. Offline, an estimate is hidden if its lead is
  // temporary but its client is not; if both are temporary, it stays.
  const { requestUrl, requestPayload, allowed, isHidden } = {
    lead: {
      requestUrl: '/leads/upload' as const,
      requestPayload: ids,
      allowed: { pdf: true },
      isHidden: isNew(lead._id),
    },
    estimate: {
      requestUrl: '/estimates/upload' as const,
      requestPayload: { ...ids, estimate_id },
      allowed: documents,
      isHidden: !isOnline && !isNew(client_id) && isNew(lead._id),
    },
    workorder: {
      requestUrl: '/workorders/upload' as const,
      requestPayload: { estimate_id, client_id, id: workorder?._id },
      allowed: documents,
      isHidden: !isOnline && isNew(workorder?._id),
    },
    invoice: {
      requestUrl: '/estimates/upload' as const,
      requestPayload: { ...ids, estimate_id, invoice_id: invoiceId, invoice_no: invoice?.no },
      allowed: { pdf: true },
      isHidden: false,
    },
  }[stage];
  if (isHidden) return undefined;

  // Matters only for an invoice while offline: then each of these ids must be present and final,
  // so a project without a work order can't add files to its invoice until it is online.
  const all = [client_id, lead._id, estimate_id, workorder?._id, invoiceId];
  return {
    stage,
    id: record._id,
    projectId: lead._id,
    request: {
      requestUrl,
      requestPayload,
      parseFilesSeparately: true,
      filesAttachedAlias: 'files',
    },
    allowed,
    canAdd: stage !== 'invoice' || isOnline || all.every((id) => id && !isNew(id)),
  };
}
