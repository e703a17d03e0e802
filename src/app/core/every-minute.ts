import { DestroyRef, inject } from '@angular/core';
import { APP_LIFE } from './platform/app-life';

const MINUTE = 60_000;

/**
 * Calls back every minute while the app is visible, until the calling component or service is destroyed. Must be called
 * in an injection context.
 */
export function everyMinute(refresh: () => unknown): void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const run = (isActive: boolean) => {
    clearInterval(timer);
    timer = isActive ? setInterval(refresh, MINUTE) : undefined;
  };
  const endActive = inject(APP_LIFE).onActive(run);
  inject(DestroyRef).onDestroy(() => {
    endActive();
    run(false);
  });
  run(document.visibilityState === 'visible');
}
