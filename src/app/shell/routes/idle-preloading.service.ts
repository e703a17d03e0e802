import { Service } from '@angular/core';
import { PreloadingStrategy, Route } from '@angular/router';
import { catchError, EMPTY, from, Observable, switchMap } from 'rxjs';
import { whenIdle } from '../../core/idle';

/** Fetches all screens once the first one is there, so that they open at once, and without network too. */
@Service()
export class IdlePreloadingService implements PreloadingStrategy {
  preload(_route: Route, load: () => Observable<unknown>): Observable<unknown> {
    return from(whenIdle()).pipe(
      switchMap(load),
      catchError(() => EMPTY), // the next navigation tries again
    );
  }
}
