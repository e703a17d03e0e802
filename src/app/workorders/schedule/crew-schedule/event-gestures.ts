import { afterLongPress } from '../../../core/ui/long-press';

/** Milliseconds until a long press selects an event. */
const LONG_PRESS = 300;
/** Pixels that a resting finger may move without ending a long press; a drag begins beyond them. */
const TREMOR = 8;
/** Pixels by which a finger, which moves in an arc, may leave the column during a drag. */
const FINGER_ARC = 24;
/** Distance from the grid's edge, in pixels, within which a dragged event scrolls the grid. */
const EDGE = 40;
/** Maximum scrolling speed in pixels per millisecond. */
const SPEED = 0.5;
const SPEED_UP = 1500;

/** The part of an event that is dragged: the whole event, or one of its ends. */
export type Part = 'all' | 'start' | 'end';

export interface GestureTarget {
  canChange(): boolean;
  selected(): number | undefined;
  select(event: number | undefined): void;
  /** Begins a press on an event, which may become a drag. */
  press(): void;
  /** Moves a part of an event by this many steps of the day since the press began; negative is upwards. */
  pull(event: number, part: Part, steps: number): void;
  /** Ends a press, with its drag if there was one. Without `isDone` that is cancelled, and nothing changes. */
  release(isDone: boolean): void;
  /** Tells the user that an event can't be dropped beside its column; the drag was cancelled. */
  refuse(): void;
}

/**
 * Handles mouse and touch on a column of events, each with a `data-id`. A long press selects an event, which can then
 * be moved, or resized by its handles, the elements with `data-end`. The column lies in a scrolling `.plan`, whose
 * `--step` is the height of a step.
 */
export class EventGestures {
  /** Removes the listeners of the current press when it ends. */
  private press?: AbortController;
  private isHeld = false;
  /** Whether to ignore the next click, because it ends a gesture. */
  private skipsClick = false;

  constructor(
    private readonly column: HTMLElement,
    private readonly target: GestureTarget,
  ) {
    column.addEventListener('pointerdown', (event) => this.start(event));
    // A listener that is added during the touch comes too late to keep Safari from scrolling.
    const keepStill = (event: Event) => this.isHeld && event.cancelable && event.preventDefault();
    column.addEventListener('touchmove', keepStill, { passive: false });
    column.addEventListener('contextmenu', (event) => this.press && event.preventDefault());
    column.addEventListener('dragstart', (event) => event.preventDefault());
    column.addEventListener('click', (event) => this.tap(event), { capture: true });
  }

  end(): void {
    this.press?.abort();
  }

  private start(down: PointerEvent): void {
    if (!down.isPrimary || down.button) return;
    this.end();
    this.skipsClick = false;
    const pressed = down.target as HTMLElement;
    const event = Number(pressed.closest<HTMLElement>('[data-id]')?.dataset['id']);
    if (!event || !this.target.canChange()) return;

    const part = (pressed.closest<HTMLElement>('[data-end]')?.dataset['end'] ?? 'all') as Part;
    const press = (this.press = new AbortController());
    const { signal } = press;
    this.target.press();
    const plan = this.column.closest<HTMLElement>('.plan')!;
    const step = parseFloat(getComputedStyle(plan).getPropertyValue('--step'));
    const [top, bottom] = [
      plan.querySelector('.team')!.getBoundingClientRect().bottom,
      plan.getBoundingClientRect().bottom,
    ];
    /** Direction in which the grid should scroll at this height: 1 for down, -1 for up, 0 for none. */
    const edgeAt = (y: number) => (y > bottom - EDGE ? 1 : y < top + EDGE ? -1 : 0);
    const scrolled = plan.scrollTop;
    const { left, right } = this.column.getBoundingClientRect();
    const arc = down.pointerType === 'mouse' ? 0 : FINGER_ARC;
    let [x, y] = [down.clientX, down.clientY];
    const isBeside = () => part === 'all' && (x < left - arc || x > right + arc);
    /** Whether the event would stay as it is if it were dropped now. */
    const isOutside = () => isBeside() || (part === 'all' && y < plan.getBoundingClientRect().top);
    let hasMoved = false;
    let steps = 0;
    let frame = 0;
    let before = 0;
    /** Time at which the grid began to scroll. */
    let since = 0;
    /** Whether the pointer has left the edge since the drag began there; before that, the grid doesn't scroll. */
    let hasBeenInside = !edgeAt(y);

    const pull = () => {
      const distance = isOutside() ? 0 : y - down.clientY + plan.scrollTop - scrolled;
      const pulled = Math.round(distance / step);
      if (!hasMoved || pulled === steps) return;
      steps = pulled;
      this.target.pull(event, part, steps);
    };
    const scroll = (now: number) => {
      const edge = edgeAt(y);
      hasBeenInside ||= !edge;
      const direction = hasMoved && hasBeenInside && part === 'all' ? edge : 0;
      frame = direction && requestAnimationFrame(scroll);
      since = direction && (since || now);
      if (direction && before) {
        const speed = SPEED * Math.min(1, 0.1 + (now - since) / SPEED_UP);
        plan.scrollTop += direction * speed * (now - before);
      }
      before = direction && now;
      pull();
    };
    const hold = () => {
      this.isHeld = this.skipsClick = true;
      this.target.select(event);
    };
    const endPress = afterLongPress(hold, LONG_PRESS);
    if (this.target.selected() === event) {
      endPress();
      hold();
    }

    signal.addEventListener('abort', () => {
      endPress();
      cancelAnimationFrame(frame);
      this.press = undefined;
      this.isHeld = false;
      this.target.release(signal.reason === 'done');
    });
    const isOther = ({ pointerId }: PointerEvent) => pointerId !== down.pointerId;
    const move = (event: PointerEvent) => {
      if (isOther(event)) return;
      [x, y] = [event.clientX, event.clientY];
      hasMoved ||= Math.hypot(x - down.clientX, y - down.clientY) > TREMOR;
      if (this.isHeld) return void (frame ||= requestAnimationFrame(scroll));
      // a drag before the long press is no click, so it doesn't open the event
      if (hasMoved) press.abort((this.skipsClick = true));
    };
    addEventListener('pointermove', move, { signal });
    const lift = (event: PointerEvent) => {
      if (isOther(event)) return;
      move(event);
      const isRefused = this.isHeld && isBeside();
      if (this.isHeld) pull();
      press.abort(this.isHeld && isOutside() ? undefined : 'done');
      if (isRefused) this.target.refuse();
    };
    addEventListener('pointerup', lift, { signal });
    addEventListener('pointercancel', (event) => isOther(event) || press.abort(), { signal });
    addEventListener('keydown', ({ key }) => key === 'Escape' && press.abort(), { signal });
  }

  /**
   * Handles a click in the column. While an event is selected, a tap opens nothing; beside the event it ends the
   * selection.
   */
  private tap(click: MouseEvent): void {
    const selected = this.target.selected();
    // a key makes a click too
    const isTap = click.detail > 0;
    if (!isTap || (!this.skipsClick && selected === undefined)) return;
    if (!this.skipsClick) this.target.select(undefined);
    this.skipsClick = false;
    click.preventDefault();
    click.stopPropagation();
  }
}
