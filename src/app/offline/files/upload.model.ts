import type { HttpErrorResponse } from '@angular/common/http';
import type { Observer } from 'rxjs';
import type { FileRow } from '../../../../server/media/records';
import type { Reply } from '../../core/http.service';
import type { MediaFile } from '../../core/media-file';
import type { Payload } from '../offline-request';
import type { UploadRequest } from '../sync-endpoints';

/** What the server says of one file. One that it refused has `error`, and no `id`. */
export type UploadedFile = Partial<FileRow>;

/** An entry a file, in the order in which they were sent. Paintings and the profile picture have one record instead. */
export type UploadReply<T = UploadedFile[]> = Reply<T>;

/** How one request has ended. */
export type UploadOutcome<T = UploadedFile[]> =
  /** The server has taken it; single files may still be refused. */
  | { end: 'answered'; reply: UploadReply<T> }
  /** The server has said no: by its HTTP status, or in a `reply` whose `status` is false. */
  | { end: 'refused'; failure: HttpErrorResponse; message?: string; reply?: UploadReply<T> }
  /** No answer has come. The server may have got the files all the same. */
  | { end: 'unreached'; failure: HttpErrorResponse };

interface UploadHooks {
  errorHandler?: (failure: unknown) => void;
  /** Called right before the request is sent. */
  preuploadCb?: () => void;
  /** The caller tells the user of a failure, or nobody does. */
  dontShowAlert?: boolean;
}

export interface FileUploadOptions<T = UploadedFile[]> extends UploadHooks {
  files: MediaFile[];
  uploadRequest: UploadRequest;
  /** The folder on the device that holds the files while there is no network. */
  directory?: string;
  /** Of an edited picture: what it was when the user began, for the case that it has to wait. */
  seen?: Payload[];
  cb?: (reply: UploadReply<T>) => void;
  /** Gets true when the files set out for the server. */
  subj?: Pick<Observer<boolean>, 'next'>;
}

export interface UploadCallOptions<T = UploadedFile[]> extends UploadHooks {
  /** Below the server's app path: "/leads/upload". */
  url: string;
  /** What is no form is sent as JSON. */
  request: FormData | object;
  cb?: ((reply: UploadReply<T>) => void) | ((reply: UploadReply<T>) => void)[];
  /** Their progress is reported. */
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
