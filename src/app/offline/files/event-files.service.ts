// Part of the app's interface, not used by its screens.

import { inject, Service, signal } from '@angular/core';
import { stringIsObjectUrl } from '../../core/bytes';
import { ConfigService } from '../../company/config.service';
import { fullAddress } from '../../company/models/server-image';
import {
  EventWithFiles,
  lineFilesOf,
  ServiceFile,
  ServiceImage,
  serviceImageOf,
} from './event-files';
import { objectUrlOf } from './file-addresses';

/** Fetches the files of a field worker's jobs ahead, so that their screens show them at once, and without network. */
@Service()
export class EventFilesService {
  private readonly config = inject(ConfigService);

  /** The running fetch of each file. The result of one that isn't listed here any more is dropped. */
  private readonly fetching = new WeakMap<ServiceFile, Promise<string>>();
  private readonly arrived = signal(0);

  /** Counts the files that have arrived. Records get their addresses in place, so what shows them reads this too. */
  readonly arrivals = this.arrived.asReadonly();

  /** Begins to fetch the files of all lines of these jobs, and doesn't wait for the end. */
  async attachObjectUrlsToAllEventsFiles(events: EventWithFiles[]): Promise<void> {
    await Promise.all(events.map((event) => this.attachObjectUrlsToEventFiles(event)));
  }

  /** Begins to fetch the files of a job's lines, and doesn't wait for the end. */
  async attachObjectUrlsToEventFiles(event: EventWithFiles): Promise<void> {
    for (const file of lineFilesOf(event)) void this.attach(file);
  }

  /** Gives the files of a job's lines their server addresses back, so that they can be fetched again. */
  revokeObjectUrlsFromEventFiles(event: EventWithFiles): void {
    for (const file of lineFilesOf(event)) {
      this.fetching.delete(file);
      if (!stringIsObjectUrl(file.serverUrl)) continue;
      URL.revokeObjectURL(file.serverUrl!);
      this.show(file, this.addressOf(file));
    }
  }

  /** Replaces the paths in each job's `files` by records. They show the server's file until its content is here. */
  async convertEventsFilesToImage(events: EventWithFiles[]): Promise<void> {
    for (const event of events) {
      const images = (event.files ?? []).flatMap((file) =>
        typeof file === 'string' ? this.recordsOf([file]) : (file ?? []),
      );
      event.files = images;
      for (const image of images) void this.attach(image);
    }
  }

  /** Records of the server's paths in a list, with their contents. Everything else in the list is left out. */
  async convertStringArrToImage(list: unknown): Promise<ServiceImage[]> {
    const images = this.recordsOf(Array.isArray(list) ? list : []);
    await Promise.all(images.map((image) => this.attach(image)));
    return images;
  }

  private recordsOf(list: unknown[]): ServiceImage[] {
    return list.flatMap((path) => {
      if (typeof path !== 'string' || stringIsObjectUrl(path)) return [];
      try {
        return serviceImageOf(path, this.config.url());
      } catch (error) {
        console.error('Failed to create ServiceImage:', error);
        return [];
      }
    });
  }

  private async attach(file: ServiceFile): Promise<void> {
    const isThere = stringIsObjectUrl(file.serverUrl) || stringIsObjectUrl(file.editedUrl);
    const address = this.addressOf(file);
    if (isThere || !address || this.fetching.has(file)) return;
    const fetching = objectUrlOf(address);
    this.fetching.set(file, fetching);
    const objectUrl = await fetching;
    if (this.fetching.get(file) !== fetching) return URL.revokeObjectURL(objectUrl);
    this.fetching.delete(file);
    this.show(file, objectUrl || address);
  }

  private show(file: ServiceFile, address: string): void {
    Object.assign(file, { serverUrl: address, editedUrl: address, loading: false });
    this.arrived.update((count) => count + 1);
  }

  private addressOf(file: ServiceFile): string {
    return fullAddress(file.full_path, this.config.url());
  }
}
