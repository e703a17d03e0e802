/*
 * Drives the schedule in a browser: jobs are dragged, resized and selected by mouse and touch,
 * crews get notes, man-hours, copies and locks, and changes made without network are sent later.
 * Each test signs in and opens today's schedule through the shared page helpers, which turn
 * quarter hours into pixels for a drag. A wait for an answer is set up before the action that
 * causes it, as a quick answer would otherwise be missed. Where a test reloads the page after a
 * change, it shows that the server has the change and not just the screen.
 */
import type { Page } from '@playwright/test';
import { beAway } from '../device.ts';
import { expect, expectTold, FAULT, offlineNote, signIn, test } from '../fixtures.ts';
import { showNextMonth } from '../formengine/calendar.ts';
import { fingersOn, middleOf } from '../media/fingers.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import {
  dayAfter,
  down,
  dragByMouse,
  eventsOf,
  expectTimes,
  openSchedule,
} from './schedule-page.ts';

/** Waits for the answer to a change of events; `what` is a part of the request. */
const saved = (page: Page, what = '') =>
  page.waitForResponse(
    (response) =>
      response.url().endsWith('/schedule/event/update') &&
      !!response.request().postData()?.includes(what),
  );

test('a day is changed by mouse: past a long event, which makes room @wide', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const events = eventsOf(page);
  const first = await middleOf(events.first());

  // a drag without a long press moves nothing
  await page.mouse.move(...first);
  // The pointer moves on at once here, without the pause that dragByMouse makes after the press,
  // so the schedule must not take hold of the event.
  await page.mouse.down();
  await page.mouse.move(...down(first, 12), { steps: 3 });
  await page.mouse.up();
  await expect(page.locator('.event._active')).toHaveCount(0);
  // nor does it open the long job in which it ends
  const second = await middleOf(events.nth(1));
  await page.mouse.move(...second);
  await page.mouse.down();
  await page.mouse.move(...down(second, 2), { steps: 3 });
  await page.mouse.up();

  // the crew is at work there, and stays
  await expect(events.nth(1)).toContainText('In progress');
  // Twelve steps are three hours, so 07:30 - 09:15 would land on 10:30 - 12:15, across the second
  // job. That one is in progress and can't make room, so the whole plan is expected to stay as it
  // was.
  await dragByMouse(page, first, down(first, 12));
  const begun = ['07:30 - 09:15', '09:45 - 12:00'];
  await expectTimes(events, [...begun, '01:00 - 02:15', '02:45 - 04:30']);

  // Escape gives a drag up
  // far from the edge, where the plan would scroll for as long as the pointer is there
  await events.nth(2).evaluate((it) => it.scrollIntoView({ block: 'center', behavior: 'instant' }));
  const third = await middleOf(events.nth(2));
  await page.mouse.move(...third);
  await page.mouse.down();
  // Waiting for the class instead of a fixed time makes sure that the event is held before the
  // pointer moves; otherwise Escape would have no drag to give up.
  await expect(events.nth(2)).toHaveClass(/_active/);
  await page.mouse.move(...down(third, -2), { steps: 3 });
  // Two steps up are half an hour, from 01:00 PM to 12:30 PM. The event shows the new time while
  // it is still held, which proves that there is a drag to cancel.
  await expect(events.nth(2)).toContainText('12:30 PM');
  await page.keyboard.press('Escape');
  // The button is released only after Escape, and this release must not count as a drop.
  await page.mouse.up();
  await expectTimes(events, [...begun, '01:00 - 02:15', '02:45 - 04:30']);

  // The point measured before is used again for the next drag, so the event has to be back in
  // exactly that place first.
  await expect.poll(() => middleOf(events.nth(2))).toEqual(third);
  const update = saved(page);
  // Six steps take the 75 minutes from 13:00 to 14:30, over the start of the last job at 14:45.
  // The two change places: the longer job gets 13:30 - 15:15 and the dragged one 15:15 - 16:30.
  // Both keep their length, and the crew's day still ends at 16:30.
  await dragByMouse(page, third, down(third, 6));
  const shown = [...begun, '01:30 - 03:15', '03:15 - 04:30'];
  await expectTimes(events, shown);
  expect((await update).ok()).toBe(true);
  // The release at the end of a drag must not act as a click, which would open the job and leave
  // the schedule.
  await expect(page).toHaveURL(/estimator\/schedule$/);
  await page.reload();
  await expectTimes(events, shown);

  // a job stays with its crew, so a drop on another one changes nothing
  const { x } = (await page.locator('crew-column').nth(1).boundingBox())!;
  // The height comes from the job itself, two steps up, and the column from the neighbour. If the
  // drop were taken as a move within the same crew, the times below would differ.
  const [, y] = down(await middleOf(events.nth(2)), -2);
  await dragByMouse(page, await middleOf(events.nth(2)), [x + 40, y]);
  await expectTold(page, 'To give a job to another crew');
  await expectTimes(events, shown);
});

test('a day is changed by touch: both ends of an event are pulled, and a finger scrolls', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const fingers = await fingersOn(page);
  const events = eventsOf(page);
  const second = await middleOf(events.nth(1));

  // The finger starts on an event and moves 102 pixels up without a long press first, so the plan
  // scrolls and the event stays where it is.
  await fingers.swipe(second, down(second, -6));
  const plan = page.locator('.plan');
  await expect.poll(() => plan.evaluate((it) => it.scrollTop)).toBeGreaterThan(30);
  // The point in `second` was measured before the scroll and is right again only with the plan
  // back at the top.
  await plan.evaluate((it) => it.scrollTo(0, 0));
  await expect(page.locator('.event._active')).toHaveCount(0);

  await fingers.press([second]);
  await expect(events.nth(1)).toHaveClass(/_active/);
  await fingers.lift();
  // The answer is picked by the new end, 11:15, so a request that was sent after the first pull
  // alone would not be taken for this one.
  const update = saved(page, '11:15');
  const [top, bottom] = ['start', 'end'].map((end) => page.locator(`[data-end=${end}]`));
  let at = await middleOf(top);
  // only as far as the event before
  await fingers.drag([at, down(at, -5)]);
  await expectTimes(events.nth(1), ['09:15 - 12:00']);
  at = await middleOf(bottom);
  await fingers.drag([at, down(at, -3)]);
  await expectTimes(events.nth(1), ['09:15 - 11:15']);
  // one request for both, which says nothing of the other jobs
  const sent = (await update).request().postDataJSON() as { start_date: string }[];
  // Exactly one job is in the request, and it carries the new start along with the new end. The
  // first eleven characters cut off are the date and the space.
  expect(sent.map(({ start_date }) => start_date.slice(11))).toEqual(['09:15']);
  // a tap beside it only ends the selection
  await page.touchscreen.tap(...(await middleOf(events.first())));
  await expect(page.locator('.event._active')).toHaveCount(0);
  await expect(page).toHaveURL(/estimator\/schedule$/);
  await page.reload();
  await expectTimes(events.nth(1), ['09:15 - 11:15']);
});

test('a crew that a colleague has just locked stays as it is', async ({ page, company }) => {
  await signIn(page, 'olivia.hart');
  const { teams } = await openSchedule(page);
  const [{ team_id }] = teams;
  const office = await new Office(company.port, 'olivia.hart').signIn();
  // The lock is set after the page has loaded the day, so the screen doesn't know of it when the
  // first drag begins.
  await office.ask('/schedule/close_team', { team_id, team_closed: 1 });
  const events = eventsOf(page);
  const at = await middleOf(events.first());
  await dragByMouse(page, at, down(at, 2));
  await expect(page.getByText('This crew is locked')).toBeVisible();
  await expectTimes(events.first(), ['07:30 - 09:15']);
  await expect(page.locator('.team-cell').first()).toBeDisabled();
  // By now the page knows of the lock and the event can't be held, so the helper's wait for a held
  // event runs out and the mouse moves without it.
  await dragByMouse(page, at, down(at, 2));
  await expectTimes(events.first(), ['07:30 - 09:15']);
});

test('jobs that the server could not move go back, and each is named', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const { teams } = await openSchedule(page);
  await page.route('**/schedule/event/update', (route) => route.fulfill(FAULT));
  for (const crew of [0, 1]) {
    const event = eventsOf(page, crew).first();
    const time = await event.locator('.event-time').innerText();
    const at = await middleOf(event);
    await dragByMouse(page, at, down(at, 1));
    // The name comes from the loaded day, so the crews there have to be in the order of the
    // columns. In the message, U+2069 ends the isolated run of text around the name, which keeps a
    // name in a right-to-left script from disturbing the rest.
    const { name } = teams[crew].events[0].client!;
    await expectTold(page, `${name}\u2069\nSomething went wrong`);
    await expect(event.locator('.event-time')).toHaveText(time);
  }
});

test('notes, man-hours, copies and the lock of a crew', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  await page.locator('#scheduleNotes').click();
  // Two fields are filled one after the other and a first request may hold just the first text.
  // The one with the hidden note must carry both.
  const noted = page.waitForResponse(
    (response) =>
      response.url().endsWith('/save_team_note') &&
      response.request().postDataJSON().hidden_team_note === 'Pay day',
  );
  await page.getByLabel('Team note', { exact: true }).first().fill('Bring the long ladder');
  await page.getByLabel('Hidden team note').first().fill('Pay day');
  expect((await noted).request().postDataJSON()).toMatchObject({
    ...{ team_note: 'Bring the long ladder', hidden_team_note: 'Pay day' },
  });

  const copy = page.getByRole('button', { name: 'Copy', exact: true }).first();
  await expect(copy).toBeDisabled();
  await page
    .getByRole('button', { name: /^Copy crew/ })
    .first()
    .click();
  // next month everybody is free
  await showNextMonth(page);
  // Three days are picked, and the request below must name three dates parted by "|". Cells marked
  // as `_other` are left out, since the same number could appear twice.
  for (const day of ['10', '11', '12']) {
    await page.locator('.day:not(._other)').getByText(day, { exact: true }).click();
  }
  await page.keyboard.press('Escape');
  const copied = page.waitForRequest('**/copy_team');
  await copy.click();
  expect((await copied).postDataJSON().date.split('|')).toHaveLength(3);
  await expect(page.getByLabel('Hidden team note')).toHaveCount(0);

  await page.locator('#scheduleStats').click();
  const figures = page.locator('crew-figures');
  const hours = figures.first().getByRole('spinbutton');
  // a comma is the decimal mark, unless it parts the thousands
  for (const [typed, key, digit, number] of [
    ['0,125', 'End', '', '0.125'],
    ['٢٫٥', 'End', '', '2.5'],
    ['1,500', 'End', '', '1500'],
    ['1,25', 'Home', '3', '31.25'],
    ['1,25', 'ControlOrMeta+a', '3', '3'],
    ['-4', 'End', '', /^0?$/],
  ] as const) {
    await hours.clear();
    await page.keyboard.type(typed);
    await page.keyboard.press(key);
    await page.keyboard.type(digit);
    // A soft check lets the remaining rows run when one of them fails.
    await expect.soft(hours).toHaveValue(number);
  }
  await hours.clear();
  // This puts the text in as a whole, without key presses, so the field can't rely on key events
  // to read the comma.
  await page.keyboard.insertText('12,75');
  await expect(hours).toHaveValue('12.75');

  const counted = page.waitForResponse('**/change_team_man_hours');
  await hours.fill('-4');
  await hours.fill('20');
  // The answer is awaited to its end, as is that of the lock below, so that later steps don't cut
  // off a request under way.
  await (await counted).finished();
  await expect(page.locator('.plan-foot')).toContainText('/ 20 h.');
  // this crew is out for several days
  await figures.last().getByRole('button', { name: '00.00' }).click();
  await expectTold(page, 'You cannot edit man-hours here');

  const locked = page.waitForResponse('**/close_team');
  await figures.first().getByRole('button', { name: 'Lock the crew' }).click();
  await (await locked).finished();
  await page.reload();
  await expect(page.locator('.team-note').first()).toContainText('Bring the long ladder');
  await expect(page.locator('.team-cell').first()).toBeDisabled();
});

test('without network the day stays, and a change waits', async ({ page, context, appUrl }) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const events = eventsOf(page);
  await goOffline(context, appUrl);
  // The drag waits until the page itself has noticed the lost network; before that, the change
  // could be sent in the ordinary way.
  await expect(offlineNote(page)).toBeVisible();
  const at = await middleOf(events.first());
  await dragByMouse(page, at, down(at, 2));
  await expectTimes(events.first(), ['08:00 - 09:45']);
  const update = saved(page);
  await goOnline(context);
  expect((await update).ok()).toBe(true);
  await page.reload();
  await expectTimes(events.first(), ['08:00 - 09:45']);
});

test('without network a job moves into the time that another one has left, which then moves again', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const [third, last] = [eventsOf(page).nth(2), eventsOf(page).last()];
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  const waiting = page.locator('#usWaiting');
  // The order matters. The last job goes from 14:45 to 15:15, the third then ends at 15:00 in the
  // time left free, and the last one comes back to exactly 15:00. Sent in another order, the third
  // would meet the last at its old place.
  const moves: [typeof last, steps: number, time: string, count: string][] = [
    [last, 2, '03:15 - 05:00', '1'],
    [third, 3, '01:45 - 03:00', '2'],
    [last, -1, '03:00 - 04:45', '3'],
  ];
  for (const [event, steps, time, count] of moves) {
    const at = await middleOf(event);
    await dragByMouse(page, at, down(at, steps));
    await expectTimes(event, [time]);
    await expect(waiting).toContainText(count);
  }
  await goOnline(context);
  await expectTold(page, 'All delayed requests have been saved');
  await page.reload();
  await expectTimes(third, ['01:45 - 03:00']);
});

test('a work order is scheduled from its menu, in a step that a resize has freed', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const { teams } = await openSchedule(page);
  const [{ team_id }] = teams;
  const first = eventsOf(page).first();
  const at = await middleOf(first);
  // A long press that ends where it began selects the event, and so brings up the handles at its
  // ends.
  await dragByMouse(page, at, at);
  const end = await middleOf(page.locator('[data-end=end]'));
  const update = saved(page);
  // Pulling the end up by two steps turns 09:15 into 08:45, which makes the 09:00 step free for
  // the booking below.
  await dragByMouse(page, end, down(end, -2));
  await expectTimes(first, ['07:30 - 08:45']);
  await (await update).finished();

  await page.goto('/estimator/client/project/workorder/20017');
  await page.locator('#woSchedule').click();
  await expect(page.locator('.plan-foot')).toContainText('Pick a team and time');
  await page
    .locator('crew-column')
    .first()
    .getByRole('button', { name: '09:00 AM' })
    .press('Enter');
  await expect(page).toHaveURL(/estimator\/workorder\/appointment\?/);
  const { searchParams } = new URL(page.url());
  expect(Object.fromEntries(searchParams)).toMatchObject({
    ...{ team_id: String(team_id), workorder_id: '60013', start_time: '09:00' },
  });
  // Without an event id the appointment is a new one and not a change of a job in the plan.
  expect(searchParams.has('event_id')).toBe(false);
});

test('after a look at a job, and when the app starts anew, the schedule is where the user was', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  const { day } = await openSchedule(page);
  // A date without a time is read as UTC midnight, and toISOString gives UTC too, so adding 24
  // hours lands on the next date in any time zone.
  const later = new Date(Date.parse(day) + 24 * 3600_000).toISOString().slice(0, 10);
  await company.addCrews(later, 6, 6);
  await dayAfter(page, () => page.goto(`/estimator/schedule?date=${later}`));
  const plan = page.locator('.plan');
  const place = () => plan.evaluate((it) => [it.scrollLeft, it.scrollTop]);
  await plan.evaluate((it) => it.scrollTo(500, 150));
  const job = page.locator('crew-column').nth(3).locator('.event-time').last();
  await job.click();
  await expect(plan).toHaveCount(0);
  await page.getByRole('button', { name: 'Back' }).last().click();
  await expect.poll(place).toEqual([500, 150]);
  let again: string | undefined;
  // The listener keeps the day of the latest schedule request. It starts before the app is left,
  // so that the last check can tell whether the app came back to the later day instead of today.
  page.on('request', (request) => {
    if (request.url().includes('/schedule/teams/get/')) again = request.url().split('/').pop();
  });
  await beAway(page, 11, true);
  await expect.poll(place).toEqual([500, 150]);
  await expect.poll(() => again).toBe(later);
});
