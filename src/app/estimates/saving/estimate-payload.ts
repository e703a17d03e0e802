import { isTemporaryId } from '../../core/records';
import type { Payload } from '../../offline/queue/offline-request';
import { serverPathOf } from '../../offline/queue/save-body';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import type { FileModel } from '../../company/models/file.model';
import type { LeadModel } from '../../company/models/lead.model';
import { allLines } from '../lines/line-order';
import { schemeForBackend, schemePath } from '../scheme/scheme-state';
import type { WorkingEstimate } from '../working-estimate.model';
import { itemForBackend, LineContext } from './item-for-backend';

/** Whether the server has the estimate; one that was made without network has a temporary id until then. */
export const isKnown = ({ _id }: WorkingEstimate) => !!_id && !isTemporaryId(_id);

/** The names of an estimate's or a lead's tags, which older drafts on the device may lack. */
export const tagNames = ({ tags }: Partial<Pick<LeadModel, 'tags'>>): string[] =>
  (tags ?? []).map(({ name }) => name);

/** The name of a tax as it is saved, without the mark of one that was found by the job's address. */
export const savedTaxName = (name = ''): string => name.replace('local_', '');

/** The request that uploads the estimate's files. Those of a new estimate are claimed by its save. */
export function uploadRequestOf({
  _id,
  clientId: client_id,
  leadId: lead_id,
}: Pick<WorkingEstimate, '_id' | 'clientId' | 'leadId'>): UploadRequest {
  return {
    requestUrl: _id ? '/estimates/upload' : '/estimates/preupload',
    requestPayload: { lead_id, client_id, ...(_id && { estimate_id: _id }) },
    parseFilesSeparately: true,
    filesAttachedAlias: 'files',
  };
}

/** The estimate as the body of `/estimates/save` and the similar calls. */
export function estimateForBackend(estimate: WorkingEstimate, crew: LineContext['crew']): Payload {
  const { clientId, leadId, lead, tax, discount } = estimate;
  const isUpdate = isKnown(estimate);
  const isNewLead = isTemporaryId(leadId);
  const context = { clientId, leadId, isKnown: isUpdate, crew };
  const picked = estimate.clientFiles.filter(isUpdate ? isPicked : isOfEstimate);
  return {
    client_id: clientId,
    lead_id: !isNewLead && leadId,
    ...(isNewLead && { tmp_lead_id: leadId }),
    // only with `tmp_client` does the server know a repeat, or a later save, by `tmpEstId`
    ...(isUpdate ? { estimate_id: estimate._id } : { tmp_client: true }),
    tmpEstId: estimate.temporaryId,
    estimate_brand_id: estimate.brandId,
    estimates_service: estimate.items.map((line) =>
      itemForBackend(line, context, { isSave: true, skipPreUploaded: isUpdate }),
    ),
    ...shownAndHidden(estimate),
    estimateFiles: estimate.uploadedFiles,
    lead_tags: tagNames(estimate),
    lead_contact_id: lead.projectContactId,
    estimate_office_notes: estimate.officeNotes,
    estimate_crew_notes: estimate.crewNotes,
    lastemail: estimate.lastEmail,
    estimate_portal_client_notes: estimate.estimateClientNotes,
    estimate_tax_rate: tax.rate,
    estimate_tax_value: tax.value,
    estimate_tax_name: savedTaxName(tax.name),
    estimate_hst_disabled: tax.isInclude ? 2 : 0,
    // files of a saved estimate were uploaded to it, except for those of a draft that was added
    ...((!isUpdate || picked.length) && { pre_uploaded_client_files: picked }),
    ...schemeForBackend(estimate),
    ...(discount.amount && {
      discount: {
        discount_amount: discount.amount,
        discount_percents: discount.isPercent ? 1 : 0,
        discount_comment: discount.comment ?? '',
      },
    }),
  };
}

/** Whether a file is one of the estimate's own. A map of trees and the scheme are sent in other ways. */
const isOfEstimate = ({ projectFileData, filepath = '' }: FileModel) =>
  projectFileData?.entityType === 'estimate' && !/tree_inventory_map|scheme/.test(filepath);

/** Whether a file was picked for an estimate that had not been saved yet. */
export const isPicked = (file: FileModel) => isOfEstimate(file) && !file.projectFileData?.entityId;

/** Paths of the files on the server: those that the client's PDF shows, and the others. */
function shownAndHidden({ files = [], clientFiles, scheme, items }: WorkingEstimate): Payload {
  const own = [...clientFiles, ...allLines(items).flatMap((line) => line.files)];
  const paths = (addresses: unknown[]) => [...new Set(addresses.map(serverPathOf).filter(Boolean))];
  const shown = own.filter(({ show_client }) => show_client).map(({ filepath }) => filepath);
  const hidden = own.filter(({ show_client }) => !show_client).map(({ filepath }) => filepath);
  const saved = files.filter(({ show_client }) => !show_client).map(({ file }) => file);
  return {
    estimate_pdf_files: paths([...shown, schemePath(scheme)]),
    hidden_photos: paths([...saved, ...hidden]),
  };
}
