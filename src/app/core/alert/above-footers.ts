/**
 * What is fixed at the foot of a screen, a dialog or a menu: it holds the buttons that come next. Whoever builds another one gives
 * it the attribute.
 */
const FOOTERS =
  '.dock, .foot, .next, .float-btn, .composer, .modal-footer, .popmenu > .modal-content, [data-footer]';
/** Pixels. */
const GAP = 4;
const POINTER = 12;
/** Milliseconds between two looks at a screen on which alerts stand: another dialog may have opened below them. */
const LOOK = 200;

type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

/** How far the box has to rise so that it lies over none of the others. */
export function riseOver(box: Box, others: Box[]): number {
  const beside = others.filter(({ left, right }) => left < box.right && right > box.left);
  let rise = 0;
  for (const { top, bottom } of beside.sort((one, other) => other.bottom - one.bottom)) {
    const isFree = bottom <= box.top - rise || top >= box.bottom - rise;
    if (!isFree) rise = box.bottom - top + GAP;
  }
  return rise;
}

/**
 * Raises a column of alerts above all that is fixed at the foot, and above a mouse that rests there, which would hold them on the
 * screen. As long as there are alerts the column never sinks: somebody may be about to tap one. Gives what ends it.
 */
export function keepAboveFooters(column: HTMLElement): () => void {
  const ending = new AbortController();
  let mouse: Box | undefined;
  let raised = 0;
  let timer: ReturnType<typeof setInterval> | undefined;

  const look = (obstacles: Box[]) => {
    const { left, right, top, bottom } = column.getBoundingClientRect();
    const footers = Array.from(document.querySelectorAll(FOOTERS))
      .filter((footer) => footer.checkVisibility())
      .map((footer) => footer.getBoundingClientRect())
      // in a phone on its side they stand beside the picture
      .filter(({ height }) => height < innerHeight * 0.75);
    const rise = riseOver({ left, right, top, bottom }, [...footers, ...obstacles]);
    if (!rise) return;
    raised += Math.min(rise, Math.max(0, top));
    column.style.marginBlockEnd = `${raised}px`;
  };
  const size = new ResizeObserver(() => {
    clearInterval(timer);
    if (column.childElementCount) {
      look(mouse ? [mouse] : []);
      timer = setInterval(look, LOOK, []);
    } else {
      raised = 0;
      column.style.marginBlockEnd = '';
    }
  });
  size.observe(column);
  const follow = ({ pointerType, clientX: x, clientY: y }: PointerEvent) => {
    const isMouse = pointerType === 'mouse';
    mouse = isMouse
      ? { left: x - POINTER, right: x + POINTER, top: y - POINTER, bottom: y + POINTER }
      : undefined;
  };
  for (const type of ['pointermove', 'pointerdown'] as const) {
    addEventListener(type, follow, { signal: ending.signal, capture: true, passive: true });
  }
  return () => {
    clearInterval(timer);
    size.disconnect();
    ending.abort();
  };
}
