import { DestroyRef, Directive, ElementRef, inject, output, signal } from '@angular/core';
import {
  Swipe,
  SwipeDirectiveKeys,
  SwipeDirectivesService,
} from '../swipe/swipe-directives.service';

/** Pixels by which a finger has to move sideways. */
const TRAVEL = 40;

/**
 * Turns to the next or previous page by a swipe, in the direction of reading. The element's content follows the finger.
 */
@Directive({
  selector: '[stepSwipe]',
  host: {
    '[style.--pull.px]': 'pull()',
    '[class._pulled]': 'pull()',
    '(pointerdown)': 'begin($event)',
    '(pointermove)': 'move($event)',
    '(document:pointerup)': 'end()',
    '(pointercancel)': 'cancel()',
  },
})
export class StepSwipeDirective implements Swipe {
  /** Emits 1 for the next page and -1 for the previous one. */
  readonly stepSwipe = output<1 | -1>();
  /** Whether swipes are ignored: while a picture is zoomed in, they pan it. */
  preventSwipe = false;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private start?: PointerEvent;
  protected readonly pull = signal(0);

  constructor() {
    const swipes = inject(SwipeDirectivesService);
    swipes.addDirective(SwipeDirectiveKeys.gallery, this);
    inject(DestroyRef).onDestroy(() => swipes.removeSwipe(SwipeDirectiveKeys.gallery));
  }

  protected begin(event: PointerEvent): void {
    // a second finger zooms, a player has a slider of its own, and a mouse selects text
    const isTaken = (event.target as Element).closest(
      event.pointerType === 'mouse' ? 'audio, video, pre' : 'audio, video',
    );
    this.cancel();
    if (event.isPrimary && !event.button && !isTaken && !this.preventSwipe) this.start = event;
  }

  protected move({ clientX, clientY }: PointerEvent): void {
    if (!this.start) return;
    const [dx, dy] = [clientX - this.start.clientX, clientY - this.start.clientY];
    this.pull.set(Math.abs(dx) > Math.abs(dy) ? dx : 0);
  }

  protected end(): void {
    const pull = this.pull();
    this.cancel();
    if (Math.abs(pull) > TRAVEL) this.stepSwipe.emit(stepToward(this.element, pull < 0));
  }

  protected cancel(): void {
    this.start = undefined;
    this.pull.set(0);
  }
}

/** The step that shows what lies to the right, or to the left: 1 or -1, depending on the text direction. */
export function stepToward(element: Element, isRight: boolean): 1 | -1 {
  return isRight === (getComputedStyle(element).direction === 'rtl') ? -1 : 1;
}
