import { NavigationEnd, Router } from '@angular/router';
import { filter, Observable } from 'rxjs';

const pathOf = (url: string) => url.split(/[?#]/)[0];

/** Emits when the user has gone to another screen. A new query is the same screen. */
export function screenLeft(router: Router): Observable<unknown> {
  const path = pathOf(router.url);
  return router.events.pipe(
    filter((event) => event instanceof NavigationEnd && pathOf(event.urlAfterRedirects) !== path),
  );
}
