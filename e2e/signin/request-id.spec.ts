/*
 * Fills in the request for a company ID, and checks what the browser sends and what mail the
 * company gets. The tests share `fillRequest`, which starts from the first page and leaves the
 * form unsent, so each test chooses its own way to send: a double click, Enter or a plain click.
 * They cover repeated sending, wrong fields and a retry after two kinds of failure.
 */
import type { Page, Request } from '@playwright/test';
import { expect, test } from '../fixtures.ts';

async function fillRequest(page: Page, phone: string): Promise<void> {
  await page.goto('/');
  await page.getByRole('link', { name: "I don't have an account" }).click();
  await page.getByLabel('Contact name').fill('Ana Reis');
  await page.getByLabel('Email').fill('ana@example.com');
  await page.getByLabel('Phone number').pressSequentially(phone);
}

test('a visitor asks for a company ID, once however often they tap @wide', async ({
  page,
  context,
  company,
}) => {
  const sent: unknown[] = [];
  await page.route('**/pipedrive-app', async (route) => {
    sent.push(route.request().postDataJSON());
    // Enter is pressed while the request is still held here, so the form gets another chance to
    // send on top of the double click. A second request would come through this handler too and
    // make `sent` longer than the one entry expected.
    await page.getByLabel('Email').press('Enter');
    await route.continue();
  });
  await fillRequest(page, '912 345 678');
  await page.getByRole('combobox', { name: 'Country' }).click();
  await page.getByPlaceholder('Search...').fill('portu');
  await page.getByRole('option', { name: 'Portugal +351' }).click();
  await page.getByLabel('Message').pressSequentially('Two crews,\none chipper');
  await page.getByRole('button', { name: 'Send' }).dblclick();

  await expect(page.getByRole('heading', { name: 'Big Thanks' })).toBeVisible();
  expect(sent).toEqual([
    {
      name: 'Ana Reis',
      company_name: '',
      phone: '+351912345678',
      email: 'ana@example.com',
      message: 'Two crews,\none chipper',
      utm_source: 'app',
      utm_medium: 'mobile',
      utm_campaign: 'form',
      utm_term: 'web',
    },
  ]);
  expect((await company.lastMail())?.subject).toBe('Ana Reis asks for a company ID');

  await expect(page.getByText('Watch the video')).toBeHidden(); // this server has none
  const opened = context.waitForEvent('page');
  await page.getByRole('button', { name: 'Request a Call Back' }).click();
  await expect(await opened).toHaveTitle('Request a call');
  await page.getByRole('link', { name: 'Ok, thanks' }).click();
  await expect(page.getByLabel('Company ID')).toBeVisible();
});

test('a wrong field says what to do', async ({ page, company }) => {
  const sent: Request[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith('/pipedrive-app')) sent.push(request);
  });
  await fillRequest(page, '+33 6123 4567');
  const [phone, email] = [page.getByLabel('Phone number'), page.getByLabel('Email')];
  await expect(page.getByRole('alert')).toHaveCount(0);
  await phone.press('Enter');
  await expect(page.getByRole('alert')).toHaveText('Please enter a valid phone number');

  // The number had eight digits after +33. This one more makes the nine of +33612345678, so the
  // phone passes and the e-mail is the only field left to complain.
  await phone.press('8');
  await email.fill('ana@example');
  await expect(page.getByRole('alert')).toHaveText('Please enter a valid email address');
  await expect(page.getByRole('button', { name: 'Send' })).toBeDisabled();
  await email.fill('ana@example.com');
  await email.press('Enter');
  await expect(page).toHaveURL('/complete');
  expect((await company.lastMail())?.text).toContain('phone: +33612345678');
  // The listener has counted since before the form was filled, so a single request means that
  // neither the first Enter nor the wrong e-mail sent one.
  expect(sent, 'nothing is sent while a field is wrong').toHaveLength(1);
});

test('after a failure the same values can be sent again', async ({ page, company }) => {
  await fillRequest(page, '4165550142');
  const send = page.getByRole('button', { name: 'Send' });
  await company.stop();
  await send.click();
  await expect(page.getByRole('alert')).toHaveText("Couldn't connect with the server");
  await company.restart();

  const refusal = { status: 400, json: { message: 'Try again later' } };
  // With `times: 1` the route answers a single request and is then gone, so the next click reaches
  // the restarted server.
  await page.route('**/pipedrive-app', (route) => route.fulfill(refusal), { times: 1 });
  await send.click();
  await expect(page.getByRole('alert')).toHaveText('Try again later');

  await send.click();
  await expect(page).toHaveURL('/complete');
  expect((await company.lastMail())?.text).toContain('phone: +14165550142');
});
