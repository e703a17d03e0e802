import {
  afterNextRender,
  DestroyRef,
  Directive,
  ElementRef,
  inject,
  Injector,
  input,
  output,
} from '@angular/core';
import { afterLongPress } from './long-press';

/** Milliseconds until a finger that rests on a row picks it up. */
const LONG_PRESS = 300;
/** Pixels by which a pointer may move while it counts as resting. */
const TREMOR = 5;
/** Pixels from the box's edge within which a dragged row scrolls the box; `SPEED` is in pixels per millisecond. */
const EDGE = 48;
const SPEED = 0.4;

/** A row's former and new index in its list. */
export interface RowMove {
  from: number;
  to: number;
}

/** Returns the list after one of its rows has moved. */
export function moveRow<T>(rows: readonly T[], { from, to }: RowMove): T[] {
  const moved = rows.filter((_, place) => place !== from);
  moved.splice(to, 0, rows[from]);
  return moved;
}

/**
 * Lets the user drag the element's children, which stand one below the other, into another order, with the mouse or after a
 * long press. A `button` with the class `row-grip` picks its row up at once, and moves it by the arrow keys.
 */
@Directive({
  selector: '[appSortRows]',
  host: { class: 'sort-rows', '(keydown)': 'press($event)', '(pointerdown)': 'start($event)' },
})
export class SortRowsDirective {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  /** Whether rows can be dragged only by their grips. */
  readonly gripOnly = input(false);
  readonly appSortRows = output<RowMove>();

  /** Ends the present drag: its signal removes the drag's listeners. */
  private drag?: AbortController;
  private isHeld = false;

  constructor() {
    // A listener that is added during the touch comes too late to keep Safari from scrolling.
    const keepStill = (event: Event) => this.isHeld && event.cancelable && event.preventDefault();
    this.host.addEventListener('touchmove', keepStill, { passive: false });
    this.host.addEventListener('contextmenu', (event) => this.isHeld && event.preventDefault());
    this.host.addEventListener('dragstart', (event) => event.preventDefault());
    inject(DestroyRef).onDestroy(() => this.drag?.abort());
  }

  protected press(event: KeyboardEvent): void {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    const grip = (event.target as HTMLElement).closest<HTMLElement>('.row-grip');
    if (!step || !grip) return;
    event.preventDefault();
    const rows = [...this.host.children];
    const from = rows.findIndex((row) => row.contains(grip));
    const to = from + step;
    if (!rows[to]) return;
    this.appSortRows.emit({ from, to });
    // an element that is moved in the page loses the focus
    afterNextRender(() => grip.focus(), { injector: this.injector });
  }

  protected start(down: PointerEvent): void {
    if (!down.isPrimary || down.button) return;
    this.drag?.abort();
    const pressed = down.target as HTMLElement;
    const rows = [...this.host.children] as HTMLElement[];
    const from = rows.findIndex((row) => row.contains(pressed));
    const isGrip = !!pressed.closest('.row-grip');
    const isOther = this.gripOnly() || pressed.closest('button, a, input, textarea, label');
    if (from < 0 || (!isGrip && isOther)) return;

    const drag = (this.drag = new AbortController());
    const { signal } = drag;
    const box = this.host.closest<HTMLElement>('.modal-scroll, .scroll-box');
    const scrolled = box?.scrollTop ?? 0;
    const places = rows.map((row) => row.getBoundingClientRect());
    const { top, bottom, height } = places[from];
    let y = down.clientY;
    let to = from;
    let frame = 0;
    let before = 0;

    const place = () => {
      const wanted = y - down.clientY + (box?.scrollTop ?? 0) - scrolled;
      const [least, most] = [places[0].top - top, places[places.length - 1].bottom - bottom];
      const offset = Math.max(least, Math.min(most, wanted));
      const middles = places.map((one) => (one.top + one.bottom) / 2);
      // a row makes room once the held one covers its middle
      const above = middles.filter((middle, row) => row < from && middle < top + offset).length;
      const below = middles.filter((middle, row) => row > from && middle < bottom + offset).length;
      to = above + below;
      rows.forEach((row, index) => {
        const shift = Number(index < from && index >= to) - Number(index > from && index <= to);
        row.style.transform = `translateY(${index === from ? offset : shift * height}px)`;
      });
    };
    const follow = (now: number) => {
      frame = requestAnimationFrame(follow);
      const passed = before ? now - before : 0;
      before = now;
      const edges = box?.getBoundingClientRect();
      if (!box || !edges) return;
      const direction = Number(y > edges.bottom - EDGE) - Number(y < edges.top + EDGE);
      if (!direction) return;
      box.scrollTop += direction * SPEED * passed;
      place();
    };
    const hold = () => {
      if (this.isHeld) return;
      this.isHeld = true;
      this.host.classList.add('_sorting');
      rows[from].classList.add('_held');
      frame = requestAnimationFrame(follow);
    };
    const isTouch = down.pointerType !== 'mouse';
    const endPress = isTouch && !isGrip ? afterLongPress(hold, LONG_PRESS) : undefined;
    if (isGrip) hold();

    const letGo = () => {
      this.host.classList.remove('_sorting');
      rows[from].classList.remove('_held');
      for (const row of rows) row.style.transform = '';
    };
    signal.addEventListener('abort', () => {
      endPress?.();
      cancelAnimationFrame(frame);
      if (!this.isHeld) return;
      this.isHeld = false;
      if (signal.reason !== 'done' || to === from) return letGo();
      this.appSortRows.emit({ from, to });
      // together with the new order, so that nothing jumps
      afterNextRender(letGo, { injector: this.injector });
    });
    const isOwn = (event: PointerEvent) => event.pointerId === down.pointerId;
    const move = (event: PointerEvent) => {
      if (!isOwn(event)) return;
      y = event.clientY;
      const hasMoved = Math.hypot(event.clientX - down.clientX, y - down.clientY) > TREMOR;
      if (!this.isHeld && hasMoved) {
        // the finger scrolls
        if (isTouch) return drag.abort();
        hold();
      }
      if (this.isHeld) place();
    };
    addEventListener('pointermove', move, { signal });
    addEventListener('pointerup', (event) => isOwn(event) && drag.abort('done'), { signal });
    addEventListener('pointercancel', (event) => isOwn(event) && drag.abort(), { signal });
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !this.isHeld) return;
      event.preventDefault();
      drag.abort();
    };
    addEventListener('keydown', leave, { signal, capture: true });
  }
}
