import { HttpClient } from '@angular/common/http';
import { inject, Service, signal, untracked, WritableSignal } from '@angular/core';
import { takeUntil } from 'rxjs';
import { CoreService } from '../core/core.service';
import { NetworkService } from '../core/network.service';
import { isWebAddress } from '../core/text';

/** Bytes that all cached pictures may take together. */
const ROOM = 50 * 1024 * 1024;

/** A transparent pixel, shown until the picture is loaded, as a broken picture would be visible. */
const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

interface CachedImage {
  /** Address from which an `img` loads the picture. */
  source: WritableSignal<string>;
  size: number;
}

const newImage = (): CachedImage => ({ source: signal(PIXEL), size: 0 });

/** Cache of the chats' pictures, each loaded once and kept until the user signs out. */
@Service()
export class ImageCacheService {
  private readonly http = inject(HttpClient);
  private readonly network = inject(NetworkService);
  private readonly logout$ = inject(CoreService).on('logout');

  /** The cached pictures by their address without its query, in the order of their last use. */
  private readonly images = new Map<string, CachedImage>();

  constructor() {
    this.logout$.subscribe(() => [...this.images.keys()].forEach((url) => this.drop(url)));
  }

  /**
   * Returns the address from which to show a picture. Call it in a template, as the result changes when the picture is
   * loaded. Without network it is the given address.
   */
  getImage(address: string): string {
    if (!isWebAddress(address)) return address;
    const url = address.split('?')[0];
    const image = this.images.get(url);
    if (!image && !this.network.isOnline()) return address;
    const wanted = image ?? untracked(() => this.fetch(url));
    this.images.delete(url);
    this.images.set(url, wanted);
    return wanted.source();
  }

  /** Adds a picture that this device has sent, so that it needn't be downloaded. */
  keep(address: string, picture: Blob): void {
    const image = newImage();
    this.images.set(address, image);
    this.fill(image, picture, address);
  }

  private fetch(url: string): CachedImage {
    const image = newImage();
    this.http
      .get(url, { responseType: 'blob' })
      .pipe(takeUntil(this.logout$))
      .subscribe({
        next: (picture) => this.fill(image, picture, url),
        // the `img` tries for itself; without network the picture is fetched when that is back
        error: () => {
          if (!this.network.isOnline()) this.images.delete(url);
          image.source.set(url);
        },
      });
    return image;
  }

  private fill(image: CachedImage, picture: Blob, url: string): void {
    if (picture.size > ROOM) return image.source.set(url);
    image.size = picture.size;
    image.source.set(URL.createObjectURL(picture));
    this.makeRoom();
  }

  private makeRoom(): void {
    let size = [...this.images.values()].reduce((sum, image) => sum + image.size, 0);
    for (const [url, image] of this.images) {
      if (size <= ROOM) return;
      size -= image.size;
      if (image.size) this.drop(url);
    }
  }

  /** Removes a picture from the cache. Where it is on the screen, it stays visible. */
  private drop(url: string): void {
    URL.revokeObjectURL(untracked(this.images.get(url)!.source));
    this.images.delete(url);
  }
}
