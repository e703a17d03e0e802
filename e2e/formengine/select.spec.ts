import { expect, signIn, test } from '../fixtures.ts';

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/select');
});

test('the keyboard alone searches, ticks and chooses among 10,000 @wide', async ({ page }) => {
  const tree = page.getByRole('combobox', { name: 'Tree' });
  await tree.press('ArrowDown');
  await expect(page.getByRole('option', { name: 'Birch 5000', selected: true })).toBeInViewport();
  expect(await page.getByRole('option').count()).toBeLessThan(60);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect(tree).toHaveText('Oak 5001');
  await expect(tree).toBeFocused();

  await page.keyboard.press('m');
  await expect(page.locator('#selectSearch')).toBeFocused();
  await page.keyboard.type('aple 9998');
  await expect(page.getByRole('option')).toHaveCount(1);
  await page.keyboard.press('Enter');

  await page.getByRole('combobox', { name: 'Crew', exact: true }).press('Enter');
  await expect(page.getByRole('listbox')).toBeFocused();
  await page.keyboard.press('s');
  await page.keyboard.press('Enter');

  await page.getByRole('combobox', { name: 'Crews' }).press('Space');
  await expect(page.locator('#selectSearch')).toBeFocused();
  for (const key of ['ArrowDown', 'Enter', 'Escape']) await page.keyboard.press(key);

  await expect(page.locator('#reports li')).toHaveText([
    'tree 5001',
    'tree 9998',
    'crew 4',
    'crews [1,2]',
  ]);
});

test('over a dialog, escape, the step back and a double tap close the popup alone', async ({
  page,
  context,
}) => {
  await page.evaluate(() => history.pushState(null, '', '?here'));
  // `page.goBack` would wait for the step to be taken
  const browser = await context.newCDPSession(page);
  const back = async () => {
    const { entries, currentIndex } = await browser.send('Page.getNavigationHistory');
    await browser.send('Page.navigateToHistoryEntry', { entryId: entries[currentIndex - 1].id });
  };
  const escape = () => page.keyboard.press('Escape');
  // the dialog's backdrop lies under this row
  const doubleTap = () => page.getByRole('option').first().dblclick();

  await page.getByRole('button', { name: 'In a dialog' }).click();
  const crew = page.getByRole('combobox', { name: "Job's crew" });
  for (const leave of [escape, back, doubleTap]) {
    await crew.click();
    await expect(page.getByRole('listbox')).toBeVisible();
    await leave();
    await expect(page.getByRole('listbox')).toBeHidden();
    await expect(crew).toBeVisible();
  }
  await expect(crew).toHaveText('Climbers');
});

test("the search box and the last row stay above a phone's keyboard", async ({ page }) => {
  await page.getByRole('combobox', { name: 'Crews' }).click();
  await page.evaluate(() => {
    Object.defineProperty(visualViewport, 'height', { value: 480 });
    visualViewport!.dispatchEvent(new Event('resize'));
  });
  await page.getByRole('option').last().click();
  for (const part of [page.locator('#selectSearch'), page.getByRole('option').last()]) {
    const { y, height } = (await part.boundingBox())!;
    expect([y > 0, y + height < 480]).toEqual([true, true]);
  }
});

test('the end of the list brings more, also once it is long', async ({ page }) => {
  await page.getByRole('combobox', { name: 'Lead' }).click();
  await expect(async () => {
    await page.getByRole('listbox').evaluate((list) => list.scrollBy(0, -20));
    await page.getByRole('listbox').press('End');
    const count = await page.getByRole('option').first().getAttribute('aria-setsize');
    expect(Number(count)).toBeGreaterThanOrEqual(100);
  }).toPass({ intervals: [100] });
});
