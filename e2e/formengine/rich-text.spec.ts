/*
 * Checks what the chat box and the e-mail editor hand to the server, compared as exact strings. In
 * the chat the test's `send` clicks the button and returns the posted message. In the e-mail the
 * `write` helper replaces the body through the source view, the toolbar then changes it, and the
 * outcome is read from the last mail.
 */
import { expect, signIn, test } from '../fixtures.ts';

test('a message keeps typed and pasted text as it is, in bold and on its lines', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/chat/4');
  const box = page.locator('#chatSendField');
  const send = async () => {
    // Listens before the click, so that a fast request is not missed.
    const sent = page.waitForRequest('**/chat/sendMessage');
    await page.locator('#chatSendBtn').click();
    return (await sent).postDataJSON().message;
  };
  await box.click();
  await page.keyboard.type('<i>');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Bold' }).click();
  await page.keyboard.type('oak');
  // Typed markup is escaped, Enter becomes a line break, and bold text is wrapped in stars.
  expect(await send()).toBe('&lt;i&gt;\n*oak*');

  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(() => {
    const copy = (type: string, text: string) => [type, new Blob([text], { type })];
    // The clipboard offers two versions with different texts. The message "<u>\nB", escaped, shows
    // that the plain one was taken and the heading with its link ignored.
    const kinds = [copy('text/html', '<h1><a href="x">A</a></h1>'), copy('text/plain', '<u>\nB')];
    return navigator.clipboard.write([new ClipboardItem(Object.fromEntries(kinds))]);
  });
  // it is empty again, and typed into at once
  await expect(box).toHaveText('');
  await page.keyboard.type('next');
  await page.keyboard.press('ControlOrMeta+a');
  await page.keyboard.press('ControlOrMeta+v');
  expect(await send()).toBe('&lt;u&gt;\nB');

  await page.evaluate(() => navigator.clipboard.writeText('oak\n'.repeat(2000) + 'end'));
  await page.keyboard.press('ControlOrMeta+v');
  // 2,000 lines have to be in the box before it is sent, so the last word is waited for.
  await expect(box).toContainText('end');
  expect(await send()).toBe('oak\n'.repeat(2000) + 'end');
});

test("an e-mail's text is formatted and linked, and all around it stays", async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/list');
  const client = page.locator('.client-row').filter({ hasText: 'Jamal Carter' });
  await client.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('button', { name: /^Send email/i }).click();
  const source = page.getByRole('textbox', { name: 'HTML source' });
  const text = page.frameLocator('#emailText').locator('body');
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  // The same button opens the source view and closes it; the second click brings the new text back
  // into the editor.
  const write = async (html: string) => {
    await button('HTML source').click();
    await source.fill(html);
    await button('HTML source').click();
  };
  const link = '<a href="/profile">the <b>oak</b></a>';
  await write(`<p><span style="font-size: 11pt">${link}</span></p>`);
  await text.press('ControlOrMeta+a');
  await button('Text size').click();
  await button('24 pt').click();
  // 24 pt are 24 × 96 / 72 = 32 px. Measuring the innermost element shows that the old 11 pt span
  // no longer sets the size.
  await expect(text.locator('b')).toHaveCSS('font-size', '32px');
  await page.keyboard.press('End');
  await page.keyboard.type(' falls');
  await expect(text).toHaveText('the oak falls');
  // a link leads nowhere
  await button('Preview').click();
  // `force` skips the checks that come before a click. Had the link been followed, the text would
  // be gone from the frame.
  await text.getByRole('link').click({ force: true });
  await page.locator('.html-editor').getByRole('button', { name: 'Close' }).click();
  await expect(text).toHaveText('the oak falls');

  // The unquoted attribute is there on purpose: it has to come out exactly as written.
  await write('<body bgcolor=white><h1>Your oak</h1><p>Dear <b>Jamal</b></p></body>');
  await text.locator('h1').click({ clickCount: 3 });
  await button('Text size').click();
  await button('24 pt').click();
  await button('Insert link').click();
  const address = page.getByLabel('Web address');
  await address.fill('javascript:alert(1)');
  await address.press('Enter');
  await expect(page.getByText('Enter an address')).toBeVisible();
  await address.fill('example.com/oak');
  await address.press('Enter');
  await expect(text.getByRole('link')).toHaveText('Your oak');

  await page.getByLabel('Email from').fill('office@example.com');
  await page.getByLabel('Email subject').fill('Your trees');
  await button('Send').click();
  // The dialog closes after sending, so the mail is looked up only then.
  await expect(page.getByRole('dialog')).toHaveCount(0);
  const size = 'style="font-size: 24pt;"';
  // The whole body is compared: the heading gains the size and the link, and all around it stays
  // character for character.
  expect((await company.lastMail())?.mail?.body).toBe(
    `<body bgcolor=white><h1><font ${size}><a href="https://example.com/oak">Your oak</a></font></h1><p>Dear <b>Jamal</b></p></body>`,
  );
});
