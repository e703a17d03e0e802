import { inject } from '@angular/core';
import { Router } from '@angular/router';

/** Whether a step back or forward in the history has brought the user to the screen that is being created. */
export function injectSteppedBack(): boolean {
  const router = inject(Router);
  // a screen inside a new frame is created when the navigation has ended
  const navigation = router.currentNavigation() ?? router.lastSuccessfulNavigation();
  return navigation?.trigger === 'popstate';
}
