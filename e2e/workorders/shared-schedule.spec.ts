/*
 * Checks what happens when two people change the same schedule. The user works in the browser,
 * while a colleague changes the same crew straight on the server, so the screen is out of date at
 * a known moment. Changes that don't touch each other are expected to be joined without a word,
 * and those that do lead to a question that shows both sides. The jobs read at the start keep
 * their ids, whereas a drag picks an event by its present place on the screen, so the two counts
 * can part once jobs have changed their order.
 */
import type { Page } from '@playwright/test';
import type { ScheduleEvent, Team } from '../../server/workorders/records.ts';
import { answer, expect, expectTold, offlineNote, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { middleOf } from '../media/fingers.ts';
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

const AMIR = 8;

/** Opens today's schedule as Olivia, and gives what Marcus needs to change its first crew. */
async function openTogether(page: Page, port: number) {
  const marcus = await new Office(port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  const { day, teams } = await openSchedule(page);
  // The jobs in `crew` are those from the moment of opening and are not updated. `now` and `plan`
  // ask the server again.
  const [{ team_id: id, ...crew }] = teams;
  const at = (clock: string) => `${day} ${clock}`;
  const now = async (): Promise<Team> => {
    const { teams } = await marcus.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
    return teams.find(({ team_id }) => team_id === id)!;
  };
  return {
    ...{ marcus, day, crew, now, team_id: id },
    // Moves a job as the colleague, past the user's screen. `more` adds fields to the same
    // request, such as other services or another crew.
    move: ({ id }: ScheduleEvent, from: string, to: string, more = {}) =>
      marcus.ask('/schedule/event/update', [
        { id, start_date: at(from), end_date: at(to), ...more },
      ]),
    /** Reads the crew's events, each as its start ("HH:mm") and its lines. */
    plan: async () =>
      (await now()).events.map(
        ({ event_date_time, event_services }) =>
          `${event_date_time.slice(11, 16)} ${event_services.join()}`,
      ),
    // The update takes the crew as a whole, so the present state is read first and sent along.
    // `change` comes last and replaces just the fields that the test names.
    changeCrew: async (change: object) => {
      const { items, tools, ...team } = await now();
      const [people, machines] = ['user', 'equipment'].map((type) =>
        items.flatMap((item, weight) => (item.type === type ? { ...item, weight } : [])),
      );
      await marcus.ask('/schedule/team/update', {
        ...{ team_id: id, team_color: team.team_color, team_note: team.team_note },
        team_members: people.map(({ id }) => id),
        team_items: machines.map(({ id }) => id),
        ...change,
      });
    },
  };
}

/** Waits until a message has come and gone: it lies over the events, and would take the press of a drag. */
const messageOver = async (page: Page, text: string) => {
  await expectTold(page, text);
  await expect(page.locator('.qix-alert').filter({ hasText: text })).toHaveCount(0);
};

const drag = async (page: Page, event: number, steps: number) => {
  // The place is measured anew for each drag, because earlier moves and loads shift the events.
  const at = await middleOf(eventsOf(page).nth(event));
  await dragByMouse(page, at, down(at, steps));
};
/**
 * The radio for the user's own version tells this question from the other dialog, which warns that
 * the plan has changed and has no versions to pick from.
 */
const question = (page: Page) =>
  page.getByRole('dialog').filter({ has: page.getByRole('radio', { name: /^yours/ }) });

test('a dragged job leaves the others as colleagues and the crew have made them', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const { marcus, crew, move, plan } = await openTogether(page, company.port);
  const [, second, third, last] = crew.events;
  // The colleague's changes come after the screen was loaded, so it shows old times and lines for
  // three of the four jobs when the user starts to drag.
  await move(last, '15:15', '17:00');
  await move(third, '13:00', '14:15', { services: [40046, 40047] });
  const diego = await new Office(company.port, 'diego.ramos').signIn();
  await diego.ask('/estimatesservices/add_additional_services', {
    ...{ estimate_id: second.workorder!.estimate_id, schedule_event_id: second.id },
    estimates_service: [{ service_name: 'Extra limb', is_additional_work: true, price: 150 }],
  });
  const [first, ...others] = await plan();
  // The second job now has more than one line, which makes sure that the addition by the crew is
  // in the plan to compare with.
  expect(others[0]).toContain(',');
  const lines = first.split(' ')[1];

  const moved = page.waitForResponse('**/event/update');
  await drag(page, 0, 1);
  // The request names just the dragged job. If it sent the others as the screen has them, it would
  // undo the colleague's work.
  expect((await moved).request().postDataJSON()).toHaveLength(1);
  expect(await plan()).toEqual([`07:45 ${lines}`, ...others]);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await drag(page, 0, -1);
  // This change falls between the user's move on the device and the moment it is sent, so the
  // delayed request has to be as narrow as a direct one.
  await move(last, '15:30', '17:00');
  const [, ...later] = await plan();
  await goOnline(context);
  await expect.poll(plan).toEqual([`07:30 ${lines}`, ...later]);
  // and shows by itself what the colleague has done
  await expectTimes(eventsOf(page).last(), ['03:30 - 05:00']);
  await messageOver(page, 'All delayed requests have been saved');

  await marcus.ask('/schedule/event/delete', { id: last.id });
  // The screen still shows the deleted job at 15:30, and one step up gives the 03:15 PM in the
  // message. The job must not come back through this move.
  await drag(page, 3, -1);
  await expect(
    page.getByText(/^A colleague has deleted: .*Job.*03:15 PM - 04:45 PM/),
  ).toBeVisible();
  await expect(eventsOf(page)).toHaveCount(3);
});

test('who moves the same job as a colleague is asked, and only then', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const { crew, move, plan } = await openTogether(page, company.port);
  const [, , third, last] = crew.events;

  // the user's own moves are nobody else's, however quick
  const gate = Promise.withResolvers<void>();
  // Holding the requests back lets the three drags follow each other before the server has
  // answered. Each later move starts from a time that the server hasn't confirmed, and this must
  // not be taken for a colleague's change.
  await page.route('**/event/update', (route) => gate.promise.then(() => route.continue()));
  for (const steps of [1, -1, 1]) await drag(page, 0, steps);
  gate.resolve();
  await expect.poll(async () => (await plan())[0]).toContain('07:45');

  await move(third, '12:00', '12:45');
  // The user still sees 13:00 and moves the job to 12:45, while the server has 12:00 by now. Both
  // have moved the same job, so the question must come.
  await drag(page, 2, -1);
  const choose = async (name: string) => {
    await question(page).getByRole('radio', { name }).check();
    await question(page).getByRole('button', { name: 'Save' }).click();
  };
  await expect(question(page)).toContainText(`Job ${third.workorder!.workorder_no}`);
  // The user's own version is chosen beforehand, so saving without a choice keeps their move.
  await expect(question(page).getByRole('radio', { name: /^yours 12:45/ })).toBeChecked();
  await choose('saved meanwhile 12:00 PM - 12:45 PM');
  await expectTimes(eventsOf(page).nth(2), ['12:00 - 12:45']);

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await drag(page, 3, 1);
  await expectTimes(eventsOf(page).nth(3), ['03:00 - 04:45']);
  await messageOver(page, 'Your data has been saved');
  // A second move of the same job while offline: 14:45 became 15:00 and now 15:15. The question
  // later counts one item and names the last time.
  await drag(page, 3, 1);
  await expectTimes(eventsOf(page).nth(3), ['03:15 - 05:00']);
  // The last move has to be stored on the device before the network returns, otherwise the earlier
  // time could be sent.
  await expect
    .poll(() => page.evaluate(() => localStorage['quorvin_post_requests'] as string))
    .toContain(' 15:15');
  await move(last, '13:00', '14:00');
  await goOnline(context);
  await page.getByRole('button', { name: 'Not saved 1' }).click();
  await expect(page.getByText(/yours 03:15 PM - 05:00 PM, saved meanwhile 01:00/)).toBeVisible();
  await page.getByRole('button', { name: 'What counts?' }).click();
  await choose('yours 03:15 PM - 05:00 PM');
  await expect.poll(async () => (await plan()).at(-1)).toContain('15:15');

  // who leaves that question open, and moves the job on from where the colleague has put it, has answered it
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await drag(page, 3, -1);
  // The user's move to 15:00 is waiting, and the colleague takes the job from 15:15 to 13:30. This
  // opens the question that the user then leaves without an answer.
  await move(last, '13:30', '14:30');
  await goOnline(context);
  await messageOver(page, "1 items aren't saved properly");
  await expectTimes(eventsOf(page).nth(3), ['01:30 - 02:30']);
  // One step from the colleague's 13:30 gives 13:45. The user has seen that time and built on it,
  // so the older conflict is settled and nothing is left waiting.
  await drag(page, 3, 1);
  await expect.poll(async () => (await plan()).at(-1)).toContain('13:45');
  await expect(page.locator('#usWaiting')).toBeHidden();
});

test('a job that the user holds as a colleague’s move arrives goes on from where they have seen it', async ({
  page,
  company,
}) => {
  const { crew, changeCrew, move } = await openTogether(page, company.port);
  await move(crew.events[2], '12:00', '13:15');
  // The added member has nothing to do with the move. It gives the screen a visible sign, the
  // "(+2)", that the colleague's state has arrived while the job is held.
  await changeCrew({ team_members: [AMIR, ...crew.members.map(({ id }) => id)] });
  const at = await middleOf(eventsOf(page).nth(2));
  await page.mouse.move(...at);
  await page.mouse.down();
  // the press also brings the user back to this window
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect(page.locator('.team-cell').first()).toContainText('(+2)');
  // The load must not replace the held event, or the drag would end under the user's hand.
  await expect(eventsOf(page).nth(2)).toHaveClass(/_active/);
  await page.mouse.move(...down(at, 1), { steps: 5 });
  await page.mouse.up();
  // One step from 13:00, where the user took hold of the job, is 01:15 PM. Counted from the
  // colleague's 12:00 it would be 12:15 PM, a time the user never aimed at.
  await expect(question(page).getByRole('radio', { name: /^yours 01:15 PM/ })).toBeChecked();
});

test('a crew and its notes keep what two people change', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const { crew, changeCrew, now, marcus, team_id } = await openTogether(page, company.port);
  const people = crew.members.map(({ id }) => id);
  const note = (team_note: string, hidden_team_note: string) =>
    marcus.ask('/schedule/save_team_note', { team_id, team_note, hidden_team_note });
  const editor = page.getByRole('dialog', { name: 'Edit Crew' });
  const recolour = async (color: string) => {
    await editor.getByRole('button', { name: 'Color' }).click();
    await editor.getByRole('button', { name: color }).click();
    await editor.getByRole('button', { name: 'Save' }).click();
    await expect(editor).toHaveCount(0);
  };
  const edit = async () => {
    await page.locator('.team-cell').first().click();
    await page.getByRole('button', { name: 'Edit team' }).click();
    await expect(editor).toBeVisible();
  };

  // what came before it is opened, and what comes meanwhile
  await note('Gate code 4711', 'Pay day');
  await edit();
  // The colleague wrote this after the schedule was opened, so the editor has to show the state of
  // the server and not that of the page.
  await expect(editor.getByLabel('Team note', { exact: true })).toHaveValue('Gate code 4711');
  // Now the editor is open and out of date in both members and note. The user changes just the
  // colour, so the save must leave the other two as the colleague has them.
  await changeCrew({ team_members: [AMIR, ...people], team_note: 'Gate code 4712' });
  await recolour('#ff5cbf');
  const changed = { team_color: '#ff5cbf', team_note: 'Gate code 4712' };
  const members = [AMIR, ...people].map((id) => ({ id }));
  expect(await now()).toMatchObject({ ...changed, members });
  await expect(page.locator('.team-cell').first()).toContainText('(+2)');

  await page.locator('#scheduleNotes').click();
  const field = page.getByLabel('Team note', { exact: true }).first();
  await note('Gate code 4712\nMind the dog', 'Pay day is Friday');
  await field.fill('Gate code 4712\nLong ladder');
  const both = 'Gate code 4712\nMind the dog\nLong ladder';
  // The hidden note is saved as `hidden_team_note` but read back as `team_hidden_note`. It must
  // stay the colleague's, as the user wrote in the other field.
  const notes = { team_note: both, team_hidden_note: 'Pay day is Friday' };
  await expect.poll(now).toMatchObject(notes);
  // the user is still typing
  await field.press('End');
  await page.keyboard.type(' and rope');
  // The field doesn't take in the colleague's line while the user types; the server has it all the
  // same. The next save must therefore be compared with what the field was based on, or the
  // missing line would look deleted.
  await expect(field).toHaveValue('Gate code 4712\nLong ladder and rope');
  const longer = both.replace('ladder', 'ladder and rope');
  await expect.poll(now).toMatchObject({ team_note: longer });
  await page.locator('#scheduleNotes').click();
  await expect(page.locator('.team-note').first()).toContainText('Mind the dog');

  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await edit();
  await recolour('#99eb22');
  // The whole crew was queued with the new colour, but only the colour is the user's change. The
  // smaller crew and the new note must both stand once it is sent.
  await changeCrew({ team_members: [people[0]], team_note: 'Late start' });
  await goOnline(context);
  const late = { team_color: '#99eb22', team_note: 'Late start', members: [{ id: people[0] }] };
  await expect.poll(now).toMatchObject(late);
});

test("an open schedule shows a colleague's change by itself", async ({ page, company }) => {
  const { day, crew, move } = await openTogether(page, company.port);
  // the screen has to be opened with this clock
  await page.clock.install();
  await eventsOf(page).first().locator('.event-time').click();
  await expect(page.getByText('Services for')).toBeVisible();
  // Leaving the schedule for a job and coming back opens the screen again, now with timers that
  // belong to the installed clock.
  await page.goBack();
  const [first, second] = crew.events;
  const plan = page.locator('.plan');
  await plan.evaluate((it) => it.scrollTo(40, 60));
  await move(first, '07:00', '08:00');
  // One minute and one second, just enough for a refresh that is due after a minute. The view must
  // not jump, so the scroll position is compared afterwards.
  await page.clock.fastForward('01:01');
  await expectTimes(eventsOf(page).first(), ['07:00 - 08:00']);
  expect(await plan.evaluate((it) => [it.scrollLeft, it.scrollTop])).toEqual([40, 60]);

  // an event that the user has selected stays so
  const at = await middleOf(eventsOf(page).nth(1));
  // A press without a move selects the event and leaves its time alone, so the new times below can
  // come from nobody but the colleague.
  await dragByMouse(page, at, at);
  await move(second, '09:30', '11:00');
  await page.clock.fastForward('01:01');
  await expectTimes(eventsOf(page).nth(1), ['09:30 - 11:00']);
  await expect(eventsOf(page).nth(1)).toHaveClass(/_active/);

  // the next morning, "Today" is another day
  await page.clock.fastForward('24:00:00');
  // A day later, coming back to the window has to load the new date. The distance is counted from
  // the day first shown, so the test works on any date.
  const next = await dayAfter(page, () =>
    page.evaluate(() => window.dispatchEvent(new Event('focus'))),
  );
  expect(Date.parse(next.day) - Date.parse(day)).toBe(24 * 3600_000);

  // also for a computer that finds the network later than its user
  await page.context().setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await page.clock.fastForward('24:00:00');
  // Here the page gets no focus event; the return of the network alone has to bring the new day.
  const last = await dayAfter(page, () => page.context().setOffline(false));
  expect(Date.parse(last.day) - Date.parse(day)).toBe(48 * 3600_000);

  // and for whoever comes back to it from another screen
  await stepTo(page, '/estimator/dashboard');
  await expect(page.locator('crew-column')).toHaveCount(0);
  await page.clock.fastForward('24:00:00');
  const reopened = await dayAfter(page, () => stepTo(page, '/estimator/schedule'));
  expect(Date.parse(reopened.day) - Date.parse(day)).toBe(72 * 3600_000);
});

test('who books a time that a colleague has just taken, or deletes a job that they have moved, is asked first', async ({
  page,
  company,
}) => {
  const { marcus, team_id, day, crew, move, plan } = await openTogether(page, company.port);
  // Books one line of a work order as the colleague, without the checks that the screen makes for
  // the user.
  const book = (from: string, to: string) => {
    const services = [{ workorder_id: 60014, estimate_service_id: 40046 }];
    const times = { start_date: `${day} ${from}`, end_date: `${day} ${to}` };
    return marcus.ask('/schedule/event/create', { team_id, wo_id: 60014, ...times, services });
  };
  await page.goto(
    `/estimator/workorder/appointment?team_id=${team_id}&date=${day}&workorder_id=60014&select_services=40046&start_time=12:00`,
  );
  await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).toBeChecked();
  // The form is already filled in for 12:00, so the colleague takes the time after the user has
  // seen it free.
  await book('12:00', '12:30');
  const save = page.getByRole('button', { name: 'Save', exact: true });
  await save.click();
  const taken = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(taken).toContainText('Job 20018-W, 12:00 PM - 12:30 PM');
  await taken.getByRole('button', { name: 'Cancel' }).click();
  // the user sees what is there now
  const rows = page.locator('.appointment-events .row');
  // Two rows begin at 12:00 PM: the colleague's job and the one that the user is about to book.
  // Cancelling has loaded the day but kept the form.
  await expect(rows.filter({ hasText: '12:00 PM - ' })).toHaveCount(2);

  await move(crew.events[3], '15:00', '16:00');
  const remove = async () => {
    await rows.last().getByRole('button', { name: 'Menu' }).click();
    await page.getByRole('button', { name: 'Delete' }).click();
    await answer(page, 'Yes');
  };
  await remove();
  await expect(taken).toContainText(/Delete job.*03:00 PM - 04:00 PM/s);
  await taken.getByRole('button', { name: 'Cancel' }).click();
  await expect(rows.last()).toContainText('03:00 PM - 04:00 PM');
  // Four jobs from the start and the colleague's booking make five, so neither the cancelled
  // booking nor the cancelled deletion went through.
  expect(await plan()).toHaveLength(5);
  const diego = await new Office(company.port, 'diego.ramos').signIn();
  // The user has now seen the new time, but not that the crew has set out. This second change
  // needs a question of its own.
  await diego.ask(`/jobs/ride/${crew.events[3].id}`, {});
  await remove();
  await expect(taken).toContainText('On my way');
  await taken.getByRole('button', { name: 'Go on all the same' }).click();
  await expect.poll(plan).toHaveLength(4);
});

test('who has a day open while their own work is sent is asked about what they can’t see there yet', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const { team_id, day, crew, move, plan } = await openTogether(page, company.port);
  const last = crew.events[3];
  await page.goto(
    `/estimator/workorder/appointment?team_id=${team_id}&date=${day}&event_id=${last.id}`,
  );
  const notes = page.getByLabel('Crew notes');
  await expect(notes).toBeVisible();
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  await notes.fill('Gate code 4712');
  await expect(page.locator('#usWaiting')).toBeVisible();
  // The user's note is still on the device when the job moves. Sending the note brings an answer
  // from the server, but this must not count as if the user had seen the new time.
  await move(last, '15:00', '16:00');
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toBeHidden();
  await settled(page);
  await page.locator('.appointment-events ._active').getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await answer(page, 'Yes');
  const moved = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(moved).toContainText('03:00 PM - 04:00 PM');
  await moved.getByRole('button', { name: 'Cancel' }).click();
  expect(await plan()).toHaveLength(4);
});

test('who moves a job that another crew has by now, or deletes a crew that a colleague has filled, is asked first', async ({
  page,
  company,
}) => {
  const { marcus, team_id, day, crew, move, plan } = await openTogether(page, company.port);
  const teams = async () =>
    (await marcus.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`)).teams;
  // The colleague gives the job to the second crew and changes its time as well, while the first
  // crew's column still shows it at 14:45.
  await move(crew.events[3], '16:15', '17:00', { team_id: (await teams())[1]!.team_id });
  await drag(page, 3, 1);
  await expect(question(page)).toContainText(
    /03:00 PM - 04:45 PM, .*Diego Ramos.*04:15 PM - 05:00 PM, .*Tomasz Wolny/s,
  );
  // No choice is made, so the user's version applies: the job returns to the first crew, at 15:00.
  await question(page).getByRole('button', { name: 'Save' }).click();
  await expect.poll(async () => (await plan()).at(-1)).toContain('15:00');

  await marcus.ask('/schedule/team/create', { team_date: day, team_crew_id: 1 });
  // while the answer to a change is on its way, coming back loads nothing
  await expect(async () => {
    await page.evaluate(() => window.dispatchEvent(new Event('focus')));
    await expect(page.locator('.team-cell')).toHaveCount(4, { timeout: 2000 });
  }).toPass();
  const remove = async () => {
    await page.locator('.team-cell').last().click();
    await page.getByRole('button', { name: 'Delete' }).click();
    await answer(page, 'Yes');
  };
  const filled = (await teams()).at(-1)!.team_id;
  // The tests below delete the last crew, so this makes sure that it isn't the one with the jobs.
  expect(filled).not.toBe(team_id);
  const people = { team_members: [AMIR], team_members_assoc: [{ user_id: AMIR, weight: 0 }] };
  // The screen shows the new crew as empty, and the colleague puts somebody in before the user
  // deletes it.
  await marcus.ask('/schedule/team/update', { team_id: filled, team_crew_id: 1, ...people });
  await remove();
  const changed = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(changed).toContainText('Amir');
  await changed.getByRole('button', { name: 'Cancel' }).click();
  expect(await teams()).toHaveLength(4);
  await expect(page.locator('.team-cell').last()).toContainText('(+1)');
  // The user has seen the member by now, so the same deletion goes through without a second
  // question and leaves three crews.
  await remove();
  await expect.poll(async () => (await teams()).length).toBe(3);
});

test('who moves a job over one that a colleague has just put there is asked, at once and after flight mode', async ({
  page,
  context,
  company,
  appUrl,
}) => {
  const { crew, move, plan } = await openTogether(page, company.port);
  const [, , , last] = crew.events;
  const changed = page.getByRole('dialog', { name: /changed since you saw it/ });
  // Olivia's screen still shows 12:00 to 13:00 free
  await move(last, '12:00', '12:45');
  // The second job moves to 10:00 - 12:15 and so runs 15 minutes into the job that now starts at
  // 12:00. The user moved a different job than the colleague, but the two meet.
  await drag(page, 1, 1);
  await expect(changed).toContainText(
    /Job \d+-W, .*10:00 AM - 12:15 PM.*Job \d+-W, 12:00 PM - 12:45 PM/s,
  );
  await changed.getByRole('button', { name: 'Cancel' }).click();
  await expectTimes(eventsOf(page), [
    '07:30 - 09:15',
    '09:45 - 12:00',
    '12:00 - 12:45',
    '01:00 - 02:15',
  ]);

  // beside it there is no question, although it was moved since; nor after the user has seen it
  await drag(page, 0, 1);
  await expect.poll(async () => (await plan())[0]).toContain('07:45');
  await goOffline(context, appUrl);
  await expect(offlineNote(page)).toBeVisible();
  // The colleague's job now stands third, so index 3 is the one from 13:00. It goes to 13:15 -
  // 14:30, free as far as the user can see.
  await drag(page, 3, 1);
  // At 14:15 the job overlaps the last 15 minutes of the waiting move, which can come to light
  // only when that move is sent.
  await move(last, '14:15', '15:00');
  await goOnline(context);
  await page.getByRole('button', { name: 'Not saved 1' }).click();
  await expect(page.getByText(/01:15 PM - 02:30 PM: .*now .*02:15 PM - 03:00 PM/)).toBeVisible();
  await page.getByRole('button', { name: 'What counts?' }).click();
  await changed.getByRole('button', { name: 'Go on all the same' }).click();
  await expect.poll(async () => (await plan()).join()).toContain('13:15');
});

test('who books work that was declined or put off meanwhile is asked, and then sees its lines as they are', async ({
  page,
  company,
}) => {
  const { marcus, day, team_id, plan } = await openTogether(page, company.port);
  await page.goto(
    `/estimator/workorder/appointment?team_id=${team_id}&date=${day}&workorder_id=60014&select_services=40046&start_time=12:00`,
  );
  const line = page.getByRole('checkbox', { name: 'Hedge trimming' });
  await expect(line).toBeChecked();
  // The page must have finished loading before the colleague acts, or it might already show the
  // new status and have nothing to ask.
  await settled(page);
  await marcus.ask('/estimatesservices/update_status', {
    estimates_services_id: 40046,
    estimates_services_status_id: 1,
  });
  await marcus.ask('/workorders/update_status', { workorder_id: 60014, workorder_status_id: 4 });
  // The plan is read after the colleague's changes and before the save, so the comparison at the
  // end shows that a cancelled booking adds nothing.
  const planned = await plan();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  const changed = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(changed).toContainText(/Hedge trimming.*New.*Declined/s);
  await expect(changed).toContainText('Workorder status');
  await changed.getByRole('button', { name: 'Cancel' }).click();
  // Cancelling also brings the form up to date: the declined line can't be picked any more and has
  // lost its check mark.
  await expect(line).toBeDisabled();
  await expect(line).not.toBeChecked();
  expect(await plan()).toEqual(planned);
});

test('who books a job again that a colleague has deleted since its answer was lost has it in the plan', async ({
  page,
  company,
}) => {
  const { marcus, day, team_id, now, plan } = await openTogether(page, company.port);
  await page.goto(
    `/estimator/workorder/appointment?team_id=${team_id}&date=${day}&workorder_id=60014&select_services=40046&start_time=12:00`,
  );
  await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).toBeChecked();
  await settled(page);
  const before = (await now()).events.map(({ id }) => id);
  const path = '/schedule/event/create';
  let isMade = false;
  await page.route(`**${path}`, async (route) => {
    // The first request does reach the server, but its answer is thrown away below. The server has
    // the job, while the page has to treat it as not saved.
    if (!isMade) await route.fetch({ url: `http://127.0.0.1:${company.port}/app${path}` });
    // Repeats by the page are cut off without being passed on, so the server sees the booking
    // once.
    isMade = true;
    await route.abort();
  });
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(page.locator('#usWaiting')).toContainText('1');
  // The page never learned the id of the new job, so it is found as the one that wasn't in the
  // plan before.
  const made = (await now()).events.find(({ id }) => !before.includes(id))!;
  await marcus.ask('/schedule/event/delete', { id: made.id });
  // Another work order takes the same time, so the repeated booking meets both a deleted job and a
  // taken place.
  await marcus.ask(path, {
    ...{ date: day, team_id, wo_id: 60015 },
    ...{ start_date: `${day} 12:00`, end_date: `${day} 12:45` },
    services: [{ workorder_id: 60015, estimate_service_id: 40055 }],
  });
  // a repeat that is under way has read the plan from before
  await settled(page);
  await page.unroute(`**${path}`);
  await page.getByRole('button', { name: 'Not saved 1' }).click();
  await page.getByRole('button', { name: 'What counts?' }).click();
  await page.getByRole('button', { name: 'Go on all the same' }).click();
  // The start alone would also fit the colleague's job, which is at 12:00 too. The line id 40046
  // shows that it is the user's, made anew and not taken for the one already deleted.
  await expect.poll(async () => (await plan()).join()).toContain('12:00 40046');
});

test('who adds a line to a planned job that was declined meanwhile is asked', async ({
  page,
  company,
}) => {
  const { marcus, day } = await openTogether(page, company.port);
  const { teams } = await marcus.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
  const events = teams.flatMap((team) => team.events);
  const { id, event_team_id } = events.find(({ event_wo_id }) => event_wo_id === 60014)!;
  // The job is cut down to its other line first, so that "Hedge trimming" is free for the user to
  // add.
  await marcus.ask('/schedule/event/update', [{ id, services: [40047] }]);
  await page.goto(
    `/estimator/workorder/appointment?team_id=${event_team_id}&date=${day}&event_id=${id}`,
  );
  const line = page.getByRole('checkbox', { name: 'Hedge trimming' });
  await expect(line).not.toBeChecked();
  await settled(page);
  await marcus.ask('/estimatesservices/update_status', {
    estimates_services_id: 40046,
    estimates_services_status_id: 1,
  });
  // The screen still has the old status, so the line can be checked although it has been declined
  // on the server.
  await line.check();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  const changed = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(changed).toContainText(/Hedge trimming.*New.*Declined/s);
  await changed.getByRole('button', { name: 'Go on all the same' }).click();
  await expect(changed).toBeHidden();
  // The user has decided to go on, so the save is carried out and leads back to the schedule.
  await expect(page).toHaveURL(/crew-schedule|schedule/);
});

test('who books lines that a colleague has planned for another day since is asked, but not who splits them on purpose', async ({
  page,
  company,
}) => {
  const { marcus, day, team_id, plan } = await openTogether(page, company.port);
  const tomorrow = new Date(Date.parse(day) + 24 * 3600_000).toISOString().slice(0, 10);
  const { teams } = await marcus.get<{ teams: Team[] }>(`/schedule/teams/get/${tomorrow}`);
  // The same line goes to a crew of the next day. The user's own day stays as it is, so the
  // question can't come from a taken time.
  const book = (from: string, to: string) =>
    marcus.ask('/schedule/event/create', {
      ...{ date: tomorrow, team_id: teams[0]!.team_id, wo_id: 60014 },
      ...{ start_date: `${tomorrow} ${from}`, end_date: `${tomorrow} ${to}` },
      services: [{ workorder_id: 60014, estimate_service_id: 40046 }],
    });
  const open = async () => {
    await page.goto(
      `/estimator/workorder/appointment?team_id=${team_id}&date=${day}&workorder_id=60014&select_services=40046&start_time=12:00`,
    );
    await expect(page.getByRole('checkbox', { name: 'Hedge trimming' })).toBeChecked();
    await settled(page); // the user has seen what is planned
  };
  const save = () => page.getByRole('button', { name: 'Save', exact: true }).click();
  await open();
  await book('16:00', '17:00');
  await save();
  const planned = page.getByRole('dialog', { name: /changed since you saw it/ });
  await expect(planned).toContainText(/Job 20018-W, .*04:00 PM - 05:00 PM/);
  await planned.getByRole('button', { name: 'Cancel' }).click();
  await settled(page); // the device has given up the booking
  // The first crew still has its four jobs: the cancelled booking was neither sent nor left to be
  // sent later.
  expect(await plan()).toHaveLength(4);
  // now the user knows, as the screen shows it
  await open();
  // The form was opened anew and lists the colleague's job. The lines are still planned twice, but
  // the user can see it, so this time the save must go through without a question.
  await expect(page.locator('workorder-jobs')).toContainText('04:00 PM - 05:00 PM');
  await save();
  await expect.poll(plan).toHaveLength(5);
  await expect(planned).toHaveCount(0);
});
