/*
 * Follows uploads by uuid: progress reaches the subscribers of one file, failures gather in a
 * shared list. Each test injects a service of its own, as TestBed is reset in between.
 */
import { TestBed } from '@angular/core/testing';
import { FileUploadProgressService } from './file-upload-progress.service';

describe('FileUploadProgressService', () => {
  it('follows a file from the first byte to the last, and no other', () => {
    const progress = TestBed.inject(FileUploadProgressService);
    const heard: number[] = [];
    progress.addFileToMap('a');
    // A new subscriber gets the present value at once, hence the 0 in the list. If the second add
    // replaced the subject, the 100 would never arrive here.
    progress.getFileUploadState('a')?.subscribe((percent) => heard.push(percent));
    progress.setFileUploadState('a', 50);
    progress.addFileToMap('a'); // begins nothing anew
    progress.setFileUploadState('b', 50);
    progress.setFileUploadState('a', 100);
    expect([heard, progress.isFileInMap('b')]).toEqual([[0, 50, 100], false]);
    progress.removeFileFromMap('a');
    expect(progress.getFileUploadState('a')).toBeUndefined();
  });

  it('lists each failed file once', () => {
    const progress = TestBed.inject(FileUploadProgressService);
    progress.setErrorUuids(['a', 'b']);
    progress.setErrorUuids(['b', 'c']);
    expect(progress.errorsUuids.value).toEqual(['a', 'b', 'c']);
    progress.removeErrorUuid('b');
    expect(progress.errorsUuids.value).toEqual(['a', 'c']);
  });
});
