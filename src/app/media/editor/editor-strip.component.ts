/*
 * Shows a button for each picture and reports what the user does, but changes no list or selection
 * itself: the parent reacts to the outputs and passes new inputs back. Picked files leave through
 * `added`, and a camera photo is handed to the same file input. Each thumbnail is a signal of its
 * picture, so it replaces the placeholder icon as soon as it is rendered, without a new list.
 */
import { Component, inject, input, output, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { MediaFile } from '../../core/media-file';
import { PLATFORM } from '../../core/platform/platform';
import { IconComponent } from '../../core/ui/icon.component';
import { CameraPreviewService } from '../capture/camera-preview.service';
import { FileInputComponent } from '../file-input/file-input.component';
import type { EditedPicture } from './edited-picture';

/** The strip with the editor's pictures, and the ways to add more. */
@Component({
  selector: 'editor-strip',
  imports: [FileInputComponent, IconComponent, TranslatePipe],
  host: { class: 'photos editor-strip' },
  template: `
    <app-file
      id="ieAddImages"
      buttonClass="photo _add"
      icon="plus"
      accept="image/jpeg,image/jpg,image/png"
      [cropperOpened]="true"
      [upload]="false"
      [multiple]="multiple()"
      (filesChange)="added.emit($event.files)"
    />
    @if (hasCamera) {
      <button
        type="button"
        id="ieOpenCamera"
        class="photo _add"
        [attr.aria-label]="'x.camera' | translate"
        (click)="openCamera()"
      >
        <app-icon name="camera" />
      </button>
    }
    @for (picture of pictures(); track picture.file.uuid) {
      <div class="editor-thumb">
        <button
          type="button"
          class="photo"
          [class._active]="picture === selected()"
          [attr.aria-current]="picture === selected() || null"
          [attr.aria-label]="picture.file.name"
          (click)="chosen.emit(picture)"
        >
          @if (picture.thumbnail(); as thumbnail) {
            <img alt="" [src]="thumbnail" />
          } @else {
            <app-icon name="image" />
          }
        </button>
        @if (pictures().length > 1) {
          <button
            type="button"
            id="ieDeleteImg"
            [attr.aria-label]="('c.delete' | translate) + ' ' + picture.file.name"
            (click)="deleted.emit(picture)"
          >
            <app-icon name="x" />
          </button>
        }
      </div>
    }
  `,
})
export class EditorStripComponent {
  /**
   * Tracked by `uuid`, which therefore has to be unique in the list. The delete button is missing
   * while there is just one picture, so the user can't empty the editor from here.
   */
  readonly pictures = input.required<EditedPicture[]>();
  /**
   * Compared by identity, so it must be the same object as in `pictures`, not a copy, or no
   * thumbnail is marked as active.
   */
  readonly selected = input<EditedPicture>();
  readonly multiple = input(false);

  readonly added = output<MediaFile[]>();
  readonly chosen = output<EditedPicture>();
  readonly deleted = output<EditedPicture>();

  private readonly camera = inject(CameraPreviewService);
  /**
   * The file input stands outside the template's conditions, so it exists whenever the camera
   * button can be clicked. Reading this before the view is created would throw.
   */
  readonly fileInput = viewChild.required(FileInputComponent);
  protected readonly hasCamera = inject(PLATFORM) === 'android';

  protected openCamera(): void {
    // The file input is looked up when the photo arrives, not when the camera opens. Neither
    // promise is awaited, so the click handler returns at once.
    void this.camera.getPhoto((file) => void this.fileInput().readFiles([file]));
  }
}
