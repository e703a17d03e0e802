/*
 * Covers the filter dialogs of the lead and work order lists, with pickers that open on top of
 * them. The first test follows a choice from the picker to the narrowed rows, through a reload and
 * on to a lead that stops matching. The second reads the request that Enter in a text field sends
 * off.
 */
import { expect, signIn, test } from '../fixtures.ts';

test("filters chosen in pickers over the dialog narrow the server's leads, and are kept", async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  const leads = page.locator('#leadList .lead');
  const total = page.locator('#leadListTotal');
  const filters = page.getByRole('dialog', { name: 'Filters' });
  // The first lead begins as OH, so the ML expected further down has to come from the filter.
  await expect(leads.first()).toContainText('OH');

  await page.locator('#leadListFilter').click();
  await filters.getByRole('combobox', { name: /^Services/ }).click();
  await expect(page.getByRole('treeitem', { name: 'Crown cleaning' })).toBeVisible();
  // Escape may close only the tree; the next picker is looked up inside the dialog, which has to
  // be still open.
  await page.keyboard.press('Escape');

  // by the keyboard alone
  const estimators = filters.getByRole('combobox', { name: 'Estimators' });
  await estimators.press('Enter');
  await expect(page.getByRole('option', { name: 'Olivia Hart', selected: true })).toBeVisible();
  // Enter toggles a row. Olivia starts ticked and is taken out, Marcus is put in, so the field
  // ends at "1 selected" and not 2.
  for (const name of ['Olivia', 'Marcus']) {
    await page.getByRole('combobox', { name: 'Search' }).fill(name);
    // Waits until the search has left one row; an earlier Enter could toggle a row of the former
    // list.
    await expect(page.getByRole('option')).toHaveText([new RegExp(name)]);
    await page.keyboard.press('Enter');
  }
  await page.keyboard.press('Control+Enter');
  await expect(estimators).toBeFocused();
  await expect(estimators).toHaveText('1 selected');

  await filters.getByRole('combobox', { name: 'Priority' }).click();
  await page.getByRole('option', { name: 'Regular' }).click();
  await filters.getByRole('button', { name: 'Apply' }).dblclick();
  const expectNarrowed = async () => {
    // An empty list would also have no row that fails to match, so the first row is checked before
    // the others are counted. The `s` flag lets `.*` run across line breaks.
    await expect(leads.first()).toHaveText(/Regular.*ML/s);
    await expect(leads.filter({ hasNotText: /Regular.*ML/s })).toHaveCount(0);
  };
  await expectNarrowed();
  await page.reload();
  await expectNarrowed();

  // the server has the new estimator: the lead no longer passes
  const count = Number(await total.innerText());
  await leads.first().getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: 'Change assignee' }).click();
  await page.getByRole('option', { name: 'Assign to me' }).click();
  await expect(total).toHaveText(String(count - 1));
  await page.reload();
  await expect(total).toHaveText(String(count - 1));
});

test('Enter in the text applies the filters, and does not open them again', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/workorder/list');
  await page.locator('#workorderListFilter').press('Enter');
  const range = page.locator('date-picker').first();
  await range.locator('button').first().click();
  await page.getByRole('button', { name: 'Today', exact: true }).click();
  await expect(range).toContainText('Today');
  await page.getByLabel('Service description').fill('oak');
  const asked = page.waitForRequest('**/workorders/get/1');
  await page.keyboard.press('Enter');
  expect((await asked).postDataJSON()).toMatchObject({ service_description: 'oak' });
  // The dialog was opened by Enter on its button. If closing gave the focus back during the same
  // key press, that press could open it anew.
  await expect(page.locator('.modal')).toHaveCount(0);
});
