import { computed, effect, inject } from '@angular/core';
import { APP_LIFE, type AppLifeAbility } from './app-life';

/** What lies over the screen, by what closes it; the topmost last. */
const layers: { close: () => void; drop: () => void }[] = [];
let stopListening: () => void;

const closeTopmost = () => layers.at(-1)?.close();
const dropAll = () => [...layers].reverse().forEach(({ drop }) => drop());

function stay(event: NavigateEvent): void {
  if (event.navigationType !== 'traverse' || !event.userInitiated || !event.cancelable) return;
  event.preventDefault();
  closeTopmost();
}

/**
 * Puts something on top of what lies over the screen, until the returned function is called. A step back and the
 * phone's back button close the topmost alone, and the screen stays; the history gets no entry that would have to be
 * taken out again. Where the browser doesn't let a page decline the user's step, everything goes with the screen. What
 * would ask the user first gives `drop` for that, as its question would come too late.
 */
export function takeBackStep(appLife: AppLifeAbility, close: () => void, drop = close): () => void {
  const layer = { close, drop };
  if (layers.push(layer) === 1) {
    const endBackButton = appLife.onBackButton(closeTopmost);
    addEventListener('popstate', dropAll);
    globalThis.navigation?.addEventListener('navigate', stay);
    stopListening = () => {
      endBackButton();
      removeEventListener('popstate', dropAll);
      globalThis.navigation?.removeEventListener('navigate', stay);
    };
  }
  return () => {
    const place = layers.indexOf(layer);
    if (place < 0) return;
    layers.splice(place, 1);
    if (!layers.length) stopListening();
  };
}

/** While `isOpen`, every way back calls `close`. */
export function closeOnBack(isOpen: () => boolean, close: () => void): void {
  const appLife = inject(APP_LIFE);
  const open = computed(isOpen);
  effect((onCleanup) => {
    if (open()) onCleanup(takeBackStep(appLife, close));
  });
}
