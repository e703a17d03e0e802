import { Service, signal } from '@angular/core';
import { BehaviorSubject } from 'rxjs';

/** Progress of the file uploads, and which ones have failed, by each file's uuid. */
@Service()
export class FileUploadProgressService {
  private readonly files = new Map<string, BehaviorSubject<number>>();
  /** Signal that is set whenever a file is added to or removed from `files`, as a change of a map notifies nobody. */
  private readonly changes = signal({});

  readonly errorsUuids = new BehaviorSubject<string[]>([]);

  /** The progress of an upload in per cent; undefined while the file isn't uploading. */
  getFileUploadState(uuid: string): BehaviorSubject<number> | undefined {
    return this.files.get(uuid);
  }

  setFileUploadState(uuid: string, percent: number): void {
    this.files.get(uuid)?.next(percent);
  }

  addFileToMap(uuid: string): void {
    if (!this.files.has(uuid)) this.files.set(uuid, new BehaviorSubject(0));
    this.changes.set({});
  }

  removeFileFromMap(uuid: string): void {
    this.files.delete(uuid);
    this.changes.set({});
  }

  /** Whether a file is being uploaded. A template that calls this is updated when it changes. */
  isFileInMap(uuid: string): boolean {
    this.changes();
    return this.files.has(uuid);
  }

  setErrorUuids(uuids: string[]): void {
    this.errorsUuids.next([...new Set([...this.errorsUuids.value, ...uuids])]);
  }

  // Part of the service's interface, not used by the app's screens.

  removeErrorUuid(uuid: string): void {
    this.errorsUuids.next(this.errorsUuids.value.filter((failed) => failed !== uuid));
  }
}
