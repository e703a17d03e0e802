/** A crew leader's evening where reception comes and goes, with two phones and past midnight. */
import type { BrowserContext, Page } from '@playwright/test';
import { addDays } from '../../server/core/clock.ts';
import type { TrackerData } from '../../server/fieldwork/records.ts';
import { keysWith } from '../device.ts';
import {
  answer,
  expect,
  expectSignedIn,
  signIn,
  signOut,
  submitSignIn,
  test,
} from '../fixtures.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { addressOf, todaysJobs } from './jobs.ts';

/**
 * Both phones and the office requests use this one account, so they all act on the same person's
 * hours and jobs.
 */
const LEADER = 'diego.ramos';
/** Place of the next job in the leader's day; it asks for both forms. */
const NEXT = 2;

/** The instant of a time in the company's zone: with a test's clock, the app takes that for universal time. */
const instantOf = (time: string) => Date.parse(`${time}:10Z`);

/** A phone whose app the system may end at any time. */
class Phone {
  /**
   * Stands for the device: storage, clock and routes belong to it and outlast a page that is
   * closed.
   */
  readonly #context: BrowserContext;
  /**
   * Replaced at each restart. Helpers therefore take the page from the phone when they are called;
   * one that is held from before would be closed.
   */
  page: Page;

  private constructor(context: BrowserContext, page: Page) {
    this.#context = context;
    this.page = page;
  }

  /**
   * The clock is installed on the context before its page opens, so the app never sees the real
   * time, and pages opened after a restart have the test's time as well.
   */
  static async start(context: BrowserContext, time: string): Promise<Phone> {
    await context.grantPermissions(['geolocation']);
    await context.setGeolocation({ latitude: 44.35, longitude: -79.55 });
    await context.clock.install({ time: instantOf(time) });
    const phone = new Phone(context, await context.newPage());
    await signIn(phone.page, LEADER);
    return phone;
  }

  async waitUntil(time: string): Promise<void> {
    // The clock runs on by itself after it was installed, so the step is worked out from what the
    // page reads now. At 23:20:25, waiting until 23:30 means 9 minutes and 45 seconds, as
    // instantOf adds 10 seconds. The time must lie ahead of the page's clock.
    const now = await this.page.evaluate(() => Date.now());
    await this.#context.clock.fastForward(instantOf(time) - now);
  }

  /** Ends the app once the device has kept this, and starts it anew where the user was. */
  async restartWith(kept: RegExp): Promise<void> {
    await this.keeps(kept);
    // A closed page is of no use for the address any more, so it is noted first. The new page
    // shares the context and finds what the old one has stored.
    const url = this.page.url();
    await this.page.close();
    this.page = await this.#context.newPage();
    await this.page.goto(url);
  }

  async keeps(kept: RegExp): Promise<void> {
    // Writing to the storage may lag behind the tap, so this polls until some key matches.
    await expect.poll(() => keysWith(this.page, kept), { timeout: 60_000 }).not.toEqual([]);
  }

  /**
   * Ends the app on a line that hangs, once the device has kept this. It starts anew at a later time with a good line,
   * where the user was or at `address`.
   */
  async endAfter(
    tap: () => Promise<unknown>,
    kept: RegExp,
    time: string,
    address?: string,
  ): Promise<void> {
    // Neither answers nor fails the request, so the app can't tell that the line is dead. It has a
    // name because unroute needs the same function again.
    const hang = () => undefined;
    await this.#context.route(/:3000\//, hang);
    await tap();
    await this.keeps(kept);
    const url = this.page.url();
    // The page closes while the line still hangs. In the other order, its last requests could find
    // a good line before the app has ended.
    await this.page.close();
    await this.#context.unroute(/:3000\//, hang);
    this.page = await this.#context.newPage();
    // The time moves on while the new page is still blank, so the app starts at the later time and
    // doesn't live through the hours between.
    await this.waitUntil(time);
    await this.page.goto(address ?? url);
  }

  /**
   * Makes the connection slow and unreliable. The first try of each change gets no answer, though every other one of
   * them has reached the server.
   */
  async useBadLine(port: number): Promise<void> {
    // Paths whose first change has failed. A later change on the same path goes through, so each
    // path fails once.
    const tried = new Set<string>();
    await this.#context.route(/:3000\/(app|forms)\//, async (route) => {
      const { pathname } = new URL(route.request().url());
      // This timer runs in the test and not in the page, so the installed clock has no effect on
      // it.
      await new Promise((done) => setTimeout(done, 400));
      // Signing in is left out, so that it works at the first try.
      const isChange = route.request().method() !== 'GET' && pathname !== '/app/auth';
      if (!isChange || tried.has(pathname)) return route.continue();
      tried.add(pathname);
      // The path was added just before, so the count includes it. The first path makes it 1, which
      // is odd: the server carries out the change, but the app hears only of a broken connection.
      // The second makes it 2, and nothing is sent. When the app tries the first one again, the
      // server gets the same change twice and must not count it twice.
      if (tried.size % 2) await route.fetch({ url: `http://127.0.0.1:${port}${pathname}` });
      return route.abort('connectionreset');
    });
  }
}

test('work that is begun on one phone and ended on another after midnight has the times of the taps', async ({
  context,
  browser,
  company,
}) => {
  test.setTimeout(300_000); // a busy machine is no fault of the app
  // Asks the server anew at each call, so the same function serves for polling.
  const find = async () => (await todaysJobs(company))[NEXT]!;
  const address = addressOf(await find());
  const day = address.slice(-10);
  const next = addDays(day, 1);
  const state = ({ page }: Phone) => page.locator('#jobStatus');
  const send = ({ page }: Phone) => page.getByRole('button', { name: 'Send', exact: true });

  const first = await Phone.start(context, `${day} 23:20`);
  await first.page.goto(address);
  await expect(state(first)).toHaveText('Scheduled');
  // The form has to be on the device before the line turns bad.
  await first.keeps(/Job site safety/);
  await first.useBadLine(company.port);

  await first.waitUntil(`${day} 23:30`);
  await first.page.locator('#jobRide').click();
  // Answering the question opens the map as a page of its own. The wait for it starts before the
  // answer, or the event could be missed.
  const map = context.waitForEvent('page');
  await answer(first.page, 'No');
  await (await map).close();
  await expect(state(first)).toHaveText('On my way');
  await first.waitUntil(`${day} 23:40`);
  await first.page.locator('#jobStartWork').click();
  await first.page.getByLabel('Likelihood').selectOption('1 Rare');
  // The app ends in the middle of the form. The pattern allows for any punctuation between the
  // name of the field and its value.
  await first.restartWith(/likelihood\W+1/);
  // The form is sent five minutes after the tap on the start of work. The time expected further
  // down is 23:40, that of the tap.
  await first.waitUntil(`${day} 23:45`);
  await first.page.getByLabel('Severity').selectOption('5 Fatal');
  // Dragging from the canvas to the button leaves a stroke, which serves as the signature.
  await first.page.locator('.formio-component-signature canvas').dragTo(send(first));
  await send(first).click();
  await expect(state(first)).toHaveText('In progress');

  // Changes may still be waiting for the bad line here. Signing out and in again must not lose
  // them.
  await signOut(first.page);
  await submitSignIn(first.page, LEADER);
  await expectSignedIn(first.page);
  await first.page.goto(address);
  await expect(state(first)).toHaveText('In progress');
  // The second phone learns of the work from the server alone, so the first one may close only
  // after the change has arrived there.
  await expect.poll(async () => (await find()).event_state, { timeout: 60_000 }).toBe(2);
  await first.page.close();

  // A context of its own has its own storage, just like another device.
  const other = await browser.newContext();
  const second = await Phone.start(other, `${next} 00:40`);
  await second.useBadLine(company.port);
  await second.page.goto('/fieldworker/agenda');
  // It is past midnight, but the job keeps its address with the day before and is still offered as
  // the current one.
  await second.page.locator(`.agenda-open._now[href="${address}"]`).click();
  await expect(state(second)).toHaveText('In progress');
  await second.waitUntil(`${next} 00:50`);
  await second.page.locator('#jobFinishWork').click();
  await second.page.getByLabel('All tools and ropes').check();
  await second.restartWith(/"tools\W+true/);
  await second.page.getByLabel('No', { exact: true }).check();
  await send(second).click();
  // The first two times were tapped on the other phone, the third one here at 00:50.
  await expect(second.page.getByLabel('Ride time')).toHaveValue('23:30');
  await expect(second.page.getByLabel('Start work')).toHaveValue('23:40');
  await expect(second.page.getByLabel('Finish work')).toHaveValue('00:50');
  await second.page.getByLabel('Job report note').fill('Raked');
  await second.restartWith(/Raked/);
  await second.page.getByRole('button', { name: 'Save' }).click();
  await expect(second.page.getByText('What to do next?')).toBeVisible();
  // The end of work bears the date of the next day, while travel and start keep the first. The
  // taps came after the tenth second, so the zeros show that seconds are dropped.
  await expect.poll(find, { timeout: 60_000 }).toMatchObject({
    event_state: 3,
    event_report: {
      ev_start_travel: `${day} 23:30:00`,
      ev_start_work: `${day} 23:40:00`,
      ev_end_work: `${next} 00:50:00`,
      ev_description: 'Raked',
    },
  });
  await other.close();
});

test('hours on two phones: a clock-out that comes late ends the work that the other one has begun', async ({
  context,
  browser,
  company,
  appUrl,
}) => {
  test.setTimeout(300_000);
  const day = addressOf((await todaysJobs(company))[NEXT]!).slice(-10);
  const office = await new Office(company.port, LEADER).signIn();
  const clock = ({ page }: Phone, what: 'in' | 'out') =>
    page.getByRole('button', { name: `Clock ${what}` }).click();
  // The button that can be tapped tells the state: "Clock out" is enabled while the user is
  // clocked in.
  const shows = ({ page }: Phone, what: 'in' | 'out') =>
    expect(page.getByRole('button', { name: `Clock ${what}` })).toBeEnabled({ timeout: 45_000 });

  const first = await Phone.start(context, `${day} 23:00`);
  await first.page.goto('/profile');
  await shows(first, 'out');
  // From here on the first phone doesn't hear what the second one does, and still takes the user
  // for clocked in since before.
  await goOffline(context, appUrl);

  const other = await browser.newContext();
  const second = await Phone.start(other, `${day} 23:10`);
  await second.page.goto('/profile');
  await clock(second, 'out');
  await shows(second, 'in');
  await second.waitUntil(`${day} 23:20`);
  await clock(second, 'in');
  await shows(second, 'out');

  // The second phone has ended the work at 23:10 and begun anew at 23:20. This tap at 23:30 is
  // made without knowing that, and has to end the newer stretch once it arrives.
  await first.waitUntil(`${day} 23:30`);
  await clock(first, 'out');
  await shows(first, 'in');
  await goOnline(context);
  const times = async () => {
    const { data } = await office.get<{ data: TrackerData }>(`/tracker/${day}`);
    // No row is open any more, and the day ends at the time of the late tap, cut to hours and
    // minutes.
    return [data.current_login_row, data.days[day]!.worked_end.slice(0, 5)];
  };
  await expect.poll(times, { timeout: 60_000 }).toEqual([null, '23:30']);
  // The second phone has to notice that its work was ended elsewhere.
  await shows(second, 'in');

  // who is at work after all hears since when
  await goOffline(context, appUrl);
  await first.waitUntil(`${day} 23:40`);
  await clock(first, 'in');
  await shows(first, 'out');
  await goOnline(context);
  await expect(first.page.getByText('You are clocked in since 11:40 PM')).toBeVisible();
  await other.close();
});

test('each tap of a day counts with its own time when the app ends right after it on a line that hangs', async ({
  context,
  company,
}) => {
  test.setTimeout(300_000);
  const find = async () => (await todaysJobs(company))[NEXT]!;
  const address = addressOf(await find());
  const day = address.slice(-10);
  const office = await new Office(company.port, LEADER).signIn();
  const phone = await Phone.start(context, `${day} 23:00`);
  const button = (name: string) => phone.page.getByRole('button', { name, exact: true });
  const state = () => phone.page.locator('#jobStatus');
  // the form of a step may open before the test has seen its tap in the storage
  const timeOf = (step: string, time: string) => new RegExp(`${step}\\W+${day} ${time}`);
  await phone.page.goto(address);
  await expect(state()).toHaveText('Scheduled');
  // Both forms must be stored first, as the line hangs again and again from now on.
  await phone.keeps(/Job site safety/);
  await phone.keeps(/Leaving the site/);

  await phone.waitUntil(`${day} 23:05`);
  // The app ends before the question about the trip is answered. It is asked again after the
  // restart at 23:08, yet the ride has to count from 23:05.
  await phone.endAfter(() => button('Start travel').click(), /tapped/, `${day} 23:08`);
  const map = context.waitForEvent('page');
  await answer(phone.page, 'No');
  await (await map).close();
  await expect(state()).toHaveText('On my way');

  await phone.waitUntil(`${day} 23:10`);
  await phone.endAfter(
    () => button('Start work').click(),
    timeOf('ev_start_work', '23:10'),
    `${day} 23:12`,
  );
  await phone.page.getByLabel('Likelihood').selectOption('1 Rare');
  await phone.page.getByLabel('Severity').selectOption('1 Scratch');
  await phone.page.locator('.formio-component-signature canvas').dragTo(button('Send'));
  // The pattern wants the submission together with its answers, so a tap that is stored without
  // them isn't enough.
  await phone.endAfter(() => button('Send').click(), /formSubmitted.*likelihood/, `${day} 23:15`);
  await expect(state()).toHaveText('In progress');

  await phone.waitUntil(`${day} 23:20`);
  await phone.endAfter(
    () => button('Finish work').click(),
    timeOf('ev_end_work', '23:20'),
    `${day} 23:25`,
  );
  await phone.page.getByLabel('All tools and ropes').check();
  await phone.page.getByLabel('No', { exact: true }).check();
  await phone.endAfter(() => button('Send').click(), /formSubmitted.*damage/, `${day} 23:27`);
  // Each restart came two to five minutes after its tap, so a time taken at the restart would show
  // here as 23:08, 23:12 or 23:25.
  await expect(phone.page.getByLabel('Ride time')).toHaveValue('23:05');
  await expect(phone.page.getByLabel('Start work')).toHaveValue('23:10');
  await expect(phone.page.getByLabel('Finish work')).toHaveValue('23:20');
  await expect
    .poll(async () => Object.keys((await find()).forms).sort())
    .toEqual(['finish', 'safety']);

  await phone.page.goto('/profile');
  await expect(button('Clock out')).toBeEnabled();
  await phone.waitUntil(`${day} 23:30`);
  const morning = `${addDays(day, 1)} 06:50`;
  // The clock-out stays on the device overnight and is sent at 06:50. It must end the day before
  // at 23:30.
  await phone.endAfter(() => button('Clock out').click(), /stop_tracker/, morning);
  const end = async () => {
    const { data } = await office.get<{ data: TrackerData }>(`/tracker/${day}`);
    return data.days[day]!.worked_end.slice(0, 5);
  };
  await expect.poll(end, { timeout: 60_000 }).toBe('23:30');
  await expect(button('Clock in')).toBeEnabled();
});

test("work whose start was tapped just before the app ended is in the next morning's agenda, with its own time", async ({
  context,
  company,
}) => {
  test.setTimeout(300_000);
  const find = async () => (await todaysJobs(company))[NEXT]!;
  const address = addressOf(await find());
  const day = address.slice(-10);
  const phone = await Phone.start(context, `${day} 15:00`);
  const button = (name: string) => phone.page.getByRole('button', { name, exact: true });
  await phone.page.goto(address);
  await phone.keeps(/Job site safety/);
  // The app comes back on the next morning in the agenda and not at the job, so the job has to be
  // found there.
  await phone.endAfter(
    () => button('Start work').click(),
    /tapped\W+ev_start_work/,
    `${addDays(day, 1)} 06:50`,
    '/fieldworker/agenda',
  );
  await phone.page.getByText('Yuki Nakamura').click();
  await phone.page.getByLabel('Likelihood').selectOption('1 Rare');
  await phone.page.getByLabel('Severity').selectOption('1 Scratch');
  await phone.page.locator('.formio-component-signature canvas').dragTo(button('Send'));
  await button('Send').click();
  // Fourteen characters reach from the date to the colon after the hour, so the minutes don't
  // matter. While there is no report, this gives undefined and the poll goes on.
  const begun = async () => (await find()).event_report?.ev_start_work.slice(0, 14);
  await expect.poll(begun, { timeout: 60_000 }).toBe(`${day} 15:`);
});
