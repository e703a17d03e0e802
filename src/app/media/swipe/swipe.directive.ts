import { DestroyRef, Directive, ElementRef, inject, input } from '@angular/core';
import { PLATFORM } from '../../core/platform/platform';
import { UxService } from '../../company/ux.service';
import { pointOf } from '../zoom/zoom';
import { isFarEnough, isTaken, sideAt } from './edge-swipe';
import type { Swipe } from './swipe-directives.service';

/**
 * Steps back by a swipe inwards from the side where reading starts, and forward by one from the other side. While the
 * finger is far enough, `back_allow` or `forth_allow` of `UxService` is set. No event is ever cancelled.
 */
@Directive({ selector: '[appSwipe]' })
export class SwipeDirective implements Swipe {
  preventSwipe = false;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly ux = inject(UxService);
  private readonly isBrowser = inject(PLATFORM) === 'web';
  private gesture?: AbortController;

  constructor() {
    // not a host listener: that one would not be passive, and every scroll would wait for it
    this.element.addEventListener('touchstart', (event) => this.startTouch(event), {
      passive: true,
    });
    inject(DestroyRef).onDestroy(() => this.cancel());
  }

  private startTouch({ touches, target }: TouchEvent): void {
    this.cancel();
    if (touches.length > 1 || !this.isAllowed()) return;
    const start = pointOf(touches[0]);
    const side = sideAt(start.x, document.documentElement.clientWidth, this.isBrowser);
    if (!side || !(target instanceof Element) || isTaken(target, this.element)) return;

    const isBack = (side === 'right') === (getComputedStyle(this.element).direction === 'rtl');
    const isArmed = isBack ? this.ux.back_allow : this.ux.forth_allow;
    const moveTouch = (event: Event) => {
      const to = pointOf((event as TouchEvent).touches[0]);
      isArmed.set(this.isAllowed() && isFarEnough(side, start, to));
    };
    this.gesture = new AbortController();
    const options = { signal: this.gesture.signal, passive: true };
    // on the target, which keeps getting its touch's events when it is taken off the page
    target.addEventListener('touchmove', moveTouch, options);
    target.addEventListener('touchend', () => this.endTouch(), options);
    // the system has taken the gesture for its own step
    target.addEventListener('touchcancel', () => this.cancel(), options);
    addEventListener('popstate', () => this.cancel(), options);
  }

  private endTouch(): void {
    const { ux } = this;
    const [isBack, isForward] = [ux.back_allow(), ux.forth_allow()];
    this.cancel();
    if (isBack) (this.backCallback() ?? (() => ux.historyBack()))();
    if (isForward) (this.forwardCallback() ?? (() => ux.historyForward()))();
  }

  private isAllowed(): boolean {
    return !this.preventSwipe && this.ux.allow_back();
  }

  private cancel(): void {
    this.gesture?.abort();
    this.ux.back_allow.set(false);
    this.ux.forth_allow.set(false);
  }

  // Part of the directive's interface, not used by the app's screens.

  /** Called in place of a step back in the history; `forwardCallback` in place of a step forward. */
  readonly backCallback = input<() => void>();

  readonly forwardCallback = input<() => void>();
}
