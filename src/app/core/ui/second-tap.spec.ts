/*
 * Sends clicks through the page and counts those that reach the body. The listener under test is
 * registered once, on import, and its last tap and ignored period outlive a test, so each test
 * starts with a tap far away.
 */
import { ignoreSecondTap } from './second-tap';

interface Tap {
  on?: Element;
  x?: number;
  detail?: number;
  pointerType?: string;
}

describe('ignoreSecondTap', () => {
  let heard: number;

  beforeEach(() => {
    heard = 0;
    // away from the taps of the test before
    tap({ x: 900 });
    // Set after the distant tap, which therefore is not counted.
    document.body.onclick = () => heard++;
  });
  afterEach(() => (document.body.onclick = null));

  function tap({ on = document.body, x = 100, detail = 1, pointerType = 'touch' }: Tap = {}) {
    const place = { clientX: x, clientY: 300, bubbles: true, cancelable: true };
    const event = new PointerEvent('click', { ...place, detail, pointerType });
    // jsdom counts from another moment
    Object.defineProperty(event, 'timeStamp', { value: performance.now() });
    on.dispatchEvent(event);
  }

  // The first tap is at 100: 110 lies within the reach of 24 pixels, 160 does not. A count of 1
  // means that the second click was stopped.
  it.each<[string, Tap, number]>([
    ['a second tap that the browser counts', { detail: 2 }, 1],
    ['one in the same place that it does not count', { x: 110 }, 1],
    ['a tap elsewhere', { x: 160 }, 2],
    ['a click of the mouse in the same place', { pointerType: 'mouse' }, 2],
    ['a key that presses the button', { detail: 0, pointerType: '' }, 2],
  ])('%s', (_, second, expected) => {
    tap();
    ignoreSecondTap();
    tap(second);
    expect(heard).toBe(expected);
  });

  it('ignores the second tap also if the first one has made the app press the button', () => {
    tap();
    // A click from code has a `detail` of 0 and is not remembered, so the tap at 110 is still
    // compared with the one at 100.
    document.body.click();
    ignoreSecondTap();
    tap({ x: 110 });
    expect(heard).toBe(2);
  });

  it('leaves a later double tap alone', () => {
    // One second ahead is past the 500 ms that an earlier test may have left running.
    const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
    tap();
    tap({ detail: 2 });
    expect(heard).toBe(2);
    clock.mockRestore();
  });

  it('lets the browser click the control of a label that was tapped', () => {
    document.body.innerHTML = '<label>All <input type="checkbox" /></label>';
    const label = document.querySelector('label')!;
    // the test does what the browser would
    label.onclick = (event) => event.preventDefault();
    ignoreSecondTap();
    tap({ on: label });
    // Same place and moment as the tap on the label: only being that label's control lets this
    // click through.
    tap({ on: label.control! });
    expect(heard).toBe(2);
    document.body.innerHTML = '';
  });
});
