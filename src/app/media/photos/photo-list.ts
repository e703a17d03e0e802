import { extensionOfName, getActualFileName, newFileKey } from '../../core/files';
import { displayAddress } from '../../offline/files/file-addresses';
import { imagesAreEqual, withoutQuery } from '../../offline/files/image-names';
import { getFileExt } from '../../offline/files/picked-file';
import type { EditedImageNotice } from '../../offline/files/upload.model';
import type { FileModel } from '../../company/models/file.model';
import { fullAddress } from '../../company/models/server-image';
import type { MediaFile } from '../../core/media-file';
import { pathOnServer } from '../gallery/gallery-item';

/** A record of the app's, or one of the server's: with `file`, or a client's file with `full_path`. */
type GivenRecord = FileModel & { group?: string; full_path?: string; extension?: string };

/** A photo as a screen passes it: a record, or a text with its path or address. */
export type GivenPhoto = GivenRecord | string | null | undefined;

/** Kinds of files that are allowed beside pictures. */
export type AllowedFileTypes = Partial<Record<keyof typeof TYPES, boolean>>;

const TYPES = {
  audio: 'audio/mp3,.mp3',
  doc: 'application/msword,.docx',
  pdf: 'application/pdf',
  txt: 'text/plain',
  video: 'video/mp4,.mov',
};

export function acceptOf(allowed: AllowedFileTypes = {}): string {
  const kinds = (Object.keys(TYPES) as (keyof typeof TYPES)[]).filter((kind) => allowed[kind]);
  return [...kinds.map((kind) => TYPES[kind]), 'image/jpeg,image/png'].join(',');
}

/**
 * Converts what a screen passes into a list of files without duplicates. A record stays the screen's own and gets its
 * `uuid` and `show_client` added. A path that is `listed` already keeps its file.
 */
export function toPhotoList(
  given: Iterable<GivenPhoto> | null | undefined,
  companyUrl: string,
  listed: MediaFile[] = [],
): MediaFile[] {
  const files = [...(given ?? [])].flatMap((entry) => {
    if (!entry) return [];
    if (typeof entry !== 'string') return completed(entry, companyUrl);
    const serverUrl = fullAddress(entry, companyUrl);
    const name = getActualFileName(entry);
    const known = listed.find((file) => file.serverUrl === serverUrl);
    return known ?? completed({ serverUrl, url: '', name, ext: getFileExt(entry) }, companyUrl);
  });
  return files.filter(({ uuid }, i) => files.findIndex((other) => other.uuid === uuid) === i);
}

function completed(record: GivenRecord, companyUrl: string): MediaFile {
  const path = record.group === 'clients_files' ? record.full_path : record.file;
  if (path && path === record.full_path) {
    record.url = fullAddress(path, companyUrl);
    record.serverUrl ||= record.url;
  } else if (path && !record.url) {
    record.url = record.serverUrl = displayAddress(path, companyUrl);
  }
  const address = path || record.serverUrl || record.url;
  if (!record.name) record.name = record.fileName || getActualFileName(address);
  const fileName = withoutQuery(record.fileName || record.name);
  record.ext ||= record.extension || extensionOfName(fileName) || getFileExt(address);
  record.fileName ||= fileName.includes('.') ? fileName : `${fileName}.${record.ext}`;
  record.uuid ||= newFileKey();
  record.show_client ??= true;
  return record as MediaFile;
}

/**
 * Whether a file is a client's signature, which is never deleted. A file that the user has picked isn't one, whatever
 * its name.
 */
export function isProtected({ name, size }: MediaFile): boolean {
  return name.includes('signature') && size === undefined;
}

const STAGES = ['lead', 'estimate', 'workorder', 'invoice'];

/** Puts new files behind the last one of their stage, else of the nearest earlier stage, else in front. */
export function withProjectFiles(
  list: MediaFile[],
  stage: string,
  files: MediaFile[],
): MediaFile[] {
  const stages = list.map(({ projectFileData }) => projectFileData?.entityType);
  const earlier = STAGES.slice(0, Math.max(0, STAGES.indexOf(stage)) + 1).reverse();
  const last = earlier.map((it) => stages.lastIndexOf(it)).find((place) => place >= 0) ?? -1;
  return [...list.slice(0, last + 1), ...files, ...list.slice(last + 1)];
}

/** Sets an edited picture's new address in its listed file. Returns false when the notice isn't for this file. */
export function applyEdit(file: MediaFile, notice: EditedImageNotice): boolean {
  const { url, editedUrl, id, editedOffline } = notice;
  const [path, newPath] = [pathOnServer(file), pathOnServer({ url: editedUrl })];
  // a server picture keeps its address until the server has taken the edit
  const isMeant = path ? path === newPath : imagesAreEqual(file, notice);
  if (!editedUrl || !isMeant) return false;
  Object.assign(file, url && { url }, id && { id }, editedOffline && { editedOffline });
  file.editedUrl = newPath ? `${withoutQuery(editedUrl)}?${Date.now()}` : editedUrl;
  // one that is neither uploaded nor held has no `serverUrl`, and screens go by that
  if (newPath || file.serverUrl) file.serverUrl = editedUrl;
  return true;
}
