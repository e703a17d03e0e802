import { DestroyRef, Directive, ElementRef, inject, input, output } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { fromEvent } from 'rxjs';
import { NetworkService } from '../../../core/network.service';

const MAX_PULL = 250;
const NO_MAP = 10_000;
/** Milliseconds for which the indicator turns and further pulls are ignored. */
const TURNING_TIME = 700;

/** Emits `invokeToRefresh` when the user pulls down content that is scrolled to its top, only with a network. */
@Directive({ selector: '[appPullToRefresh]' })
export class PullToRefreshDirective {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly online = inject(NetworkService).isOnline;

  readonly vertMinDistanceToInvoke = input(20);
  readonly disabled = input(false);
  readonly invokeToRefresh = output<true>();

  /** Where the touch began; undefined when it can't become a pull. */
  private from?: Touch;
  private counts = false;
  private turning?: ReturnType<typeof setTimeout>;
  private readonly indicator = document.createElement('div');

  constructor() {
    // passive: scrolling never waits for these
    const on = (type: string, listener: (event: TouchEvent) => void) =>
      fromEvent<TouchEvent>(this.host, type, { passive: true })
        .pipe(takeUntilDestroyed())
        .subscribe(listener);
    on('touchstart', (event) => this.start(event));
    on('touchmove', (event) => this.move(event));
    on('touchend', () => this.end(this.counts));
    on('touchcancel', () => this.end(false));
    inject(DestroyRef).onDestroy(() => this.reset());
  }

  private start({ touches, target }: TouchEvent): void {
    this.end(false);
    const mayPull = this.online() && !this.disabled() && !this.turning && touches.length === 1;
    if (mayPull && !isScrolled(target as Element)) this.from = touches[0];
  }

  private move(event: TouchEvent): void {
    if (!this.from) return;
    const { clientX, clientY } = event.touches[0];
    const pull = clientY - this.from.clientY;
    const least = this.vertMinDistanceToInvoke();
    // the user scrolls, or swipes sideways
    const isOther = pull < -least || Math.abs(clientX - this.from.clientX) > Math.max(pull, least);
    if (isOther && !this.counts) return this.end(false);

    this.counts = pull > least;
    if (!this.counts) return this.indicator.remove();
    event.stopPropagation();
    if (clientY >= this.mapTop()) this.end(true);
    else this.follow(pull);
  }

  private end(refresh: boolean): void {
    if (!this.from) return;
    this.from = undefined;
    this.counts = false;
    if (!refresh || !this.online()) return this.reset();
    this.show('top: 100px', true);
    this.turning = setTimeout(() => this.reset(), TURNING_TIME);
    this.invokeToRefresh.emit(true);
  }

  private follow(pull: number): void {
    const max = Math.min(this.mapTop(), this.maxPullAsConstant() || MAX_PULL);
    // above a map there is little room for the finger
    const top = Math.min(pull * (this.mapTop() > max ? 1.4 : 5), max);
    this.show(`top: ${top}px; opacity: ${top / max}; transform: rotate(${top / max}turn)`);
  }

  private show(style: string, turns = false): void {
    this.indicator.className = turns ? 'pull-loader _rotate' : 'pull-loader';
    this.indicator.style.cssText = style;
    if (!this.indicator.isConnected) document.body.append(this.indicator);
  }

  private reset(): void {
    clearTimeout(this.turning);
    this.turning = undefined;
    this.indicator.remove();
  }

  // Part of the directive's interface, not used by the app's screens.

  /** Maximum distance of the indicator in pixels; 0 for the default. */
  readonly maxPullAsConstant = input(0);

  /** Position in pixels at which a map begins below the list. A pull that reaches it refreshes at once. */
  readonly mapTop = input(NO_MAP);
}

/** Whether the element or one of its ancestors is scrolled down. */
function isScrolled(element: Element | null): boolean {
  return !!element && (element.scrollTop >= 1 || isScrolled(element.parentElement));
}
