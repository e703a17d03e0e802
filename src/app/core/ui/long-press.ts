/**
 * Calls `hold` once a pointer has rested for so many milliseconds. The caller ends the press by the returned function when the
 * pointer moves or is lifted. A busy device reports this only with its next frame, so `hold` waits for that: otherwise a quick
 * swipe would pick up what lies under the finger.
 */
export function afterLongPress(hold: () => void, milliseconds: number): () => void {
  let frame = 0;
  const timer = setTimeout(() => (frame = requestAnimationFrame(hold)), milliseconds);
  return () => {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
  };
}
