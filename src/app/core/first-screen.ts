/** Milliseconds after which nothing waits any longer for the first screen. */
const LIMIT = 2000;

let end: () => void = () => undefined;

const shown = new Promise<void>((resolve) => {
  // index.html has a loader until the first screen takes its place
  if (!globalThis.document?.getElementById('initialPageLoader')) return resolve();
  end = resolve;
  setTimeout(resolve, LIMIT);
});

/**
 * Resolves when the user sees the first screen. Requests that only refresh a cache wait for it, as they would slow it
 * down.
 */
export const firstScreenShown = (): Promise<void> => shown;

/** Reports that the next frame shows the first screen. */
export const endFirstScreen = (): void => void requestAnimationFrame(() => setTimeout(end));
