import { inject, Service } from '@angular/core';
import { dataUrlToBlobConversion } from '../../core/bytes';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { getFileExt } from '../../offline/files/picked-file';
import { drawPicture } from '../../offline/files/pictures';
import { serverPathOf } from '../../offline/queue/save-body';
import { withTimeLimit } from '../editor/time-limit';

const STORE_KEY = 'seenPictures';
const MOST_PICTURES = 300;

/** Path of a picture's address, escaped as the browser does it. */
const pictureAt = (address: string) => new URL(serverPathOf(address), 'http://server').pathname;

/**
 * Finds the server's pictures in the browser's cache when the server can't be reached. The cache goes by the whole
 * address, which has a new time in it on each visit, so this remembers the one that each picture was last loaded from.
 */
@Service()
export class SeenPicturesService {
  private readonly store = inject(DataStoreService);

  /** Addresses from which pictures were loaded, the latest last. */
  private addresses?: Promise<string[]>;

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => (this.addresses = undefined));
  }

  remember(address: string): void {
    if (serverPathOf(address)) this.replace(pictureAt(address), [address]);
  }

  /** Forgets the cached version of an edited picture, as the next edit of that version would undo this one. */
  forget(path: string): void {
    this.replace(pictureAt(path), []);
  }

  /** Reads a picture from the cache. Fails when neither the cache nor the server has it. */
  async read(address: string): Promise<Blob> {
    const picture = pictureAt(address);
    const seen = (await this.all()).find((other) => pictureAt(other) === picture) ?? address;
    return withTimeLimit(fromCache(seen)).catch(() => fromPage(seen));
  }

  private all(): Promise<string[]> {
    return (this.addresses ??= this.store.getJson<string[]>(STORE_KEY).then(
      (stored) => stored ?? [],
      () => [],
    ));
  }

  private replace(picture: string, latest: string[]): void {
    const changed = this.all().then((all) =>
      [...all.filter((other) => pictureAt(other) !== picture), ...latest].slice(-MOST_PICTURES),
    );
    this.addresses = changed;
    changed
      .then((all) => (changed === this.addresses ? this.store.setJson(STORE_KEY, all) : undefined))
      .catch(console.error);
  }
}

async function fromCache(address: string): Promise<Blob> {
  const response = await fetch(address, { cache: 'force-cache' });
  if (!response.ok) throw new Error(`${response.status} for ${address}`);
  return response.blob();
}

/** Reads a picture that the page is showing. A private window of Safari has no cache. */
function fromPage(address: string): Blob {
  const { href } = new URL(address);
  const shown = [...document.images].filter(({ naturalWidth }) => naturalWidth);
  const isIt = ({ src }: HTMLImageElement) =>
    !!serverPathOf(address) && pictureAt(src) === pictureAt(address);
  const image = shown.find(({ src }) => src === href) ?? shown.find(isIt);
  if (!image) throw new Error(`${address} cannot be loaded`);
  const size = { width: image.naturalWidth, height: image.naturalHeight };
  const type = getFileExt(address) === 'png' ? 'image/png' : 'image/jpeg';
  return dataUrlToBlobConversion(drawPicture(image, size, type));
}
