/**
 * Keeps an element that covers the screen above the keyboard, which a phone's browser lays over the page. Returns the
 * function that ends this.
 */
export function keepAboveKeyboard(cover: HTMLElement): () => void {
  const viewport = globalThis.visualViewport;
  if (!viewport) return () => undefined;
  const fit = () => {
    // what is seen of an enlarged page is smaller as well
    const isCovered = viewport.scale < 1.01 && viewport.height < innerHeight - 1;
    cover.style.top = isCovered ? `${viewport.offsetTop}px` : '';
    cover.style.height = isCovered ? `${viewport.height}px` : '';
  };
  const resize = () => {
    fit();
    // the browser has scrolled to the field before there was less room
    const typing = document.activeElement;
    if (cover.contains(typing)) typing?.scrollIntoView({ block: 'nearest' });
  };
  const listeners = new AbortController();
  viewport.addEventListener('resize', resize, { signal: listeners.signal });
  viewport.addEventListener('scroll', fit, { signal: listeners.signal });
  fit();
  return () => listeners.abort();
}
