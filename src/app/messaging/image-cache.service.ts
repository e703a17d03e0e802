import { HttpClient } from '@angular/common/http';
import { inject, Service, signal, untracked, WritableSignal } from '@angular/core';
import { takeUntil } from 'rxjs';
import { CoreService } from '../core/core.service';
import { NetworkService } from '../core/network.service';
import { isWebAddress } from '../core/text';

/** Bytes of all its pictures together. */
const ROOM = 50 * 1024 * 1024;

/** Nothing to see, but no broken picture either. */
const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

interface CachedImage {
  /** What an `img` loads it from. */
  source: WritableSignal<string>;
  size: number;
}

const newImage = (): CachedImage => ({ source: signal(PIXEL), size: 0 });

/** The chats' pictures, each fetched once and kept until the user signs out. */
@Service()
export class ImageCacheService {
  private readonly http = inject(HttpClient);
  private readonly network = inject(NetworkService);
  private readonly logout$ = inject(CoreService).on('logout');

  /** By address without its query; the one that was asked for last is the last. */
  private readonly images = new Map<string, CachedImage>();

  constructor() {
    this.logout$.subscribe(() => [...this.images.keys()].forEach((url) => this.drop(url)));
  }

  /**
   * The address to show a picture from; to be read in a template, as it changes once the picture is there. Without
   * network it's the given one.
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

  /** For a picture that this device has sent: it needn't come back. */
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

  /** A picture that is on the screen stays there. */
  private drop(url: string): void {
    URL.revokeObjectURL(untracked(this.images.get(url)!.source));
    this.images.delete(url);
  }
}
