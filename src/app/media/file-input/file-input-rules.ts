import { stringIsObjectUrl } from '../../core/bytes';
import { extensionOfName, fileNameOf, fileType } from '../../core/files';
import type { UploadedFile } from '../../offline/files/upload.model';
import { serverPathOf } from '../../offline/queue/save-body';
import { fullAddress } from '../../company/models/server-image';
import type { MediaFile } from '../../core/media-file';

/** Whether a file's type is allowed. The system's file chooser may ignore the list. An empty one allows everything. */
export function isAccepted({ name, type }: Pick<File, 'name' | 'type'>, accept: string): boolean {
  const marks = [type, `.${extensionOfName(name)}`];
  return !accept || accept.split(',').some((allowed) => marks.includes(allowed));
}

const EXTENSIONS: Record<string, string | undefined> = {
  'application/msword': 'doc',
  'application/pdf': 'pdf',
  'audio/mp3': 'mp3',
  'audio/mpeg': 'mp3',
  'text/plain': 'txt',
  'video/mp4': 'mp4',
  'video/quicktime': 'mov',
};

/**
 * Corrects a file's name, because its extension is what tells its kind from now on. A picture becomes a JPEG or a PNG:
 * "scan.jfif" is "scan.jpeg". A document from a phone's cloud folder may come without an extension.
 */
export function withTrueName(file: File): File {
  const { type } = file;
  let name = file.name.replaceAll('?', '');
  if (type.startsWith('image/')) {
    const extension = type === 'image/jpeg' ? 'jpeg' : 'png';
    if (!/\.(jpe?g|png)$/i.test(name)) name = `${name.replace(/\.[^.]*$/, '')}.${extension}`;
  } else if (EXTENSIONS[type] && ['', 'file'].includes(fileType(`.${extensionOfName(name)}`))) {
    name += `.${EXTENSIONS[type]}`;
  }
  return name === file.name ? file : new File([file], name, { type });
}

/**
 * A HEIC photo as a plain file, for a browser that can't show one; undefined for any other file. The server takes it,
 * and whoever can open it has the photo.
 */
export function plainHeic(file: File): File | undefined {
  const hasExtension = /\.hei[cf]$/i.test(file.name);
  if (!hasExtension && !/^image\/hei[cf]/.test(file.type)) return undefined;
  return new File([file], hasExtension ? file.name : `${file.name}.heic`);
}

/**
 * Makes a picked file fit for the copies that screens make of their records. A copy would lack the fields of its class;
 * and its content, which would fill the store, is left out once the server or the device's folder has that.
 */
export function fitForCopies(file: File): File {
  const own = (value: unknown) => ({ value, enumerable: true, writable: true });
  return Object.defineProperties(file, {
    name: own(file.name),
    size: own(file.size),
    toJSON: { value: withoutKeptContent, writable: true },
  });
}

function withoutKeptContent(this: MediaFile): MediaFile {
  const copy = { ...this };
  for (const field of ['url', 'editedUrl'] as const) {
    if (copy.serverUrl && copy[field]?.startsWith('data:')) copy[field] = '';
  }
  return copy;
}

/**
 * Copies the server's answer to an upload into the file's record. Whether the client sees the file stays the user's
 * choice.
 */
export function applyReply(file: MediaFile, entry: UploadedFile, companyUrl: string): void {
  const news: Partial<MediaFile> = {
    serverType: entry.type,
    serverUrl: fullAddress(entry.paint_path || entry.filepath || entry.message, companyUrl),
    paintId: Number(entry.paint_id),
    paintSourceData: entry.paint_source_data ?? '',
    paintSourcePath: fullAddress(entry.paint_source_path, companyUrl),
    fileName: entry.filename || entry.name || fileNameOf(serverPathOf(entry.filepath)),
    createdAt: entry.created_at,
    updatedAt: entry.updated_at,
    id: entry.id,
  };
  Object.assign(file, Object.fromEntries(Object.entries(news).filter(([, value]) => value)));
  const isOnServer = file.serverUrl?.startsWith(companyUrl);
  if (isOnServer && file.serverType?.startsWith('image')) file.url = file.serverUrl;
}

/** Frees the device's own copy of a picture that the server has. */
export function releaseContent(file: MediaFile): void {
  for (const field of ['editedUrl', 'storedUrl'] as const) {
    if (stringIsObjectUrl(file[field])) URL.revokeObjectURL(file[field]!);
    if (/^(blob|data):/.test(file[field] ?? '')) file[field] = '';
  }
  file.steps = [];
}
