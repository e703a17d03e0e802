import { readFileAsDataURL } from '../../core/bytes';
import { extensionOfName, imageExtensions, LARGEST_PHOTO_SIDE, newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import { resizeDataURL } from './pictures';

/** File from a picker. On a phone its type is in `mimeType`. */
export type PickedFile = File & { mimeType?: string };

/** Folder on the device for a user's files that wait for their upload. */
export function heldFolder(userId: number | string | undefined, directory: string): string {
  return `quorvin/user_${userId}/${directory}`;
}

/** Extension of a file name; "png" when it has none, as a camera's picture may. */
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
      url = await resizeDataURL(url, LARGEST_PHOTO_SIDE, scaledType);
    }
    return describeFile(file, url, getFileExt(file.name), newFileKey(), folder);
  } catch (error) {
    console.error('Error while conversion File to Image:', error);
    throw error;
  }
}

/** Adds the members of a `MediaFile` to a picked file itself. */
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
