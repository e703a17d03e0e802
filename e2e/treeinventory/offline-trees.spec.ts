/*
 * Checks what becomes of tree records that are made or changed offline while a colleague changes
 * the same project on the server. Each test opens the project as one user, cuts the network and
 * edits; all but the last then act as the colleague through `Office`, which talks to the server
 * apart from the page. After the network returns, `#usWaiting` tells how many entries were not
 * saved, or disappears once nothing is left. The server's list of trees is then compared with what
 * both users did, except in the last test, which looks at the page alone.
 */
import type { Page } from '@playwright/test';
import type { Tree, TreeInventoryData } from '../../server/treeinventory/records.ts';
import { answer, expect, expectTold, signIn, test } from '../fixtures.ts';
import { add, goOffline, goOnline, photo } from '../media/strip.ts';
import { Office } from '../office.ts';

/**
 * Matches a part of the text, so 7 would also find Tree #70: a number asked for must not begin
 * another one in the list.
 */
const row = (page: Page, number: number) =>
  page.locator('#treeList .tree-row', { hasText: `Tree #${number}` });

async function openProject(page: Page): Promise<void> {
  await page.goto('/estimator/client/profile/10026');
  await page.locator('#clientMenu').click();
  await page.locator('.popmenu').getByText('Tree inventory').click();
  await page.locator('#treeInventoryList .tree-open').click();
  await expect(row(page, 1)).toBeVisible();
}

/**
 * Fills the fields by their labels and waits until the form has gone, so it suits only a save that
 * is accepted. Where a refusal is expected, the tests click `#treeSave` themselves.
 */
async function save(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(fields)) await page.getByLabel(name).fill(text);
  await page.locator('#treeSave').click();
  await expect(page.locator('#treeSave')).toHaveCount(0);
}

test('trees are recorded and changed where there is no network, beside what a colleague does meanwhile', async ({
  page: first,
  context,
  appUrl,
  companyPort,
}) => {
  let page = first;
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  // Reads the trees through the colleague's session, so it shows what the server holds and not
  // what the page believes.
  const trees = async () => {
    const path = '/Treeinventory/fetch/10026';
    const { data } = await marcus.get<{ data: TreeInventoryData }>(path);
    return data.client.schemes[0]!.points;
  };
  // Sends the tree as it now is on the server, with the changes laid over it. With `ti_id`
  // undefined it adds a copy instead of changing the tree.
  const change = async (place: number, changes: Partial<Tree>) => {
    const { work_types: _, ...tree } = { ...(await trees())[place]!, ...changes };
    await marcus.ask('/treeinventory/save', tree);
  };
  await signIn(page, 'olivia.hart');
  await openProject(page);
  await goOffline(context, appUrl);
  await page.locator('#treeAdd').click();
  await add(page.locator('wnform'), await photo(page, 'nest.jpg'));
  // the server would refuse this number once the network is back
  await page.getByLabel('Tree #').fill('5');
  // Tree #5 is already in the project, and that is found without the server. The form stays open,
  // so the next save corrects the number in it.
  await page.locator('#treeSave').click();
  await expectTold(page, 'a tree with this number already: 5');
  await save(page, { 'Tree #': '70', Cost: '120' });
  await expect(row(page, 70)).toContainText('Waiting to be sent');
  await expect(row(page, 70).locator('img')).toBeVisible();
  await page.locator('#treeAdd').click();
  // The form proposes the number after the highest, counting trees that are still waiting. This
  // one is left as proposed, which matters when the number turns out to be taken.
  await expect(page.getByLabel('Tree #')).toHaveValue('71');
  await save(page, { Cost: '60' });

  // A new page has none of the old one's memory, so the waiting trees have to come from what was
  // stored on the device.
  await page.close();
  page = await context.newPage();
  await openProject(page);
  await row(page, 70).locator('.tree-open').click();
  await save(page, { Cost: '130' });
  await row(page, 5).locator('.tree-open').click();
  await save(page, { Note: 'Ivy' });
  // Two new trees and the change of Tree #5. The second edit of Tree #70 joins the entry that was
  // already waiting and doesn't add a fourth.
  await expect(page.locator('#usWaiting')).toContainText('3');

  // Place 4 is Tree #5. The colleague changes its cost and the user offline its note, so both
  // changes should survive.
  await change(4, { ti_cost: 900 });
  // Takes both numbers of the waiting trees, so that each of them meets a conflict once it is
  // sent.
  for (const ti_tree_number of ['70', '71']) await change(0, { ti_id: undefined, ti_tree_number });
  await goOnline(context);
  // The one left is Tree #70, whose number was typed. The proposed 71 gives way to 72 by itself.
  await expect(page.locator('#usWaiting')).toHaveText('Not saved 1', { timeout: 60_000 });
  await expect(row(page, 5)).toContainText('$ 900.00');
  // of the two numbers that Marcus has used, only one was typed here
  await expect(page.getByText('#71 → #72')).toBeVisible();
  await expect(row(page, 72)).toContainText('$ 60.00');
  // No estimate can be made of the project while one of its trees is not saved.
  await page.locator('#treeEstimate').click();
  await expectTold(page, 'Not saved: Tree #70');
  // the phone may have been in a pocket until the app restarted
  await page.goto('/estimator/agenda');
  // The app has been loaded anew, yet the notice of the changed number is still there until it is
  // closed.
  const told = page.locator('.qix-alert', { hasText: '#71 → #72' });
  await told.getByRole('button', { name: 'Close' }).click();
  await expect(told).toHaveCount(0);
  await page.locator('#usWaiting').click();
  await expect(page.getByRole('dialog')).toContainText('a tree with the number 70 already');
  // The refused entry has kept its latest cost, 130 and not 120, and its photo.
  await page.getByRole('button', { name: 'Details Tree #70' }).click();
  const details = page.getByRole('dialog', { name: 'Tree #70' });
  await expect(details).toContainText('$ 130.00');
  await expect(details.locator('#photosRow img')).toBeVisible();
  await details.locator('#closeBtn').click();
  await page.getByRole('button', { name: 'Edit Tree #70' }).click();
  await save(page, { 'Tree #': '8' });
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expect(row(page, 8)).toContainText('$ 130.00');
  // An empty object matches any tree. The first eight are the six of the project and the
  // colleague's two; the sent trees follow in the order in which they were accepted, so 72 comes
  // before 8.
  expect(await trees()).toMatchObject([
    ...[{}, {}, {}, {}, { ti_remark: 'Ivy', ti_cost: 900 }, {}, {}, {}],
    { ti_tree_number: '72', ti_cost: 60 },
    { ti_tree_number: '8', ti_cost: 130, ti_files: [expect.stringContaining('nest')] },
  ]);
});

test('trees whose project was deleted meanwhile are saved in another one', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const projects = async () => {
    const path = '/Treeinventory/fetch/10026';
    return (await marcus.get<{ data: TreeInventoryData }>(path)).data.client.schemes;
  };
  await signIn(page, 'olivia.hart');
  await openProject(page);
  await goOffline(context, appUrl);
  // No number is typed, so the two trees get the proposed 7 and 8.
  for (const Cost of ['120', '60']) {
    await page.locator('#treeAdd').click();
    await add(page.locator('wnform'), await photo(page, 'nest.jpg'));
    await save(page, { Cost });
  }

  // Leaves out the id, the trees and the overlay, so that what remains can be saved as a new,
  // empty project before the old one is deleted.
  const [{ tis_id, points: _, tis_overlay_path: __, ...project }] = await projects();
  await marcus.ask('/treeinventory/save_project', { ...project, tis_name: 'West park' });
  await marcus.ask('/treeinventory/delete_project', { tis_id });
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toHaveText('Not saved 2', { timeout: 60_000 });
  await page.locator('#usWaiting').click();
  await page.getByRole('button', { name: 'Edit Tree #7' }).click();
  // Choosing the project for the first tree settles the second as well: nothing waits afterwards,
  // though only Tree #7 was opened.
  await page.getByRole('button', { name: 'West park' }).click();
  await expect(row(page, 7)).toContainText('$ 120.00');
  await expect(page.locator('#usWaiting')).toBeHidden();
  const photos = [expect.stringContaining('nest')];
  // The new project is now the first in the list. Both trees have kept their numbers and photos.
  expect((await projects())[0]!.points).toMatchObject([
    { ti_tree_number: '7', ti_cost: 120, ti_files: photos },
    { ti_tree_number: '8', ti_cost: 60, ti_files: photos },
  ]);
});

test('a tree that was changed without network and deleted meanwhile can be added again', async ({
  page,
  context,
  appUrl,
  companyPort,
}) => {
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const trees = async () => {
    const path = '/Treeinventory/fetch/10026';
    const { data } = await marcus.get<{ data: TreeInventoryData }>(path);
    return data.client.schemes[0]!.points;
  };
  await signIn(page, 'olivia.hart');
  await openProject(page);
  await goOffline(context, appUrl);
  await row(page, 5).locator('.tree-open').click();
  await add(page.locator('wnform'), await photo(page, 'nest.jpg'));
  await save(page, { Note: 'Ivy' });
  // Place 4 is Tree #5, the one that was just changed offline. The colleague deletes it before the
  // change is sent.
  const { ti_id } = (await trees())[4]!;
  await marcus.ask('/treeinventory/delete', { ti_id });
  await goOnline(context);
  await expect(page.locator('#usWaiting')).toHaveText('Not saved 1', { timeout: 60_000 });
  await page.locator('#usWaiting').click();
  await page.getByRole('button', { name: 'Edit Tree #5' }).click();
  // Saving the refused change brings up a question, as there is no tree left to change; only the
  // answer adds it again.
  await page.locator('#treeSave').click();
  await expect(page.getByText('Add it again')).toBeVisible();
  await answer(page, 'Yes');
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expect(row(page, 5)).toHaveCount(1);
  // After the deletion Tree #6 moves up to place 4, and the tree that was added again stands at
  // the end, with the note and the photo from the offline change.
  expect((await trees()).slice(4)).toMatchObject([
    { ti_tree_number: '6' },
    { ti_tree_number: '5', ti_remark: 'Ivy', ti_files: [expect.stringContaining('nest')] },
  ]);
});

test('a project is copied once all its trees are sent', async ({ page, context, appUrl }) => {
  await signIn(page, 'olivia.hart');
  await openProject(page);
  await goOffline(context, appUrl);
  await page.locator('#treeAdd').click();
  await save(page, { Cost: '120' });
  await expect(page.locator('#treeList')).toContainText('Waiting to be sent');

  // Holds each save back from the server until it is resolved, so the tree is certain to be still
  // waiting when the copy is first tried. The route has to be in place before the network returns.
  const gate = Promise.withResolvers<void>();
  await context.route('**/treeinventory/save', (route) =>
    gate.promise.then(() => route.continue()),
  );
  await page.goBack();
  await goOnline(context);
  const copy = page.locator('#treeInventoryList').getByLabel('Copy');
  // Refused while the save is held back, because a copy made now would lack the waiting tree.
  await copy.click();
  await expectTold(page, 'Earlier changes are still waiting');
  gate.resolve();
  await expect(page.locator('#usWaiting')).toBeHidden();
  const saveCopy = page.locator('#treeProjectSave');
  // the list hears only a moment later that its trees are sent
  await expect(async () => {
    await copy.click();
    await expect(saveCopy).toBeVisible({ timeout: 2000 });
  }).toPass();
  await saveCopy.click();
  await expect(page).toHaveURL(/tree_inventory_scheme/);
  // The copy contains the tree that was recorded offline.
  await expect(page.locator('#treeList')).toContainText('$ 120.00');
});
