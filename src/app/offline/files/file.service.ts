import { inject, Service } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import {
  asyncUrlToBlob,
  base64StringToBlobConversion,
  base64ToDataUrl,
  dataUrlToBlobConversion,
  readFileAsDataURL,
  stringIsObjectUrl,
} from '../../core/bytes';
import { ModalService } from '../../core/modal/modal.service';
import type { MediaFile, SerializedCanvas } from '../../core/media-file';
import { ConfigService } from '../../company/config.service';
import { fullAddress } from '../../company/models/server-image';
import { UserService } from '../../signin/user.service';
import { setUploadedFilesAmount, uploadedFilesAmount } from '../queue/upload-amount';
import type { ImageEditorOptions, PictureKeeper } from './editor-options';
import {
  displayAddress,
  getSchemeAsDataUrl,
  objectUrlOf,
  retrieveBlobbedImage,
  retrieveBlobCreateDataUrl,
} from './file-addresses';
import { FileDownloadService } from './file-download.service';
import { FileUploadService } from './file-upload.service';
import { HeldFilesService } from './held-files.service';
import {
  describeFile,
  getFileExt,
  getUniqImageName,
  heldFolder,
  PickedFile,
  toMediaFile,
} from './picked-file';
import { getImgAsDataUrlWhenDownload, resizeDataURL } from './pictures';
import { createFormData } from './upload-form';

/** Facade for all that screens do with files. Each job has a file of its own in this folder. */
@Service()
export class FileService {
  private readonly users = inject(UserService);
  private readonly modal = inject(ModalService);
  private readonly uploads = inject(FileUploadService);
  private readonly held = inject(HeldFilesService);
  private readonly downloads = inject(FileDownloadService);

  // uploads
  readonly addFiles = this.uploads.addFiles.bind(this.uploads);
  readonly underWay = this.uploads.underWay;
  readonly isUnderWay = this.uploads.isUnderWay.bind(this.uploads);
  readonly isQueued = this.uploads.isQueued.bind(this.uploads);
  readonly takeBack = this.uploads.takeBack.bind(this.uploads);
  readonly holdHanging = this.uploads.holdHanging.bind(this.uploads);
  readonly createFormData = createFormData;
  readonly loadedEditedImageUrl$ = this.uploads.loadedEditedImageUrl$;
  readonly uploadProgress$ = this.uploads.uploadProgress$;

  // files that wait for the network
  readonly uploadRequests = this.held.uploadRequests.bind(this.held);
  readonly getFileUrl = this.held.getFileUrl.bind(this.held);
  readonly setHeldFileShown = this.held.setShown.bind(this.held);
  readonly removeHeldFile = this.held.removeHeldFile.bind(this.held);
  readonly removeHeldDirectory = this.held.removeHeldDirectory.bind(this.held);

  // downloads
  readonly downloadFile = this.downloads.downloadFile.bind(this.downloads);
  readonly getSchemeAsDataUrl = getSchemeAsDataUrl;

  // what the pickers, the gallery and the editors tell each other
  readonly showPhotoOnCropper$ = new BehaviorSubject(false);
  readonly fabricElements$ = new BehaviorSubject<SerializedCanvas>({});

  /** Ends when the open image editor is closed; undefined while none is open. */
  openEditor?: Promise<unknown>;

  /**
   * Opens the image editor; `showPhotos` shows its strip and its crop tool. Resolves when the dialog is gone, whether
   * it was saved or not.
   */
  openCropper(
    images: MediaFile[],
    multiple: boolean,
    onUpload: ImageEditorOptions['onUpload'],
    onCloseBtn?: () => void,
    showPhotos = false,
    backupImagesMapKey?: string,
    keeper?: PictureKeeper,
  ): Promise<void> {
    const inputs: ImageEditorOptions = {
      images,
      multiple,
      onUpload,
      onCloseBtn,
      backupImagesMapKey,
      keeper,
    };
    this.showPhotoOnCropper$.next(showPhotos);
    const closed = new Promise<void>((onClose) => {
      this.modal.show({ component: 'imageEditor', class: '_cropper', ...inputs, onClose });
    });
    this.openEditor = closed.then(() => (this.openEditor = undefined));
    return closed;
  }

  /** Makes a file ready to be shown and uploaded. Its content has been read already: `dataUrl`. */
  prepareImageFile(
    file: PickedFile,
    dataUrl: string,
    extension: string,
    uuid: string,
    directory: string,
  ): File & MediaFile {
    const folder = heldFolder(this.users.UserId(), directory);
    return describeFile(file, dataUrl, extension, uuid, folder);
  }

  /** Makes a picked file ready to be shown and uploaded. */
  processFileToImageConversion(file: PickedFile, directory: string): Promise<File & MediaFile> {
    return toMediaFile(file, heldFolder(this.users.UserId(), directory));
  }

  // Part of the service's interface, not used by the app's screens.

  private readonly config = inject(ConfigService);
  readonly uploadFile = this.uploads.uploadFile.bind(this.uploads);
  readonly revokeBlobUrl = this.uploads.revokeBlobUrl;
  readonly paymentFile$ = new BehaviorSubject<MediaFile[]>([]);
  /** `editedUrl` of the last picture, when the image editor has handed back several, or those of a chat. */
  lastEditedUrl = '';
  readonly uploadedFilesAmount = uploadedFilesAmount.asReadonly();

  /** Counts uploads in the top bar. Callers of `addFiles` don't need it: that counts its own files, however it ends. */
  readonly setUploadedFilesAmount = setUploadedFilesAmount;

  readonly downloading = this.downloads.downloading;

  readonly asyncUrlToBlob = asyncUrlToBlob;
  readonly base64StringToBlobConversion = base64StringToBlobConversion;
  readonly base64ToDataUrl = base64ToDataUrl;
  readonly dataUrlToBlobConversion = dataUrlToBlobConversion;
  readonly getFileExt = getFileExt;
  readonly getImgAsDataUrlWhenDownload = getImgAsDataUrlWhenDownload;
  readonly getUniqImageName = getUniqImageName;
  readonly readFileAsDataURL = readFileAsDataURL;
  readonly resizeDataURL = resizeDataURL;
  readonly retrieveBlobbedImage = retrieveBlobbedImage;
  readonly retrieveBlobCreateDataUrl = retrieveBlobCreateDataUrl;
  readonly stringIsObjectUrl = stringIsObjectUrl;

  /** Object URL of the file at a server's path or any address; "" when it can't be loaded. */
  getObjectUrl(path: string): Promise<string> {
    return objectUrlOf(fullAddress(path, this.config.url()));
  }

  getUrlFromFileObject({ file }: { file: string }): string {
    return displayAddress(file, this.config.url());
  }
}
