import { expect, signIn, test } from '../fixtures.ts';

const path = '/clients/get_us_autotax';

test('work that waited is sent once and in order, however many tabs are open', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  const tabs = [page, await context.newPage(), await context.newPage()];
  const sent: number[] = [];
  context.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith(path)) {
      sent.push(request.postDataJSON().place);
    }
  });

  const calls = Array.from({ length: 20 }, (_, place) => ({ url: path, doc: { place } }));
  await page.evaluate(
    (list) => localStorage.setItem('quorvin_post_requests', list),
    JSON.stringify(calls),
  );
  await Promise.all(tabs.map((tab) => tab.goto('/profile')));
  const left = () => page.evaluate(() => localStorage.getItem('quorvin_post_requests'));
  await expect.poll(left).toBeNull();
  await Promise.all(tabs.map((tab) => tab.waitForLoadState('networkidle')));
  expect(sent).toEqual(Array.from({ length: 20 }, (_, place) => place));
});

test('a lead made in flight mode outlasts its tab, and a refusal is shown until it is mended @wide', async ({
  page,
  context,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/offline');
  await page.waitForLoadState('networkidle');
  await context.setOffline(true);
  await expect(page.getByText('No internet connection')).toBeVisible();
  await page.getByLabel('Client').fill('Priya Raman');
  await page.getByLabel('What is to be done').fill('Fell the ash');
  await page.getByRole('button', { name: 'Create lead' }).click();
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 1');
  await page.close();

  const refusal = { status: 409, json: { status: false, message: 'The office is closed' } };
  await context.route('**/clients/create', (route) => route.fulfill(refusal));
  await context.setOffline(false);
  const tab = await context.newPage();
  await tab.goto('/profile');
  await tab.getByRole('button', { name: 'Not saved 1' }).click();
  const sheet = tab.getByRole('dialog');
  await expect(sheet.getByRole('listitem')).toHaveText(/Priya Raman.*The office is closed/);

  await context.unrouteAll();
  const made = tab.waitForResponse('**/clients/create');
  await sheet.getByRole('button', { name: 'Try again' }).click();
  expect(await (await made).json()).toMatchObject({ data: { lead_id: expect.any(Number) } });
  await expect(tab.getByText('All delayed requests have been saved.')).toBeVisible();
  await expect(sheet).toBeHidden();
  await expect(tab.locator('#usWaiting')).toBeHidden();
});

test('a full browser says so, and still sends the client who waits', async ({ page, context }) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/bench/offline');
  await expect(page.locator('app-alert-wrapper')).toBeAttached(); // it loads in idle time
  await context.setOffline(true);
  await expect(page.getByText('No internet connection')).toBeVisible();
  const create = async (name: string) => {
    await page.getByLabel('Client').fill(name);
    await page.getByLabel('What is to be done').fill('Fell the ash');
    await page.getByRole('button', { name: 'Create lead' }).click();
  };
  await create('Priya Raman');
  await expect(page.locator('#usWaiting')).toHaveText('Waiting to be sent 1');

  // What a form keeps doesn't give way.
  await page.evaluate(() => {
    for (let size = 2 ** 23, text = ''; size >= 1; size /= 2) {
      try {
        localStorage.setItem('quorvin_local_form_long', text + 'x'.repeat(size));
        text += 'x'.repeat(size);
      } catch {
        // A smaller piece may fit.
      }
    }
  });
  await create('Sam Okafor');
  await expect(page.getByText('This device is full.')).toBeVisible();

  const made = page.waitForRequest('**/clients/create');
  await context.setOffline(false);
  expect((await made).postDataJSON()).toMatchObject({ new_client_name: 'Priya Raman' });
  await expect(page.getByText('All delayed requests have been saved.')).toBeVisible();
  await expect(page.locator('#usWaiting')).toBeHidden();
});
