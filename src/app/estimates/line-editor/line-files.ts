import type { MediaFile } from '../../core/media-file';
import { pathOnServer } from '../../media/gallery/gallery-item';
import { getUploadRequest, type UploadRequest } from '../../offline/sync-endpoints';
import type { ServiceModel } from '../../signin/models/service.model';
import type { WorkingEstimate } from '../working-estimate.model';

/** A line that the server doesn't have yet is named by its `tempId`. Its save then claims the files. */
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

/** The line keeps records without the content, because its estimate is stored again and again. */
export function addFiles(line: ServiceModel, files: MediaFile[]): void {
  for (const { uuid, name, fileName, ext, type, storedUrl, show_client } of files) {
    if (line.files.some((file) => file.uuid === uuid)) continue;
    const address = { storedUrl, file: storedUrl, filepath: storedUrl };
    line.files.push({ uuid, name, fileName, ext, type, show_client, ...address, isNew: true });
  }
}

/** Takes over where the server has put the file. False when the line no longer has it. */
export function completeFile(line: ServiceModel, uploaded: MediaFile): boolean {
  const file = line.files.find(({ uuid }) => uuid === uploaded.uuid);
  if (!file) return false;
  const { id, serverUrl, serverType, fileName } = uploaded;
  Object.assign(file, { id, fileName, name: fileName || file.name, type: serverType || file.type });
  Object.assign(file, { file: serverUrl, url: serverUrl, serverUrl, storedUrl: undefined });
  file.filepath = pathOnServer(file);
  return true;
}

/** `key`: its `uuid`, or its name. */
export function removeFile(line: ServiceModel, key: string): void {
  const isMeant = ({ uuid, fileName, name }: MediaFile) => [uuid, fileName || name].includes(key);
  const place = line.files.findIndex(isMeant);
  if (place >= 0) line.files.splice(place, 1);
}
