import type { Point } from '../zoom/zoom';

/** Pixels from a side within which a swipe begins. */
const EDGE_BAND = 60;
/** Pixels from a side within which a browser begins its own step back or forward, without telling the page. */
const BROWSER_BAND = 24;
/** Pixels that the finger has to move inwards. */
const TRAVEL = 40;

export type Side = 'left' | 'right';

/**
 * The side from which a touch at `x` may swipe; undefined when it is too far from a side, or the browser itself takes
 * it.
 */
export function sideAt(x: number, width: number, isBrowser: boolean): Side | undefined {
  const distance = Math.min(x, width - x);
  if (distance >= EDGE_BAND || (isBrowser && distance < BROWSER_BAND)) return undefined;
  return x < width / 2 ? 'left' : 'right';
}

/** Whether a swipe is long enough for the step when the finger is lifted at `to`. */
export function isFarEnough(side: Side, from: Point, to: Point): boolean {
  const inwards = side === 'left' ? to.x - from.x : from.x - to.x;
  return inwards > TRAVEL && inwards > Math.abs(to.y - from.y);
}

const OWN_GESTURES =
  'canvas, audio, video, input, textarea, [contenteditable], dialog, [role=dialog], .veil, .cdk-drag';

function takesSidewaysMoves(element: Element): boolean {
  const { touchAction, overflowX } = getComputedStyle(element);
  // what keeps the browser from panning sideways follows the finger itself
  const followsFinger = !/auto|manipulation|pan-x/.test(touchAction);
  const scrolls = /auto|scroll/.test(overflowX) && element.scrollWidth > element.clientWidth + 1;
  return followsFinger || scrolls || element.matches(OWN_GESTURES);
}

/** Whether a sideways move on `target` belongs to something inside `frame`: a map, a canvas, a strip, a menu. */
export function isTaken(target: Element | null, frame: Element): boolean {
  if (!target || target === frame) return false;
  return takesSidewaysMoves(target) || isTaken(target.parentElement, frame);
}
