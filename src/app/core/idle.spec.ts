/*
 * Checks that a failed load is repeated once and that a successful one ends the loop.
 */
import { prefetch } from './idle';

it('loads once more what the line has interrupted, and then no more', async () => {
  vi.useFakeTimers();
  const load = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValue(0);
  const loaded = prefetch(load);
  // Covers two head starts of 3 s and the 3 s pause between them.
  await vi.advanceTimersByTimeAsync(60_000);
  await loaded;
  expect(load).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
