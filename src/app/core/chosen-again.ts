import { inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, NavigationSkipped, Router } from '@angular/router';

/**
 * Calls `begin` when the user chooses a screen that is already open, such as "Lead" in the menu "+" while a new lead is
 * being sent: the router keeps the screen's component then. It also calls it once when the screen opens, but not on the
 * way back. Must be called in an injection context.
 */
export function whenChosenAgain(begin: () => void): void {
  const router = inject(Router);
  router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
    const isThere = event instanceof NavigationEnd || event instanceof NavigationSkipped;
    if (isThere && router.currentNavigation()?.trigger !== 'popstate') begin();
  });
}
