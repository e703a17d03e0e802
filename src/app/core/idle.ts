/** How long the first screen has the device to itself. */
const HEAD_START = 3000;

/** Over when the device has nothing better to do. */
export async function whenIdle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, HEAD_START));
  // iOS has no idle callback
  await new Promise((resolve) => (globalThis.requestIdleCallback ?? setTimeout)(resolve));
}
