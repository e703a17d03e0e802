/*
 * Checks that notes of work orders and crews survive when two people write, a save fails, or the
 * network is away. One person works in the browser while a colleague writes straight to the server
 * through Office, at a moment the test picks. The merge rests on three texts: what the user saw
 * first, what they made of it, and what the server has now. The tests therefore set the first
 * text, let the colleague change it behind the open field, and then read the server to see whose
 * words are there.
 */
import type { Locator } from '@playwright/test';
import type { Team } from '../../server/workorders/records.ts';
import { expect, expectTold, FAULT, settled, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';
import { Office } from '../office.ts';
import { eventsOf, openSchedule } from './schedule-page.ts';

const [lead, workorder] = [20018, 60014];

test('two people who write the notes of a work order keep the words of both', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  // Just the given fields are sent, so a test can change the crew notes and leave the office notes
  // alone.
  const write = (notes: object) =>
    marcus.ask('/workorders/update_notes', { id: workorder, ...notes });
  const saved = () => marcus.get<{ data: { estimate: object } }>(`/workorders/fetch/${workorder}`);
  const edit = async (crew: string) => {
    await page.locator('textarea#crewNotes').fill(crew);
    await page.getByRole('button', { name: 'Apply' }).click();
    await expect(page.locator('textarea#crewNotes')).toBeHidden();
  };
  await write({ estimate_crew_notes: 'Cut the birch' });
  await signIn(page, 'olivia.hart');
  await page.goto(`/estimator/client/project/workorder/${lead}`);
  const open = async () => {
    await page.locator('#woMenu').click();
    await page.getByText('Edit notes').click();
    await expect(page.locator('textarea#crewNotes')).toBeVisible();
  };

  await open();
  // The editor is open with "Cut the birch" and doesn't know of this change. Sending the user's
  // text as it stands would take the "NOT" away, the worst kind of loss in such a note.
  await write({ estimate_crew_notes: 'Do NOT cut the birch', estimate_office_notes: 'Paid' });
  await edit('Cut the birch\nLong ladder');
  const notes = { estimate_crew_notes: 'Do NOT cut the birch\nLong ladder' };
  await expect
    .poll(async () => (await saved()).data.estimate)
    .toMatchObject({ ...notes, estimate_office_notes: 'Paid' });

  await open();
  await expect(page.locator('textarea#crewNotes')).toHaveValue(notes.estimate_crew_notes);
  await page.context().setOffline(true);
  await edit(`${notes.estimate_crew_notes}\nTwo people`);
  await expect(page.locator('#usWaiting')).toContainText('1');
  // While the user's line waits on the device, the colleague puts one on top. The result has the
  // colleague's line first, the shared text in the middle and the user's line last.
  await write({ estimate_crew_notes: `Gate code 4711\n${notes.estimate_crew_notes}` });
  await page.context().setOffline(false);
  await expect
    .poll(async () => (await saved()).data.estimate)
    .toMatchObject({
      estimate_crew_notes: `Gate code 4711\n${notes.estimate_crew_notes}\nTwo people`,
    });
});

test('notes go to the work order that a colleague has made in place of the open one', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/workorder/20037');
  await page.locator('#woMenu').click();
  await page.getByText('Edit notes').click();
  const notes = page.locator('textarea#crewNotes');
  await notes.fill('Gate code 4711');
  // the client hesitates, and confirms again
  for (const status_id of [5, 6])
    await marcus.ask('/estimates/update_status', { estimate_id: 30036, status_id });
  // The failed save makes the page load the project anew. The second press has to wait for that,
  // since the id of the new work order comes with it.
  const loaded = page.waitForResponse('**/project/details/20037');
  await page.getByRole('button', { name: 'Apply' }).click();
  await expectTold(page, 'There is no such work order');
  await loaded;
  await settled(page);
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(notes).toBeHidden();
  const { data } = await marcus.get<{ data: { estimate_crew_notes: string } }>(
    '/estimates/fetch/30036',
  );
  // The text was typed once, before the work order was replaced, and has to outlive both the
  // failure and the reload.
  expect(data.estimate_crew_notes).toBe('Gate code 4711');
});

test('a note whose first save has failed is saved as it stands in its field', async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await marcus.ask('/workorders/update_notes', { id: workorder, estimate_crew_notes: 'Ring.' });
  await signIn(page, 'olivia.hart');
  await openSchedule(page);
  const writeOn = async (note: Locator, path: string, name: string, isTaken = false) => {
    const text = await note.inputValue();
    await page.route(
      path,
      async (route) => {
        const { pathname } = new URL(route.request().url());
        // a server may have a fault after it has saved the note
        if (isTaken) await route.fetch({ url: `http://127.0.0.1:${company.port}${pathname}` });
        await route.fulfill({ status: 500 });
      },
      { times: 1 },
    );
    for (const more of [' Gate code 4711.', ' Mind the dog.']) {
      const answer = page.waitForResponse(path);
      await note.press('ControlOrMeta+End');
      await page.keyboard.type(more);
      const sent = (await answer).request().postDataJSON() as object;
      // The request must carry the whole field and not just the latest addition, otherwise the
      // words of the failed save would be lost.
      expect(sent).toHaveProperty(name, await note.inputValue());
    }
    // Each addition is there exactly once, and no answer has rewritten the field under the user.
    expect(await note.inputValue()).toBe(`${text} Gate code 4711. Mind the dog.`);
  };

  await page.locator('#scheduleNotes').click();
  const ofCrew = page.getByLabel('Team note', { exact: true }).first();
  await writeOn(ofCrew, '**/save_team_note', 'team_note');
  // The second round goes on from the text that the first one has left, which is why the helper
  // reads the field at its start.
  await writeOn(ofCrew, '**/save_team_note', 'team_note', true);
  await page.locator('#scheduleNotes').click();
  await eventsOf(page).nth(2).locator('.event-time').click();
  const ofJob = page.getByLabel('Crew notes');
  await writeOn(ofJob, '**/update_notes', 'estimate_crew_notes');
  await writeOn(ofJob, '**/update_notes', 'estimate_crew_notes', true);
});

test("a crew's note that the server has refused joins what a colleague has written since", async ({
  page,
  company,
}) => {
  const marcus = await new Office(company.port, 'marcus.lind').signIn();
  await signIn(page, 'olivia.hart');
  const { day, teams } = await openSchedule(page);
  const { team_id } = teams[0];
  const path = '**/save_team_note';
  await page.route(path, (route) => route.fulfill(FAULT), { times: 1 });
  await page.locator('#scheduleNotes').click();
  await page.getByLabel('Team note', { exact: true }).first().fill('Gate code 4711');
  await expectTold(page, 'Something went wrong');
  const note = { team_id, team_note: 'Ring', hidden_team_note: '', team_date: day };
  // The colleague writes after the refusal, so the text kept from the user has to be merged with a
  // note that it has never seen.
  await marcus.ask('/schedule/save_team_note', note);
  await stepTo(page, '/estimator/dashboard');
  await expect(page.locator('crew-column')).toHaveCount(0);
  await stepTo(page, '/estimator/schedule');
  const saved = async () => {
    const { teams } = await marcus.get<{ teams: Team[] }>(`/schedule/teams/get/${day}`);
    return teams[0].team_note;
  };
  // Nothing was typed again: coming back to the schedule is enough to send the refused text, below
  // the colleague's.
  await expect.poll(saved).toBe('Ring\nGate code 4711');
});
