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
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import type { UploadRequest } from '../../offline/sync-endpoints';
import { ConfigService } from '../../signin/config.service';
import { FileInputComponent } from '../file-input/file-input.component';
import type { DeleteRequest, FilesInfo } from '../gallery/file-calls';
import { FileChangesService } from '../gallery/file-changes.service';
import {
  actionsOf,
  addressesOf,
  converseImageToGalleryItem,
  GalleryItem,
} from '../gallery/gallery-item';
import type { GalleryActions, MediaFile, ProjectStage } from '../media-file';
import { acceptOf, AllowedFileTypes, GivenPhoto, isProtected, toPhotoList } from './photo-list';
import { PhotoTileComponent, Tile } from './photo-tile.component';

/** The strip of a record's photos and files. The record stays its screen's, which hears of each change. */
@Component({
  selector: 'photos',
  imports: [FileInputComponent, PhotoTileComponent, TranslatePipe],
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
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- as the viewer's callback
  readonly onItemHide = output<{ index: number; state: boolean }>();

  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly changes = inject(FileChangesService);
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
  protected readonly request = computed(() => {
    const [request, requestPayload] = [this.uploadRequest(), this.requestPayload()];
    return request && requestPayload ? { ...request, requestPayload } : request;
  });

  /** Its records change in place: `redraw` follows that. */
  private readonly list = linkedSignal<readonly GivenPhoto[] | null | undefined, MediaFile[]>({
    source: this.photos,
    computation: (photos, before) => {
      const given = toPhotoList(photos, untracked(this.config.url), before?.value);
      return given.length ? given : (before?.value ?? []);
    },
  });
  private readonly uploading = computed(() => this.fileInput()?.uploading() ?? []);
  /** What is shown. A file on its way is none of the list's yet: it outlasts a new list, and may still fail. */
  readonly files = computed(() => {
    const [list, uploading] = [this.list(), this.uploading()];
    if (uploading.length && !this.multiple()) return uploading;
    return [...list, ...uploading.filter((file) => !list.includes(file))];
  });
  protected readonly tiles = computed(() => this.files().map((file) => this.tileOf(file)));
  /** One for each picked file that is still being read. */
  protected readonly places = computed(() => Array(this.fileInput()?.reading() ?? 0));

  constructor() {
    let wasUploading = false;
    effect(() => {
      const isUploading = this.upload() && !!this.fileInput()?.isFilesUploading();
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

  /** For a screen that starts anew. Nothing is reported. */
  clear(): void {
    this.list.set([]);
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

  protected addToGallery(file: MediaFile): void {
    const others = this.multiple() ? this.list() : [];
    this.list.set(others.includes(file) ? [...others] : [...others, file]);
    const [callback, serviceId] = [this.fileUploadedCallback(), this.info()?.serviceId];
    if (callback) callback(file, serviceId ? { serviceId } : undefined);
    else this.wChangePhotos.emit([file]);
  }

  protected async flip(item: GalleryItem): Promise<void> {
    const show = !item.show_client;
    this.setShown(item, show);
    if (!(await this.changes.showClient(item, show, this.info()))) this.setShown(item, !show);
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
      stage: this.showProjectEntity() ? file.projectFileData?.entityType : undefined,
      canHide: actions.allowHide,
      isUploading: this.uploading().includes(file),
      isHeld: !item.filepath && !!file.serverUrl && !file.serverUrl.startsWith('assets'),
    };
  }
}
