import type { HttpErrorResponse } from '@angular/common/http';
import type { Observer } from 'rxjs';
import type { FileRow } from '../../../../server/media/records';
import type { Reply } from '../../core/http.service';
import type { MediaFile } from '../../core/media-file';
import type { Payload } from '../queue/offline-request';
import type { UploadRequest } from '../queue/sync-endpoints';

/** The server's record of an uploaded file. For a file that it refused, it has `error` and no `id`. */
export type UploadedFile = Partial<FileRow>;

/** Reply to an upload: a record for each file, in their order. Paintings and the profile picture have only one. */
export type UploadReply<T = UploadedFile[]> = Reply<T>;

/** How an upload request has ended. */
export type UploadOutcome<T = UploadedFile[]> =
  /** The server has taken the upload; single files may still be refused. */
  | { end: 'answered'; reply: UploadReply<T> }
  /** The server has said no: by its HTTP status, or in a `reply` whose `status` is false. */
  | { end: 'refused'; failure: HttpErrorResponse; message?: string; reply?: UploadReply<T> }
  /** No answer has come. The server may have got the files all the same. */
  | { end: 'unreached'; failure: HttpErrorResponse };

interface UploadHooks {
  errorHandler?: (failure: unknown) => void;
  /** Called right before the request is sent. */
  preuploadCb?: () => void;
  /** Whether the user isn't told of a failure, because the caller does that or nobody has to. */
  dontShowAlert?: boolean;
}

export interface FileUploadOptions<T = UploadedFile[]> extends UploadHooks {
  files: MediaFile[];
  uploadRequest: UploadRequest;
  /** The folder on the device that holds the files while there is no network. */
  directory?: string;
  /** The record of an edited picture as it was when the user began, in case the edit has to wait and be merged. */
  seen?: Payload[];
  /** The upload request of an edited picture's record, in case a colleague deletes the picture while the edit waits. */
  record?: UploadRequest;
  cb?: (reply: UploadReply<T>) => void;
  /**
   * Called when the device has stored the files, or their upload has ended: then they need no other copy. For files of a
   * form, which stores them itself, it is called at once.
   */
  onKept?: () => void;
  /** Mark under which the server takes the files once, also when the upload is repeated after the end of the app. */
  mark?: string;
  /** Gets true when the upload of the files begins. */
  subj?: Pick<Observer<boolean>, 'next'>;
}

export interface UploadCallOptions<T = UploadedFile[]> extends UploadHooks {
  /** Path below the server's app path, such as "/leads/upload". */
  url: string;
  /** Body of the upload. Anything but a form is sent as JSON. */
  request: FormData | object;
  cb?: ((reply: UploadReply<T>) => void) | ((reply: UploadReply<T>) => void)[];
  /** Files whose progress is reported. */
  files?: MediaFile[];
}

/** Tells the screens that show the file with this `uuid` which address to show now. */
export interface EditedImageNotice {
  url: string;
  editedUrl: string;
  uuid: string;
  fileName: string;
  id?: number;
  editedOffline?: boolean;
}
