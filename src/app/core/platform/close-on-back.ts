import { computed, effect, inject } from '@angular/core';
import { APP_LIFE } from './app-life';

/**
 * While `isOpen`, a step back in the history and the phone's back button call `close`. Where the browser lets a page
 * decline the user's step, the screen stays; the history gets no entry that would have to be taken out again.
 */
export function closeOnBack(isOpen: () => boolean, close: () => void): void {
  const appLife = inject(APP_LIFE);
  const open = computed(isOpen);
  const stay = (event: NavigateEvent) => {
    if (event.navigationType !== 'traverse' || !event.userInitiated || !event.cancelable) return;
    event.preventDefault();
    close();
  };
  effect((onCleanup) => {
    if (!open()) return;
    const endBackButton = appLife.onBackButton(close);
    addEventListener('popstate', close);
    globalThis.navigation?.addEventListener('navigate', stay);
    onCleanup(() => {
      endBackButton();
      removeEventListener('popstate', close);
      globalThis.navigation?.removeEventListener('navigate', stay);
    });
  });
}
