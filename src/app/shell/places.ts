/** The scroll position of a part of the screen; in a list, also the position of the first visible row. */
export interface Place {
  top: number;
  row?: { index: string; above: number };
}

/** Selector for scrollable parts of a screen. Chats and notes aren't included, as they always open at their end. */
const BOXES = '.scroll-box:not(.chat, .notes-box)';

const shownBoxes = () =>
  [...document.querySelectorAll<HTMLElement>(BOXES)].filter(({ clientHeight }) => clientHeight);

const distance = (box: HTMLElement, row: Element) =>
  row.getBoundingClientRect().top - box.getBoundingClientRect().top;

export function placesNow(): Place[] {
  return shownBoxes().map((box) => {
    const rows = [...box.querySelectorAll<HTMLElement>('[data-index]')];
    const first = rows.find((row) => distance(box, row) >= 0);
    return {
      top: box.scrollTop,
      ...(first && { row: { index: first.dataset['index']!, above: distance(box, first) } }),
    };
  });
}

/** Restores the scroll positions while the screen is rendered and its lists load, until the user does something. */
export function returnTo(places: Place[]): void {
  if (!places.some(({ top }) => top)) return;
  const follow = () =>
    shownBoxes().forEach((box, index) => {
      const { top = 0, row } = places[index] ?? {};
      if (!top) return;
      const drawn = row && box.querySelector(`[data-index="${row.index}"]`);
      // the heights of rows that aren't rendered yet are estimates
      const wanted = drawn ? box.scrollTop + distance(box, drawn) - row.above : top;
      if (Math.abs(wanted - box.scrollTop) > 1) box.scrollTop = wanted;
    });
  const observer = new MutationObserver(follow);
  observer.observe(document.body, { subtree: true, childList: true, attributes: true });
  const end = new AbortController();
  for (const touch of ['pointerdown', 'wheel', 'keydown', 'popstate'])
    addEventListener(
      touch,
      () => {
        observer.disconnect();
        end.abort();
      },
      { capture: true, signal: end.signal },
    );
  follow();
}
