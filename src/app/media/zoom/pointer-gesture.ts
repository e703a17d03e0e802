import { distanceBetween, midPoint, Point, pointOf } from './zoom';

/** Pixels by which a finger may move and still make a tap. */
export const minDistanceToReact = 10;
/** Pixels that may lie between the two taps of a double tap. */
const DOUBLE_TAP_REACH = 48;

type Pointer = Pick<
  PointerEvent,
  'pointerId' | 'pointerType' | 'isPrimary' | 'clientX' | 'clientY' | 'timeStamp'
>;

/** One step of a pan or a pinch. */
export interface GestureStep {
  from: Point;
  to: Point;
  /** Scale that results from the distance between the fingers; set only for a pinch. */
  scale?: number;
}

/** Recognises pans, pinches and double taps in the events of any kind of pointer. */
export class PointerGesture {
  private readonly points = new Map<number, Point>();
  /** Distance between two fingers that corresponds to the scale 1. */
  private unitDistance = 0;
  /** Place and time of a touch that hasn't moved since. */
  private press?: { point: Point; time: number };
  private firstTap?: { point: Point; time: number };

  down(pointer: Pointer, scale: number): void {
    // a first finger means that any earlier pointer is gone, even if its end was never reported
    if (pointer.isPrimary) this.points.clear();
    if (this.points.size > 1) return;
    const point = pointOf(pointer);
    this.points.set(pointer.pointerId, point);
    const [first, second] = this.points.values();
    const mayTap = !second && pointer.pointerType !== 'mouse';
    this.press = mayTap ? { point, time: pointer.timeStamp } : undefined;
    if (second) this.unitDistance = Math.max(1, distanceBetween(first, second)) / scale;
  }

  move(pointer: Pointer): GestureStep | undefined {
    const from = this.points.get(pointer.pointerId);
    const to = pointOf(pointer);
    if (!from || (this.press && distanceBetween(from, to) <= minDistanceToReact)) return undefined;
    this.press = undefined;
    this.points.set(pointer.pointerId, to);
    const other = [...this.points.values()].find((point) => point !== to);
    if (!other) return { from, to };
    const scale = distanceBetween(to, other) / this.unitDistance;
    return { from: midPoint(from, other), to: midPoint(to, other), scale };
  }

  /** Ends a pointer's gesture. Returns true for a double tap, whose taps began less than `dbClickTime` ms apart. */
  up(pointer: Pointer, dbClickTime: number): boolean {
    if (!this.points.delete(pointer.pointerId)) return false;
    const { press, firstTap } = this;
    const isDouble =
      !!press &&
      !!firstTap &&
      press.time - firstTap.time < dbClickTime &&
      distanceBetween(press.point, firstTap.point) < DOUBLE_TAP_REACH;
    this.firstTap = isDouble ? undefined : press;
    this.press = undefined;
    return isDouble;
  }

  cancel(): void {
    this.points.clear();
    this.press = this.firstTap = undefined;
  }
}
