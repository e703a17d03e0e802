/*
 * Drives the crew dialog of the day schedule in a real browser, from sign-in through adding,
 * ordering and removing rows to saving, and checks both the screen and the request bodies. The
 * small helpers look things up inside the open dialog, so a test opens a crew before it uses them,
 * and it picks that crew by its position in the day. Several tests also act through a second
 * session that talks straight to the server, to change data while the page is open. Others cut the
 * network or answer a request themselves, to see what the page keeps when saving is delayed or
 * refused.
 */
import type { Locator, Page } from '@playwright/test';
import type { FwDashboard } from '../../server/fieldwork/records.ts';
import { answer, expect, expectTold, offlineNote, signIn, test } from '../fixtures.ts';
import { type At, fingersOn, middleOf } from '../media/fingers.ts';
import { goOffline, goOnline } from '../media/strip.ts';
import { Office } from '../office.ts';
import { dayAfter, openSchedule, type ShownDay } from './schedule-page.ts';

/** Ids of two users of the seed company. */
const [NIA, AMIR] = [5, 8];

/** Opens the day two weeks from today, when nobody is in a crew yet. */
async function openFreeDay(page: Page): Promise<ShownDay> {
  await page.locator('date-picker button').first().click();
  const chosen = page.locator('.day:focus');
  // Each press must move the focus before the next one is sent, or two presses could count as one.
  // The label tells, since days a week apart never share a number: 3, then 10, then 17.
  for (let week = 0; week < 2; week++) {
    const day = await chosen.innerText();
    await page.keyboard.press('ArrowDown');
    await expect(chosen).not.toHaveText(day);
  }
  // The key press is handed over as a function, so that dayAfter decides when it happens.
  return dayAfter(page, () => page.keyboard.press('Enter'));
}

/**
 * A locator is only a query that runs when it is used, so the same call sees crews added or
 * deleted since.
 */
const heads = (page: Page) => page.locator('.team-cell');
/**
 * The pattern fits both "Create Crew" and "Edit Crew", so the helpers serve new and existing crews
 * alike.
 */
const editor = (page: Page) => page.getByRole('dialog', { name: /Crew$/ });
const rows = (page: Page, list = 'Crew members and equipment') =>
  editor(page).getByRole('list', { name: list }).getByRole('listitem');
/**
 * Given an array, toHaveText checks the number and order of the rows too, so a surplus or
 * misplaced row fails.
 */
const expectRows = (page: Page, names: string[]) =>
  expect(rows(page).locator('.row-text > .cut')).toHaveText(names);
/**
 * A string matches any part of the name, ignoring case. A person's name alone therefore also finds
 * that person's "Delete: ..." button; a pattern starting with ^ rules this out.
 */
const button = (page: Page, name: string | RegExp) => editor(page).getByRole('button', { name });
/**
 * The option is looked up on the whole page, as the opened list need not be inside the dialog.
 */
const choose = async (page: Page, select: Locator, option: string) => {
  await select.click();
  await page.getByRole('option', { name: option }).click();
};

/**
 * The crew is a zero-based position among the heads of the day on display.
 */
async function openCrew(page: Page, crew = 0): Promise<void> {
  await heads(page).nth(crew).click();
  await page.getByRole('button', { name: 'Edit team' }).click();
  await expect(editor(page)).toBeVisible();
}

/**
 * Fits only a save that goes through without a question. Where a question or a refusal follows,
 * the tests press the button themselves, as the dialog stays open then.
 */
const save = async (page: Page) => {
  await button(page, 'Save').click();
  await expect(editor(page)).toHaveCount(0);
};

test('a crew is put together, put into order, changed and deleted @wide', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  // A day without crews leaves everybody free, and lets the end of the test expect no head at all.
  await openFreeDay(page);
  await page.getByRole('button', { name: 'New crew' }).click();
  await expect(editor(page)).toHaveAccessibleName('Create Crew');

  // a crew without members gets its leader from those who are free
  await choose(page, editor(page).getByRole('combobox', { name: 'Leader' }), 'Diego Ramos');
  await button(page, 'Free members').click();
  // A double click must add the member just once; the rows checked below hold the name a single
  // time.
  await button(page, 'Nia Brooks').dblclick();
  await button(page, 'Free equipment').click();
  await button(page, 'Bucket truck 1').click();
  await button(page, 'Free tools').click();
  await button(page, 'Pole saw').click();
  await choose(page, editor(page).getByRole('combobox', { name: 'Driver' }), 'Nia Brooks');
  await button(page, 'Color').click();
  await button(page, '#ff5cbf').click();
  await editor(page).getByLabel('Team note', { exact: true }).fill('Bring the long ladder');
  // The leader comes first, then the member, then the machine. The tool that was picked is not
  // among these rows.
  await expectRows(page, ['Diego Ramos', 'Nia Brooks', 'Bucket truck 1']);
  // The leader's row can't be deleted; somebody else has to become leader first.
  await expect(button(page, /Delete: Diego/)).toHaveCount(0);
  await save(page);
  // The number counts the members besides the leader: two people give +1, and the truck adds
  // nothing.
  await expect(heads(page)).toHaveText(/Diego Ramos \(\+1\)/);

  await openCrew(page);
  await expect(editor(page)).toHaveAccessibleName('Edit Crew');
  const grip = button(page, 'Move: Bucket truck 1');
  await grip.press('ArrowUp');
  await expectRows(page, ['Diego Ramos', 'Bucket truck 1', 'Nia Brooks']);
  // The focus has to travel with the moved row, so that further arrow presses go on moving the
  // same one.
  await expect(grip).toBeFocused();
  // anywhere on the row
  const from = await middleOf(rows(page).nth(2).locator('bdi').first());
  // The drop point lies 8 pixels above the middle of the first row, so the dragged row lands
  // before it.
  const [x, y] = await middleOf(rows(page).first());
  await page.mouse.move(...from);
  await page.mouse.down();
  // Steps send moves in between, as a real drag does, instead of a single jump.
  await page.mouse.move(x, y - 8, { steps: 5 });
  await page.mouse.up();
  await expectRows(page, ['Nia Brooks', 'Diego Ramos', 'Bucket truck 1']);
  // The wait starts before saving, or the request could be gone before anybody listens. Its body
  // mirrors the rows: members 5 and 4 in that order, and the truck in third place with weight 2,
  // counted from zero. User 4 stays leader although no longer first.
  const sent = page.waitForRequest('**/schedule/team/update');
  await save(page);
  // what nobody has touched stays, the colour too, which isn't that of the crew's type
  expect((await sent).postDataJSON()).toMatchObject({
    team_color: '#ff5cbf',
    team_leader_user_id: 4,
    team_members: [5, 4],
    team_items_assoc: [{ equipment_driver_id: 5, weight: 2 }],
    team_note: 'Bring the long ladder',
  });

  await openCrew(page);
  await expectRows(page, ['Nia Brooks', 'Diego Ramos', 'Bucket truck 1']);
  await button(page, 'Delete: Nia Brooks').press('Enter');
  await expectRows(page, ['Diego Ramos', 'Bucket truck 1']);
  // After the deletion the focus must stay near the gap, so that Tab reaches the next row and
  // doesn't start over.
  await page.keyboard.press('Tab');
  await expect(button(page, 'Move: Diego Ramos')).toBeFocused();
  // The deleted member was the driver, so the truck loses its driver as well.
  await expect(editor(page).getByRole('combobox', { name: 'Driver' })).toHaveText('N/A');
  await button(page, 'Delete this crew').click();
  await answer(page, 'Yes');
  await expect(editor(page)).toHaveCount(0);
  await expect(heads(page)).toHaveCount(0);
  // Deleting the crew must release its people, so the former leader is on offer for a new one.
  await page.getByRole('button', { name: 'New crew' }).click();
  await button(page, 'Free members').click();
  await expect(button(page, 'Diego Ramos')).toBeVisible();
});

test('a machine that somebody has reported as unusable is marked in its crew, and among the free ones', async ({
  page,
  companyPort,
}) => {
  const diego = await new Office(companyPort, 'diego.ramos').signIn();
  // The en-CA format yields year-month-day, as the path needs it. The fixed time zone keeps the
  // day right on any machine: at 02:00 UTC on June 2 it is still June 1 in Toronto.
  const { data } = await diego.get<{ data: FwDashboard }>(
    `/jobs/dashboard/${new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Toronto' }).format()}`,
  );
  // Takes the first machine of the list; an empty list would throw here, before anything is
  // reported.
  const [{ eq_id, name }] = data.equipment as [FwDashboard['equipment'][number]];
  const request = { eq_id, repair_priority: 1, repair_description: 'No brakes', eq_repair: 'on' };
  await diego.ask('/equipment/repairs/ajax_create_repair', request);

  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  await openCrew(page);
  // Searches the whole dialog, so a count of zero later proves that the mark left along with the
  // row.
  const outOfService = editor(page).getByText('Out of service');
  await expect(rows(page).filter({ hasText: 'Out of service' })).toContainText([name]);
  await button(page, `Delete: ${name}`).click();
  await expect(outOfService).toHaveCount(0);
  await button(page, 'Free equipment').click();
  await expect(button(page, new RegExp(`${name}.*Out of service`))).toBeVisible();
});

test('a finger scrolls the dialog, and moves a row after a long press', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  await openCrew(page);
  const fingers = await fingersOn(page);
  const scroll = editor(page).locator('.modal-scroll');
  const below = ([x, y]: At, by: number): At => [x, y + by];

  // while the dialog rises, Playwright can't press a row yet, and scrolls it into other places
  await editor(page).evaluate((it) => Promise.all(it.getAnimations().map((one) => one.finished)));
  // Playwright scrolls the dialog too while it grows, or while something covers the row.
  let at: At = [0, 0];
  let scrolled = 0;
  // Each try scrolls again, then measures the row, and reads the scroll position last, so that
  // both values belong to the same state.
  const scrollDown = async () => {
    await scroll.evaluate((it) => it.scrollTo(0, 200));
    at = await middleOf(rows(page).nth(1).locator('bdi').first());
    return (scrolled = await scroll.evaluate((it) => it.scrollTop));
  };
  // The swipe back needs room: from 120 the position must fall below 70, and from 50 or less it
  // could never fall far enough.
  await expect.poll(scrollDown).toBeGreaterThan(50);
  await fingers.swipe(at, below(at, 150));
  await expect.poll(() => scroll.evaluate((it) => it.scrollTop)).toBeLessThan(scrolled - 50);
  // The swipe began on a row, yet it must only scroll and leave the order alone.
  await expectRows(page, ['Diego Ramos', 'Nia Brooks', 'Bucket truck 1', 'Chipper 1']);
  // Two equal readings 150 ms apart mean that the scrolling has run out. A row measured earlier
  // would move away from under the finger.
  const isStill = async () => {
    const top = await scroll.evaluate((it) => it.scrollTop);
    await page.waitForTimeout(150);
    return top === (await scroll.evaluate((it) => it.scrollTop));
  };
  await expect.poll(isStill).toBe(true);

  at = await middleOf(rows(page).nth(1).locator('bdi').first());
  await fingers.press([at]);
  // The row has to be held before the finger moves, or the same movement would scroll the dialog.
  await expect(rows(page).nth(1)).toHaveClass(/_held/);
  await fingers.follow([at, below(at, 70)]);
  await fingers.lift();
  await expectRows(page, ['Diego Ramos', 'Bucket truck 1', 'Nia Brooks', 'Chipper 1']);
  // The grip needs no long press: the finger moves at once, and 60 pixels up pass one row.
  at = await middleOf(button(page, 'Move: Chipper 1'));
  await fingers.drag([at, below(at, -60)]);
  await expectRows(page, ['Diego Ramos', 'Bucket truck 1', 'Chipper 1', 'Nia Brooks']);
});

test('a crew of several days names them before it is changed or deleted', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  const { teams } = await openSchedule(page);
  const { team_date_start, team_date_end } = teams[2]!;
  // Turns 2024-06-03 into 06/03/2024, the form in which the dialog shows both ends of the span.
  const days = [team_date_start, team_date_end]
    .map((day) => day.replace(/(\d+)-(\d+)-(\d+)/, '$2/$3/$1'))
    .join(' - ');
  await openCrew(page, 2);
  await expect(editor(page)).toContainText(days);
  await button(page, 'Delete this crew').click();
  // One match is in the dialog and the other in the question on top of it.
  await expect(page.getByText(days)).toHaveCount(2);
  await answer(page, 'No');
});

test('who has worked in a crew is taken off it only after a question', async ({
  page,
  companyPort,
}) => {
  const office = await new Office(companyPort, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  const { teams } = await openSchedule(page);
  await openCrew(page);
  await button(page, 'Delete: Nia Brooks').click();
  await button(page, 'Save').click();
  // The s flag lets the dot cross line breaks between the name and the reason.
  await expect(page.getByRole('alertdialog')).toContainText(/Nia Brooks.*hours and expenses/s);
  await answer(page, 'No');
  await expect(editor(page)).toBeVisible();

  // the app ends, and a colleague adds somebody whom the restored input doesn't have
  const { team_id, members } = teams[0]!;
  // The colleague sends the full list, with everybody who was in the crew plus one more, so the
  // page's own removal is unknown to the server.
  const team_members = [...members.map(({ id }) => id), AMIR];
  await office.ask('/schedule/team/update', { team_id, team_members });
  await openSchedule(page);
  await openCrew(page);
  await expect(button(page, 'Delete: Nia Brooks')).toHaveCount(0);
  await button(page, 'Save').click();
  // The question names only the person removed here. The colleague's addition is no removal,
  // though the restored input lacks it.
  await expect(page.getByRole('alertdialog')).toContainText('Nia Brooks');
  await expect(page.getByRole('alertdialog')).not.toContainText('Amir');
  await answer(page, 'Yes');
  await expect(editor(page)).toHaveCount(0);
  // Both changes must survive: the removal made here and the addition made meanwhile by the
  // colleague.
  await openCrew(page);
  await expect(button(page, /^Delete: Amir/)).toBeVisible();
  await expect(button(page, 'Delete: Nia Brooks')).toHaveCount(0);
});

test('a crew that is refused says why and keeps its entries', async ({ page, companyPort }) => {
  const office = await new Office(companyPort, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  const { teams } = await openSchedule(page);
  const { day } = await openFreeDay(page);
  await page.getByRole('button', { name: 'New crew' }).click();
  await button(page, 'Free members').click();
  await button(page, 'Amir').click();
  await button(page, 'Nia Brooks').click();
  // Takes a member for another crew on the same day, after the open dialog has already listed him
  // as free.
  const other = { team_date: day, team_crew_id: 3, team_members: [AMIR] };
  await office.ask('/schedule/team/create', other);
  await button(page, 'Save').click();
  await expectTold(page, 'This crew has no leader');
  // Going on without a leader is allowed, so the request is sent, and only then does the conflict
  // come back.
  await answer(page, 'Yes');
  await expect(page.getByText(/Amir .* is in another crew on/)).toBeVisible();
  await expect(rows(page)).toHaveCount(2);
  // whoever was taken isn't offered again
  await button(page, /Delete: Amir/).click();
  await expect(rows(page)).toHaveCount(1);
  await expect(button(page, /^Amir/)).toHaveCount(0);
  const sent = page.waitForRequest('**/schedule/team/create');
  await choose(page, editor(page).getByRole('combobox', { name: 'Leader' }), 'Nia Brooks');
  await save(page);
  // The new leader was already a row, and must appear in the list once, not twice.
  expect((await sent).postDataJSON()).toMatchObject({ team_members: [NIA] });
  await expect(heads(page)).toHaveCount(2);

  await openSchedule(page);
  await openCrew(page);
  const note = editor(page).getByLabel('Team note', { exact: true });
  await note.fill('Start at the school');
  // The lock arrives while the dialog is open with unsaved text, so it is the save that runs into
  // it.
  await office.ask('/schedule/close_team', { team_id: teams[0].team_id, team_closed: 1 });
  await button(page, 'Save').click();
  await expect(page.getByText('This crew is locked')).toBeVisible();
  await expect(note).toHaveValue('Start at the school');
  await button(page, 'Close').last().click();
  await expect(page.getByText('Start at the school')).toHaveCount(0);
});

test('without network a changed crew shows at once, and a new one after the replay', async ({
  page,
  context,
  appUrl,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  await goOffline(context, appUrl);
  // Going on before the page has noticed the lost network would test an ordinary save.
  await expect(offlineNote(page)).toBeVisible();
  await openCrew(page);
  // The new leader is chosen first, because the old one has no delete button while leading.
  await choose(page, editor(page).getByRole('combobox', { name: 'Leader' }), 'Nia Brooks');
  await button(page, 'Delete: Diego Ramos').click();
  await button(page, 'Free members').click();
  await button(page, 'Amir Saleh').click();
  await button(page, 'Save').click();
  await answer(page, 'Yes');
  await expect(editor(page)).toHaveCount(0);
  await expect(heads(page).first()).toContainText('Nia Brooks');
  await page.getByRole('button', { name: 'New crew' }).click();
  await button(page, 'Free members').click();
  // The free people already follow the waiting change: the one just removed is free, the one just
  // added is not.
  await expect(editor(page).locator('.tag')).toHaveText(['Diego Ramos']);
  await editor(page).getByLabel('Team note', { exact: true }).fill('The late shift');
  await save(page);
  // The new crew isn't drawn while offline, so the count stays at three and becomes four after the
  // replay.
  await expect(heads(page)).toHaveCount(3);
  await goOnline(context);
  await expect(heads(page)).toHaveCount(4);
  await expect(page.getByText('The late shift')).toBeVisible();
  // Loads the day anew, to show that the change has reached the server and not just the screen.
  await page.reload();
  await expect(heads(page).first()).toContainText('Nia Brooks');
});

test('without network two crews swap a member', async ({ page, context, appUrl }) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // The order matters: a member must leave one crew before the other can take them. That makes
  // three saves, with the first crew edited twice, and the replay has to keep this order.
  const swaps: [crew: number, gone: string, added: string][] = [
    [0, 'Nia Brooks', ''],
    [1, 'Lea Martin', 'Nia Brooks'],
    [0, '', 'Lea Martin'],
  ];
  for (const [crew, gone, added] of swaps) {
    await openCrew(page, crew);
    if (gone) await button(page, `Delete: ${gone}`).click();
    if (added) await button(page, 'Free members').click();
    if (added) await button(page, added).click();
    await button(page, 'Save').click();
    if (gone) await answer(page, 'Yes');
    await expect(editor(page)).toHaveCount(0);
  }
  await goOnline(context);
  // Reloading before the last delayed request is through could show a half-finished swap.
  await expectTold(page, 'All delayed requests have been saved');
  await page.reload();
  for (const [crew, name] of ['Lea Martin', 'Nia Brooks'].entries()) {
    await openCrew(page, crew);
    await expect(rows(page).filter({ hasText: name })).toBeVisible();
    await button(page, 'Close').last().click();
  }
});

test('a day is put into the order of the shortest drive, unless something fails', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const clients = page.locator('crew-column').first().locator('.event-client');
  // Reads the texts at once, without waiting; their order is the order of the visits.
  const before = await clients.allInnerTexts();
  const route = page.getByRole('dialog', { name: 'Route optimization' });
  const optimize = route.getByRole('button', { name: 'Optimize' });
  const open = async (crew = 0) => {
    await heads(page).nth(crew).click();
    await page.getByRole('button', { name: 'Route optimization' }).click();
  };

  const status = 'MAX_WAYPOINTS_EXCEEDED';
  // Only the first call for directions gets this answer; the later attempts are not intercepted.
  await page.route('**/directions/json*', (call) => call.fulfill({ json: { status } }), {
    times: 1,
  });
  await open();
  await expect(route).toContainText('We cannot optimize the route');
  await expect(optimize).toBeDisabled();
  await route.getByRole('button', { name: 'Close' }).last().click();

  await open();
  const message = 'The crew is on its way';
  // Refuses one update, so that the first click fails and a second click in the same dialog can
  // succeed.
  await page.route(
    '**/schedule/event/update',
    (call) => call.fulfill({ status: 409, json: { message } }),
    { times: 1 },
  );
  await optimize.click();
  await expect(page.getByText(message)).toBeVisible();
  await expect(page.getByText('Please wait')).toHaveCount(0);
  // After the refusal the visits must stand in their old order, with no trace of the attempted
  // one.
  expect(await clients.allInnerTexts()).toEqual(before);
  await optimize.click();
  await expect(route).toHaveCount(0);
  // Polls, since a single reading could come before the column is redrawn.
  await expect.poll(() => clients.allInnerTexts()).not.toEqual(before);
  const after = await clients.allInnerTexts();
  await page.reload();
  await expect(clients).toHaveText(after);

  // The day is in the best order by now, so asking again must find nothing to change.
  await open();
  await expect(route).toContainText('Route is already optimized');
});
