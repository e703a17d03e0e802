/*
 * Takes two figures from the crew schedule: how long a full day needs to appear once its answer
 * has arrived, and the longest frame while an event is dragged on it. The day before it stays
 * empty, so that each round starts from a schedule without events. The processor is slowed for the
 * first figure, and `slowDown` is called again with 1 before the drag. In both parts the early
 * rounds only warm up, and the last one counts.
 */
import { expect, signIn, test } from '../fixtures.ts';
import { otherScreensLoaded, phoneClock, record, slowDown } from './benchmark.ts';

const [CREWS, EVENTS] = [12, 10];
/** Two days of next month, the second of which is filled with events. */
const [EMPTY, FULL] = [10, 11].map((date) => {
  const now = new Date();
  // `Date.UTC` carries month 12 over into January of the next year, and with UTC on both sides
  // `toISOString` can't shift the date by a day.
  return new Date(Date.UTC(now.getFullYear(), now.getMonth() + 1, date)).toISOString().slice(0, 10);
});
/**
 * Pixels that the pointer moves down in each step, 340 over the 20 steps of a drag.
 */
const STEP = 17;

test('a large day of the crew schedule', async ({ page, company }) => {
  await company.addCrews(FULL, CREWS, EVENTS);
  await page.setViewportSize({ width: 1440, height: 900 });
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/schedule');
  await expect(page.locator('.event').first()).toBeVisible();
  await otherScreensLoaded(page);
  const clock = await phoneClock(page);
  const frame = () =>
    page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));

  /** Milliseconds from the answer to the frame that shows all events of the crews in sight. */
  const timeToShow = () =>
    page.evaluate(
      async ({ day, events }) => {
        const isShown = () => {
          const columns = [...document.querySelectorAll('crew-column')];
          const inSight = columns.filter((one) => one.getBoundingClientRect().left < innerWidth);
          const isFull = (one: Element) => one.querySelectorAll('.event').length === events;
          // `every` is true for an empty list, so without the check of the length a schedule with
          // no columns yet would pass as shown.
          return inSight.length > 0 && inSight.every(isFull);
        };
        do await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        while (!isShown());
        const shown = performance.now();
        const isDay = ({ name }: PerformanceEntry) => name.endsWith(`/schedule/teams/get/${day}`);
        // The day is fetched anew in later rounds, so the last matching entry is the one to
        // measure from. Its `responseEnd` is on the same clock as `performance.now()`.
        const answer = performance.getEntriesByType('resource').findLast(isDay);
        return shown - (answer as PerformanceResourceTiming).responseEnd;
      },
      { day: FULL, events: EVENTS },
    );
  const choose = async (day: string) => {
    await page.locator('.sub .date-picker button').click();
    const [year, month, date] = day.split('-');
    const cell = page.locator(`[id="date${date}/${Number(month)}/${year}"]`);
    // `count()` below doesn't wait, so the calendar has to be open before it is asked whether it
    // holds the day.
    await expect(page.locator('.day').first()).toBeVisible();
    if (!(await cell.count())) await page.getByRole('button', { name: 'Next month' }).click();
    await cell.click();
  };
  await slowDown(page);
  let stands = NaN;
  // the first rounds compile the code
  for (let round = 0; round < 3; round++) {
    await choose(EMPTY);
    await expect(page.locator('.event')).toHaveCount(0);
    // Not awaited yet: the page has to be watching before the full day is chosen. It can't finish
    // early, because the columns of the empty day hold no events.
    const time = timeToShow();
    await choose(FULL);
    await expect(page.locator('.event')).toHaveCount(CREWS * EVENTS);
    stands = await time;
  }
  await slowDown(page, 1);

  const { x, y } = (await page.locator('.event').nth(2).boundingBox())!;
  const longest = { frame: 0 };
  for (let round = 0; round < 2; round++) {
    // Drops what the first drag measured, so only the second is recorded.
    longest.frame = 0;
    await page.mouse.move(x + 20, y + 10);
    await page.mouse.down();
    await expect(page.locator('.event._active')).toHaveCount(1);
    for (let step = 1; step <= 20; step++) {
      const before = await clock();
      await page.mouse.move(x + 20, y + 10 + step * STEP);
      await frame();
      longest.frame = Math.max(longest.frame, (await clock()) - before);
    }
    // Back to the start before the button is released, so that the event is dropped where it was
    // taken.
    await page.mouse.move(x + 20, y + 10);
    await page.mouse.up();
  }

  const size = `a day of ${CREWS} crews with ${EVENTS} events each`;
  record(`From the answer to ${size}`, stands, { atMost: 300, unit: 'ms' });
  const goal = { atMost: 50, unit: 'ms' };
  record(`The longest frame while an event is dragged on ${size}`, longest.frame, goal);
});
