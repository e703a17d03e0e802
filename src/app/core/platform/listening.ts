/** The function that ends a listening to a plugin. */
export function listening(handle: Promise<{ remove(): Promise<void> }>): () => void {
  return () => void handle.then((listener) => listener.remove());
}
