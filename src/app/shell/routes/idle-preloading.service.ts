import { Service } from '@angular/core';
import { PreloadingStrategy, Route } from '@angular/router';
import { from, lastValueFrom, Observable } from 'rxjs';
import { prefetch } from '../../core/idle';

/** Preloads all screens after the first one is shown, so that they open at once, also without network. */
@Service()
export class IdlePreloadingService implements PreloadingStrategy {
  preload(_route: Route, load: () => Observable<unknown>): Observable<unknown> {
    return from(prefetch(() => lastValueFrom(load(), { defaultValue: undefined })));
  }
}
