import { cutUrlToServerPath, FileKind, fileType } from '../../core/files';
import { withoutQuery } from '../../offline/files/image-names';
import type { GalleryActions, MediaFile } from '../../core/media-file';

/** A file in the form that the viewer needs. */
export interface GalleryItem extends Pick<MediaFile, 'fileName' | 'libraryFileData' | 'objects'> {
  url: string;
  name: string;
  ext?: string;
  type?: FileKind;
  uuid?: string;
  id?: number;
  /** Path on the server; undefined while only the device has the file. */
  filepath?: string;
  /** Address of the picture that `objects` was drawn on, for one that only the device has. */
  originUrl?: string;
  /** Folder in which the device stores the file. */
  directory?: string;
  show_client?: boolean;
  galleryActions?: Partial<GalleryActions>;
}

const LIST_ACTIONS: GalleryActions = {
  allowDelete: true,
  allowDownload: true,
  allowEditing: true,
  allowHide: false,
};
const OWN_ACTIONS: GalleryActions = { ...LIST_ACTIONS, allowDelete: false, allowEditing: false };

export const kindOf = ({ type, ext, name }: Pick<GalleryItem, 'type' | 'ext' | 'name'>) =>
  type === 'image' ? type : fileType(ext || name);

/**
 * What the user may do with a file. Its own actions replace those of the list. Only pictures and PDFs go into the
 * client's documents, and the library's pictures aren't edited.
 */
export function actionsOf(item: GalleryItem, ofList?: Partial<GalleryActions>): GalleryActions {
  const [given, actions] = item.galleryActions
    ? [item.galleryActions, { ...OWN_ACTIONS }]
    : [ofList, { ...LIST_ACTIONS }];
  for (const name of Object.keys(actions) as (keyof GalleryActions)[]) {
    actions[name] = given?.[name] ?? actions[name];
  }
  actions.allowHide &&= ['image', 'pdf'].includes(kindOf(item));
  actions.allowEditing &&= kindOf(item) === 'image' && !item.url.includes('uploads/file_library');
  return actions;
}

export const keyOf = ({ uuid, url }: GalleryItem) => uuid ?? url;

/**
 * Finds a file's present index in a list, or -1. A record that is loaded again gives its files new keys, but they keep
 * their paths.
 */
export function placeOf(file: GalleryItem, items: GalleryItem[]): number {
  const place = items.findIndex((item) => keyOf(item) === keyOf(file));
  if (place >= 0 || !file.filepath) return place;
  return items.findIndex(({ filepath }) => filepath === file.filepath);
}

/** Whether a file is a signature, which is transparent and needs a white background. */
export const isSignature = ({ name }: GalleryItem) => name.startsWith('signature');

/** Addresses from which a file can be loaded, the best first. A path on the device isn't one. */
export function addressesOf(file: MediaFile, isOnline: boolean): string[] {
  const { serverUrl, editedUrl, url, storedUrl } = file;
  const all = isOnline ? [serverUrl, editedUrl, url] : [editedUrl, url, serverUrl];
  const loadable = [...all, storedUrl].filter((it) => it && !it.startsWith('quorvin'));
  return [...new Set(loadable as string[])];
}

/** Path of a file on the server; "" while only the device has the file. */
export function pathOnServer({ serverUrl, url }: Pick<MediaFile, 'serverUrl' | 'url'>): string {
  const address = [serverUrl, url].find((it) => /^(https?:[^?]*\/)?uploads\//.test(it ?? ''));
  return cutUrlToServerPath(address);
}

export function converseImageToGalleryItem(
  file: MediaFile,
  isOnline: boolean,
  directory?: string,
): GalleryItem {
  const { ext, uuid, id, fileName, show_client, galleryActions, libraryFileData } = file;
  // the library's own path can't tell two copies apart
  const filepath = (libraryFileData && file.filepath) || pathOnServer(file);
  // until the server names it, `fileName` is a key that nobody wants to read
  const name = withoutQuery((filepath && fileName) || file.name || fileName || '');
  const [url = ''] = addressesOf(file, isOnline);
  return {
    url,
    name,
    ext,
    type: fileType(ext || name),
    uuid,
    id,
    filepath,
    fileName,
    directory,
    show_client,
    galleryActions,
    libraryFileData,
    ...(!filepath && { originUrl: file.url, objects: file.objects }),
  };
}
