import { isNative } from './platform/platform';

/** How long the first screen has the device to itself. */
const HEAD_START = 3000;

/** How long the user must have left the device alone before it does something else. */
const PAUSE = 1000;

/** How long it waits for the browser to be idle: one that has nothing to draw may never say so. */
const LONGEST_WAIT = 5000;

let lastTouch = 0;
for (const kind of ['keydown', 'pointerdown', 'touchmove', 'wheel']) {
  addEventListener(kind, () => (lastTouch = Date.now()), { capture: true, passive: true });
}

/** Over when the user pauses. What keeps the device busy between two keys would hold up the second one. */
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

/** Over when the device has nothing better to do than to fetch what may be needed later. */
export async function whenIdle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, HEAD_START));
  // what a browser can't fetch now may not be tried again; a phone has it all
  if (!isNative && !navigator.onLine) {
    await new Promise((resolve) => addEventListener('online', resolve, { once: true }));
  }
  await whenUserPauses();
}
