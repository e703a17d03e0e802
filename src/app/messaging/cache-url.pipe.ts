import { inject, Pipe, PipeTransform } from '@angular/core';
import { memoizedTransform } from '../core/memoized-transform';
import { ImageCacheService } from './image-cache.service';

/** Loads a chat picture once and shows it from memory: `<img [src]="address | cacheUrl" />`. */
@Pipe({ name: 'cacheUrl', pure: false })
export class CacheUrlPipe implements PipeTransform {
  private readonly cache = inject(ImageCacheService);

  readonly transform = memoizedTransform((address: string | null | undefined) =>
    address ? this.cache.getImage(address) : '',
  );
}
