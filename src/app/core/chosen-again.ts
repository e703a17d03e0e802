import { inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, NavigationSkipped, Router } from '@angular/router';

/**
 * Calls `begin` when the user chooses a screen again while its form is being sent, such as "Lead" in the menu "+" for the
 * next lead: the router keeps the screen's component then. The returned function waits for the answer to the form, and gives
 * it back. Must be called in an injection context.
 */
export function whenChosenAgain(begin: () => void): <T>(answer: Promise<T>) => Promise<T> {
  const router = inject(Router);
  let sending: Promise<unknown> | undefined;
  router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
    const isThere = event instanceof NavigationEnd || event instanceof NavigationSkipped;
    if (!sending || !isThere || router.currentNavigation()?.trigger === 'popstate') return;
    sending = undefined;
    begin();
  });
  return (answer) => {
    sending = answer;
    return answer.finally(() => {
      if (sending === answer) sending = undefined;
    });
  };
}
