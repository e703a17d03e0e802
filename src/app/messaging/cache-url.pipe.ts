import { inject, Pipe, PipeTransform } from '@angular/core';
import { memoizedTransform } from '../core/memoized-transform';
import { ImageCacheService } from './image-cache.service';

/** Shows a picture of a chat, which is fetched only once: `<img [src]="address | cacheUrl" />`. */
@Pipe({ name: 'cacheUrl', pure: false })
export class CacheUrlPipe implements PipeTransform {
  private readonly cache = inject(ImageCacheService);

  readonly transform = memoizedTransform((address: string | null | undefined) =>
    address ? this.cache.getImage(address) : '',
  );
}
