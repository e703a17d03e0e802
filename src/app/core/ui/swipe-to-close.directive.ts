import { DestroyRef, Directive, ElementRef, inject, input, model, output } from '@angular/core';

/** Lets a finger or the mouse drag an element down, and emits `makeClose` after a flick or a long way. */
@Directive({
  selector: '[swipeToClose]',
  host: {
    '(touchstart)': 'start($event.touches[0].clientY)',
    '(touchmove)': 'move($event.touches[0].clientY)',
    '(touchend)': 'end()',
    '(touchcancel)': 'end(false)',
    '(mousedown)': 'start($event.clientY)',
    '(mousemove)': '$event.buttons ? move($event.clientY) : end(false)',
    '(mouseup)': 'end()',
    '(click)': 'setReady(false)',
  },
})
export class SwipeToCloseDirective {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly destroyRef = inject(DestroyRef);

  /** Index of the child that moves; 0 stands for the element itself. */
  readonly child = input(0);
  /** Element that moves, when the host is only its grip. */
  readonly moves = input<HTMLElement | null>();
  readonly ready = model(false);
  readonly makeClose = output<void>();
  readonly moveChange = output<boolean>();

  private from?: number;
  private since = 0;
  /** Pixels from the start of the drag, positive upwards. */
  private difference = 0;
  private restoring?: ReturnType<typeof setTimeout>;

  protected start(y: number): void {
    this.from = y;
    this.since = Date.now();
    clearTimeout(this.restoring);
    setTimeout(() => this.setReady(true));
  }

  protected move(y: number): void {
    if (!this.ready() || this.from === undefined) return;
    this.difference = this.from - y;
    this.moved().style.marginBottom = `${Math.min(this.difference, 0)}px`;
    this.moveChange.emit(true);
  }

  protected end(mayClose = true): void {
    const { difference } = this;
    this.from = undefined;
    this.difference = 0;
    if (!difference) return;
    const element = this.moved();
    const flick = difference < -30 && Date.now() - this.since < 300;
    if (mayClose && (flick || Math.abs(difference) > element.offsetHeight / 2)) {
      this.makeClose.emit();
    } else {
      element.style.marginBottom = '0';
    }
    this.setReady(false);
    this.moveChange.emit(false);
    this.restoring = setTimeout(() => (element.style.marginBottom = ''), 1000);
  }

  /** Sets `ready`, unless the element is destroyed: the tap that closed it may still be under way. */
  protected setReady(ready: boolean): void {
    if (!this.destroyRef.destroyed) this.ready.set(ready);
  }

  private moved(): HTMLElement {
    const child = this.child() && (this.host.children[this.child()] as HTMLElement);
    return this.moves() || child || this.host;
  }
}
