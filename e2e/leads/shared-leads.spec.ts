/*
 * Browser tests of two people changing one lead: Olivia works in the page, while Marcus sends his
 * changes straight to the server. In the tests of forms, hers is opened first, he saves in
 * between, and only then is her change applied, at once or from the queue after a time without
 * network. Changes to different fields must both survive, and a clash over the same field brings
 * up a dialog that asks what counts. Outcomes are read from the page and from the lead that the
 * server returns.
 */
import type { Page } from '@playwright/test';
import type { Lead } from '../../server/leads/records.ts';
import { expect, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

const choose = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).click();

async function addSource(page: Page): Promise<void> {
  await page.getByRole('combobox', { name: 'Referred by' }).click();
  await page.getByRole('option', { name: 'Website' }).click();
}

/** Applies a dialog without network, and waits until it has closed because the change is queued. */
async function applyOffline(page: Page): Promise<void> {
  // This cuts off the browser context alone. The colleague's requests don't come from it, so he
  // can still save while the page is offline.
  await page.context().setOffline(true);
  await choose(page, 'Apply');
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

const menuInList = (page: Page, client: string) =>
  page.locator('#leadList .lead').filter({ hasText: client }).getByRole('button', { name: 'Menu' });

/** Signs in a colleague, who changes leads at a desk. */
async function atDesk(port: number) {
  const marcus = await new Office(port, 'marcus.lind').signIn();
  return {
    // Only the fields given here are sent along with the id. The contact is written as
    // lead_contact_id but read back as the object lead_contact, hence the addition to the type.
    change: (lead_id: number, change: Partial<Lead> & { lead_contact_id?: number }) =>
      marcus.ask('/leads/update_lead', { lead_id, ...change }),
    saved: async (id: number) =>
      (await marcus.get<{ data: { lead: Lead } }>(`/leads/fetch/${id}`)).data.lead,
  };
}

/**
 * Neither field is the one that addSource sets, so the two changes don't clash. The same object
 * serves as the change that is sent and as the result that is expected.
 */
const taken = { lead_priority: 'Emergency', lead_estimator: 2 } as const;

test('a source is added in the list while a colleague takes the lead over as an emergency', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company.port);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  const edit = async (client: string) => {
    await menuInList(page, client).click();
    await choose(page, 'Edit');
    await addSource(page);
  };

  // The dialog has to be open before the colleague saves, so that it still holds the old priority
  // and estimator when Apply is pressed.
  await edit('Tobias Lindqvist');
  await marcus.change(20071, taken);
  await choose(page, 'Apply');
  // the list is that of Olivia's leads
  await expect(menuInList(page, 'Tobias Lindqvist')).toBeHidden();
  // Website is stored as 1. Had the whole form been written back, the colleague's two fields would
  // have been lost here.
  expect(await marcus.saved(20071)).toMatchObject({ ...taken, lead_reffered_by: 1 });

  await edit('Piotr Zielinski');
  await applyOffline(page);
  // He saves while her change waits in the queue, so the queued change reaches a lead that is
  // newer than the one it was made on.
  await marcus.change(20066, taken);
  await page.context().setOffline(false);
  // The queue is sent some time after the network returns, so the server is asked until the change
  // is there.
  await expect.poll(() => marcus.saved(20066)).toMatchObject({ ...taken, lead_reffered_by: 1 });
  await expect(menuInList(page, 'Piotr Zielinski')).toBeHidden();
});

test("the same in the project's tab, which then shows what both have changed", async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company.port);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/lead/20071');
  const edit = async () => {
    await page.locator('#leadMenu').click();
    await choose(page, 'Edit');
  };

  await edit();
  await addSource(page);
  await marcus.change(20071, taken);
  await choose(page, 'Apply');
  await expect(page.locator('#leadReference')).toHaveText('Website');
  await expect(page.locator('#leadEstimator')).toContainText('Marcus Lind');
  await expect(page.locator('lead-priority')).toHaveText('Emergency');

  await edit();
  await page.getByLabel('Lead description').fill('Two maples\nMind the wires');
  await applyOffline(page);
  // The form was opened with the priority Emergency and changed only the description. Sending the
  // queue must not bring Emergency back.
  await marcus.change(20071, { lead_priority: 'Priority' });
  await page.context().setOffline(false);
  await expect(page.locator('lead-priority')).toHaveText('Priority');
  await expect(page.getByText('Mind the wires')).toBeVisible();
  // The estimator is still the one from the first round, as neither of the later changes touched
  // it.
  expect(await marcus.saved(20071)).toMatchObject({ lead_priority: 'Priority', lead_estimator: 2 });
});

test("another contact in the project's card takes the place of a colleague's choice only if the user says so", async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company.port);
  await signIn(page, 'olivia.hart');
  const card = page.locator('client-info');
  const chosen = card.getByRole('combobox');
  // a later answer would show what the colleague has changed, and there would be nothing to ask
  const openWith = async (name: string) => {
    await page.goto('/estimator/client/project/lead/20001', { waitUntil: 'networkidle' });
    await card.getByRole('button', { name: 'Details' }).click();
    await expect(chosen).toContainText(name);
  };
  await openWith('Priya Raman');
  // The others are found by counting on from her id: were it 40, Gordon would be 41, Mei 42 and
  // Luc 43.
  const priya = (await marcus.saved(20001)).lead_contact!;
  // the contacts of a client have ids in their order
  const [gordon, mei, luc] = [1, 2, 3].map((place) => priya.cc_id + place);
  await marcus.change(20001, { lead_contact_id: mei });

  // Inside this test the name hides the helper that presses a button; here it picks an option of
  // the card's combobox.
  const choose = async (name: string) => {
    await chosen.click();
    await page.getByRole('option', { name }).click();
  };
  const question = page.getByRole('dialog').filter({ hasText: 'What counts?' });
  const decide = async (answer: RegExp) => {
    await question.getByRole('radio', { name: answer }).check();
    await question.getByRole('button', { name: 'Save' }).click();
  };
  // whoever changes nothing still sees whom to call now
  await choose('Luc Fortier');
  // Cancel gives up Luc and leaves the colleague's choice, Mei, although the page had been loaded
  // with Priya.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(chosen).toContainText('Mei Tanaka');

  // Loading again makes Mei the known contact, so that the next change by the colleague is a new
  // clash.
  await openWith('Mei Tanaka');
  await marcus.change(20001, { lead_contact_id: gordon });
  await choose('Luc Fortier');
  await decide(/saved meanwhile Gordon/);
  await expect(chosen).toContainText('Gordon');
  // Gordon was on the server before the question came up, so a single look is enough.
  expect((await marcus.saved(20001)).lead_contact!.cc_id).toBe(gordon);

  await openWith('Gordon');
  await marcus.change(20001, { lead_contact_id: mei });
  await choose('Luc Fortier');
  await decide(/yours Luc Fortier/);
  await expect(chosen).toContainText('Luc Fortier');
  // The card may show Luc before the server has him, so this is polled.
  await expect.poll(async () => (await marcus.saved(20001)).lead_contact!.cc_id).toBe(luc);
});

test('whoever changes the same as a colleague decides what counts, and loses nothing', async ({
  page,
  company,
}) => {
  const marcus = await atDesk(company.port);
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/lead/20071');
  await page.locator('#leadMenu').click();
  await choose(page, 'Edit');
  await addSource(page);
  // Priority is changed on both sides, the source only here and the estimator only by the
  // colleague.
  await page.getByRole('radio', { name: 'Priority' }).check();
  await marcus.change(20071, taken);

  const question = page.getByRole('dialog').filter({ hasText: 'What counts?' });
  const ask = async () => {
    await choose(page, 'Apply');
    // Two radios are one question with two answers: only the priority clashes, so nothing else is
    // asked.
    await expect(question.getByRole('radio')).toHaveCount(2);
  };
  await ask();
  await page.keyboard.press('Escape');
  await expect(question).toHaveCount(0);
  await ask();
  // a tap beside it, which counts once it can't belong to the one before
  await expect(async () => {
    await page.mouse.click(20, 20);
    // The short timeout lets a tap that came too early fail quickly and be repeated.
    await expect(question).toHaveCount(0, { timeout: 500 });
  }).toPass();
  await expect(page.getByRole('combobox', { name: 'Referred by' })).toHaveText('Website');
  // Leaving the question sends nothing, not even the source, which no one disputes; the form keeps
  // it for the next try.
  expect(await marcus.saved(20071)).toMatchObject({ ...taken, lead_reffered_by: null });

  await ask();
  await question.getByRole('radio', { name: 'Saved meanwhile Emergency' }).check();
  await choose(page, 'Save');
  // Giving way on the priority must not cost the source that was chosen in the same form.
  await expect(page.locator('#leadReference')).toHaveText('Website');
  await expect(page.locator('lead-priority')).toHaveText('Emergency');

  // after a time without network the list of what waits asks the same
  await page.locator('#leadMenu').click();
  await choose(page, 'Edit');
  await page.getByRole('radio', { name: 'Regular' }).check();
  await applyOffline(page);
  await marcus.change(20071, { lead_priority: 'Priority' });
  await page.context().setOffline(false);
  await page.locator('#usWaiting').click();
  await expect(page.getByText('Priority: yours Regular, saved meanwhile Priority.')).toBeVisible();
  // The second click of the pair must not open a second dialog.
  await page.getByRole('button', { name: 'What counts?' }).dblclick();
  await expect(question).toHaveCount(1);
  // No radio is touched, yet Regular is what gets saved: the user's own value is the one already
  // selected.
  await choose(page, 'Save');
  await expect(page.locator('#usWaiting')).toBeHidden();
  expect(await marcus.saved(20071)).toMatchObject({ lead_priority: 'Regular', lead_estimator: 2 });
});
