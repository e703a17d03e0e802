/**
 * Selector of the bars at the foot of a screen, a dialog or a menu, which hold the next buttons. A new kind of such a
 * bar gets the attribute `data-footer`.
 */
const FOOTERS =
  '.dock, .foot, .next, .float-btn, .composer, .modal-footer, .popmenu > .modal-content, [data-footer]';
/** Pixels between the alerts and the bar below them. */
const GAP = 4;
const POINTER = 12;
/**
 * Milliseconds between two checks of where the bars are, while alerts are shown: another dialog may have opened below
 * them.
 */
const LOOK = 200;

type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

/** Pixels by which a box has to rise so that it covers none of the others. */
function riseOver(box: Box, others: Box[]): number {
  const beside = others.filter(({ left, right }) => left < box.right && right > box.left);
  let rise = 0;
  for (const { top, bottom } of beside.sort((one, other) => other.bottom - one.bottom)) {
    const isFree = bottom <= box.top - rise || top >= box.bottom - rise;
    if (!isFree) rise = box.bottom - top + GAP;
  }
  return rise;
}

/**
 * Raises a column of alerts above all bars at the foot, and above a resting mouse pointer, which would keep the alerts
 * open. The column never sinks while it has alerts, as the user may be about to tap one. Returns the function that
 * stops this.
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
