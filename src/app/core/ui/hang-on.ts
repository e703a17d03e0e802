/** Pixels between the sheet and its opener; `EDGE` is the distance from the window's edges. */
const GAP = 4;
const EDGE = 8;

/** Position of the control that the user has clicked or pressed a key on last. */
let place: (() => DOMRect) | undefined;

function remember(event: MouseEvent | KeyboardEvent): void {
  const { target } = event;
  // a menu is gone when its entry opens something, which then hangs where the menu did
  if (!(target instanceof Element) || target.closest('.popmenu')) return;
  const control = target.closest('.input') ?? target.closest('a, button, [tabindex="0"]');
  if (control) place = () => control.getBoundingClientRect();
  else if ('clientX' in event) place = () => new DOMRect(event.clientX, event.clientY, 1, 1);
}
document.addEventListener('click', remember, true);
document.addEventListener('keydown', remember, true);

/**
 * Places a menu, a calendar or a list of choices beside the control that opened it, in a window that is large enough by
 * `dialogs.css`. Without a known control it stays in the middle. `sheet` is the child of an element that covers the
 * window. Returns the function that ends this.
 */
export function hangOnOpener(sheet: HTMLElement): () => void {
  const cover = sheet.parentElement!;
  // the code for the first menu may have come after the click
  const focused = document.activeElement!;
  const opener = place ?? (() => focused.getBoundingClientRect());
  let last = opener();
  if (!last.width || typeof ResizeObserver === 'undefined') return () => undefined;

  let isAbove = false;
  const hang = () => {
    const now = opener();
    if (now.width) last = now; // a list that is drawn anew may have taken it away
    sheet.style.setProperty('--hang-width', `${last.width}px`);
    const room = cover.getBoundingClientRect();
    const above = last.top - room.top - GAP - EDGE;
    const below = room.bottom - last.bottom - GAP - EDGE;
    // once it has gone up it stays there while a search makes it shorter
    isAbove ||= above > below && sheet.offsetHeight >= Math.floor(below);
    const isRtl = getComputedStyle(cover).direction === 'rtl';
    const start = isRtl ? room.right - last.right : last.left - room.left;
    const farthest = room.width - EDGE - sheet.offsetWidth;
    // too wide for the room after the place's start, it ends where the place ends
    const inline = start > farthest ? start + last.width - sheet.offsetWidth : start;
    const height = Math.min(isAbove ? above : below, room.height - 2 * EDGE);
    const block = `${room.height - EDGE - height}px`;
    sheet.style.setProperty('--hang-block', isAbove ? `auto ${block}` : `${block} auto`);
    sheet.style.setProperty('--hang-start', `${Math.max(EDGE, Math.min(inline, farthest))}px`);
    sheet.style.setProperty('--hang-height', `${height}px`);
  };
  cover.classList.add('_hangs');
  hang();
  const sizes = new ResizeObserver(hang);
  sizes.observe(sheet);
  sizes.observe(cover);
  return () => sizes.disconnect();
}
