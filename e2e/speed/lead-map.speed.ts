import type { Locator, Page } from '@playwright/test';
import type { Lead } from '../../server/leads/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { keptCamera, mapOn, pointOf, SITE } from '../maps/map-page.ts';
import { record } from './benchmark.ts';

/** The number of pins that were drawn last, and the time since when it is this number. */
interface Drawn {
  pins: number;
  changedAt: number;
}

/** Counts the pins as they are drawn: their layer is the only one that is drawn without an index. */
function watchPins(): void {
  const draw = WebGL2RenderingContext.prototype.drawArrays;
  const drawn = Object.assign(globalThis, { pins: 0, changedAt: 0 });
  WebGL2RenderingContext.prototype.drawArrays = function (mode, first, count) {
    draw.call(this, mode, first, count);
    if (mode !== this.TRIANGLES || drawn.pins === count / 6) return;
    Object.assign(drawn, { pins: count / 6, changedAt: performance.now() });
  };
}

/**
 * Milliseconds from the tap on "Apply" until the graphics chip has its orders for the last change. What it takes to
 * carry them out is left out: without a chip the processor does that, many times slower.
 */
function timeToApply(page: Page): Promise<number> {
  return page.getByRole('button', { name: 'Apply' }).evaluate(async (button: HTMLElement) => {
    const drawn = globalThis as unknown as Drawn;
    const start = performance.now();
    button.click();
    while (drawn.changedAt < start || performance.now() - drawn.changedAt < 1000) {
      await new Promise(requestAnimationFrame);
    }
    return drawn.changedAt - start;
  });
}

test('filters over 5,000 leads', async ({ page, company }) => {
  await company.addLeads(5000);
  await page.addInitScript(watchPins);
  await signIn(page, 'olivia.hart');
  await page.locator('#usLeadMap').click();
  await expect(page.locator('.map-note')).toContainText('Leads: 5018', { timeout: 120_000 });
  await expect.poll(() => page.evaluate('pins'), { timeout: 60_000 }).toBeGreaterThan(4000);
  // the screens and dialogs that the app fetches after its start
  await page.waitForLoadState('networkidle');

  const goal = { atMost: 200, unit: 'ms' };
  const filters = page.getByRole('dialog', { name: 'Filters' });
  await page.getByRole('button', { name: 'Filters' }).click();
  await filters.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'Emergency' }).click();
  record('A filter that leaves 700 of 5,000 leads on the map', await timeToApply(page), goal);
  await page.getByRole('button', { name: 'Filters' }).click();
  await filters.getByRole('button', { name: 'Clear', exact: true }).click();
  record('Without filters all 5,000 are back', await timeToApply(page), goal);
});

/** Has the server send 5,000 leads in 500 looks, all around the town. Every tenth stands at the office. */
async function sendCrowd(page: Page, companyPort: number): Promise<void> {
  await page.route('**/leads/get', async (route) => {
    const url = `http://127.0.0.1:${companyPort}/app/leads/get`;
    const reply = await (await route.fetch({ url })).json();
    const { status } = (reply.data.leads as Lead[])[0];
    const colours = ['#2debe1', '#ffd23f', '#d9d2ff', '#ffd9c0', '#a8ffd8'];
    const leads = Array.from({ length: 5000 }, (_, index) => {
      const look = index % 500;
      const [metres, angle] = [3000 * Math.sqrt(index / 5000), index * 2.39996];
      const isPlaced = index % 10;
      return {
        id: 90_000 + index,
        latitude: isPlaced && SITE.lat + (metres * Math.cos(angle)) / 111_320,
        longitude: isPlaced && SITE.lng + (metres * Math.sin(angle)) / 79_600,
        lead_date_created: new Date(Date.now() - look * 86_400_000).toISOString(),
        priority: ['Regular', 'Priority', 'Emergency'][look % 3],
        call: look % 2,
        client: { workorders_count: look % 7 },
        estimator: { id: 1, color: colours[look % 5] },
        status,
      };
    });
    await route.fulfill({ json: { ...reply, data: { leads, tasks: [] } } });
  });
}

/** The longest run of calls without a pause. */
interface Run {
  calls: number;
  time: number;
}

/** Finds the longest runs of drawn pins, as each reads a canvas, and of stored markers, which reset a timer. */
function watchStore(): void {
  const watch = (owner: object, name: string, isCounted: (...args: unknown[]) => boolean) => {
    const longest: Run = { calls: 0, time: 0 };
    const call = Reflect.get(owner, name);
    let run: Run | undefined;
    let start = 0;
    Reflect.set(owner, name, function (this: unknown, ...args: unknown[]) {
      if (!isCounted(...args)) return call.apply(this, args);
      if (!run) {
        run = { calls: 0, time: 0 };
        start = performance.now();
        queueMicrotask(() => {
          if (run!.calls > longest.calls) Object.assign(longest, run);
          run = undefined;
        });
      }
      const result = call.apply(this, args);
      run.calls++;
      run.time = performance.now() - start;
      return result;
    });
    return longest;
  };
  const looks = watch(HTMLCanvasElement.prototype, 'toDataURL', () => true);
  const markers = watch(window, 'setTimeout', (_, delay) => delay === 200);
  Object.assign(globalThis, { looks, markers });
}

/** Drags the map in circles for ten seconds, a step in each frame, and gives each frame's length and time in script. */
async function panInCircles(map: Locator) {
  return map.evaluate(
    async (canvas, { x, y }) => {
      const send = (type: string, angle: number) => {
        const at = { clientX: x + 120 * Math.sin(angle), clientY: y + 120 * (Math.cos(angle) - 1) };
        canvas.dispatchEvent(new MouseEvent(type, { ...at, bubbles: true, buttons: 1 }));
      };
      const nextFrame = window.requestAnimationFrame.bind(window);
      let script = 0;
      window.requestAnimationFrame = (draw) =>
        nextFrame((time) => {
          const start = performance.now();
          draw(time);
          script += performance.now() - start;
        });

      const frames: { length: number; script: number }[] = [];
      const start = await new Promise<number>(nextFrame);
      send('mousedown', 0);
      for (let last = start; last - start < 10_000;) {
        send('mousemove', (last - start) / 500);
        const now = await new Promise<number>(nextFrame);
        frames.push({ length: now - last, script });
        [last, script] = [now, 0];
      }
      send('mouseup', 0);
      return frames;
    },
    await pointOf(map, [0, 120]),
  );
}

const percentile95 = (values: number[]) =>
  values.sort((a, b) => a - b)[Math.ceil(values.length * 0.95) - 1];

async function measureCrowd(page: Page, companyPort: number, screen: string): Promise<void> {
  await sendCrowd(page, companyPort);
  await page.addInitScript(watchPins);
  await page.addInitScript(watchStore);
  await signIn(page, 'olivia.hart');
  const openMap = () => page.locator('#usLeadMap').click();
  const filters = page.getByRole('dialog', { name: 'Filters' });
  const leads = filters.getByRole('checkbox', { name: 'Leads' });
  const openFilters = () => page.getByRole('button', { name: 'Filters' }).click();
  await openMap();
  await expect(page.locator('.map-note')).toContainText('Leads: 5000', { timeout: 60_000 });
  const zoom = async () => (await keptCamera(page))?.zoom;
  await expect.poll(zoom, { timeout: 60_000 }).toBeGreaterThan(10);
  // At this zoom no pins are clustered.
  const map = mapOn(page);
  await map.focus();
  while ((await zoom())! < 14) {
    const before = await zoom();
    await page.keyboard.press('+');
    await expect.poll(zoom).toBeGreaterThan(before!);
  }

  // A map that has been opened without leads has not drawn their pins before.
  await openFilters();
  await leads.uncheck();
  await timeToApply(page);
  await page.locator('#usBack').click();
  await openMap();
  await expect(map).toBeVisible();
  await page.waitForLoadState('networkidle');
  await openFilters();
  await leads.check();
  record(`5,000 pins in 500 looks are drawn, ${screen}`, await timeToApply(page), {
    atMost: 1000,
    unit: 'ms',
  });
  const { looks, markers } =
    await page.evaluate<Record<'looks' | 'markers', Run>>('({ looks, markers })');
  // three users have pins too
  expect(looks.calls).toBe(503);
  expect(markers.calls).toBeGreaterThanOrEqual(5000);
  record('Drawing 500 looks of the lead pin', looks.time, { atMost: 400, unit: 'ms' });
  record('Adding 5,000 markers to a store, 500 of them at one position', markers.time, {
    atMost: 200,
    unit: 'ms',
  });

  const before = await keptCamera(page);
  const frames = await panInCircles(map);
  await expect.poll(() => keptCamera(page)).not.toEqual(before);
  const goal = { atMost: 20, unit: 'ms' };
  record(
    `Panning among them, 95 of 100 frames, ${screen}`,
    percentile95(frames.map((f) => f.length)),
    goal,
  );
  // Without a graphics chip the frames are as slow as the processor draws; this figure leaves the drawing out.
  record(`The script in those frames, ${screen}`, percentile95(frames.map((f) => f.script)), goal);
}

test('5,000 pins in 500 looks on a dense screen', ({ page, companyPort }) =>
  measureCrowd(page, companyPort, 'dense screen'));

// Without a graphics chip a frame's time grows with its pixels, and this screen has a quarter of them.
test.describe(() => {
  test.use({ deviceScaleFactor: 1 });
  test('5,000 pins in 500 looks on a plain screen', ({ page, companyPort }) =>
    measureCrowd(page, companyPort, 'density 1'));
});
