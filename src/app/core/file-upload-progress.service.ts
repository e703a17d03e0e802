import { Service, signal } from '@angular/core';
import { BehaviorSubject } from 'rxjs';

/** How far each file's upload is, and which ones failed, by the uuid of the file. */
@Service()
export class FileUploadProgressService {
  private readonly files = new Map<string, BehaviorSubject<number>>();
  /** Changes with the map. */
  private readonly changes = signal({});

  readonly errorsUuids = new BehaviorSubject<string[]>([]);

  /** Percent; nothing while the file isn't uploading. */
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

  /** A template that asks is told of changes. */
  isFileInMap(uuid: string): boolean {
    this.changes();
    return this.files.has(uuid);
  }

  setErrorUuids(uuids: string[]): void {
    this.errorsUuids.next([...new Set([...this.errorsUuids.value, ...uuids])]);
  }

  removeErrorUuid(uuid: string): void {
    this.errorsUuids.next(this.errorsUuids.value.filter((failed) => failed !== uuid));
  }
}
