/*
 * Builds a project with many estimate lines and photos through the server's own interface, then
 * times the switch between its lead tab and its estimate tab. The page is opened only after the
 * project is complete, and both lists must have their full length before anything is timed. Each
 * switch is measured inside the page, from the click to the frame in which the other tab's content
 * exists.
 */
import { expect, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';
import { otherScreensLoaded, record } from './benchmark.ts';

const LEAD = { client_id: 10036, lead_id: 20068 };
const [LINES, PHOTOS] = [100, 60];

async function makeProject(port: number, photo: Buffer): Promise<void> {
  const office = await new Office(port, 'olivia.hart').signIn();
  const estimates_service = Array.from({ length: LINES }, (_, place) => ({
    ...{ service_id: 101, service_name: `Oak ${place}`, service_price: 250, quantity: 1 },
    service_description: 'Take out dead, broken and crossing branches. '.repeat(place % 8),
    ...{ service_time: 4, crews: [{ crew_id: 1 }] },
  }));
  await office.ask('/estimates/save', { ...LEAD, estimates_service });
  // The upload is a multipart form, sent with `fetch` and the token of the office's session.
  // `fetch` sets the content type itself, with the boundary that the server needs.
  const form = new FormData();
  form.set('lead_id', String(LEAD.lead_id));
  for (let place = 0; place < PHOTOS; place++)
    form.set(
      `files[${place}]`,
      new Blob([Uint8Array.from(photo)], { type: 'image/jpeg' }),
      `${place}.jpeg`,
    );
  const headers = { authorization: office.token };
  const address = `http://127.0.0.1:${port}/app/estimates/upload`;
  const answer = await fetch(address, { method: 'POST', headers, body: form });
  expect(answer.ok).toBe(true);
}

test('changing the tab of a large project', async ({ page, server }) => {
  await signIn(page, 'olivia.hart');
  // A screenshot of the page serves as the picture for all the uploads.
  await makeProject(server.port, await page.screenshot({ type: 'jpeg' }));
  await page.goto(`/estimator/client/project/estimate/${LEAD.lead_id}`);
  await expect(page.locator('line-row')).toHaveCount(LINES);
  await expect(page.locator('photo-tile')).toHaveCount(PHOTOS);
  await otherScreensLoaded(page);

  /** Measures the milliseconds from the tap on a tab to the end of the frame that shows it. */
  const change = (tab: string, shows: string) =>
    page.evaluate(
      async ([tab, shows]) => {
        const start = performance.now();
        document.querySelector<HTMLElement>(tab)!.click();
        const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        // Waits for at least one frame even if the content is there at once. The timeout inside it
        // lets the browser finish that frame before the clock is read.
        do await frame();
        while (!document.querySelector(shows));
        return performance.now() - start;
      },
      [tab, shows],
    );
  // a tab draws what is out of sight a frame later: that mustn't count for the next one
  const atRest = () => expect(page.locator('photo-tile')).toHaveCount(PHOTOS);
  const toEstimate = async () => {
    await atRest();
    return change('#prTabEstimate', 'app-client-project-estimate line-row');
  };
  const toLead = async () => {
    await atRest();
    return change('#prTabLead', 'app-client-project-lead photo-tile');
  };
  // Each round overwrites these, so the figures recorded are those of the third.
  const times = { lead: 0, estimate: 0 };
  // the first rounds compile the code
  for (let round = 0; round < 3; round++) {
    times.lead = await toLead();
    times.estimate = await toEstimate();
  }

  const size = `a project of ${LINES} lines and ${PHOTOS} photos`;
  const goal = { atMost: 100, unit: 'ms' };
  record(`To the lead of ${size}`, times.lead, goal);
  record(`To the estimate of ${size}`, times.estimate, goal);
});
