import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  linkedSignal,
  OnInit,
  untracked,
  viewChild,
} from '@angular/core';
import type { MediaFile } from '../../core/media-file';
import type { AllowedFileTypes, GivenPhoto } from '../../media/photos/photo-list';
import { PhotosComponent } from '../../media/photos/photos.component';
import { FileService } from '../../offline/files/file.service';
import { FaultComponent } from '../fault.component';
import type { Flag, FormConfig } from '../form.model';
import { ControlKind } from './control-kind';

/** The forms with unfinished uploads, with the fields concerned and the screen's own value of `submitDisabled`. */
const waiting = new WeakMap<FormConfig, { fields: Set<object>; own?: Flag }>();

@Component({
  selector: 'form-photos',
  imports: [FaultComponent, PhotosComponent],
  host: { class: 'photos-field' },
  template: `
    <photos
      #control
      [id]="'formPhotosBox_' + key()"
      [title]="label()"
      [required]="isRequired()"
      [invalid]="isAtFault() && !control.files().length"
      [disabled]="isDisabled()"
      [photos]="photos()"
      [upload]="setting('upload') ?? true"
      [addInput]="!!setting('addInput')"
      [multiple]="multiple()"
      [uploadRequest]="setting('uploadRequest')"
      [directory]="'lead' + text('tempId')"
      [keptAs]="keptAs()"
      [allowedFileTypes]="allowedFileTypes()"
      [galleryActions]="setting('galleryActions')"
      [showProjectEntity]="!!setting('showProjectEntity')"
      [entityType]="setting('entityType')"
      [hostComponent]="setting('hostComponent')"
      [disableUploadOffline]="!!setting('disableUploadOffline')"
      (filesAdded)="follow($event, true)"
      (wChangePhotos)="add($event)"
      (deletePhoto)="remove($event)"
      (onItemHide)="context().wChange()"
      (photosUploading)="wait($event)"
    />
    <app-fault [text]="!control.files().length && faultText()" />
  `,
})
export class PhotosField extends ControlKind implements OnInit {
  private readonly picker = viewChild.required(PhotosComponent);
  private readonly destroyRef = inject(DestroyRef);
  private readonly fileService = inject(FileService);

  protected readonly keptAs = computed(() => {
    const { formId, record = '' } = this.context().config;
    return record === null ? '' : `${formId} ${record} ${this.key()}`;
  });
  protected readonly multiple = computed(() => this.setting('multiple') !== false);
  /**
   * File types that can be picked. Files that this field doesn't upload may have any type, unless the screen restricts
   * them.
   */
  protected readonly allowedFileTypes = computed(
    () =>
      this.setting<AllowedFileTypes>('allowedFileTypes') ??
      (this.setting('upload') === false ? undefined : { pdf: true }),
  );
  /** The photos in the submission. The field changes this list in place, so a new list always comes from the screen. */
  private readonly list = computed(() => this.stored<MediaFile[]>());
  private readonly selected = computed(() => this.setting<GivenPhoto[]>('selected'));
  protected readonly photos = linkedSignal<(GivenPhoto[] | undefined)[], GivenPhoto[]>({
    source: () => [this.selected(), this.list()],
    computation: ([selected, list], before) => [
      ...((selected !== before?.source[0] && selected) || []),
      ...(list ?? []),
    ],
  });

  constructor() {
    super();
    effect(() => this.photos().length || untracked(() => this.picker().clear()));
    // a user who starts over has thrown away what is still being uploaded, too
    effect(() => {
      const uploads = this.context().config.uploads?.();
      if (!uploads) return;
      const left = uploads[this.key()] ?? [];
      untracked(() => this.picker().giveUpUploads(left.map(({ uuid }) => uuid)));
    });
    this.destroyRef.onDestroy(() => this.wait(false));
    afterNextRender(() => void this.resume());
  }

  ngOnInit(): void {
    const { config } = this.context();
    config.holdUploads = () => {
      const files = Object.values(config.uploads?.() ?? {}).flat();
      if (!files.length) return undefined;
      return this.fileService.holdHanging(files.map(({ uuid }) => uuid));
    };
    this.write(this.component().set ?? this.stored() ?? []);
  }

  /** Remembers files while they are uploading, so that the form can store them in case the app ends. */
  protected follow(files: MediaFile[], isUploading: boolean): void {
    const gone = new Set(files.map(({ uuid }) => uuid));
    this.context().config.uploads?.update(({ [this.key()]: before = [], ...others }) => {
      const left = [...before.filter(({ uuid }) => !gone.has(uuid)), ...(isUploading ? files : [])];
      return left.length ? { ...others, [this.key()]: left } : others;
    });
  }

  private async resume(): Promise<void> {
    const files = this.context().config.uploads?.()[this.key()];
    if (!files) return;
    await this.picker().addAgain(files).catch(console.error);
    this.follow(files, false);
  }

  protected add(files: MediaFile[]): void {
    this.follow(files, false);
    this.call('onPhotoAdd', files, this.context());
    const list = this.list() ?? [];
    if (!this.multiple()) list.length = 0;
    for (const file of files) {
      const place = list.findIndex(({ uuid }) => uuid === file.uuid);
      list[place < 0 ? list.length : place] = file;
    }
    // in the order of the strip, not in that of the server's answers
    const shown = this.picker().files();
    this.report(list.sort((a, b) => shown.indexOf(a) - shown.indexOf(b)));
  }

  /**
   * Removes a photo by its id or file name. Without network, the picker only provides the name, which several files may
   * share.
   */
  protected remove(key: string): void {
    const unsent = this.context().config.uploads?.()[this.key()] ?? [];
    this.follow(
      unsent.filter(({ uuid, fileName, name }) => [uuid, fileName, name].includes(key)),
      false,
    );
    this.call('onPhotoDelete', key, this.context());
    const [list, shown] = [this.list() ?? [], this.picker().files()];
    const place = list.findIndex(
      (file) => [file.uuid, file.fileName, file.name].includes(key) && !shown.includes(file),
    );
    if (place < 0) return;
    list.splice(place, 1);
    this.report(list);
  }

  /** Disables the form's submit buttons until all uploads of its fields are done, or hang. */
  protected wait(isUploading: boolean): void {
    const { config } = this.context();
    const form = waiting.get(config) ?? { fields: new Set(), own: config.submitDisabled };
    if (isUploading === form.fields.has(this)) return;
    this.call('onPhotosLoading', isUploading);
    if (isUploading) waiting.set(config, form).get(config)!.fields.add(this);
    else form.fields.delete(this);
    if (!form.fields.size) waiting.delete(config);
    config.submitDisabled = !!form.fields.size || (form.own ?? false);
  }

  private report(list: MediaFile[]): void {
    this.write(list);
    this.context().wChange();
  }
}
