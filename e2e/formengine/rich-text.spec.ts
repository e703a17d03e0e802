import { expect, signIn, test } from '../fixtures.ts';

test.beforeEach(async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/richtext');
});

test('a message keeps typed and pasted text as it is, in bold and on its lines', async ({
  page,
  context,
}) => {
  const box = page.locator('#chat');
  const reported = page.locator('#reports li').last();
  await box.click();
  await page.keyboard.type('<i>');
  await page.keyboard.press('Enter');
  await page.locator('.composer').getByRole('button', { name: 'Bold' }).click();
  await page.keyboard.type('oak');
  await expect(reported).toHaveText('chat "&lt;i&gt;<br><strong>oak</strong>"');

  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(() => {
    const copy = (type: string, text: string) => [type, new Blob([text], { type })];
    const kinds = [copy('text/html', '<h1><a href="x">A</a></h1>'), copy('text/plain', '<u>\nB')];
    return navigator.clipboard.write([new ClipboardItem(Object.fromEntries(kinds))]);
  });
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.press('ControlOrMeta+v');
  await expect(reported).toHaveText(/^chat "(<strong>)?&lt;u&gt;<br>B(<.strong>)?"$/);

  // it is emptied from outside and typed into at once
  await page.getByRole('button', { name: 'Send' }).click();
  await expect(box).toHaveText('');
  await page.keyboard.type('next');
  await expect(reported).toHaveText('chat "next"');

  await page.evaluate(() => navigator.clipboard.writeText('oak\n'.repeat(2000) + 'end'));
  await page.keyboard.press('ControlOrMeta+v');
  await expect(reported).toContainText('oak<br>end"');
});

test("an e-mail's text is formatted and linked, and all around it stays", async ({ page }) => {
  const reported = page.locator('#reports li').last();
  await page.frameLocator('#mail').locator('h1').click({ clickCount: 3 });
  await page.getByRole('button', { name: 'Text size' }).click();
  await page.getByRole('button', { name: '24 pt' }).click();
  await page.getByRole('button', { name: 'Insert link' }).click();
  const address = page.getByLabel('Web address');
  await address.fill('javascript:alert(1)');
  await address.press('Enter');
  await expect(page.getByText('Enter an address')).toBeVisible();
  await address.fill('example.com/oak');
  await address.press('Enter');
  await expect(reported).toContainText('href=\\"https://example.com/oak\\"');
  await expect(reported).toContainText('font-size: 24pt');
  await expect(reported).toContainText('<body bgcolor=white>');

  await page.getByRole('button', { name: 'HTML source' }).click();
  await page.getByRole('textbox', { name: 'HTML source' }).fill('<p>Elm</p>');
  await page.getByRole('button', { name: 'HTML source' }).click();
  await expect(page.frameLocator('#mail').locator('body')).toHaveText('Elm');
});

test('pasted text of an e-mail takes a size, is typed on after it, and its links lead nowhere', async ({
  page,
}) => {
  const text = page.frameLocator('#mail').locator('body');
  const source = page.getByRole('textbox', { name: 'HTML source' });
  const link = '<a href="/profile">the <b>oak</b></a>';
  await page.getByRole('button', { name: 'HTML source' }).click();
  await source.fill(`<p><span style="font-size: 11pt">${link}</span></p>`);
  await page.getByRole('button', { name: 'HTML source' }).click();
  await text.press('ControlOrMeta+a');
  await page.getByRole('button', { name: 'Text size' }).click();
  await page.getByRole('button', { name: '24 pt' }).click();
  await expect(text.locator('b')).toHaveCSS('font-size', '32px');
  await page.keyboard.press('End');
  await page.keyboard.type(' falls');
  await expect(text).toHaveText('the oak falls');

  await page.getByRole('button', { name: 'Preview' }).click();
  await text.getByRole('link').click({ force: true });
  await page.locator('.html-editor').getByRole('button', { name: 'Close' }).click();
  await expect(text).toHaveText('the oak falls');
});
