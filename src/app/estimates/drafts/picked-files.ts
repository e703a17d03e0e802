import type { MediaFile } from '../../core/media-file';
import { pathOnServer } from '../../media/gallery/gallery-item';
import type { FileModel } from '../../company/models/file.model';
import type { ServiceModel } from '../../company/models/service.model';

// The files of an estimate and of its lines: plain records, because a picked file can't be copied.

/** Name of the directory in which the device holds a line's files until the server has them. */
export const lineDirectory = ({ tempId }: ServiceModel) => `service${tempId}`;

/** Adds newly picked files to a list. `more`: what each new record has besides. */
export function addFiles(list: FileModel[], picked: MediaFile[], more?: Partial<FileModel>): void {
  for (const { uuid, name, fileName, ext, type, storedUrl, show_client, ...file } of picked) {
    if (list.some((one) => one.uuid === uuid)) continue;
    const address = { storedUrl, file: storedUrl, filepath: storedUrl };
    const about = { uuid, name, fileName, ext, type, show_client };
    const record = { ...about, ...address, isNew: true, ...more };
    // The content is shown during the upload. Copies leave it out, because the draft is stored again and again.
    const url = file.editedUrl || file.url;
    list.push(Object.defineProperty(record, 'url', { value: url, writable: true }));
  }
}

/** Notes in a list where the server has put an uploaded file. False when the file is no longer in the list. */
export function completeFile(list: FileModel[], uploaded: MediaFile): boolean {
  const file = list.find(({ uuid }) => uuid === uploaded.uuid);
  if (!file) return false;
  const { id, serverUrl, serverType, fileName } = uploaded;
  Object.assign(file, { id, fileName, name: fileName || file.name, type: serverType || file.type });
  Object.assign(file, { file: serverUrl, url: serverUrl, serverUrl, storedUrl: undefined });
  file.filepath = pathOnServer(file);
  return true;
}

/** Removes a file from a list. `key`: the file's `uuid`, or its name, which several photos may have (`image.png`). */
export function removeFile(list: FileModel[], key: string, file?: MediaFile): void {
  const isNamed = ({ uuid, fileName, name }: FileModel) => [uuid, fileName || name].includes(key);
  const known = list.findIndex(({ uuid }) => !!uuid && uuid === file?.uuid);
  const place = known < 0 ? list.findIndex(isNamed) : known;
  if (place >= 0) list.splice(place, 1);
}
