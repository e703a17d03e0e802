import { DestroyRef, inject } from '@angular/core';
import { APP_LIFE } from './platform/app-life';

/** Milliseconds in which a second return, such as that of the window and then of its tab, doesn't count. */
const SAME_RETURN = 500;

/**
 * Calls back each time the user returns to the app or its window, as colleagues may have changed the data meanwhile.
 * Ends with the calling component or service. Must be called in an injection context.
 */
export function onReturn(refresh: () => unknown): void {
  let last = -Infinity;
  const tell = () => {
    if (performance.now() - last < SAME_RETURN) return;
    last = performance.now();
    refresh();
  };
  const endActive = inject(APP_LIFE).onActive((isActive) => isActive && tell());
  // two windows side by side are both in sight
  window.addEventListener('focus', tell);
  inject(DestroyRef).onDestroy(() => {
    endActive();
    window.removeEventListener('focus', tell);
  });
}
