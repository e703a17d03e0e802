import { expect, signIn, test } from '../fixtures.ts';

test.use({ hasTouch: true });

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/inputs');
});

test('a mask writes what is given without a word, and reports what is typed, pasted or typed in Arabic', async ({
  page,
}) => {
  const [phone, reports] = [
    page.getByRole('textbox', { name: 'Phone' }),
    page.locator('#reports li'),
  ];
  await expect(phone).toHaveValue('(705) 555-0100');
  await phone.click();
  await page.getByLabel('Trees').click();
  await expect(reports).toHaveCount(0);

  await page.locator('#wInputClear_phone').click();

  await page.keyboard.type('41x6٥٥٥12345', { delay: 20 });
  await expect(reports.last()).toHaveText('phone "(416) 555-1234"');

  // a digit before its like counts where there is room, and only there
  const typeAt = async (caret: number, digit: string) => {
    await phone.evaluate((box: HTMLInputElement, at) => box.setSelectionRange(at, at), caret);
    await page.keyboard.type(digit);
  };
  await typeAt(6, '5');
  await expect(phone).toHaveValue('(416) 555-1234');
  await page.keyboard.press('End');
  await page.keyboard.press('Backspace');
  await typeAt(10, '1');
  await expect(reports.last()).toHaveText('phone "(416) 555-1123"');

  await phone.selectText();
  await phone.evaluate((box) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', '٦٤٧.555.0199');
    box.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  });
  await expect(reports.last()).toHaveText('phone "(647) 555-0199"');
});

test('the font bar keeps the focus under a thumb, and the text area grows up to its rows', async ({
  page,
}) => {
  const box = page.getByLabel('Description');
  const height = async () => (await box.boundingBox())!.height;
  await box.fill('Keep the <b>oak');
  await box.evaluate((element: HTMLTextAreaElement) => {
    element.setSelectionRange(0, 5);
    element.onblur = () => element.remove();
  });
  await page.getByRole('button', { name: 'Bold' }).tap();
  await page.keyboard.type('s');
  await expect(box).toHaveValue('*Keeps* the <b>oak');
  await expect(page.locator('#shown strong')).toHaveText('Keeps');
  await expect(page.locator('#shown')).toHaveText('Keeps the <b>oak');

  const twoRows = await height();
  await box.fill('line\n'.repeat(5) + 'line');
  await expect.poll(height).toBeGreaterThan(twoRows + 60);
  const sixRows = await height();
  expect(await box.evaluate((one) => one.scrollHeight - one.clientHeight)).toBeLessThan(2);
  await box.fill('line\n'.repeat(20));
  await expect(page.locator('#shown br')).toHaveCount(20);
  expect(await height()).toBeLessThan(sixRows + 5);
});

test('a comma in a number is its decimal mark, unless it parts the thousands', async ({ page }) => {
  const trees = page.getByLabel('Trees');
  for (const [typed, number] of [
    ['1,5', '1.5'],
    ['0,125', '0.125'],
    ['٢٫٥', '2.5'],
    ['1,500', '100'],
  ]) {
    await trees.clear();
    await page.keyboard.type(typed);
    await expect.soft(page.locator('#reports li').last()).toHaveText(`trees "${number}"`);
  }
  await trees.clear();
  await page.keyboard.insertText('12,75');
  await expect(trees).toHaveValue('12.75');

  for (const [key, number] of [
    ['Home', '31.25'],
    ['ControlOrMeta+a', '3'],
  ]) {
    await trees.clear();
    await page.keyboard.type('1,25');
    await page.keyboard.press(key);
    await page.keyboard.type('3');
    await expect.soft(trees).toHaveValue(number);
  }
});
