import { Service, signal } from '@angular/core';
import { BehaviorSubject } from 'rxjs';

/** Milliseconds without progress after which an upload counts as hanging. */
const PATIENCE = 5000;

/** Progress of the file uploads, and which ones have failed, by each file's uuid. */
@Service()
export class FileUploadProgressService {
  private readonly files = new Map<string, BehaviorSubject<number>>();
  private readonly hanging = new Set<string>();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  /** Signal that is set whenever `files` or `hanging` has changed, as a change of a map notifies nobody. */
  private readonly changes = signal({});

  readonly errorsUuids = new BehaviorSubject<string[]>([]);

  /** The progress of an upload in per cent; undefined while the file isn't uploading. */
  getFileUploadState(uuid: string): BehaviorSubject<number> | undefined {
    return this.files.get(uuid);
  }

  setFileUploadState(uuid: string, percent: number): void {
    this.files.get(uuid)?.next(percent);
    if (this.files.has(uuid)) this.watch(uuid);
  }

  addFileToMap(uuid: string): void {
    if (!this.files.has(uuid)) this.files.set(uuid, new BehaviorSubject(0));
    this.watch(uuid);
    this.changes.set({});
  }

  removeFileFromMap(uuid: string): void {
    this.files.delete(uuid);
    this.hanging.delete(uuid);
    clearTimeout(this.timers.get(uuid));
    this.timers.delete(uuid);
    this.changes.set({});
  }

  /** Whether a file's upload has made no progress for a while. A template that calls this is updated when it changes. */
  isHanging(uuid: string): boolean {
    this.changes();
    return this.hanging.has(uuid);
  }

  private watch(uuid: string): void {
    if (this.hanging.delete(uuid)) this.changes.set({});
    clearTimeout(this.timers.get(uuid));
    const note = () => {
      this.hanging.add(uuid);
      this.changes.set({});
    };
    this.timers.set(uuid, setTimeout(note, PATIENCE));
  }

  setErrorUuids(uuids: string[]): void {
    this.errorsUuids.next([...new Set([...this.errorsUuids.value, ...uuids])]);
  }

  // Part of the service's interface, not used by the app's screens.

  /** Whether a file is being uploaded. A template that calls this is updated when it changes. */
  isFileInMap(uuid: string): boolean {
    this.changes();
    return this.files.has(uuid);
  }

  removeErrorUuid(uuid: string): void {
    this.errorsUuids.next(this.errorsUuids.value.filter((failed) => failed !== uuid));
  }
}
