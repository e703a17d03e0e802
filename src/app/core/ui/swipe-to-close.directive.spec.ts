/*
 * Drags the second child of a small host with mouse events and checks when the directive asks to
 * close. Fake timers also drive `Date.now`, so the time between press and move decides whether a
 * drag is a flick.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { SwipeToCloseDirective } from './swipe-to-close.directive';

@Component({
  imports: [SwipeToCloseDirective],
  template: `<div swipeToClose [child]="1" (makeClose)="closed = closed + 1"><i></i><b></b></div>`,
})
class Host {
  closed = 0;
}

describe('SwipeToCloseDirective', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  // the second child is 200 px high
  it.each([
    ['a quick flick down', 40, 100, true],
    ['the same way dragged slowly', 40, 500, false],
    ['more than half its height, slowly', 110, 500, true],
    ['more than half its height upwards', -110, 500, true],
    ['a short flick', 25, 100, false],
    ['a press without a move', 0, 100, false],
  ])('%s: %s px in %s ms closes: %s', (_, way, time, closes) => {
    const fixture = TestBed.createComponent(Host);
    fixture.detectChanges();
    const element: HTMLElement = fixture.nativeElement.firstElementChild;
    const [first, second] = element.children as unknown as HTMLElement[];
    // jsdom has no layout and reports a height of 0, so any move would count as more than half.
    // With 200, a slow drag has to pass 100 pixels.
    Object.defineProperty(second, 'offsetHeight', { value: 200 });
    const mouse = (kind: string, clientY: number) =>
      element.dispatchEvent(new MouseEvent(kind, { clientY, buttons: 1 }));

    mouse('mousedown', 300);
    // `start` sets `ready` in a timeout; without this step the move would be ignored.
    vi.advanceTimersByTime(time);
    if (way) mouse('mousemove', 300 + way);
    // Only a downward drag shifts the child: 40 pixels give -40px, while 110 upwards are held at
    // 0px.
    expect(second.style.marginBottom).toBe(way > 0 ? `${-way}px` : way ? '0px' : '');
    mouse('mouseup', 300 + way);
    expect(fixture.componentInstance.closed).toBe(closes ? 1 : 0);
    if (!closes && way) expect(second.style.marginBottom).toBe('0px');
    vi.advanceTimersByTime(1000);
    expect([first.style.marginBottom, second.style.marginBottom]).toEqual(['', '']);
  });
});
