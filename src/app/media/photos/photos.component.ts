import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  Injector,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
import { TranslatePipe } from '@ngx-translate/core';
import { filter, firstValueFrom } from 'rxjs';
import { asyncUrlToBlob } from '../../core/bytes';
import { FileUploadProgressService } from '../../core/file-upload-progress.service';
import { firstFrameShown } from '../../core/first-frame';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { PLATFORM } from '../../core/platform/platform';
import { deepEqual } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { FileService } from '../../offline/files/file.service';
import { ImagesNamesStateService } from '../../offline/files/images-names-state.service';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { ConfigService } from '../../company/config.service';
import { CameraPreviewService } from '../capture/camera-preview.service';
import { EditorImageService } from '../editor/editor-image.service';
import { applyReply, fitForCopies } from '../file-input/file-input-rules';
import { FileInputComponent, FilesChange } from '../file-input/file-input.component';
import type { DeleteRequest, FilesInfo, ProjectStage } from '../gallery/file-calls';
import { FileChangesService } from '../gallery/file-changes.service';
import {
  actionsOf,
  addressesOf,
  converseImageToGalleryItem,
  GalleryItem,
  pathOnServer,
} from '../gallery/gallery-item';
import { PictureEditsService } from '../gallery/picture-edits.service';
import { FileLibraryService } from '../library/file-library.service';
import type { FileLibraryConfig } from '../library/library-copy';
import { WaitingLibraryFiles } from '../library/waiting-library-files.service';
import type { GalleryActions, MediaFile } from '../../core/media-file';
import { HeldPhotosService } from './held-photos.service';
import {
  acceptOf,
  AllowedFileTypes,
  applyEdit,
  GivenPhoto,
  isProtected,
  toPhotoList,
  withProjectFiles,
} from './photo-list';
import { PhotoTileComponent, Tile } from './photo-tile.component';
import { RecordButtonComponent } from './record-button.component';

/** Number of tiles in the first frame: more than a strip has room for. */
const FIRST = 12;

/** The strip of a record's photos and files. The record belongs to the screen, which gets an event for each change. */
@Component({
  selector: 'photos',
  imports: [
    FileInputComponent,
    IconComponent,
    PhotoTileComponent,
    RecordButtonComponent,
    TranslatePipe,
  ],
  providers: [HeldPhotosService],
  templateUrl: './photos.component.html',
})
export class PhotosComponent {
  /** The files to show. Each new list replaces the shown one; an empty one changes nothing (see `clear`). */
  readonly photos = input<readonly GivenPhoto[] | null>();
  /** Whether files can be added, and are uploaded at once. */
  readonly upload = input(false);
  /** Whether the add button opens the sheet with the company's library. Needs `upload` and a `fileLibraryConfig`. */
  readonly uploadAlert = input(false);
  readonly fileLibraryConfig = input<FileLibraryConfig>();
  /** Whether the voice recorder is shown, if audio is allowed. */
  readonly audioRecord = input(false);
  readonly hostComponent = input<'estimateCreate' | 'payment' | 'treeInventory'>();
  /** Whether files can be added without `upload`. They stay on the device. */
  readonly addInput = input(false);
  /** Whether there can be several files. Otherwise each file replaces the one before. */
  readonly multiple = input(true);
  readonly disabled = input(false);
  readonly disableUploadOffline = input(false);
  readonly uploadRequest = input<UploadRequest>();
  readonly directory = input('');
  /** Name of the form that the files are for; see `FileInputComponent`. */
  readonly keptAs = input<string>();
  /** See `FileInputComponent`. */
  readonly formerRequest = input<UploadRequest>();
  readonly allowedFileTypes = input<AllowedFileTypes>();
  readonly galleryActions = input<Partial<GalleryActions>>();
  /** Whether each file shows the stage of its project; `entityType` is that of added ones. */
  readonly showProjectEntity = input(false);
  readonly entityType = input<ProjectStage>();
  readonly info = input<FilesInfo>();
  readonly fwId = input<number>();
  readonly deleteRequest = input<DeleteRequest>();
  readonly title = input('');
  readonly required = input(false);
  readonly invalid = input(false);
  /** Called in place of the output `wChangePhotos`. */
  readonly fileUploadedCallback = input<(file: MediaFile, extra?: FilesInfo) => void>();
  /** Called in place of the output `deletePhoto`, also if the user has left the screen before the file was deleted. */
  readonly fileDeletedCallback = input<(key: string, file?: MediaFile) => void>();
  /**
   * Called when an upload has ended, also after the user has left the screen, with whether the server has taken the
   * file.
   */
  readonly uploadEnded = input<(file: MediaFile, isTaken: boolean) => void>();
  /**
   * Resolves when the device has stored the screen's record as it is now. Until then a new file counts as uploading.
   */
  readonly recordKept = input<() => Promise<unknown>>();
  /**
   * Called when the user has shown a file to the client or hidden it, and the change is taken or waits; also after they
   * have left the screen.
   */
  readonly visibilityChanged = input<(file: MediaFile, isShown: boolean) => void>();

  /** Emits a file that is added, uploaded or held; a held one again when the server has it. */
  readonly wChangePhotos = output<MediaFile[]>();
  /** Emits the `uuid` of a deleted file; without network its name. */
  readonly deletePhoto = output<string>();
  /** Emits files before their upload. */
  readonly filesAdded = output<MediaFile[]>();
  readonly photosUploading = output<boolean>();
  /** Emits the key that connects held files with the save of the screen's record. */
  readonly backupImagesKey$ = output<string>();
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- as the viewer's callback
  readonly onItemHide = output<{ index: number; state: boolean }>();
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- as the viewer's callback
  readonly onViewPdf = output();

  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly changes = inject(FileChangesService);
  private readonly held = inject(HeldPhotosService);
  private readonly fileService = inject(FileService);
  private readonly edits = inject(PictureEditsService);
  private readonly editorImages = inject(EditorImageService);
  private readonly library = inject(FileLibraryService);
  private readonly camera = inject(CameraPreviewService);
  private readonly injector = inject(Injector);
  private readonly progress = inject(FileUploadProgressService);
  protected readonly platform = inject(PLATFORM);
  private readonly isOnline = inject(NetworkService).isOnline;
  private readonly destroyRef = inject(DestroyRef);
  private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
  private readonly fileInput = viewChild(FileInputComponent);
  private readonly recordButton = viewChild(RecordButtonComponent);

  protected readonly isUploadMode = computed(
    () => this.upload() && (this.isOnline() || !this.disableUploadOffline()),
  );
  protected readonly canAdd = computed(() => this.isUploadMode() || this.addInput());
  protected readonly isDialogMode = computed(
    () => this.isUploadMode() && this.uploadAlert() && !!this.fileLibraryConfig(),
  );
  protected readonly canRecord = computed(
    () => this.audioRecord() && !!this.allowedFileTypes()?.audio,
  );
  protected readonly backupImagesMapKey = signal('');
  /** Stage of the project that added files belong to. */
  private readonly stage = computed(
    () => this.fileLibraryConfig()?.entityType ?? this.entityType(),
  );
  protected readonly accept = computed(() =>
    this.isUploadMode() || this.allowedFileTypes() ? acceptOf(this.allowedFileTypes()) : '',
  );
  protected readonly request = computed(
    () => {
      const [request, requestPayload] = [this.uploadRequest(), this.requestPayload()];
      return request && requestPayload ? { ...request, requestPayload } : request;
    },
    { equal: deepEqual },
  );

  /** The screen's files. They are changed in place: call `redraw` after that. */
  private readonly list = linkedSignal<readonly GivenPhoto[] | null | undefined, MediaFile[]>({
    source: this.photos,
    computation: (photos, before) => {
      const given = toPhotoList(photos, untracked(this.config.url), before?.value);
      return given.length ? given : (before?.value ?? []);
    },
  });
  private readonly sentWith = new WeakMap<MediaFile, UploadRequest | undefined>();
  /** Running uploads, without those for a record that the screen has left. */
  private readonly uploading = computed(() => {
    const isOfRecord = (file: MediaFile) =>
      this.sentWith.get(file) === this.request() ||
      this.list().some(({ uuid }) => uuid === file.uuid);
    return (this.fileInput()?.uploading() ?? []).filter(isOfRecord);
  });
  /** Uploads that the user started for this record before they left its screen and came back. */
  private readonly leftBehind = computed(
    () => {
      const isIt = ({ file, request }: { file: MediaFile; request: UploadRequest }) =>
        !this.sentWith.has(file) && deepEqual(request, this.request());
      return this.fileService.underWay().flatMap((it) => (isIt(it) ? it.file : []));
    },
    { equal: (one, other) => one.length === other.length && one.every((it, i) => it === other[i]) },
  );
  private readonly waitingCopies = computed(() =>
    this.library.waitingFor(this.fileLibraryConfig()),
  );
  /**
   * The files that are shown. Running uploads and files that are held for the record stay when a new list comes, as the
   * screen doesn't know them yet.
   */
  readonly files = computed(() => {
    const [list, uploading] = [this.list(), this.uploading()];
    if (uploading.length && !this.multiple()) return uploading;
    const held = this.held.files().filter(() => !this.held.isOfForm);
    // a screen may list its own copy of such a file, which lacks the content and the call
    const pending = [...this.waitingCopies(), ...this.leftBehind(), ...uploading];
    const listed = list.map((file) => pending.find(({ uuid }) => uuid === file.uuid) ?? file);
    return this.withAdded(listed, [...new Set([...held, ...pending])]);
  });
  protected readonly tiles = computed(() => this.files().map((file) => this.tileOf(file)));
  private readonly isOpen = firstFrameShown();
  protected readonly drawnTiles = computed(() =>
    this.isOpen() ? this.tiles() : this.tiles().slice(0, FIRST),
  );
  /** An entry for each picked file that is still being read or edited. */
  protected readonly places = computed(() => Array(this.fileInput()?.reading() ?? 0));

  /** Whether files that were added on this page are on their way, and get on. Nobody waits for those that the queue sends. */
  readonly isAdding = computed(
    () => this.upload() && !!this.fileInput()?.isFilesUploading() && !this.isHanging(),
  );
  /** Whether one of these makes no progress, for which those behind it wait too. */
  private readonly isHanging = computed(
    () =>
      !this.fileInput()?.reading() &&
      !!this.fileInput()
        ?.uploading()
        .some(({ uuid }) => this.progress.isHanging(uuid)),
  );
  readonly isUploading = computed(
    () => this.isAdding() || (this.upload() && this.held.isSending()),
  );

  constructor() {
    effect(() => {
      this.request();
      this.directory();
      untracked(() => this.setBackupImagesMapKey());
    });
    effect(() => {
      this.request();
      this.directory();
      this.photos();
      this.leftBehind(); // one that was cut off is held now
      untracked(() => this.held.restore(this.list()).then(() => this.redraw(), console.error));
    });
    this.held.arrived$.pipe(takeUntilDestroyed()).subscribe((file) => this.arrive(file));
    this.held.removed$.pipe(takeUntilDestroyed()).subscribe(({ uuid }) => this.removePhoto(uuid));
    this.held.sentAhead$.subscribe(({ file, stored }) => {
      if (stored) applyReply(file, stored, this.config.url());
      this.uploadEnded()?.(file, !!stored);
    });
    this.followLibrary();
    this.followEdits();
    this.followLeftBehind();

    let wasUploading = false;
    effect(() => {
      const isUploading = this.isUploading();
      if (isUploading !== wasUploading) this.photosUploading.emit((wasUploading = isUploading));
    });
    afterRenderEffect(() => {
      if (!this.places().length) return;
      scrollTo(this.strip().nativeElement.lastElementChild);
    });
  }

  focus(): void {
    const first = ':not([hidden]) > :is(._add, #photosRow)';
    this.strip().nativeElement.querySelector<HTMLElement>(first)?.focus();
  }

  /** Ends a voice note, and waits until everything recorded or picked has been reported to the screen. */
  async finishAdding(): Promise<void> {
    await this.recordButton()?.finish();
    if (this.destroyRef.destroyed) return;
    const places$ = toObservable(this.places, { injector: this.injector });
    await firstValueFrom(places$.pipe(filter(({ length }) => !length)), { defaultValue: [] });
  }

  /** Empties the strip, for a screen that starts anew. Held files stay with the record for which they were picked. */
  clear(): void {
    if (!this.list().length) return;
    this.list.set([]);
    this.setBackupImagesMapKey();
  }

  /** Gives up the running uploads of all files but those with these `uuid`s. */
  giveUpUploads(kept: string[]): void {
    const gone = this.uploading().filter(({ uuid }) => !kept.includes(uuid));
    if (!gone.length) return;
    for (const file of gone) this.fileInput()?.giveUp(file);
    this.list.update((list) => list.filter((file) => !gone.includes(file)));
  }

  openGallery(index: number): void {
    const tile = this.tiles()[index];
    if (!tile || isBusy(tile)) return;
    // a file that is shown stays while it is sent
    const files = linkedSignal<Tile[], GalleryItem[]>({
      source: this.tiles,
      computation: (tiles, before) => {
        const isShown = ({ uuid }: GalleryItem) => before?.value.some((it) => it.uuid === uuid);
        return tiles.flatMap((it) => (isBusy(it) && !isShown(it.item) ? [] : it.item));
      },
    });
    const request = this.request();
    this.modal.open({
      component: 'gallery',
      files,
      currentIndex: files().indexOf(tile.item),
      actions: this.galleryActions(),
      info: this.info(),
      fwId: this.fwId(),
      deleteRequest: this.deleteRequest(),
      invokedBy: this.hostComponent(),
      backupImagesMapKey: this.backupImagesMapKey(),
      onItemEdited: (_?: number, editedUrl?: string, image?: MediaFile) =>
        this.edited(editedUrl ? image : undefined),
      uploadRequest: this.isUploadMode() && this.multiple() ? request : undefined,
      addPicture: (picture: File) => {
        // the strip may have gone on to another record
        const isOpen = !this.destroyRef.destroyed && request === this.request();
        const input = isOpen && this.isUploadMode() && this.multiple() && this.fileInput();
        if (input) void input.addEdited(picture);
        return !!input;
      },
      onViewPdf: () => this.destroyRef.destroyed || this.onViewPdf.emit(),
      onItemDeleted: (_: number, { uuid }: GalleryItem) => this.removePhoto(uuid!),
      onItemHide: (_: number, state: boolean, item: GalleryItem) => {
        const file = this.find(item.uuid);
        const index = this.setShown(item, state);
        if (file) this.visibilityChanged()?.(file, state);
        if (index >= 0 && !this.destroyRef.destroyed) this.onItemHide.emit({ index, state });
      },
      // its tile may have been deleted
      onClose: () => {
        if (!this.destroyRef.destroyed && !this.find(tile.item.uuid)) this.focus();
      },
    });
  }

  removePhoto(uuid: string): void {
    const file = this.find(uuid);
    if (!file) return;
    const key = this.isOnline() ? uuid : file.fileName || file.name;
    const callback = this.fileDeletedCallback();
    if (this.destroyRef.destroyed) return callback?.(key, file);
    this.list.update((list) => list.filter((other) => other.uuid !== uuid));
    this.held.follow(file, false);
    if (!this.held.files().length) this.delayKey('');
    void this.editorImages.dropDrawing(uuid);
    if (callback) callback(key, file);
    else this.deletePhoto.emit(key);
  }

  /** Uploads files again whose upload was cut off by the end of the app. */
  async addAgain(files: MediaFile[]): Promise<void> {
    for (const { name, url, editedUrl } of files) {
      const bytes = await asyncUrlToBlob(editedUrl || url || '');
      await this.fileInput()?.addEdited(new File([bytes], name, { type: bytes.type }));
    }
  }

  openCamera(): Promise<void> {
    const add = (photo: File) => void this.fileInput()?.addFromOutside(photo);
    return this.camera.getPhoto(add, !!this.allowedFileTypes()?.video);
  }

  showUploadAlert(): void {
    const config = this.fileLibraryConfig();
    if (!config) return;
    this.library.openSheet(this, {
      ...config,
      pickFiles: () => this.fileInput()?.choose(),
      openCamera: this.platform === 'android' ? () => this.openCamera() : undefined,
      addFromLibrary: (file) => {
        // the answer may come when the strip has gone on to another record
        if (this.destroyRef.destroyed || !deepEqual(config, this.fileLibraryConfig())) return;
        this.addToGallery(file);
        this.reveal(file);
      },
    });
  }

  /** Adds a recording. If nothing is uploaded, the screen decides whether it joins the list. */
  protected async addRecording(recording: File): Promise<void> {
    if (this.isUploadMode()) return this.fileInput()?.addFromOutside(recording);
    const [file, directory] = [fitForCopies(recording), this.directory()];
    const read = await this.fileService.processFileToImageConversion(file, directory);
    if (!this.destroyRef.destroyed) this.report(read);
  }

  protected pre_add({ files, action }: FilesChange): void {
    if (action === 'delete') return;
    for (const file of files) this.sentWith.set(file, this.request());
    const [entityType, info] = [this.stage(), this.info()];
    for (const file of files) file.show_client = info?.showFiles ?? file.show_client;
    if (this.showProjectEntity() && entityType) {
      const entityId = this.fileLibraryConfig()?.entityId ?? 0;
      for (const file of [...this.list(), ...files])
        file.projectFileData ??= { entityType, entityId };
    }
    if (this.multiple()) this.list.update((list) => this.withAdded(list, files));
    this.reveal(files[0]);
    if (this.isUploadMode()) this.filesAdded.emit(files);
    for (const file of files) if (!this.uploading().includes(file)) this.addToGallery(file);
  }

  private arrive(file: MediaFile): void {
    // the server's list has it already when the app ended right after its upload
    const isTwin = (other: MediaFile) =>
      other !== file && pathOnServer(other) === pathOnServer(file);
    if (!this.list().some(isTwin)) this.addToGallery(file);
  }

  private addToGallery(file: MediaFile): void {
    const others = this.multiple() ? this.list() : [];
    for (const old of this.list())
      if (old.uuid !== file.uuid && !others.includes(old)) this.held.drop(old);
    const isHeld = !!file.serverUrl && !pathOnServer(file);
    this.held.follow(file, isHeld);
    if (isHeld) this.delayKey(this.backupImagesMapKey());
    this.list.set(this.withAdded(others, [file]).map((it) => (it.uuid === file.uuid ? file : it)));
    this.report(file);
  }

  /** Adds those files that the list lacks. A project's files stay in the order of its stages. */
  private withAdded(list: MediaFile[], files: MediaFile[]): MediaFile[] {
    const added = files.filter(({ uuid }) => !list.some((file) => file.uuid === uuid));
    const stage = this.showProjectEntity() && this.fileLibraryConfig()?.entityType;
    return stage ? withProjectFiles(list, stage, added) : [...list, ...added];
  }

  private reveal(file: MediaFile): void {
    const tiles = () => this.strip().nativeElement.querySelectorAll('photo-tile');
    afterNextRender(() => scrollTo(tiles()[this.files().indexOf(file)]), {
      injector: this.injector,
    });
  }

  private followLibrary(): void {
    const { ended$ } = inject(WaitingLibraryFiles);
    ended$.pipe(takeUntilDestroyed()).subscribe(({ mark, copy }) => {
      const file = this.find(mark);
      // the screen's list has the copy already when its first answer was lost
      if (!copy || this.list().some(({ id }) => id === copy.id)) this.removePhoto(mark);
      else if (file)
        this.addToGallery(Object.assign(file, { id: copy.id, filepath: copy.filepath }));
    });
    // the sheet would lie over the editor
    effect(() => this.places().length && untracked(() => this.library.closeSheet(this)));
    this.destroyRef.onDestroy(() => this.library.closeSheet(this));
  }

  /**
   * Adds the files of `leftBehind` when they are uploaded. Their record has them then, but not every screen shows it
   * anew.
   */
  private followLeftBehind(): void {
    let before: MediaFile[] = [];
    effect(() => {
      const now = this.leftBehind();
      const arrived = before.filter((file) => !now.includes(file) && pathOnServer(file));
      before = now;
      untracked(() => arrived.forEach((file) => this.arrive(file)));
    });
  }

  private followEdits(): void {
    // the notice of an edit goes to every strip, and `applyEdit` finds out whose file it is about
    this.fileService.loadedEditedImageUrl$.pipe(takeUntilDestroyed()).subscribe((notice) => {
      if (this.files().filter((file) => applyEdit(file, notice)).length) this.redraw();
    });
    const names = inject(ImagesNamesStateService);
    effect((onCleanup) => {
      const key = this.backupImagesMapKey();
      names.initServiceInstance(key, this.list());
      if (key) onCleanup(() => names.resetAppImagesState(key));
    });
  }

  /**
   * Updates the strip after an edit. `image` is the new version of a picture that only this strip and its screen have.
   */
  private edited(image?: MediaFile): void {
    if (this.destroyRef.destroyed) return;
    const file = image && this.find(image.uuid);
    if (file) {
      Object.assign(file, { url: image.url, editedUrl: image.editedUrl, objects: image.objects });
    }
    this.redraw();
    const host = this.hostComponent();
    if (host === 'estimateCreate') this.wChangePhotos.emit(this.files());
    else if (host === 'payment' && file) this.wChangePhotos.emit([image!]);
  }

  private delayKey(key: string): void {
    if (this.isOnline() || this.hostComponent() !== 'estimateCreate') return;
    this.setDelayedBackupImagesKey.emit(key);
  }

  private report(file: MediaFile): void {
    const [callback, serviceId] = [this.fileUploadedCallback(), this.info()?.serviceId];
    if (callback) callback(file, serviceId ? { serviceId } : undefined);
    else this.wChangePhotos.emit([file]);
  }

  protected async flip(item: GalleryItem): Promise<void> {
    const [file, show] = [this.find(item.uuid), !item.show_client];
    this.setShown(item, show);
    const isTaken = await this.changes.showClient(item, show, this.info());
    if (!isTaken) this.setShown(item, !show);
    else if (file) this.visibilityChanged()?.(file, show);
  }

  /** Updates an uploaded file. A held file is reported again, when the strip may already show another record. */
  protected uploaded(file: MediaFile): void {
    if (this.find(file.uuid)) this.addToGallery(file);
  }

  private setBackupImagesMapKey(): void {
    const key = this.held.open(this.request(), this.directory());
    this.backupImagesMapKey.set(key);
    if (key) this.backupImagesKey$.emit(key);
  }

  /**
   * Sets whether the client sees a file. Returns its index in the screen's list, or -1 for a file that was held before
   * the screen opened.
   */
  private setShown({ uuid }: GalleryItem, show: boolean): number {
    const file = this.find(uuid);
    if (!file) return -1;
    file.show_client = show;
    this.redraw();
    return this.list().findIndex((other) => other.uuid === uuid);
  }

  private redraw(): void {
    this.list.update((list) => [...list]);
  }

  private find(uuid?: string): MediaFile | undefined {
    return this.files().find((file) => file.uuid === uuid);
  }

  private tileOf(file: MediaFile): Tile {
    const item = {
      ...converseImageToGalleryItem(file, this.isOnline(), this.directory()),
      uuid: file.uuid,
    };
    const edit = this.edits.latest(item.filepath);
    const actions = actionsOf(item, this.galleryActions());
    if (isProtected(file)) item.galleryActions = { ...actions, allowDelete: false };
    const isUploading = [...this.uploading(), ...this.leftBehind()].includes(file);
    // an edit would come too late for the upload
    if (isUploading) item.galleryActions = { ...actions, allowEditing: false, allowHide: false };
    return {
      item,
      addresses: [...(edit ? [edit.address] : []), ...addressesOf(file, this.isOnline())],
      // what was held over a restart doesn't know its stage
      stage: this.showProjectEntity()
        ? (file.projectFileData?.entityType ?? this.stage())
        : undefined,
      canHide: actions.allowHide,
      isUploading,
      isQueued: isUploading && this.fileService.isQueued(file.uuid),
      isHeld:
        this.held.files().includes(file) ||
        !!edit?.isWaiting ||
        this.waitingCopies().some(({ uuid }) => uuid === file.uuid),
    };
  }

  // Part of the component's interface, not used by the app's screens.

  /** Replaces the payload of `uploadRequest`. */
  readonly requestPayload = input<Record<string, unknown>>();

  /** Emits, without network and only for the estimate editor, the key of the held files, and "" when there are none. */
  readonly setDelayedBackupImagesKey = output<string>();
}

/** Whether a file is being sent, and can't be opened. */
const isBusy = ({ isUploading, isQueued }: Tile) => isUploading && !isQueued;

function scrollTo(tile?: Element | null): void {
  tile?.scrollIntoView?.({ behavior: 'smooth', block: 'nearest', inline: 'nearest' });
}
