import { inject } from '@angular/core';
import { Router } from '@angular/router';

/**
 * Whether the user came to the screen that is being created by a step back or forward in the history. Must be called in
 * an injection context.
 */
export function injectSteppedBack(): boolean {
  const router = inject(Router);
  // a screen inside a new frame is created when the navigation has ended
  const navigation = router.currentNavigation() ?? router.lastSuccessfulNavigation();
  return navigation?.trigger === 'popstate';
}
