import {
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { deepEqual } from '../../core/records';
import type { UploadRequest } from '../../offline/sync-endpoints';
import { ConfigService } from '../../signin/config.service';
import { FileInputComponent } from '../file-input/file-input.component';
import type { DeleteRequest, FilesInfo, ProjectStage } from '../gallery/file-calls';
import { FileChangesService } from '../gallery/file-changes.service';
import {
  actionsOf,
  addressesOf,
  converseImageToGalleryItem,
  GalleryItem,
  pathOnServer,
} from '../gallery/gallery-item';
import type { GalleryActions, MediaFile } from '../../core/media-file';
import { HeldPhotosService } from './held-photos.service';
import { acceptOf, AllowedFileTypes, GivenPhoto, isProtected, toPhotoList } from './photo-list';
import { PhotoTileComponent, Tile } from './photo-tile.component';

/** The strip of a record's photos and files. The record stays its screen's, which hears of each change. */
@Component({
  selector: 'photos',
  imports: [FileInputComponent, PhotoTileComponent, TranslatePipe],
  providers: [HeldPhotosService],
  templateUrl: './photos.component.html',
})
export class PhotosComponent {
  /** Each list takes the place of the one that is shown; an empty one changes nothing (see `clear`). */
  readonly photos = input<readonly GivenPhoto[] | null>();
  /** Files can be added, and are uploaded at once. */
  readonly upload = input(false);
  /** Without `upload`: files can be added, and stay on the device. */
  readonly addInput = input(false);
  /** False: each file takes the place of the one before. */
  readonly multiple = input(true);
  readonly disabled = input(false);
  readonly disableUploadOffline = input(false);
  readonly uploadRequest = input<UploadRequest>();
  /** In the place of the request's own. */
  readonly requestPayload = input<Record<string, unknown>>();
  readonly directory = input('');
  readonly allowedFileTypes = input<AllowedFileTypes>();
  readonly galleryActions = input<Partial<GalleryActions>>();
  /** Marks each file with the stage of its project; `entityType` is that of added ones. */
  readonly showProjectEntity = input(false);
  readonly entityType = input<ProjectStage>();
  readonly info = input<FilesInfo>();
  readonly fwId = input<number>();
  readonly deleteRequest = input<DeleteRequest>();
  readonly title = input('');
  readonly required = input(false);
  readonly invalid = input(false);
  /** In the place of `wChangePhotos` and of `deletePhoto`. */
  readonly fileUploadedCallback = input<(file: MediaFile, extra?: FilesInfo) => void>();
  readonly fileDeletedCallback = input<(key: string) => void>();

  /** A file that is added, uploaded or held; a held one comes again when the server has it. */
  readonly wChangePhotos = output<MediaFile[]>();
  /** Its `uuid`; without network its name. */
  readonly deletePhoto = output<string>();
  /** Before their upload. */
  readonly filesAdded = output<MediaFile[]>();
  readonly photosUploading = output<boolean>();
  /** Ties what is held from now on to the save of the screen's record. */
  readonly backupImagesKey$ = output<string>();
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- as the viewer's callback
  readonly onItemHide = output<{ index: number; state: boolean }>();

  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly changes = inject(FileChangesService);
  private readonly held = inject(HeldPhotosService);
  private readonly isOnline = inject(NetworkService).isOnline;
  private readonly destroyRef = inject(DestroyRef);
  private readonly strip = viewChild.required<ElementRef<HTMLElement>>('strip');
  private readonly fileInput = viewChild(FileInputComponent);

  protected readonly isUploadMode = computed(
    () => this.upload() && (this.isOnline() || !this.disableUploadOffline()),
  );
  protected readonly canAdd = computed(() => this.isUploadMode() || this.addInput());
  protected readonly accept = computed(() =>
    this.isUploadMode() ? acceptOf(this.allowedFileTypes()) : '',
  );
  protected readonly request = computed(
    () => {
      const [request, requestPayload] = [this.uploadRequest(), this.requestPayload()];
      return request && requestPayload ? { ...request, requestPayload } : request;
    },
    { equal: deepEqual },
  );

  /** Its records change in place: `redraw` follows that. */
  private readonly list = linkedSignal<readonly GivenPhoto[] | null | undefined, MediaFile[]>({
    source: this.photos,
    computation: (photos, before) => {
      const given = toPhotoList(photos, untracked(this.config.url), before?.value);
      return given.length ? given : (before?.value ?? []);
    },
  });
  private readonly uploading = computed(() => this.fileInput()?.uploading() ?? []);
  /** What is shown. What the screen can't know of yet outlasts a new list: files on their way, and those held for its record. */
  readonly files = computed(() => {
    const [list, uploading] = [this.list(), this.uploading()];
    if (uploading.length && !this.multiple()) return uploading;
    const held = this.held.files().filter(() => !this.held.isOfForm);
    const isListed = ({ uuid }: MediaFile) => list.some((file) => file.uuid === uuid);
    return [...list, ...[...new Set([...held, ...uploading])].filter((file) => !isListed(file))];
  });
  protected readonly tiles = computed(() => this.files().map((file) => this.tileOf(file)));
  /** One for each picked file that is still being read. */
  protected readonly places = computed(() => Array(this.fileInput()?.reading() ?? 0));

  readonly isUploading = computed(
    () => this.upload() && (!!this.fileInput()?.isFilesUploading() || this.held.isSending()),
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
      untracked(() => this.held.restore(this.list()).then(() => this.redraw(), console.error));
    });
    this.held.arrived$.pipe(takeUntilDestroyed()).subscribe((file) => {
      // the server's list has it already when the app ended right after its upload
      const isTwin = (other: MediaFile) =>
        other !== file && pathOnServer(other) === pathOnServer(file);
      if (!this.list().some(isTwin)) this.addToGallery(file);
    });
    this.held.removed$.pipe(takeUntilDestroyed()).subscribe(({ uuid }) => this.removePhoto(uuid));

    let wasUploading = false;
    effect(() => {
      const isUploading = this.isUploading();
      if (isUploading !== wasUploading) this.photosUploading.emit((wasUploading = isUploading));
    });
    afterRenderEffect(() => {
      if (!this.places().length) return;
      const newest = this.strip().nativeElement.lastElementChild;
      newest?.scrollIntoView?.({ behavior: 'smooth', block: 'nearest', inline: 'nearest' });
    });
  }

  focus(): void {
    if (this.canAdd()) this.fileInput()?.focus();
    else this.strip().nativeElement.querySelector<HTMLElement>('photo-tile button')?.focus();
  }

  /** For a screen that starts anew: what is held stays with the record that it was picked for. */
  clear(): void {
    if (!this.list().length) return;
    this.list.set([]);
    this.setBackupImagesMapKey();
  }

  openGallery(index: number): void {
    const tile = this.tiles()[index];
    if (!tile || tile.isUploading) return;
    const files = computed(() =>
      this.tiles().flatMap(({ item, isUploading }) => (isUploading ? [] : item)),
    );
    this.modal.open({
      component: 'gallery',
      files,
      currentIndex: files().indexOf(tile.item),
      actions: this.galleryActions(),
      info: this.info(),
      fwId: this.fwId(),
      deleteRequest: this.deleteRequest(),
      onItemDeleted: (_: number, { uuid }: Tile['item']) => this.removePhoto(uuid),
      onItemHide: (_: number, state: boolean, item: GalleryItem) => {
        const index = this.setShown(item, state);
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
    if (!file || this.destroyRef.destroyed) return;
    this.list.update((list) => list.filter((other) => other !== file));
    this.held.follow(file, false);
    const key = this.isOnline() ? uuid : file.fileName || file.name;
    const callback = this.fileDeletedCallback();
    if (callback) callback(key);
    else this.deletePhoto.emit(key);
  }

  protected pre_add({ files }: { files: MediaFile[] }): void {
    const [entityType, info] = [this.entityType(), this.info()];
    for (const file of files) file.show_client = info?.showFiles ?? file.show_client;
    if (this.showProjectEntity() && entityType) {
      for (const file of [...this.list(), ...files]) {
        file.projectFileData ??= { entityType, entityId: 0 };
      }
    }
    if (this.multiple()) this.list.update((list) => [...list, ...files]);
    if (this.isUploadMode()) this.filesAdded.emit(files);
    for (const file of files) if (!this.uploading().includes(file)) this.addToGallery(file);
  }

  private addToGallery(file: MediaFile): void {
    const others = this.multiple() ? this.list() : [];
    for (const old of this.list())
      if (old.uuid !== file.uuid && !others.includes(old)) this.held.drop(old);
    this.held.follow(file, !!file.serverUrl && !pathOnServer(file));
    const place = others.findIndex(({ uuid }) => uuid === file.uuid);
    this.list.set(place < 0 ? [...others, file] : others.map((it, i) => (i === place ? file : it)));
    const [callback, serviceId] = [this.fileUploadedCallback(), this.info()?.serviceId];
    if (callback) callback(file, serviceId ? { serviceId } : undefined);
    else this.wChangePhotos.emit([file]);
  }

  protected async flip(item: GalleryItem): Promise<void> {
    const show = !item.show_client;
    this.setShown(item, show);
    if (!(await this.changes.showClient(item, show, this.info()))) this.setShown(item, !show);
  }

  /** A held file is heard of again, when the strip may have gone on to another record. */
  protected uploaded(file: MediaFile): void {
    if (this.find(file.uuid)) this.addToGallery(file);
  }

  private setBackupImagesMapKey(): void {
    const key = this.held.open(this.request(), this.directory());
    if (key) this.backupImagesKey$.emit(key);
  }

  /** Gives the file's place. */
  private setShown({ uuid }: GalleryItem, show: boolean): number {
    const file = this.find(uuid);
    if (!file) return -1;
    file.show_client = show;
    this.redraw();
    return this.files().indexOf(file);
  }

  private redraw(): void {
    this.list.update((list) => [...list]);
  }

  private find(uuid?: string): MediaFile | undefined {
    return this.files().find((file) => file.uuid === uuid);
  }

  private tileOf(file: MediaFile): Tile {
    const item = { ...converseImageToGalleryItem(file, this.isOnline()), uuid: file.uuid };
    const actions = actionsOf(item, this.galleryActions());
    if (isProtected(file)) item.galleryActions = { ...actions, allowDelete: false };
    return {
      item,
      addresses: addressesOf(file, this.isOnline()),
      // what was held over a restart doesn't know its stage
      stage: this.showProjectEntity()
        ? (file.projectFileData?.entityType ?? this.entityType())
        : undefined,
      canHide: actions.allowHide,
      isUploading: this.uploading().includes(file),
      isHeld: this.held.files().includes(file),
    };
  }
}
