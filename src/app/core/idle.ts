import { isNative } from './platform/platform';

/** How long the first screen has the device to itself. */
const HEAD_START = 3000;

/** Over when the device has nothing better to do than to fetch what may be needed later. */
export async function whenIdle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, HEAD_START));
  // what a browser can't fetch now may not be tried again; a phone has it all
  if (!isNative && !navigator.onLine) {
    await new Promise((resolve) => addEventListener('online', resolve, { once: true }));
  }
  // iOS has no idle callback
  await new Promise((resolve) => (globalThis.requestIdleCallback ?? setTimeout)(resolve));
}
