import { getUploadRequest, type UploadRequest } from '../../offline/queue/sync-endpoints';
import type { ServiceModel } from '../../company/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';

/**
 * The request that uploaded the files of a saved line while it was new. A photo may still be in the phone's image editor when the
 * estimate is saved at a desk.
 */
export const formerUpload = (
  line: ServiceModel,
  estimate: WorkingEstimate,
): UploadRequest | undefined =>
  line._id && line.tempId ? lineUpload({ ...line, _id: undefined }, estimate) : undefined;

/** The request that uploads a line's files. The save of a new line claims them by the line's `tempId`. */
export function lineUpload(line: ServiceModel, estimate: WorkingEstimate): UploadRequest {
  const ids = { client_id: estimate.clientId, lead_id: estimate.leadId };
  const request = getUploadRequest('service')!;
  if (!line._id) {
    const requestPayload = { ...ids, serviceId: line.tempId };
    return { ...request, requestUrl: '/estimates/services/preupload', requestPayload };
  }
  const own = { estimate_id: estimate._id, estimate_service_id: line._id, service_id: line._id };
  return { ...request, requestPayload: { ...ids, ...own } };
}
