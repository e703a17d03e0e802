/** Milliseconds until a press takes hold of an event. */
const LONG_PRESS = 300;
/** Pixels by which a finger may tremble while it rests. */
const TREMOR = 8;
/** The grid scrolls while an event is held so near to its edge, in pixels. */
const EDGE = 40;
/** In pixels for each millisecond, and how long it takes to become so fast. */
const SPEED = 0.5;
const SPEED_UP = 1500;

/** What is held: the whole event, or one of its ends. */
export type Part = 'all' | 'start' | 'end';

export interface GestureTarget {
  canChange(): boolean;
  selected(): number | undefined;
  select(event: number | undefined): void;
  /** By so many whole steps of the day since it was taken hold of; below zero upwards. */
  pull(event: number, part: Part, steps: number): void;
  /** Lets go of what was pulled. Without `isDone` nothing has happened. */
  release(isDone: boolean): void;
}

/**
 * Mouse and fingers on a column of events, each with its `data-id`: a long press selects one, which can then be moved, or pulled
 * by its handles, the elements with `data-end`. The column lies in a `.plan` that scrolls, whose `--step` is the height of a step.
 */
export class EventGestures {
  /** Ends with the press. */
  private press?: AbortController;
  private isHeld = false;
  /** The click that follows a gesture opens nothing. */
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
    const plan = this.column.closest<HTMLElement>('.plan')!;
    const step = parseFloat(getComputedStyle(plan).getPropertyValue('--step'));
    const [top, bottom] = [
      plan.querySelector('.team')!.getBoundingClientRect().bottom,
      plan.getBoundingClientRect().bottom,
    ];
    /** 1 below, -1 above. */
    const edgeAt = (y: number) => (y > bottom - EDGE ? 1 : y < top + EDGE ? -1 : 0);
    const scrolled = plan.scrollTop;
    let y = down.clientY;
    let hasMoved = false;
    let steps = 0;
    let frame = 0;
    let before = 0;
    /** When the grid began to scroll. */
    let since = 0;
    /** Whoever takes hold of an event at the edge doesn't ask for scrolling yet. */
    let hasBeenInside = !edgeAt(y);

    const pull = () => {
      const pulled = Math.round((y - down.clientY + plan.scrollTop - scrolled) / step);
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
    const timer = setTimeout(hold, LONG_PRESS);
    if (this.target.selected() === event) {
      clearTimeout(timer);
      hold();
    }

    signal.addEventListener('abort', () => {
      clearTimeout(timer);
      cancelAnimationFrame(frame);
      this.press = undefined;
      if (!this.isHeld) return;
      this.isHeld = false;
      this.target.release(signal.reason === 'done');
    });
    const isOther = ({ pointerId }: PointerEvent) => pointerId !== down.pointerId;
    const move = (event: PointerEvent) => {
      if (isOther(event)) return;
      y = event.clientY;
      hasMoved ||= Math.hypot(event.clientX - down.clientX, y - down.clientY) > TREMOR;
      if (this.isHeld) return void (frame ||= requestAnimationFrame(scroll));
      // a mouse that drags too early doesn't want to open it
      if (hasMoved) press.abort((this.skipsClick = true));
    };
    addEventListener('pointermove', move, { signal });
    const lift = (event: PointerEvent) => {
      if (isOther(event)) return;
      move(event);
      if (this.isHeld) pull();
      press.abort('done');
    };
    addEventListener('pointerup', lift, { signal });
    addEventListener('pointercancel', (event) => isOther(event) || press.abort(), { signal });
  }

  /** While an event is selected, a tap opens nothing: beside the event it ends that. */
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
