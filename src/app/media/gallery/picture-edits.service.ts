import { computed, effect, inject, Service, signal, untracked } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { asyncUrlToBlob, stringIsObjectUrl } from '../../core/bytes';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import type { MediaFile } from '../../core/media-file';
import { currentOwner } from '../../offline/cache/own-records';
import { MergeService } from '../../offline/merge/merge.service';
import { FileService } from '../../offline/files/file.service';
import {
  drawingOn,
  FileEntry,
  PAINT_PATH,
  paintRequest,
  uuidOf,
} from '../../offline/files/held-file';
import { digestOfBytes, HeldFilesService } from '../../offline/files/held-files.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import type { UploadedFile, UploadReply } from '../../offline/files/upload.model';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { ReplayService } from '../../offline/replay/replay.service';
import { serverPathOf } from '../../offline/queue/save-body';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { ConfigService } from '../../company/config.service';
import { drawingOf } from '../editor/editor-image.service';
import { pathOnServer } from './gallery-item';
import type { SeenPicture } from './shared-pictures.service';
import { SeenPicturesService } from './seen-pictures.service';

/** How a server picture is shown after the user's last edit. */
interface Edit {
  address: string;
  /** Whether the edit still waits for its upload. */
  isWaiting: boolean;
}

/** What the user has drawn on a picture and not saved yet, and the versions of it that weren't a colleague's. */
interface UnsavedDrawing {
  objects: MediaFile['objects'];
  seen?: SeenPicture[];
}

interface EditOptions {
  /** Key under which the editor stores its state. */
  key?: string;
  /** Returns the picture's present path on the server. A held picture may get one while the editor is open. */
  pathNow: () => string | undefined;
  /** Called when the edit has been uploaded or held. */
  onSent: () => void;
  /** The upload request of the picture's record. */
  record?: UploadRequest;
  /** Adds a picture beside the others; returns false when the screen can't. */
  addPicture?: (picture: File) => boolean;
  /** Called with a picture that is neither on the server nor held for it, so that its screen keeps the edit. */
  onLocal: (edited: MediaFile) => void;
}

/**
 * Edits pictures and uploads the result. A server picture keeps its address, and its record stays as it is, so strips
 * and the viewer ask `latest` what to show for it.
 */
@Service()
export class PictureEditsService {
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly files = inject(FileService);
  private readonly held = inject(HeldFilesService);
  private readonly http = inject(HttpService);
  private readonly backups = inject(ImageBackupService);
  private readonly merge = inject(MergeService);
  private readonly replay = inject(ReplayService);
  private readonly seen = inject(SeenPicturesService);
  private readonly kept = inject(KeptInputService);

  /** The last edits by the pictures' paths. */
  private readonly edits = signal<Record<string, Edit | undefined>>({});
  /** Digests of the pictures that the viewer has shown, by their paths. */
  private readonly shown = new Map<string, Promise<string>>();
  /**
   * Edits that wait in the queue. One that the server has refused stays there for the user to decide, but isn't shown.
   */
  private readonly queued = computed(() =>
    this.replay
      .waiting()
      .filter((entry): entry is FileEntry => entry.list === 'uploadRequests')
      .filter(({ path, note }) => path === PAINT_PATH && note.path)
      .filter(({ note }) => note.refusal === undefined || note.unanswered),
  );

  constructor() {
    let before: FileEntry[] = [];
    effect(() => {
      const now = this.queued();
      const gone = before.filter((old) => !now.some(({ note }) => note.path === old.note.path));
      const added = now.filter(({ note }) => !before.some((old) => old.note.mark === note.mark));
      before = now;
      untracked(() => {
        for (const { note } of gone) {
          this.seen.forget(note.path!);
          this.showStored(note.path!);
        }
        for (const entry of added) this.showQueued(entry).catch(console.error);
      });
    });
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        Object.keys(this.edits()).forEach((path) => this.show(path));
        this.shown.clear();
      });
  }

  latest(path?: string): Edit | undefined {
    return this.edits()[path ?? ''];
  }

  /**
   * The versions of a picture on the server that aren't a colleague's: the one that the user sees, and those around their own
   * edit that still waits.
   */
  async seenOf(path: string): Promise<SeenPicture[]> {
    const madeOn = await (this.shown.get(path) ?? this.digestOf(path));
    const own = this.queued().find(({ note }) => note.path === path)?.note.seen ?? [];
    return [{ file: path, drawing: '', madeOn }, ...(own as SeenPicture[])];
  }

  /** Remembers what the viewer shows of a picture on the server. */
  noteShown(path: string): void {
    this.shown.set(path, this.digestOf(path));
  }

  /** Digest of a picture as the browser has it. */
  private digestOf(path: string): Promise<string> {
    const edit = this.latest(path);
    const address = edit && !edit.isWaiting ? edit.address : this.config.url() + path;
    // of a picture that can't be shown nothing is known but whether somebody has ever drawn on it
    return this.seen
      .read(address)
      .then(digestOfBytes)
      .catch(() => 'unseen');
  }

  /** Shows a picture as the server has it now. */
  showAnew(path: string): void {
    this.seen.forget(path);
    this.showStored(path);
  }

  /**
   * Opens the editor. Resolves when the result is uploaded, held or passed to the screen. If the app has ended while the
   * user was drawing on the picture, they go on with that.
   */
  async edit(image: MediaFile, options: EditOptions): Promise<void> {
    const { key, pathNow, onLocal } = options;
    const path = pathOnServer(image);
    if (path) image.uuid = uuidOf(path);
    const isStored = !!path || !!(await this.heldAs(image));
    const place = isStored ? drawingOn(image.uuid) : '';
    const left = place ? await this.kept.read<UnsavedDrawing>(place) : undefined;
    const seen = left?.seen ?? (path ? versionsOf(image, path) : undefined);
    if (left) {
      image.objects = left.objects;
      this.alert.info({ text: this.translate.instant('x.inputIsBack'), unique: 'inputIsBack' });
    }
    const arrivedAs = () => (path ? undefined : pathNow());
    // the picture's upload takes the drawing along
    const placeNow = () => {
      const arrived = arrivedAs();
      return arrived ? drawingOn(uuidOf(arrived)) : place;
    };
    const forget = async () => {
      for (const one of new Set([place, placeNow()])) if (one) await this.kept.drop(one);
    };
    const keeper = {
      isRestored: !!left,
      // one that can't be loaded leaves the editor
      keep: ([drawn]: (MediaFile | undefined)[]) => {
        const drawing: UnsavedDrawing = { objects: drawn?.objects, seen };
        if (place && drawn) void this.kept.keep(placeNow(), drawing);
      },
      giveUp: () => void forget(),
    };
    // without a key the editor keeps no state, and a second edit couldn't move what the first has drawn
    const branch = isStored ? key || PAINT_PATH : undefined;
    let edited: MediaFile | undefined;
    const onUpload = ([saved]: MediaFile[]) => (edited = saved);
    await this.files.openCropper([image], false, onUpload, undefined, false, branch, keeper);
    if (!edited) return;

    const [held, arrived] = [await this.heldAs(image), arrivedAs()];
    if (arrived) {
      await this.backups.forget(image.fileName).catch(console.error);
      Object.assign(edited, { serverUrl: this.config.url() + arrived, uuid: uuidOf(arrived) });
    }
    if (path || arrived || held) await this.saveFiles(edited, held?.directory, options, seen);
    else onLocal(edited);
    await forget();
  }

  /** Removes the waiting edit of a deleted picture, which would fail, or leave a stray file on the server. */
  async discard(path?: string): Promise<void> {
    if (path) await this.files.removeHeldFile(uuidOf(path));
  }

  private async saveFiles(
    image: MediaFile,
    directory = '',
    { onSent, addPicture, record }: EditOptions,
    before?: SeenPicture[],
  ): Promise<void> {
    const path = pathOnServer(image);
    const wasWaiting = this.queued().find(({ note }) => note.path === path);
    const errorHandler = () => {
      if (wasWaiting) this.showQueued(wasWaiting).catch(console.error);
      else if (path) this.showStored(path);
    };
    // the queue hides it from the client like the one before
    const add = image.show_client === false ? undefined : addPicture;
    let drawn: File | undefined;
    let endLook: ((stays: boolean) => Promise<void>) | undefined;
    const cb = ({ data }: UploadReply<UploadedFile | undefined>) => {
      if (!data) {
        this.alert.error(this.translate.instant('a.errorUploadingFiles'));
        return errorHandler();
      }
      if (path) this.seen.forget(path);
      const stored = serverPathOf(data.filepath);
      // the picture has been deleted meanwhile, and its record doesn't have the new one
      if (path && stored && stored !== path && !add?.(drawn!)) {
        const note = { seen: [], record, owner: currentOwner(this.http) };
        if (record) void this.leaveToQueue(image, drawn!, directory, note);
        else this.alert.error(`${this.translate.instant('a.deletedByColleague')} ${image.name}`);
      }
      if (path && stored) this.showStored(path);
      onSent();
    };
    try {
      const bytes = await asyncUrlToBlob(image.editedUrl || image.url || '');
      drawn = new File([bytes], image.name, { type: bytes.type });
      if (path) this.show(path, { address: URL.createObjectURL(bytes), isWaiting: true });
      // an answer that is lost must not pass for a colleague's drawing
      const seen = before && [...before, ...versionsOf(image, path).slice(1)];
      const call = { path: PAINT_PATH, body: {} };
      const isToLook = !!seen && !wasWaiting;
      // the app or the session may end before the server has said whether a colleague has drawn on the picture
      const note = { seen, record, owner: currentOwner(this.http) };
      if (isToLook) {
        endLook = await this.held.holdDuringTry(...toHold(image, bytes, directory), {}, note);
      }
      const hasClash = isToLook ? await this.merge.hasClash(call, seen) : false;
      if (seen && hasClash === undefined && this.config.online()) {
        await this.leaveToQueue(image, bytes, directory, { ...note, seen });
        return onSent();
      }
      if (seen && hasClash) {
        const isAdded = add?.(drawn);
        if (!isAdded) await this.leaveToQueue(image, bytes, directory, { ...note, seen });
        this.showAnew(path);
        if (isAdded) this.alert.info(readable(this.translate.instant('a.addedBesideOther')));
        return onSent();
      }
      const request = { uploadRequest: paintRequest, directory, seen, record };
      const options = { files: [image], ...request, cb, errorHandler };
      await this.files.addFiles(options, paintForm(image, bytes), image);
    } catch (error) {
      console.error('Error while files adding', error);
      cb({ status: false, data: undefined });
    } finally {
      // what was held or sent meanwhile has taken its place
      await endLook?.(false);
    }
  }

  /**
   * Queues an edit that clashes with a colleague's, or may do so. The queue doesn't send one that does: the list of
   * waiting work asks the user whose drawing counts.
   */
  private async leaveToQueue(
    image: MediaFile,
    bytes: Blob,
    directory: string,
    note: { seen: SeenPicture[]; record?: UploadRequest; owner: string },
  ): Promise<void> {
    await this.held.hold(...toHold(image, bytes, directory), undefined, note);
  }

  private async heldAs({ uuid }: MediaFile) {
    const requests = await this.files.uploadRequests().catch(() => []);
    return requests.find(({ files }) => files[0].uuid === uuid);
  }

  private async showQueued({ item, note }: FileEntry): Promise<void> {
    const contents = await this.held.read(item.files[0]);
    if (!contents || !this.queued().some((entry) => entry.note.mark === note.mark)) return;
    this.show(note.path!, { address: URL.createObjectURL(contents.bytes), isWaiting: true });
  }

  /** Shows the server's version. The time in the address makes the browser load it again. */
  private showStored(path: string): void {
    const address = `${this.config.url()}${path}?${Date.now()}`;
    this.show(path, this.config.online() ? { address, isWaiting: false } : undefined);
  }

  private show(path: string, edit?: Edit): void {
    const old = this.latest(path)?.address;
    if (stringIsObjectUrl(old)) URL.revokeObjectURL(old!);
    this.edits.update((edits) => ({ ...edits, [path]: edit }));
  }
}

/**
 * The versions of a picture that aren't a colleague's: what the server had when the user began, and what they have
 * drawn. A held edit that was opened again may have been uploaded since.
 */
function versionsOf(image: MediaFile, file: string): SeenPicture[] {
  const { seenDrawing: drawing = '', objects, updatedAt: changed } = image;
  const madeOn = drawing ? undefined : objects?.madeOn;
  return [
    { file, drawing, madeOn, changed },
    { file, drawing: drawingOf(JSON.stringify(objects)), changed },
  ];
}

/** An edited picture with its destination and contents, as the queue takes it. */
function toHold(image: MediaFile, bytes: Blob, directory: string) {
  const painting = { objects: image.objects, paint_id: image.paintId };
  const destination = { uploadRequest: paintRequest, directory, key: '' };
  return [image, destination, { bytes, painting }] as const;
}

function paintForm(image: MediaFile, bytes: Blob): FormData {
  const form = new FormData();
  form.append('file', bytes, image.name);
  form.append('file_url', pathOnServer(image));
  if (image.objects) form.append('objects', JSON.stringify(image.objects));
  if (image.paintId) form.append('paint_id', JSON.stringify(image.paintId));
  return form;
}
