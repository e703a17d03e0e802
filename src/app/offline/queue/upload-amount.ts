import { signal } from '@angular/core';

/** Numbers of files in the uploads under way. Both are 0 when there are none. */
export interface UploadAmount {
  totalFilesToUpload: number;
  /** Number of files whose upload has ended, well or not. */
  uploadedFiles: number;
}

export const uploadedFilesAmount = signal<UploadAmount>({
  totalFilesToUpload: 0,
  uploadedFiles: 0,
});

export type AmountAction = 'set' | 'incrementTotal' | 'incrementUploaded';

/** Counts files of uploads. When all have been counted as uploaded, both numbers go back to 0. */
export function setUploadedFilesAmount(count: number, action: AmountAction = 'set'): void {
  if (typeof count !== 'number' || Number.isNaN(count)) return;
  const files = Math.abs(count);
  uploadedFilesAmount.update(({ totalFilesToUpload: total, uploadedFiles: done }) => {
    if (action === 'set') return { totalFilesToUpload: files, uploadedFiles: 0 };
    if (action === 'incrementTotal') {
      return { totalFilesToUpload: total + files, uploadedFiles: done };
    }
    return done + files < total
      ? { totalFilesToUpload: total, uploadedFiles: done + files }
      : { totalFilesToUpload: 0, uploadedFiles: 0 };
  });
}
