import { computed, effect, inject } from '@angular/core';
import { APP_LIFE, type AppLifeAbility } from './app-life';

/** What is open above the screen, with the functions that close it; the topmost last. */
const layers: { close: () => void; drop: () => void }[] = [];
let stopListening: () => void;
/** Called when the last layer has closed. */
const waiting: (() => void)[] = [];

const closeTopmost = () => layers.at(-1)?.close();
const dropAll = () => [...layers].reverse().forEach(({ drop }) => drop());

function stay(event: NavigateEvent): void {
  if (event.navigationType !== 'traverse' || !event.userInitiated || !event.cancelable) return;
  event.preventDefault();
  closeTopmost();
}

/**
 * Registers a menu, dialog or the like that is open above the screen, until the returned function is called. A step
 * back and the phone's back button then close only the topmost one; the history gets no entry for it. In browsers that
 * don't let a page cancel the user's step, all of them close with the screen. One that asks the user before it closes
 * passes `drop` for that case, as the question would come too late.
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
    if (layers.length) return;
    stopListening();
    waiting.splice(0).forEach((go) => go());
  };
}

/** Waits until no menu, dialog or the like is open, for what the app opens by itself. */
export async function untilNothingIsOpen(): Promise<void> {
  while (layers.length) await new Promise<void>((go) => waiting.push(go));
}

/**
 * Calls `close` at every way back (browser, phone button) while `isOpen` is true. Must be called in an injection
 * context.
 */
export function closeOnBack(isOpen: () => boolean, close: () => void): void {
  const appLife = inject(APP_LIFE);
  const open = computed(isOpen);
  effect((onCleanup) => {
    if (open()) onCleanup(takeBackStep(appLife, close));
  });
}
