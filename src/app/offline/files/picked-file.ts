import { readFileAsDataURL } from '../../core/bytes';
import { extensionOfName, imageExtensions, newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import { resizeDataURL } from './pictures';

/** Pixels of a photo's longer side. */
const LARGEST_SIDE = 1920;

/** A phone's picker names the type `mimeType`. */
export type PickedFile = File & { mimeType?: string };

/** Where the device holds a user's files while there is no network. */
export function heldFolder(userId: number | undefined, directory: string): string {
  return `quorvin/user_${userId}/${directory}`;
}

/** A camera's picture may come without one. */
export function getFileExt(name: string | null | undefined): string {
  return extensionOfName(name) || 'png';
}

export function getUniqImageName(base: string, extension: string, uuid: string): string {
  return `${base.toLowerCase()}${uuid.replace('.', '')}.${extension}`;
}

/** Reads a picked file, and scales it down when it is a photo. */
export async function toMediaFile(file: PickedFile, folder: string): Promise<File & MediaFile> {
  try {
    const type = file.mimeType || file.type;
    let url = await readFileAsDataURL(file);
    if (type.includes('image')) {
      const scaledType = type.includes('jpeg') ? 'image/jpeg' : 'image/png';
      url = await resizeDataURL(url, LARGEST_SIDE, scaledType);
    }
    return describeFile(file, url, getFileExt(file.name), newFileKey(), folder);
  } catch (error) {
    console.error('Error while conversion File to Image:', error);
    throw error;
  }
}

/** Puts the app's fields onto the file itself. */
export function describeFile(
  file: PickedFile,
  url: string,
  ext: string,
  uuid: string,
  folder: string,
): File & MediaFile {
  const type = file.mimeType || file.type;
  Object.defineProperty(file, 'type', { value: type, writable: true, enumerable: true });
  const described = Object.assign(file, {
    fileName: getUniqImageName(file.name.replace(/\.[^.]*$/, ''), ext, uuid),
    ext,
    uuid,
    url,
    storedUrl: `${folder}/${file.name}`,
    show_client: true,
  });
  if (!imageExtensions.includes(ext)) return described;
  return Object.assign(described, {
    editedUrl: url,
    serverType: type,
    serverUrl: '',
    createdAt: '',
    updatedAt: '',
    paintId: null,
    paintSourceData: '',
    paintSourcePath: '',
    width: null,
    height: null,
    deg: 0,
    crop: [],
    objects: { version: '', objects: [] },
    steps: [{ url: '', deg: 0 }],
    allowRewriteOrigin: true,
    notDownloaded: true,
  } satisfies Partial<MediaFile>);
}
