/*
 * Lets the user drag the corners and sides of a rectangle and emits the part that is left. A press
 * stores the pointer event and the frame as they are then, and each move of that pointer is worked
 * out afresh from this pair, so small errors don't add up. The arrow keys change the same `frame`
 * signal through the same limits, but nothing is emitted before Enter or Space.
 */
import { Component, ElementRef, inject, output, signal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { PictureRegion } from '../../core/media-file';
import { ARROWS, isWhole, WHOLE } from './drawing';

interface Handle {
  x?: 'left' | 'right';
  y?: 'top' | 'bottom';
}

/**
 * The first two must stay opposite corners: the template makes just these focusable, and together
 * they reach all four sides.
 */
const HANDLES: Handle[] = [
  { x: 'left', y: 'top' },
  { x: 'right', y: 'bottom' },
  { x: 'right', y: 'top' },
  { x: 'left', y: 'bottom' },
  { x: 'left' },
  { y: 'top' },
  { x: 'right' },
  { y: 'bottom' },
];

/** Smallest part of a side that a crop leaves. */
const SMALLEST = 0.08;
/**
 * Fraction of the parent's side that one key press moves an edge by.
 */
const KEY_STEP = 0.02;
/** Pixels by which a finger may move in a tap. */
const SLIP = 6;

/**
 * The crop rectangle, over the whole of its parent. Releasing a handle crops at once, and the rectangle starts anew. By
 * keyboard, the arrow keys move two opposite corners and Enter crops.
 */
@Component({
  selector: 'crop-frame',
  imports: [TranslatePipe],
  host: { class: 'crop-frame' },
  styleUrl: './crop-frame.component.css',
  encapsulation: ViewEncapsulation.None,
  template: `
    @let it = frame();
    <div
      [style.left.%]="it.left * 100"
      [style.top.%]="it.top * 100"
      [style.width.%]="(it.right - it.left) * 100"
      [style.height.%]="(it.bottom - it.top) * 100"
    >
      @for (handle of handles; track $index) {
        <button
          type="button"
          [attr.data-x]="handle.x"
          [attr.data-y]="handle.y"
          [tabIndex]="$index < 2 ? 0 : -1"
          [attr.aria-hidden]="$index < 2 ? null : true"
          [attr.aria-label]="($first ? 'x.cropTopLeft' : 'x.cropBottomRight') | translate"
          (pointerdown)="grab($event)"
          (pointermove)="drag($event, handle)"
          (pointerup)="release($event, true)"
          (pointercancel)="release($event, false)"
          (keydown)="onKey($event, handle)"
        ></button>
      }
    </div>
  `,
})
export class CropFrameComponent {
  /** Emits the chosen part, in fractions of the parent; it is never the whole. */
  readonly cropped = output<PictureRegion>();

  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  protected readonly handles = HANDLES;
  protected readonly frame = signal(WHOLE);
  /**
   * Set from press to release.
   */
  private start?: { event: PointerEvent; frame: PictureRegion };

  protected grab(event: PointerEvent): void {
    // A second finger can't take over a running drag, and mouse buttons other than the main one
    // have a non-zero `button`.
    if (this.start || event.button) return;
    // Without the capture, moves would stop arriving once the pointer has left the small handle.
    (event.target as Element).setPointerCapture(event.pointerId);
    this.start = { event, frame: this.frame() };
  }

  protected drag({ pointerId, clientX, clientY }: PointerEvent, handle: Handle): void {
    if (this.start?.event.pointerId !== pointerId) return;
    const { event, frame } = this.start;
    const { width, height } = this.host.getBoundingClientRect();
    const [x, y] = [clientX - event.clientX, clientY - event.clientY];
    // Both distances are in screen pixels, so CSS zoom cancels out: 50 pixels on a host 400 wide
    // move an edge by 0.125. Going back to within `SLIP` restores the frame of the press.
    this.frame.set(Math.hypot(x, y) < SLIP ? frame : moved(frame, handle, x / width, y / height));
  }

  protected release({ pointerId }: PointerEvent, isMeant: boolean): void {
    if (this.start?.event.pointerId !== pointerId) return;
    this.start = undefined;
    if (isMeant) this.apply();
    else this.frame.set(WHOLE);
  }

  protected onKey(event: KeyboardEvent, handle: Handle): void {
    const [x, y] = ARROWS[event.key] ?? [0, 0];
    if (x || y) this.frame.update((frame) => moved(frame, handle, x * KEY_STEP, y * KEY_STEP));
    else if (event.key === 'Enter' || event.key === ' ') this.apply();
    else return;
    // Reached just for handled keys: it stops arrows from scrolling, while Tab still moves the
    // focus.
    event.preventDefault();
  }

  private apply(): void {
    const frame = this.frame();
    // Reset before emitting, so a listener already finds the whole frame.
    this.frame.set(WHOLE);
    if (!isWhole(frame)) this.cropped.emit(frame);
  }
}

/**
 * Moves just the edges that the handle names and never pushes the opposite one: with `right` at
 * 0.5, dragging `left` from 0 by 0.6 stops at 0.42.
 */
function moved(frame: PictureRegion, { x, y }: Handle, dx: number, dy: number): PictureRegion {
  const { left, top, right, bottom } = frame;
  const within = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);
  return {
    left: x === 'left' ? within(left + dx, 0, right - SMALLEST) : left,
    right: x === 'right' ? within(right + dx, left + SMALLEST, 1) : right,
    top: y === 'top' ? within(top + dy, 0, bottom - SMALLEST) : top,
    bottom: y === 'bottom' ? within(bottom + dy, top + SMALLEST, 1) : bottom,
  };
}
