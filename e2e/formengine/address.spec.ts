import { expect, signIn, test } from '../fixtures.ts';

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/address');
});

test('an address is picked by a slow tap, or by the keys', async ({ page }) => {
  const form = page.locator('#formAddressBox_site');
  const line = form.getByRole('combobox', { name: 'Address' });
  await line.pressSequentially('61 lark');
  await page.getByRole('option', { name: /^61 Larkspur Crescent/ }).click({ delay: 400 });
  await expect(line).toHaveValue('61 Larkspur Crescent, Fernhollow, Ontario, L9F 3A1');

  await line.fill('7 l');
  await expect(page.getByRole('option')).toHaveCount(5 + 1);
  await line.press('Escape');
  await expect(page.getByRole('listbox')).toBeHidden();
  await line.press('ArrowDown');
  await expect(page.getByRole('option')).toHaveCount(5 + 1);
  await line.press('ArrowDown');
  await expect(page.getByRole('option', { selected: true })).toHaveAccessibleName(/^Cottage/);
  await line.press('ArrowDown');
  await line.press('Enter');
  await expect(line).toHaveValue(/^7 Larkspur Crescent, .*3A1$/);
  await expect(line).toBeFocused();
  await expect(page.locator('#reports')).toBeEmpty();

  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('#reports')).toContainText(/"country":"Canada".*"latitude":44\.3/);
});

test('an address that nobody knows is finished by hand when the network has gone', async ({
  page,
  context,
}) => {
  const form = page.locator('#formAddressBox_site');
  await form.getByRole('combobox').pressSequentially('5 Gravel Pit');
  await context.setOffline(true);
  await expect(page.locator('#stored').getByLabel('Street')).toBeVisible();
  await page.keyboard.type(' Road, Utopia');

  await page.getByRole('button', { name: 'Save' }).click();
  await expect(form.getByRole('alert')).toHaveText('Enter the street, the city and the state');
  await expect(form.getByRole('textbox', { name: 'State' })).toBeFocused();
  await page.keyboard.type('ON');
  await expect(form.getByRole('alert')).toBeHidden();

  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('#reports')).toContainText('"5 Gravel Pit Road, Utopia, ON"');
});

test('guessed parts unfold without costing the click that left the line, and "Add. info" outlasts a correction @wide', async ({
  page,
}) => {
  const box = page.locator('#stored');
  const form = page.locator('#formAddressBox_site');
  await form.getByRole('combobox').fill('12 Elm St, Unit 4, Ayr, ON N0B 1E0');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Save' }).click({ delay: 300 });
  await expect(page.locator('#reports')).toContainText('"address":"12 Elm St, Unit 4"');
  await expect(form.getByRole('textbox', { name: 'City' })).toHaveValue('Ayr');

  await box.locator('#addressBoxExpand').click();
  await box.getByLabel('Add. info').fill('Blue gate');
  await box.locator('#addressBoxExpand').click();
  await box.getByRole('combobox').press('Home');
  await page.keyboard.type('1');
  await box.locator('#addressBoxExpand').click();
  await expect(box.getByLabel('Add. info')).toHaveValue('Blue gate');
});

test('a suggestion whose place cannot be fetched unfolds the parts guessed from its text', async ({
  page,
}) => {
  const form = page.locator('#formAddressBox_site');
  await page.route('**/place/details/**', (route) => route.abort());
  await form.getByRole('combobox').pressSequentially('61 lark');
  await page.getByRole('option', { name: /^61 Larkspur Crescent/ }).tap();
  await expect(form.getByRole('textbox', { name: 'City' })).toHaveValue('Fernhollow');
});
