import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { asyncUrlToBlob, fetchBytes, readFileAsDataURL } from '../../core/bytes';
import { DataStoreService } from '../../core/data-store.service';
import { cutUrlToServerPath, getActualFileName, newFileKey } from '../../core/files';
import type { MediaFile, SerializedCanvas } from '../../core/media-file';
import { NetworkService } from '../../core/network.service';
import { isRecord } from '../../core/records';
import { digest } from '../../core/digest';
import { digestOfBytes } from '../../offline/files/held-files.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { getFileExt } from '../../offline/files/picked-file';
import { serverPathOf } from '../../offline/queue/save-body';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { fullAddress } from '../../company/models/server-image';
import { SeenPicturesService } from '../gallery/seen-pictures.service';
import { EditorObjectHolds, holdKey } from './editor-object-holds';

/** The server's record of an edited picture. */
export interface PaintRecord {
  paint_id?: number | string | null;
  paint_path: string;
  paint_source_path?: string | null;
  paint_source_data?: string | null;
  created_at?: string | null;
  updated_at?: string | null;
}

/** A picture in the form that a gallery shows. */
export interface EditableItem extends Partial<
  Pick<MediaFile, 'uuid' | 'ext' | 'fileName' | 'filepath' | 'show_client' | 'objects'>
> {
  name: string;
  url: string;
  /** Address of the picture that `objects` was drawn on, for one that only the device has. */
  originUrl?: string;
}

/** Returns a text, or "" if it is missing. Older records contain the text "undefined" instead. */
const given = (text: string | null | undefined) => (text && text !== 'undefined' ? text : '');

/** Prepares pictures for the image editor. A drawing is only ever laid over the picture it was made on. */
@Service()
export class EditorImageService {
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly network = inject(NetworkService);
  private readonly server = inject(AskService);
  private readonly store = inject(DataStoreService);
  private readonly backups = inject(ImageBackupService);
  private readonly seen = inject(SeenPicturesService);

  readonly getFullPath = (path?: string | null) => fullAddress(path, this.config.url());
  readonly urlHasParams = (url: string) => url.includes('?');
  readonly addTimeStampAsParams = (url: string) =>
    this.urlHasParams(url) ? url : `${url}?${Date.now()}`;

  /**
   * Finds the best version of a picture to edit: an edit that still waits on the device, else the server's original
   * with its drawing, else the picture as it is shown. Returns null when there is none; the user has been told then.
   */
  async createEditableImage(item: EditableItem, invokedBy?: string): Promise<MediaFile | null> {
    const path = pathOf(item);
    const image =
      (await this.waitingEdit(item, path)) ??
      (await this.paintSource(item, path)) ??
      (await this.createImageFromGalleryItem(item, invokedBy));
    if (image.url?.startsWith('data:')) return image;
    this.alert.error(`${this.translate.instant('x.fileUnreadable')} ${item.name}`);
    return null;
  }

  /**
   * Downloads an edited picture with its original and its drawing. Fails when a picture can't be downloaded or the
   * drawing can't be read.
   */
  async createImageFromBackendResponse(
    { data }: { data: PaintRecord },
    uuid?: string,
  ): Promise<MediaFile> {
    const paintSourcePath = given(data.paint_source_path);
    const fetchFresh = (path: string) =>
      download(this.addTimeStampAsParams(this.getFullPath(path)));
    const [source, painted] = await Promise.all([
      fetchFresh(paintSourcePath || data.paint_path),
      paintSourcePath ? fetchFresh(data.paint_path) : undefined,
    ]);
    let [base, objects] = [source, parseCanvas(data.paint_source_data)];
    // An edit made without network was drawn on the painted picture. Over the original it would undo earlier edits.
    if (objects.madeOn && objects.madeOn !== (await digestOfBytes(source))) {
      base = painted ?? source;
      objects = await emptyCanvasOn(base);
    }
    const name = getActualFileName(data.paint_path);
    return newImage(name, getFileExt(data.paint_path), {
      uuid: uuid ?? newFileKey(),
      fileName: name,
      url: await readFileAsDataURL(base),
      editedUrl: await readFileAsDataURL(painted ?? source),
      serverUrl: this.getFullPath(data.paint_path),
      objects,
      paintId: Number(data.paint_id) || null,
      paintSourcePath,
      seenDrawing: drawingOf(data.paint_source_data),
      createdAt: data.created_at ?? '',
      updatedAt: data.updated_at ?? '',
    });
  }

  /**
   * Prepares a picture that has no drawing on the server. If the download fails, the record has the picture's address
   * in place of its content.
   */
  async createImageFromGalleryItem(item: EditableItem, invokedBy?: string): Promise<MediaFile> {
    const { name, uuid = newFileKey(), show_client = true } = item;
    const path = pathOf(item);
    const fileName = item.fileName || (path && getActualFileName(path));
    const build = (fields: Partial<MediaFile>) =>
      newImage(name, item.ext || getFileExt(name), {
        uuid,
        show_client,
        fileName,
        serverUrl: this.getFullPath(path),
        ...fields,
      });
    try {
      const key = holdKey(invokedBy, uuid);
      const held = key ? await this.store.getJson<SerializedCanvas>(key) : null;
      const drawings = path ? [] : [item.objects, held].filter((it) => !!it?.width);
      if (drawings.length) {
        const origin = await download(item.originUrl || item.url);
        const madeOn = await digestOfBytes(origin);
        const own = drawings.find((it) => (it!.madeOn ?? madeOn) === madeOn);
        if (own)
          return build({ url: await readFileAsDataURL(origin), objects: { ...own, madeOn } });
      }
      const shown = await this.downloadShown(this.getFullPath(item.url));
      return build({ url: await readFileAsDataURL(shown), objects: await emptyCanvasOn(shown) });
    } catch (error) {
      console.error('Error while photo creation from gallery item: ', error);
      return build({ url: item.url, editedUrl: item.url });
    }
  }

  /** Stores the drawing of an edited picture, for the screens in `EditorObjectHolds`. */
  async holdDrawing({ uuid, objects }: MediaFile, invokedBy?: string): Promise<void> {
    const key = holdKey(invokedBy, uuid);
    if (key) await this.store.setJson(key, objects);
  }

  /** Removes the stored drawing of a picture that has been deleted. */
  async dropDrawing(uuid: string): Promise<void> {
    const keys = Object.values(EditorObjectHolds).map(({ invokedBy }) => holdKey(invokedBy, uuid)!);
    await Promise.all(keys.map((key) => this.store.remove(key)));
  }

  /**
   * Downloads a picture as it is shown. Without network only the browser's cache has it, as the server's pictures must
   * be revalidated.
   */
  private downloadShown(address: string): Promise<Blob> {
    if (!address.startsWith('http')) return download(address);
    const cached = () => this.seen.read(address);
    return this.network.isOnline() ? download(address).catch(cached) : cached();
  }

  private async waitingEdit(item: EditableItem, path: string): Promise<MediaFile | undefined> {
    const name = path || item.fileName;
    const held = name && (await this.backups.restoreTmpImageState(name).catch(console.error));
    if (!held || !held.uuid || (!path && held.uuid !== item.uuid)) return undefined;
    // the editor makes a new rendering
    URL.revokeObjectURL(held.editedUrl!);
    if (path && !(await this.backups.isWaiting(held as MediaFile).catch(() => true))) {
      // the next edit would be stored with this one's origin
      await this.backups.forget(path).catch(console.error);
      return undefined;
    }
    const { uuid = held.uuid, show_client = true } = item;
    return { ...(held as MediaFile), uuid, show_client, editedUrl: '' };
  }

  private async paintSource(item: EditableItem, file: string): Promise<MediaFile | undefined> {
    const { data } = file ? await this.server.post<PaintRecord>('/paint/source', { file }) : {};
    if (!data?.paint_path) return undefined;
    return this.createImageFromBackendResponse({ data }, item.uuid).then(
      (image) => ({ ...image, show_client: item.show_client ?? true }),
      (error) => void console.error('ERROR: ', error),
    );
  }

  // Part of the service's interface, not used by the app's screens.

  readonly cutUrlToServerPath = cutUrlToServerPath;
  readonly getActualFileName = getActualFileName;
  readonly isImgUrl = (url: string) => url.includes('uploads');

  /** Downloads a picture. If that fails, the record has no content. */
  async getPhotoFromStringUrl(url: string): Promise<MediaFile> {
    const full = this.getFullPath(url);
    const dataUrl = await download(full)
      .then(readFileAsDataURL)
      .catch((error) => console.error('Error while photo creation: ', error));
    return this.createImageFromDataUrl(dataUrl ?? '', full);
  }

  createImageFromDataUrl(url: string, serverUrl: string): MediaFile {
    return newImage(getActualFileName(serverUrl), getFileExt(serverUrl), { url, serverUrl });
  }
}

const pathOf = ({ filepath, url }: EditableItem) => serverPathOf(filepath) || serverPathOf(url);

function download(address: string): Promise<Blob> {
  return address.startsWith('data:') ? asyncUrlToBlob(address) : fetchBytes(address);
}

const emptyCanvas = (): SerializedCanvas => ({ objects: { objects: [] } });

async function emptyCanvasOn(picture: Blob): Promise<SerializedCanvas> {
  return { ...emptyCanvas(), madeOn: await digestOfBytes(picture) };
}

/** Parses a stored canvas. Some are encoded as JSON twice. */
function parseCanvas(text: string | null | undefined): SerializedCanvas {
  let canvas: unknown = given(text) && JSON.parse(text!);
  if (canvas && typeof canvas === 'string') canvas = JSON.parse(canvas);
  return isRecord(canvas) ? canvas : emptyCanvas();
}

/** Digest of a stored drawing, by which it is compared with others. */
export const drawingOf = (text: string | null | undefined) =>
  digest(JSON.stringify(parseCanvas(text)));

function newImage(name: string, ext: string, fields: Partial<MediaFile>): MediaFile {
  const type = `image/${ext === 'jpg' ? 'jpeg' : ext}`;
  const { objects = emptyCanvas() } = fields;
  return {
    uuid: newFileKey(),
    name,
    fileName: '',
    ext,
    type,
    serverType: type,
    show_client: true,
    editedUrl: '',
    serverUrl: '',
    createdAt: '',
    updatedAt: '',
    paintId: null,
    paintSourceData: '',
    paintSourcePath: '',
    deg: objects.deg || 0,
    width: objects.width || null,
    height: objects.height || null,
    objects,
    crop: [],
    steps: [{ url: '', deg: 0 }],
    ...fields,
  };
}
