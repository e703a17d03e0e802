import { isNative } from './platform/platform';

/** Milliseconds that the first screen has the device to itself. */
const HEAD_START = 3000;

/** Milliseconds without input after which the user counts as pausing. */
const PAUSE = 1000;

/**
 * Longest wait for the browser's idle callback in milliseconds: a browser that has nothing to draw may never call it.
 */
const LONGEST_WAIT = 5000;

let lastTouch = 0;
for (const kind of ['keydown', 'pointerdown', 'touchmove', 'wheel']) {
  addEventListener(kind, () => (lastTouch = Date.now()), { capture: true, passive: true });
}

/** Resolves when the user pauses. Work that keeps the device busy between two keys would delay the second one. */
export async function whenUserPauses(): Promise<void> {
  // a clock that is set back must not make it wait for long
  while (Math.abs(Date.now() - lastTouch) < PAUSE) {
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
  await new Promise((resolve) => {
    if ('requestIdleCallback' in globalThis)
      requestIdleCallback(resolve, { timeout: LONGEST_WAIT });
    else setTimeout(resolve); // iOS has no idle callback
  });
}

/** Resolves when the device is idle and online, and can load what may be needed later. */
export async function whenIdle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, HEAD_START));
  // what a browser can't fetch now may not be tried again; a phone has it all
  if (!isNative && !navigator.onLine) {
    await new Promise((resolve) => addEventListener('online', resolve, { once: true }));
  }
  await whenUserPauses();
}

/**
 * Loads in idle time what must be there without network. What the line has interrupted is loaded when the device is idle
 * and online again.
 */
export async function prefetch(load: () => Promise<unknown>): Promise<void> {
  for (let pause = HEAD_START; ; pause *= 2) {
    await whenIdle();
    try {
      await load();
      return;
    } catch (error) {
      console.error(error);
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
}
