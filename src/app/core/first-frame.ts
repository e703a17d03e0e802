import { afterNextRender, DestroyRef, inject, type Signal, signal } from '@angular/core';

/**
 * Signal that turns true once a component's first frame is on screen. A long list draws only its beginning until then,
 * so that its screen opens at once.
 */
export function firstFrameShown(): Signal<boolean> {
  const isShown = signal(false);
  const destroyRef = inject(DestroyRef);
  afterNextRender(() => {
    const show = () => setTimeout(() => isShown.set(true));
    const frame = requestAnimationFrame(show);
    destroyRef.onDestroy(() => cancelAnimationFrame(frame));
  });
  return isShown.asReadonly();
}
