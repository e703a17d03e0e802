/** Milliseconds that a tap waits for news from the server when the device knows enough to go on. */
const LONGEST_LOOK = 1000;

/** Resolves like `news`, or to undefined on a slow line. */
export const briefly = <T>(news: Promise<T>): Promise<T | undefined> =>
  Promise.race([
    news,
    new Promise<undefined>((resolve) => setTimeout(resolve, LONGEST_LOOK, undefined)),
  ]);
