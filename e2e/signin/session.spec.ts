import type { Page } from '@playwright/test';
import { expect, expectSignedIn, signIn, signOut, submitSignIn, test } from '../fixtures.ts';

/** Everything that this browser keeps for the app. */
function kept(page: Page): Promise<Record<string, unknown>> {
  return page.evaluate(async () => {
    const stores: Record<string, unknown> = { ...localStorage, ...sessionStorage };
    stores['cookie'] = document.cookie;
    stores['caches'] = await caches.keys();
    const settled = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    for (const { name } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name!));
      for (const table of database.objectStoreNames) {
        const rows = database.transaction(table).objectStore(table);
        stores[`${name}/${table}`] = [
          await settled(rows.getAllKeys()),
          await settled(rows.getAll()),
        ];
      }
      database.close();
    }
    return stores;
  });
}

test('an expired token is renewed once for all requests that it stops', async ({
  page,
  company,
}) => {
  await signIn(page, 'olivia.hart');
  await company.expireTokens();

  const replies: { path: string; status: number }[] = [];
  page.on('response', (reply) => {
    const { pathname } = new URL(reply.url());
    if (pathname.startsWith('/app/')) replies.push({ path: pathname, status: reply.status() });
  });
  await page.reload();
  await page.waitForLoadState('networkidle');

  const refused = replies.filter(({ status }) => status === 401).map(({ path }) => path);
  const answered = replies.filter(({ status }) => status === 200).map(({ path }) => path);
  expect(refused.length).toBeGreaterThan(1);
  expect(answered).toEqual(expect.arrayContaining(refused));
  expect(replies.filter(({ path }) => path === '/app/token/refresh')).toHaveLength(1);
  await expectSignedIn(page);
});

test('signing out leaves nothing of the user', async ({ page }) => {
  await page.goto('/');
  await signIn(page, 'olivia.hart');
  await page.waitForLoadState('networkidle');
  await signOut(page);
  await page.waitForLoadState('networkidle');
  // the form remembers who signed in last
  const { quorvin_local_form_formCompany: _, ...others } = await kept(page);
  expect(JSON.stringify(others)).not.toMatch(/olivia|diego|eyJ/i);
  await page.goto('/profile');
  await expect(page.getByLabel('Company ID')).toBeVisible();
});

test('all tabs belong to who has signed in or out last', async ({ page, context }) => {
  await signIn(page, 'olivia.hart');
  const other = await context.newPage();
  await other.goto('/');
  await expectSignedIn(other);
  await signOut(page);
  await submitSignIn(page, 'diego.ramos');
  await expect(other.getByRole('heading', { name: 'Diego Ramos' })).toBeVisible();
});

test('the app outlives its server', async ({ page, company }) => {
  await signIn(page, 'olivia.hart');
  await company.stop();
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Olivia Hart' })).toBeVisible();
  await company.restart();
  const answer = page.waitForResponse((reply) => reply.url().includes('/app/') && reply.ok());
  await page.reload();
  await answer;
  await expect(page.getByRole('heading', { name: 'Olivia Hart' })).toBeVisible();
});
