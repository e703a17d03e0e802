/** How far down a part of the screen is: its own place, and that of the first row in view, if it is a list. */
export interface Place {
  top: number;
  row?: { index: string; above: number };
}

/** Chats and notes begin at their end by themselves. */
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

/** Brings the screen back to these places as it is drawn and its lists load, until the user does something. */
export function returnTo(places: Place[]): void {
  if (!places.some(({ top }) => top)) return;
  const follow = () =>
    shownBoxes().forEach((box, index) => {
      const { top = 0, row } = places[index] ?? {};
      if (!top) return;
      const drawn = row && box.querySelector(`[data-index="${row.index}"]`);
      // rows that aren't drawn yet are only guessed to be so high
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
