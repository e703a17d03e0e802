/** Turns the handle of a plugin's listener into a function that removes the listener. */
export function unsubscriberOf(handle: Promise<{ remove(): Promise<void> }>): () => void {
  return () => void handle.then((listener) => listener.remove());
}
