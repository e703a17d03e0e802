import { computed, effect, inject } from '@angular/core';
import { APP_LIFE } from './app-life';

/** While `isOpen`, a step back in the history and the phone's back button call `close`. */
export function closeOnBack(isOpen: () => boolean, close: () => void): void {
  const appLife = inject(APP_LIFE);
  const open = computed(isOpen);
  effect((onCleanup) => {
    if (!open()) return;
    const endBackButton = appLife.onBackButton(close);
    addEventListener('popstate', close);
    onCleanup(() => {
      endBackButton();
      removeEventListener('popstate', close);
    });
  });
}
