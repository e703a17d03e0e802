import { signal } from '@angular/core';

/** Files of the upload under way. Both are 0 when none is. */
export interface UploadAmount {
  totalFilesToUpload: number;
  /** Finished, well or not. */
  uploadedFiles: number;
}

export const uploadedFilesAmount = signal<UploadAmount>({
  totalFilesToUpload: 0,
  uploadedFiles: 0,
});
