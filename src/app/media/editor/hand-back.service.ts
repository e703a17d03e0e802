import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { stringIsObjectUrl } from '../../core/bytes';
import type { MediaFile } from '../../core/media-file';
import { NetworkService } from '../../core/network.service';
import { CHAT_ATTACHMENT } from '../../offline/files/editor-options';
import { FileService } from '../../offline/files/file.service';
import { backupNameOf, ImageBackupService } from '../../offline/files/image-backup.service';
import type { EditedPicture } from './edited-picture';

/** Converts the pictures in the editor into the records that its caller gets. */
@Service()
export class HandBackService {
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly network = inject(NetworkService);
  private readonly files = inject(FileService);
  private readonly backups = inject(ImageBackupService);

  /**
   * Renders the edited pictures. One that can't be rendered is reported, and returned unchanged. The list is empty when
   * none could be rendered, or when the editor is no longer open.
   */
  async processImagesBeforeUploading(
    pictures: EditedPicture[],
    key: string | undefined,
    isOpen: () => boolean,
  ): Promise<MediaFile[]> {
    let isAnyDone = false;
    // one after the other, for a phone's memory
    for (const picture of pictures) {
      const editedUrl = await picture.render().catch((error) => this.report(picture.file, error));
      if (!isOpen()) return [];
      if (!editedUrl) continue;
      const { file, canvas } = picture;
      const { deg, width, height } = canvas;
      Object.assign(file, { editedUrl, objects: canvas, deg, width, height, crop: [] });
      if (key !== CHAT_ATTACHMENT) await this.storeImage(file, file.backupImagesMapKey || key);
      delete file.allowRewriteOrigin;
      isAnyDone = true;
    }
    if (!isAnyDone || !isOpen()) return [];
    const images = pictures.map(({ file }) => file);
    if (images.length === 1 && key !== CHAT_ATTACHMENT) return images.map(plainCopy);
    this.files.lastEditedUrl = images.at(-1)!.editedUrl ?? '';
    return images;
  }

  private async storeImage(image: MediaFile, key: string | undefined): Promise<void> {
    const name = backupNameOf(image);
    const { editeImages } = this.backups;
    if (image.editedOffline && !editeImages.includes(name)) editeImages.push(name);
    image.editedOffline = true;
    if (key && image.fileName) {
      if (editeImages.includes(name)) image.notDownloaded = false;
      // what is drawn on a new picture becomes a part of it
      if (image.allowRewriteOrigin) {
        Object.assign(image, { url: image.editedUrl, objects: { objects: [] }, deg: 0 });
      }
      await this.backups
        .saveTmpImageState(image, key)
        .catch((error) => console.error('Error while invoke storing: ', error));
    }
    const { url = '', editedUrl = url, uuid, fileName } = image;
    if (stringIsObjectUrl(editedUrl)) image.steps = [{ url: editedUrl, deg: image.deg ?? 0 }];
    this.files.loadedEditedImageUrl$.next({
      url,
      editedUrl,
      uuid,
      fileName: fileName || image.name,
      editedOffline: !this.network.isOnline(),
    });
  }

  private report({ name }: MediaFile, error: unknown): undefined {
    console.error('Error while storing image before upload: ', error);
    this.alert.error(`${this.translate.instant('x.editNotSaved')} ${name}`);
  }
}

/** Copies a picked file. Some of its fields come from its class, and spreading would drop those and `toJSON`. */
function plainCopy(image: MediaFile): MediaFile {
  const { name, type, size, lastModified, toJSON } = image as MediaFile &
    File & { toJSON?: unknown };
  const copy = { ...image, name, type, size, lastModified };
  return toJSON ? Object.defineProperty(copy, 'toJSON', { value: toJSON, writable: true }) : copy;
}
