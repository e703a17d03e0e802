/*
 * Simulates finger drags over a small scrollable screen and checks how often the directive asks
 * for a refresh and whether its indicator is shown. `start` builds the screen, and its `drag`
 * sends touch events from the innermost element, so they bubble through the scrolled section up to
 * the directive's host.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { NetworkService } from '../../../core/network.service';
import { PullToRefreshDirective } from './pull-to-refresh.directive';

@Component({
  imports: [PullToRefreshDirective],
  template: `<div appPullToRefresh [mapTop]="400" (invokeToRefresh)="refreshes = refreshes + 1">
    <section><p></p></section>
  </div>`,
})
class Screen {
  refreshes = 0;
}

function start({ online = true, scrollTop = 0 } = {}) {
  // The override has to come before `createComponent`, which creates the directive and with it
  // reads the service.
  TestBed.overrideProvider(NetworkService, { useValue: { isOnline: signal(online) } });
  const fixture = TestBed.createComponent(Screen);
  fixture.detectChanges();
  const box: HTMLElement = fixture.nativeElement.querySelector('section');
  box.scrollTop = scrollTop;
  const touch = (type: string, clientY = 0, clientX = 0) =>
    box.firstChild!.dispatchEvent(
      Object.assign(new Event(type, { bubbles: true }), { touches: [{ clientX, clientY }] }),
    );
  /** Drags from y = 100 over the points, each given as "y" or "y,x". */
  function drag(way: string, last = 'touchend') {
    touch('touchstart', 100);
    // Scrolled back after the touch began, so that only the position at `touchstart` can rule the
    // pull out.
    box.scrollTop = 0;
    for (const point of way.split(' ')) touch('touchmove', ...point.split(',').map(Number));
    touch(last);
  }
  return { fixture, drag, refreshes: () => fixture.componentInstance.refreshes };
}

/**
 * Searched in the whole document, because the directive appends the indicator to the body, outside
 * the fixture.
 */
const indicator = () => document.querySelector('.pull-loader');

describe('appPullToRefresh', () => {
  // With the default least distance of 20, y = 121 is a pull of 21 and counts, while 120 is
  // exactly 20 and doesn't. At 400 the map is reached: the refresh comes at once, and the later
  // 450 and `touchend` add none.
  it.each([
    ['a pull', '110 121', {}, 1],
    ['a pull that reaches the map', '200 400 450', {}, 1],
    ['too short a pull', '120', {}, 0],
    ['a pull that is taken back', '200 105', {}, 0],
    ['scrolling down and up again', '50 200', {}, 0],
    ['a swipe sideways', '110,60 130,200', {}, 0],
    ['a pull that begins further down the list', '200', { scrollTop: 30 }, 0],
    ['a pull without network', '200', { online: false }, 0],
  ])('%s', (_, way, state, count) => {
    const { drag, refreshes } = start(state);
    drag(way);
    expect([refreshes(), !!indicator()]).toEqual([count, count > 0]);
  });

  it('takes no second pull while the indicator turns, and leaves nothing behind', () => {
    const { drag, refreshes, fixture } = start();
    drag('200', 'touchcancel');
    expect([refreshes(), indicator()]).toEqual([0, null]);
    drag('200');
    drag('200');
    fixture.destroy();
    expect([refreshes(), indicator()]).toEqual([1, null]);
  });
});
