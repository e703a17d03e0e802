/*
 * Has two people work on the same project of trees at once. One uses the browser, while a
 * colleague sends requests straight to the server through Office, so his changes reach the page
 * only when it asks the server. The tests let the page hold an older state, have the colleague
 * change the stored one, and then check both what the page shows and what the server keeps. The
 * order matters throughout: a colleague's change made before the page has loaded or opened its
 * form would leave nothing to reconcile.
 */
import type { Tree, TreeInventoryData } from '../../server/treeinventory/records.ts';
import { beAway } from '../device.ts';
import { answer, expect, FAULT, settled, signIn, test } from '../fixtures.ts';
import { coloursOn, fingerOn, openTrees, type Offset } from '../maps/map-page.ts';
import { stepTo } from '../media/documents.ts';
import { Office } from '../office.ts';

// the processor draws the map here, so fewer pixels save much time
test.use({ deviceScaleFactor: 1.5 });

/** The stem of the fifth tree's pin, from the middle of the map. */
const PIN: Offset = [-12, 64];

test('a tree that a colleague deletes while it is being changed can be added again', async ({
  page,
  companyPort,
}) => {
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const trees = async () => {
    const path = '/Treeinventory/fetch/10026';
    const { data } = await marcus.get<{ data: TreeInventoryData }>(path);
    return data.client.schemes[0]!.points;
  };
  await signIn(page, 'olivia.hart');
  await openTrees(page);
  const row = page.locator('#treeList .tree-row', { hasText: 'Tree #5' });
  await row.locator('.tree-open').click();
  await page.getByLabel('Note').fill('Ivy');
  // The form is open and filled in by now, so the deletion hits a tree that the page still holds.
  // Index 4 is the fifth tree, the one in `row`.
  const { ti_id } = (await trees())[4]!;
  await marcus.ask('/treeinventory/delete', { ti_id });
  await page.locator('#treeSave').click();
  await expect(page.getByText('Add it again')).toBeVisible();
  await answer(page, 'Yes');
  await expect(page.locator('#treeSave')).toHaveCount(0);
  await expect(row).toHaveCount(1);
  // The tree that was added again stands at the end of the list, hence `at(-1)`, yet it keeps its
  // number 5 and the note typed before the deletion.
  expect((await trees()).at(-1)).toMatchObject({ ti_tree_number: '5', ti_remark: 'Ivy' });
});

test('two people who change one tree keep what only one of them has changed', async ({
  page,
  companyPort,
}) => {
  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const project = async () => {
    const path = '/Treeinventory/fetch/10026';
    const { data } = await marcus.get<{ data: TreeInventoryData }>(path);
    return data.client.schemes[0]!;
  };
  const tree = async () => (await project()).points[4]!;
  // Reads the stored tree first and lays the changes over it, so the other fields go back as they
  // are. The work types are sent as indexed fields: `[{ tiwt_work_type_id: 4 }]` becomes
  // `work_types[0]` with the value 4.
  const change = async (changes: Partial<Tree>) => {
    const { work_types, ...saved } = { ...(await tree()), ...changes };
    const chosen = work_types.map((it, place) => [`work_types[${place}]`, it.tiwt_work_type_id]);
    await marcus.ask('/treeinventory/save', { ...saved, ...Object.fromEntries(chosen) });
  };
  await signIn(page, 'olivia.hart');
  const map = await openTrees(page);
  await expect.poll(() => coloursOn(map, PIN)).toEqual(['#5d7f2e']);
  const row = page.locator('#treeList .tree-row', { hasText: 'Tree #5' });

  await test.step('a pin that is dragged', async () => {
    const before = await tree();
    const work_types = [{ tiwt_work_type_id: 4 }];
    // The page loaded the tree before this, so the drag below saves from an outdated copy. The
    // colleague's cost, note and work types must survive it.
    await change({ ti_cost: 150, ti_remark: 'Nest', work_types });
    const finger = await fingerOn(map, PIN);
    await finger.rest();
    await finger.moveTo([48, 34]);
    await finger.moveTo([28, 34]);
    await finger.lift();
    await expect(row).toContainText('$ 150.00');
    const after = await tree();
    expect(after).toMatchObject({ ti_cost: 150, ti_remark: 'Nest', work_types });
    // The finger began at x = -12 and ended at x = 28, further to the right, so the longitude has
    // to grow.
    expect(after.ti_lng).toBeGreaterThan(before.ti_lng);
  });

  await test.step('the dialog', async () => {
    await row.getByLabel('Menu').click();
    await page.locator('.popmenu').getByText('Edit').click();
    const dialog = page.getByRole('dialog', { name: 'Edit marker' });
    // Comes after the dialog has opened, which therefore still starts from a cost of 150 and the
    // note "Nest". Both people then change the cost, only the colleague changes the size, and both
    // add a line to the note.
    await change({ ti_cost: 200, ti_remark: 'Nest\nAsk first', ti_size: '20 cm' });
    await dialog.getByLabel('Cost').fill('180');
    await dialog.getByLabel('Note').fill('Nest\nLong ladder');
    await page.locator('#treeSave').click();
    const question = page.getByRole('radiogroup', { name: 'Tree #5: Cost' });
    await expect(question).toContainText('$ 180.00');
    await question.getByText('$ 200.00').click();
    await page.locator('#applyBtn').click();
    await expect(dialog).toHaveCount(0);
    const after = await tree();
    expect(after).toMatchObject({ ti_cost: 200, ti_size: '20 cm' });
    // The shared first line stays once and both added lines follow it. The split accepts either
    // kind of line ending.
    expect(after.ti_remark.split(/\r?\n/)).toEqual(['Nest', 'Ask first', 'Long ladder']);
    await expect(row).toContainText('$ 200.00');
  });

  await test.step('the project', async () => {
    await page.locator('#treeProjectEdit').click();
    const { tis_overlay_path: _, points, ...saved } = await project();
    await marcus.ask('/treeinventory/save_project', { ...saved, tis_name: 'Old oaks' });
    await page.getByRole('button', { name: 'Address in separate fields' }).click();
    await page.getByLabel('Postal').fill('L9F 9Z9');
    await page.locator('#treeProjectSave').click();
    await expect(page.getByText('Old oaks')).toBeVisible();
    expect(await project()).toMatchObject({ tis_name: 'Old oaks', tis_zip: 'L9F 9Z9' });
  });

  await test.step('a deletion that takes along what the colleague has changed', async () => {
    await page.locator('#treeProjectDelete').click();
    // Changes a price while the question about deleting is open. The "Yes" then leads to a second
    // question with the new total instead of a deletion, and cancelling that one keeps the
    // project.
    await change({ ti_cost: 1200 });
    await answer(page, 'Yes');
    const question = page.getByRole('dialog').last();
    await expect(question).toContainText('6 ($ 4,135.00)');
    await question.getByRole('button', { name: 'Cancel' }).click();
    await expect(row).toContainText('$ 1,200.00');
  });

  await test.step('a tree that the colleague records', async () => {
    // Without its id, the copy of the fifth tree is recorded as a new tree with the number 50.
    await change({ ti_id: undefined, ti_tree_number: '50' });
    await page.evaluate(() => dispatchEvent(new Event('focus'))); // as when the user returns to the app
    await expect(page.locator('#treeList')).toContainText('Tree #50');
  });
});

test('a list of projects that opened during a fault of the server follows it afterwards', async ({
  page,
  companyPort,
}) => {
  const address = '/estimator/tree_inventory/10026';
  const names = page.locator('#treeInventoryList .tree-open');
  await signIn(page, 'olivia.hart');
  await stepTo(page, address);
  await expect(names).toHaveCount(1);
  // The first visit has to finish loading, since the later one, during the fault, can show the
  // project only from what was kept.
  await settled(page);
  await stepTo(page, '/estimator/dashboard');
  await expect(names).toHaveCount(0);

  const marcus = await new Office(companyPort, 'marcus.lind').signIn();
  const { data } = await marcus.get<{ data: TreeInventoryData }>('/Treeinventory/fetch/10026');
  const [{ tis_id: _, points: __, tis_overlay_path: ___, ...project }] = data.client.schemes;
  await marcus.ask('/treeinventory/save_project', { ...project, tis_name: 'West park' });
  await page.route('**/Treeinventory/fetch/*', (route) => route.fulfill(FAULT));
  await stepTo(page, address);
  await expect(names).toHaveCount(1);
  // The fault must end before the user comes back, because the return is what makes the list load
  // the new name.
  await page.unroute('**/Treeinventory/fetch/*');
  await beAway(page, 1, false);
  await expect(names.filter({ hasText: 'West park' })).toBeVisible();
});
