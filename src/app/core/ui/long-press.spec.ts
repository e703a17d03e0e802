/*
 * Runs two presses on fake timers, one left to rest and one ended late, to check that a press
 * counts only from the frame after its time is up.
 */
import { afterLongPress } from './long-press';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('holds what a finger rests on, but not when a busy device reports with its next frame that it has moved', () => {
  const [rest, swipe] = [vi.fn(), vi.fn()];
  afterLongPress(rest, 300);
  const end = afterLongPress(swipe, 300);
  vi.advanceTimersByTime(300);
  // Both timers have fired by now, so ending the press must cancel the frame that is already
  // requested; clearing the timer alone would let `swipe` be called.
  end();
  vi.advanceTimersToNextFrame();
  expect(rest).toHaveBeenCalledOnce();
  expect(swipe).not.toHaveBeenCalled();
});
