/*
 * Drives the page on which a crew's day is booked and changed, and checks what is drawn, what is
 * sent and what the server then holds. A typical test signs in, opens a crew's day at one event or
 * at a new booking, moves the pins of the selected row and saves. Interrupted saves are played by
 * routes that hold, drop or refuse a request, often followed by a reload. Such routes and the
 * waits for requests are set up before the step that sends, since a later one would miss it. Times
 * are compared as text, and one arrow key moves a pin by a quarter hour.
 */
import type { Locator, Page } from '@playwright/test';
import type { Team } from '../../server/workorders/records.ts';
import { keysWith } from '../device.ts';
import {
  answer,
  expect,
  expectTold,
  FAULT,
  holdNext,
  offlineNote,
  settled,
  signIn,
  test,
} from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { openSchedule } from './schedule-page.ts';

/** A picture of a single white dot. */
const SIGNATURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGP4DwABAQEANl9ngAAAAABJRU5ErkJggg==';
const APPOINTMENT = '/estimator/workorder/appointment';

/** Opens an appointment of today's first crew. */
async function openAppointment(page: Page, more: (team: Team) => string) {
  // The day and the crew ids are read from the schedule first, because the address needs both. The
  // callback gets the whole crew, so that a test can name one of its events by an id that is known
  // only now.
  const { day, teams } = await openSchedule(page);
  const [team] = teams;
  await page.goto(`${APPOINTMENT}?team_id=${team.team_id}&date=${day}&${more(team)}`);
  return { day, team };
}

const save = (page: Page) => page.getByRole('button', { name: 'Save' }).click();
const pin = (page: Page, side: 'From' | 'To') => page.getByRole('slider', { name: side });
/**
 * Rows stand in order of time, and the tests count on it. The first crew starts with four jobs,
 * the third from 01:00 PM and the fourth from 02:45 PM, so a booking at noon becomes row 2 and
 * pushes the last job to row 4.
 */
const rows = (page: Page) => page.locator('.appointment-events .row');

/** Selects an event, and waits until the pins belong to it: a key would move those of the event before. */
async function select(page: Page, row: number): Promise<void> {
  await rows(page).nth(row).locator('.row-text').click();
  await expect(rows(page).nth(row)).toHaveClass(/_active/);
}

/**
 * Moves a pin with the mouse by a number of hours, where a negative number goes left. The line
 * counts as ten hours wide, so one hour is a tenth of its width and -3 is three tenths to the
 * left. Both boxes are measured at the start of each call, because an earlier drag has moved the
 * handle.
 */
async function drag(page: Page, handle: Locator, hours: number): Promise<void> {
  const line = (await page.locator('.slider-line').boundingBox())!;
  const { x, y, width, height } = (await handle.boundingBox())!;
  const [from, middle] = [x + width / 2, y + height / 2];
  await page.mouse.move(from, middle);
  await page.mouse.down();
  await page.mouse.move(from + (line.width * hours) / 10, middle, { steps: 5 });
  await page.mouse.up();
}

test('a work order is booked from its menu into a free slot', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20018');
  await page.locator('#woMenu').click();
  await page.getByRole('button', { name: 'Schedule workorder' }).click();
  const crew = page.locator('crew-column').first();
  await crew.getByRole('button', { name: '12:00 PM', exact: true }).click();

  // nothing is checked yet
  const isBooked = page.waitForRequest('**/schedule/event/create');
  await expect(page.getByText('Services for 20018-W')).toBeVisible();
  // This save has to be refused without a request. The wait above takes the first one that is
  // sent, so a booking without services that slipped out here would fail the check of the body
  // below.
  await save(page);
  await expectTold(page, 'Please choose service');
  // on a busy phone both may happen before the page is drawn again
  const line = await page.getByRole('checkbox', { name: 'Cedar mulch' }).elementHandle();
  // The tick and the key happen in one call inside the page, so nothing can be drawn between them.
  // The slot runs from 12:00 PM to 01:00 PM at first, and the key must still bring its end to
  // 12:45 PM without undoing the tick.
  await pin(page, 'To').evaluate((end, box) => {
    (box as HTMLInputElement).click();
    end.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowLeft', bubbles: true }));
  }, line);
  const times = '12:00 PM - 12:45 PM';
  await expect(rows(page).nth(2)).toContainText(times);
  await save(page);
  expect((await isBooked).postDataJSON()).toMatchObject({
    wo_id: 60014,
    services: [{ workorder_id: 60014 }],
  });
  await expect(crew.getByText(times)).toBeVisible();
  // The column may have been drawn from what the page itself knew, so the booking is looked for
  // again after a fresh start.
  await page.reload();
  await expect(crew.getByText(times)).toBeVisible();
});

test('who books a job on a day that is over is asked first', async ({ page, companyPort }) => {
  const olivia = await new Office(companyPort, 'olivia.hart').signIn();
  // The date is cut from UTC and can differ by a day from the local one. Three days back, it is
  // over by either reckoning.
  const day = new Date(Date.now() - 3 * 24 * 3600_000).toISOString().slice(0, 10);
  await olivia.ask('/schedule/team/create', { team_date: day, team_crew_id: 1 });
  const { teams } = await olivia.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
  const query = `team_id=${teams.at(-1)!.team_id}&date=${day}`;
  // Counts the bookings that are sent: the comparison gives true or false, which Number turns into
  // 1 or 0.
  let booked = 0;
  page.on('request', (request) => (booked += Number(request.url().endsWith('/event/create'))));
  await signIn(page, 'olivia.hart');
  await page.goto(
    `${APPOINTMENT}?${query}&workorder_id=60014&select_services=40046&start_time=12:00`,
  );
  await expect(page.getByText('Services for 20018-W')).toBeVisible();
  await save(page);
  await expectTold(page, 'This day is over');
  await answer(page, 'No');
  // The count below is read once and not polled, so the page has to come to rest first. Otherwise
  // a request that leaves a little late would go unnoticed.
  await settled(page);
  expect(booked).toBe(0);
  await save(page);
  await answer(page, 'Yes');
  await expect.poll(() => booked).toBe(1);
});

test('a booking whose answer is lost is no colleague in its own way', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  await page.goto('/estimator/client/project/workorder/20018');
  await page.locator('#woMenu').click();
  await page.getByRole('button', { name: 'Schedule workorder' }).click();
  const crew = page.locator('crew-column').first();
  await crew.getByRole('button', { name: '12:00 PM', exact: true }).click();
  await page.getByRole('checkbox', { name: 'Cedar mulch' }).check();
  const calls: string[] = [];
  // The first request is carried to the server, yet the page is told that the network failed. The
  // second one passes untouched. So the server gets the same booking twice, and the page learns
  // only of the second answer.
  await page.route('**/schedule/event/create', async (route) => {
    calls.push(route.request().method());
    if (calls.length > 1) return route.continue();
    // only the browser finds the server by its name
    await route.fetch({ url: `http://127.0.0.1:${companyPort}/app/schedule/event/create` });
    // The order matters: with the abort before the fetch, the server would never have had the
    // first booking, and the second would be an ordinary one.
    await route.abort();
  });
  await save(page);
  // The page has to send the booking again by itself, as the test presses Save just once.
  await expect.poll(() => calls.length).toBe(2);
  await expect(page.locator('#usWaiting')).toBeHidden();
  // Two events here would mean that the repeated request was booked beside the first, and none
  // that it was refused because its slot was taken.
  await expect(crew.locator('.event', { hasText: '12:00 PM - 01:00 PM' })).toHaveCount(1);
});

test('a booking that was saved as the app ended is not offered again', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  const query = 'workorder_id=60014&select_services=40046&start_time=12:00';
  await openAppointment(page, () => query);
  await pin(page, 'From').press('ArrowRight');
  // Tells the test that the server has answered. The route neither fulfils nor aborts the request,
  // so the page goes on waiting, and the reload comes just between the saving and the news of it.
  const isMade = Promise.withResolvers<void>();
  await page.route('**/schedule/event/create', async (route) => {
    await route.fetch({ url: `http://127.0.0.1:${companyPort}/app/schedule/event/create` });
    isMade.resolve();
  });
  await save(page);
  await isMade.promise;
  await page.reload();
  // Four jobs and the one booking. A sixth row would be the booking offered anew beside the saved
  // one, which is why the row at 12:15 PM is counted as well.
  await expect(rows(page)).toHaveCount(5);
  await expect(rows(page).filter({ hasText: '12:15 PM' })).toHaveCount(1);
  // nor once it is moved from the time at which it was asked for
  await pin(page, 'From').press('ArrowRight');
  const moved = rows(page).filter({ hasText: '12:30 PM - ' });
  await expect(moved).toHaveCount(1);
  await page.reload();
  // The address still says 12:00, while the booking was saved at 12:15 PM and now stands at 12:30
  // PM. It must be recognised all the same and be the selected row, not appear a second time at
  // its old start.
  await expect(moved).toHaveClass(/_active/);
  await expect(rows(page)).toHaveCount(5);
});

test('a booking that was on its way as the app ended can be moved once the server has it', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openAppointment(page, () => 'workorder_id=60014&select_services=40046&start_time=12:00');
  // The held request is never let go in this test, so the server does not get the booking before
  // the page is loaded again.
  const lost = holdNext(page, '**/schedule/event/create');
  await save(page);
  await lost;
  // Set up before the reload, because the page sends the waiting booking again on its own once it
  // is back.
  const again = holdNext(page, '**/schedule/event/create');
  await page.reload();
  const booked = rows(page).filter({ hasText: '12:00 PM - 01:00 PM' });
  await expect(booked).toContainText('Waiting to be sent');
  // A booking that the server does not have yet shows no pins. They come back after the held
  // request is let through, and only then is the start moved from 12:00 PM to 12:15 PM.
  await expect(pin(page, 'To')).toHaveCount(0);
  await (await again).continue();
  await expect(booked).not.toContainText('Waiting to be sent');
  await pin(page, 'From').press('ArrowRight');
  await save(page);
  await expect(page.locator('crew-column').first()).toContainText('12:15 PM - 01:00 PM');
});

/** Moves the last job later to make room for a new one, and saves both. The booking gets no answer. */
async function saveWithoutAnswer(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await openAppointment(page, () => 'workorder_id=60014&select_services=40046&start_time=12:00');
  await select(page, 4);
  await pin(page, 'From').press('ArrowRight');
  await expect(rows(page).nth(4)).toContainText('03:00 PM - 04:30 PM');
  // A handler that does nothing leaves the request open: the page gets neither an answer nor an
  // error. The route stays in place for the rest of the test.
  await page.route('**/schedule/event/create', () => undefined);
  const sent = page.waitForRequest('**/schedule/event/create');
  await save(page);
  // Returns once the booking has left the page, so that the caller can interrupt the save while it
  // hangs.
  await sent;
}

test('what has made room for a booking is kept when the app ends while the booking hangs', async ({
  page,
}) => {
  await saveWithoutAnswer(page);
  await page.reload();
  // The four jobs and the booking, which is shown once although no answer came. The last job must
  // keep its moved start of 03:00 PM instead of falling back to 02:45 PM.
  await expect(rows(page)).toHaveCount(5);
  await expect(rows(page).filter({ hasText: '12:00 PM - 01:00 PM' })).toHaveCount(1);
  await expect(rows(page).nth(4)).toContainText('03:00 PM - 04:30 PM');
});

test('what has made room is also kept for a user who closes the app during the save and comes back from the plan', async ({
  page,
}) => {
  await saveWithoutAnswer(page);
  await openSchedule(page);
  // The plan still shows the job at its old start, as the move has not reached the server. Opening
  // it from here has to bring back the 03:00 PM that was entered before.
  const moved = page.locator('crew-column').first().getByText('02:45 PM - 04:30 PM');
  await moved.click();
  await expect(rows(page).nth(4)).toContainText('03:00 PM - 04:30 PM');
  await save(page);
  await expect(page.locator('crew-column').first()).toContainText('03:00 PM - 04:30 PM');
});

test('a free slot gets its work order from the selection, and nothing that was changed is lost on the way', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const crew = page.locator('crew-column').first();
  await crew.getByRole('button', { name: '12:15 PM', exact: true }).click();
  // Two changes are made before a work order is chosen: the new slot is shortened from 01:00 PM to
  // 12:45 PM, and the first job starts at 07:15 AM instead of 07:30 AM. Both have to outlast the
  // way through the selection and the PDF, and are looked for in the plan at the end.
  await pin(page, 'To').press('ArrowLeft');
  await select(page, 0);
  await pin(page, 'From').press('ArrowLeft');
  // Goes back to the new event, since the button for choosing a work order is the one of the
  // selected row.
  await select(page, 2);
  await page.getByRole('button', { name: 'Not selected' }).click();
  // who comes back without a work order still has to choose one
  await expect(page.getByPlaceholder('Search')).toBeVisible();
  await page.goBack();
  await save(page);
  await expectTold(page, 'Please select a workorder');
  await page.getByRole('button', { name: 'Not selected' }).click();
  await page.getByPlaceholder('Search').fill('20018');
  await page.locator('found-workorder', { hasText: '20018-W' }).getByText('Yuki').click();
  await page.getByRole('dialog').getByRole('checkbox', { name: 'Cedar mulch' }).check();
  await page.getByRole('button', { name: 'Use' }).click();
  await expect(page.getByText('Services for 20018-W')).toBeVisible();
  await page.getByRole('checkbox', { name: 'Hedge trimming' }).check();

  // a look at another work order
  await rows(page).nth(1).getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Workorder PDF' }).click();
  await expect(page).toHaveURL(/pdf/);
  await page.goBack();
  // The tick was made just before leaving and was not saved, so it shows that the way back
  // restores entries and not only the address.
  await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).toBeChecked();
  await save(page);
  await expect(crew.getByText('12:15 PM - 12:45 PM')).toBeVisible();
  await expect(crew.getByText('07:15 AM - 09:15 AM')).toBeVisible();
  // what is booked is no step to go back to
  await page.goBack();
  await expect(page).not.toHaveURL(/schedule|appointment|select/);
  await page.goForward();

  // who opens the day anew finds it as it is
  await crew.getByRole('button', { name: '02:15 PM', exact: true }).click();
  // Shortens the slot from 02:45 PM to 02:30 PM and then leaves without saving. Opened again from
  // the plan, the slot must have its full length, unlike after a step back in the history, which
  // keeps the changes.
  await pin(page, 'To').press('ArrowLeft');
  await page.getByRole('button', { name: 'Back' }).last().click();
  await crew.getByRole('button', { name: '02:15 PM', exact: true }).click();
  await expect(rows(page).nth(4)).toContainText('02:15 PM - 02:45 PM');
});

test('who comes back to a booking finds its own time, also after another one for the same crew', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  // A locator is looked up anew at each check, so this one serves both bookings. Starts at 12:00
  // PM and at 12:15 PM both fall between the second job and the one at 01:00 PM, which makes the
  // new event row 2 each time.
  const times = rows(page).nth(2);
  const { day, team } = await openAppointment(page, () => 'workorder_id=60014&start_time=12:00');
  await expect(times).toContainText('12:00 PM -');
  const other = 'workorder_id=60026&start_time=12:15';
  await page.goto(`${APPOINTMENT}?team_id=${team.team_id}&date=${day}&${other}`);
  await expect(times).toContainText('12:15 PM -');
  await page.goBack();
  await expect(page.getByText('Services for 20018-W')).toBeVisible();
  await expect(times).toContainText('12:00 PM -');
});

test('pins are moved by finger and by keys, and events that overlap are not saved', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openAppointment(page, ({ events }) => `event_id=${events[2].id}`);
  await expect(rows(page).nth(2)).toContainText('01:00 PM - 02:15 PM');
  await expect(page.getByText('Services for 20018-W')).toBeVisible();

  // One hour more moves the end from 02:15 PM to 03:15 PM, beyond the start of the next job at
  // 02:45 PM. That is the overlap for which the save below is refused.
  await drag(page, pin(page, 'To'), 1);
  await expect(rows(page).nth(2)).toContainText('01:00 PM - 03:15 PM');
  const sent: unknown[] = [];
  page.on('request', (request) => {
    if (request.url().includes('/schedule/event/')) sent.push(request.postDataJSON());
  });
  await save(page);
  await expectTold(page, 'the events overlap');
  // Checked after the message has appeared, when the save has already been decided. Nothing may
  // have been sent for any event.
  expect(sent).toEqual([]);

  // past the other end, which stays
  await drag(page, pin(page, 'To'), -3);
  await expect(rows(page).nth(2)).toContainText('12:15 PM - 01:00 PM');
  // a busy device takes the second key before it has drawn what the first one did
  await pin(page, 'From').evaluate((it) => {
    for (let key = 0; key < 2; key++)
      it.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight' }));
  });
  await expect(rows(page).nth(2)).toContainText('12:45 PM - 01:00 PM');
  // also when the pins are closer than a finger is wide
  const { x, y, height } = (await page.locator('.slider-line > ._active').boundingBox())!;
  await page.mouse.move(x, y + height / 2);
  await page.mouse.down();
  // Nine pixels to the left are enough for one quarter hour, from 12:45 PM to 12:30 PM. The press
  // at the left edge has to take the start and not the end, which is just 15 minutes away.
  await page.mouse.move(x - 9, y + height / 2, { steps: 3 });
  await page.mouse.up();
  await save(page);
  await expect(page.locator('crew-column').getByText('12:30 PM - 01:00 PM')).toBeVisible();
  // Arrays must match in length too, so this asks for one request with one event in it. The next
  // check makes sure that a change of time does not send the services along.
  expect(sent).toMatchObject([[{ start_date: expect.stringContaining('12:30') }]]);
  expect(sent).not.toMatchObject([[{ services: expect.anything() }]]);
});

test('a new event is made once, also when another one is refused after it', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const query = 'workorder_id=60014&select_services=40046&start_time=12:00';
  await openAppointment(page, () => query);
  await select(page, 0);
  await pin(page, 'From').press('ArrowLeft');
  const made: string[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith('/schedule/event/create')) made.push(request.url());
  });
  // Refuses one update and lets later ones pass. The booking is created while the change of the
  // first job, from 07:30 AM to 07:15 AM, fails, which leaves the save half done.
  await page.route(
    '**/schedule/event/update',
    (route) => route.fulfill({ status: 409, json: { message: 'The crew is on its way' } }),
    { times: 1 },
  );
  await save(page);
  await expectTold(page, 'The crew is on its way');
  await expect(rows(page)).toHaveCount(5);
  // Leaving and coming back between the two saves shows that the page remembers which part is
  // already done, even when it is built again from the history.
  await rows(page).nth(1).getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Workorder PDF' }).click();
  await expect(page).toHaveURL(/pdf/);
  await page.goBack();
  await expect(rows(page)).toHaveCount(5);
  await save(page);
  await expect(page.locator('crew-column').getByText('07:15 AM - 09:15 AM')).toBeVisible();
  await expect(page.locator('crew-column').first().locator('article')).toHaveCount(5);
  // The second save may send the refused change only. A second creation would also show as a sixth
  // event in the column.
  expect(made).toHaveLength(1);
});

test("a crew that was locked meanwhile keeps its day, and the user's entries stay", async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  const { team } = await openAppointment(page, () => 'workorder_id=60014&select_services=40046');
  await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).toBeChecked();
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  // The crew is locked from outside after the page has loaded, so the page learns of it only
  // through its own save.
  await office.ask('/schedule/close_team', { team_id: team.team_id, team_closed: 1 });
  await save(page);
  await expect(page.getByText('This crew is locked')).toBeVisible();
  await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).toBeChecked();
  // The jobs that the crew had when the page was opened, and the booking that could not be saved.
  await expect(rows(page)).toHaveCount(team.events.length + 1);
});

test('an event is written about with its new time, and deleted', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const { team } = await openAppointment(page, ({ events }) => `event_id=${events[3].id}`);
  await pin(page, 'To').press('ArrowLeft');
  const openMenu = () => rows(page).nth(3).getByRole('button', { name: 'Menu' }).click();
  await openMenu();
  // Both waits begin before the click, because one click leads to the save and to the letter. The
  // body is checked for an end at 16:15, a quarter hour before the former 04:30 PM.
  const written = page.waitForRequest('**/getEmailTemplate');
  const saved = page.waitForResponse('**/schedule/event/update');
  await page.getByRole('button', { name: /^Send e-?mail/i }).click();
  await answer(page, 'Yes');
  expect((await saved).request().postDataJSON()).toMatchObject([
    { id: team.events[3].id, end_date: expect.stringContaining('16:15') },
  ]);
  await written;
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByText('@example').first()).toBeVisible();
  await dialog.getByRole('button', { name: 'Close' }).first().click();

  await openMenu();
  await page.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  await expect(rows(page)).toHaveCount(team.events.length - 1);
  // With the selected event gone no other one takes its place, so there is nothing for pins to
  // move.
  await expect(pin(page, 'From')).toHaveCount(0);
  await save(page);
  await expect(page.locator('crew-column').first().locator('article')).toHaveCount(3);
});

test('who declines a line of a job is asked about the total that the client has signed, and reads which crews would come for nothing', async ({
  page,
  companyPort,
}) => {
  const office = await new Office(companyPort, 'olivia.hart').signIn();
  await office.ask('/estimates/confirm', { lead_id: 20018, data: SIGNATURE });
  await signIn(page, 'olivia.hart');
  const { team } = await openAppointment(page, ({ events }) => `event_id=${events[2].id}`);
  const line = page.locator('.booked-lines line-row').filter({ hasText: 'Hedge trimming' });
  await expect(line).toBeVisible();
  const { id, event_services } = team.events[2];
  // Changes the event behind the page's back, after its lines are drawn: it keeps just the first
  // of its services.
  await office.ask('/schedule/event/update', [{ id, services: [event_services[0]] }]);
  await line.getByRole('button', { name: 'Hedge trimming' }).click();
  await line.getByRole('button', { name: 'New' }).click();
  // Runs twice on the same dialog. Nothing opens it again between the calls, so "No" has to leave
  // it standing and the line unchanged. The pattern wants both totals in order, 267.81 before and
  // 70.06 after, with room for a sign in front of the second.
  const decline = async (isSure: 'Yes' | 'No') => {
    await page.getByRole('dialog').getByLabel('Declined').check();
    await page.getByRole('button', { name: 'Apply' }).click();
    const question = page.getByText('The client has signed this estimate');
    await expect(question).toContainText(/267\.81 → .*70\.06/);
    await answer(page, isSure);
  };
  await decline('No');
  await expect(line).toContainText('New');
  await decline('Yes');
  await expect(line).toContainText('Declined');
  await expectTold(page, 'Crews are still planned for this work');
});

test('an event whose work order was deleted offers no other one, and can be moved', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const event = page.locator('.event').filter({ hasText: 'Workorder was deleted' });
  await event.locator('.event-time').click();
  await expect(rows(page).first()).toContainText('Workorder was deleted');
  await expect(page.locator('#appointmentWorkorder')).toHaveCount(0);
  // The end moves from 09:00 AM to 08:45 AM, which shows that an event can be saved without a work
  // order behind it.
  await pin(page, 'To').press('ArrowLeft');
  await save(page);
  await expect(event).toContainText('08:00 AM - 08:45 AM');
});

test('notes are kept, also when the user leaves right after typing', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const open = () => page.getByRole('button', { name: '01:00 PM - 02:15 PM' }).click();
  await open();
  // Starts one wait for each field, told apart by the key in the body, such as
  // estimate_office_notes. They must exist before the typing, since the requests may leave at any
  // moment after it.
  const sent = ['office', 'crew'].map((whose) =>
    page.waitForResponse(
      (response) =>
        response.url().endsWith('/update_notes') &&
        `estimate_${whose}_notes` in response.request().postDataJSON(),
    ),
  );
  await page.getByLabel('Office notes').fill('Ring before noon');
  await page.getByLabel('Crew notes').fill('Dog in the yard');
  await page.getByRole('button', { name: 'Back' }).last().click();
  // The event is opened again only after both answers are complete. Otherwise it could be read
  // before the notes are saved.
  for (const one of sent) await (await one).finished();
  await open();
  await expect(page.getByLabel('Office notes')).toHaveValue('Ring before noon');
  await expect(page.getByLabel('Crew notes')).toHaveValue('Dog in the yard');
});

test('an address that names nothing says so', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const { day, teams } = await openSchedule(page);
  const [{ team_id }] = teams;
  // Each address has one id that does not exist: the crew, then an event of a real crew, then a
  // work order for it.
  for (const query of [
    'team_id=5',
    `team_id=${team_id}&event_id=5`,
    `team_id=${team_id}&workorder_id=5`,
  ]) {
    await page.goto(`${APPOINTMENT}?date=${day}&${query}`);
    await expect(page.getByText('Nothing found')).toBeVisible();
  }
});

test('a note that was typed right before the app ended is there again, and is sent', async ({
  page,
  companyPort,
}) => {
  await signIn(page, 'olivia.hart');
  await openAppointment(page, ({ events }) => `event_id=${events[2].id}`);
  const note = page.getByLabel('Office notes');
  // whatever is sent by a page that is closed may not arrive
  await page.route('**/workorders/update_notes', (route) => route.abort(), { times: 1 });
  await note.fill('Bring the long ladder');
  // a busy browser may close the page before it has written anything
  await expect.poll(() => keysWith(page, 'long ladder')).not.toEqual([]);
  await page.reload();
  await expect(note).toHaveValue('Bring the long ladder');
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const saved = async () =>
    (await marcus.get<{ data: { estimate: object } }>('/workorders/fetch/60014')).data.estimate;
  // Another user asks the server itself, so the note must have been sent by then and not merely be
  // shown again from the device.
  await expect.poll(saved).toMatchObject({ estimate_office_notes: 'Bring the long ladder' });

  // nor does it leave with the user while the server has a fault
  const appointment = new URL(page.url());
  const path = '**/workorders/update_notes';
  // Two faults: the first answers the note as it is typed, the second is left for the next
  // attempt. From the third request on, the server is reached again.
  await page.route(path, (route) => route.fulfill(FAULT), { times: 2 });
  await note.fill('Bring both');
  await expectTold(page, 'Something went wrong');
  // Begins after the first fault was told, so it takes the next response, and the return waits for
  // that one.
  const answered = page.waitForResponse(path);
  await stepTo(page, '/estimator/schedule');
  await answered;
  await stepTo(page, appointment.pathname + appointment.search);
  await expect(note).toHaveValue('Bring both');
  await expect.poll(saved).toMatchObject({ estimate_office_notes: 'Bring both' });
});

test('without network a day that was seen is changed, and the change is sent later', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  const { team } = await openAppointment(page, ({ events }) => `event_id=${events[2].id}`);
  await expect(page.getByText('Services for 20018-W')).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await pin(page, 'From').press('ArrowLeft');
  await save(page);
  const crew = page.locator('crew-column').first();
  await expect(crew.getByText('12:45 PM - 02:15 PM')).toBeVisible();
  // The wait starts while the network is still off, because the change is sent without a further
  // click once it is back.
  const sent = page.waitForResponse('**/schedule/event/update');
  await goOnline(context);
  await (await sent).finished();
  await page.reload();
  await expect(crew.getByText('12:45 PM - 02:15 PM')).toBeVisible();
  // Fixes the number of jobs that the row count below relies on.
  expect(team.events).toHaveLength(4);

  // a work order that the device has never seen is there as soon as the network is
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await crew.getByRole('button', { name: '07:30 AM - 09:15 AM' }).click();
  await expect(rows(page)).toHaveCount(4);
  // The day itself is known to the device, so its four rows are drawn, but the details of this
  // work order are not. They have to appear after the network returns without a reload.
  await expect(page.getByText('Services for')).toHaveCount(0);
  await goOnline(context);
  await expect(page.getByText('Services for 20015-W')).toBeVisible();
});

test('a job that is booked without network stands in its slot until the server has it, and has no lines of another one', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const crew = page.locator('crew-column').first();
  // This first look puts a job of the same work order, with its ticked lines, on the device. The
  // new booking made later must not take over those ticks.
  await crew.getByRole('button', { name: '01:00 PM - 02:15 PM' }).click();
  await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).toBeChecked();
  await page.getByRole('button', { name: 'Back' }).last().click();
  const slot = crew.getByRole('button', { name: '12:15 PM', exact: true });
  await slot.click();
  await page.getByRole('button', { name: 'Not selected' }).click();
  const found = page.locator('found-workorder', { hasText: '20018-W' });
  await page.getByPlaceholder('Search').fill('20018');
  await expect(found).toBeVisible();

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await found.getByText('Yuki').click();
  const lines = page.getByRole('dialog').getByRole('checkbox');
  // Waits for the lines to be drawn. Without this, the next check for no ticked line would pass on
  // an empty dialog.
  await expect(lines).not.toHaveCount(0);
  await expect(lines.and(page.locator(':checked'))).toHaveCount(0);
  await lines.last().check();
  await page.getByRole('button', { name: 'Use' }).click();
  await save(page);
  const booked = crew.locator('.event', { hasText: '12:15 PM - ' });
  await expect(booked).toContainText('Waiting to be sent');
  await expect(booked).toContainText('Yuki Nakamura');
  // The booking occupies its time at once, so the button of the free slot has to go even though
  // the server knows nothing yet.
  await expect(slot).toHaveCount(0);
  await goOnline(context);
  await expect(booked).not.toContainText('Waiting');
  await booked.locator('.event-time').click();
  await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).not.toBeChecked();
});

test('who adds a line and books a crew, all without network, is not asked about their own line', async ({
  page,
  context,
  appUrl,
  company,
}) => {
  const office = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  const { day, teams } = await openSchedule(page);
  const { team_id } = teams[0]!;
  const booking = `${APPOINTMENT}?team_id=${team_id}&date=${day}&workorder_id=60014&select_services=40046&start_time=12:00`;
  const line = page.getByRole('checkbox', { name: 'Hedge trimming' });
  // The booking and the estimate are both opened while there is a network, so that the device has
  // seen them before it goes off.
  await stepTo(page, booking);
  await expect(line).toBeChecked();
  const ids = 'client_id=10018&lead_id=20018&estimate_id=30018';
  await stepTo(page, `/estimator/estimate/create?type=estimate&${ids}`);
  await expect(page.locator('estimate-line').first()).toBeVisible();
  await settled(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await page.getByRole('button', { name: 'Brush hauling', exact: true }).click();
  await page.locator('#servTotal').fill('130');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await page.locator('#estimateSubmit').click();
  await expect(page.locator('estimate-navigate strong')).toContainText('is updated');
  await stepTo(page, booking);
  await expect(line).toBeChecked();
  await save(page);
  // The plan appears only if the save went through without a question that nobody answers here. It
  // is awaited before the network returns, so the booking is really made offline.
  await expect(page.locator('crew-column').first()).toBeVisible();
  await goOnline(context);
  // Reads the day from the server as text, one string for each event. An array inside a template
  // is joined by commas, so a second service would make the string longer and no longer equal to
  // the expected one, which names 40046 alone.
  const booked = async () => {
    const { teams } = await office.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
    const events = teams.flatMap(({ events }) => events);
    return events.map(({ event_date_time: time, event_services: lines }) => `${time} ${lines}`);
  };
  await expect.poll(booked).toContain(`${day} 12:00:00 40046`);
});
