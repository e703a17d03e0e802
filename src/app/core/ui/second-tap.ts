/**
 * Milliseconds in which a second tap belongs to the first; `REACH` is the distance in pixels that may lie between them.
 */
const DOUBLE_TAP = 500;
const REACH = 24;

let last = { x: 0, y: 0, at: -DOUBLE_TAP, label: null as HTMLLabelElement | null };
let ignoredUntil = 0;

globalThis.addEventListener?.(
  'click',
  (event) => {
    // a busy phone hears of the tap much later than it was made: `timeStamp` says when
    const { detail, pointerType, clientX: x, clientY: y, timeStamp: at } = event as PointerEvent;
    const target = event.target instanceof Element ? event.target : null;
    // a tap on a label makes the browser click its control too
    if (target && target === last.label?.control) return;
    // a key, or the app that presses a button again: the tap before may still be followed by its second one
    if (!detail) return;
    const isSoon = at - last.at < DOUBLE_TAP && Math.hypot(x - last.x, y - last.y) < REACH;
    last = { x, y, at, label: target?.closest('label') ?? null };
    // a phone's browser may count every tap as a first one: then its time and place tell
    const isSecond = detail > 1 || (pointerType === 'touch' && isSoon);
    if (!isSecond || at > ignoredUntil) return;
    event.stopPropagation();
    event.preventDefault();
  },
  { capture: true },
);

/** Ignores the second tap of a double tap, which would land on what has replaced the tapped button. */
export function ignoreSecondTap(): void {
  ignoredUntil = performance.now() + DOUBLE_TAP;
}
