/*
 * Browser tests of the dialog that records where a lead came from. They step to a lead's project
 * page, open the dialog through its reference, pick a source and save, then open it again to see
 * what was kept. Routes stand between page and server to refuse a save or hold a client's data
 * back, and they have to be removed before the real server can answer again.
 */
import type { Page } from '@playwright/test';
import { answer, expect, signIn, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';

const source = (page: Page) => page.getByRole('combobox', { name: 'Source' });
const save = (page: Page) => page.getByRole('button', { name: 'Save' });

async function open(page: Page): Promise<void> {
  // Source is visible only while the dialog is open, so the tests also take a count of 0 as the
  // sign that a save went through.
  await page.locator('#leadReference').click();
  await expect(source(page)).toBeVisible();
}

async function choose(page: Page, name: string): Promise<void> {
  await source(page).click();
  await page.getByRole('option', { name, exact: true }).click();
  await expect(source(page)).toHaveText(name);
}

test.beforeEach(({ page }) => signIn(page, 'olivia.hart'));

test('each source asks for what belongs to it, and a refused change changes nothing', async ({
  page,
}) => {
  await stepTo(page, '/estimator/client/project/lead/20002');
  await open(page);
  await choose(page, 'Other');
  const comment = page.getByLabel('Reference comment');
  await expect(save(page)).toBeDisabled();
  await comment.fill('The radio');
  // Picking the same source again must not empty the comment, which is still expected after the
  // refused save.
  await choose(page, 'Other');

  // A cross-origin page may read the faked answer, and so its message, only with this header.
  const headers = { 'access-control-allow-origin': '*' };
  await page.route('**/leads/update_lead', (route) =>
    route.fulfill({ status: 400, headers, json: { status: false, message: 'Not yours' } }),
  );
  await save(page).click();
  await expect(page.getByText('Not yours')).toBeVisible();
  await expect(comment).toHaveValue('The radio');
  await page.keyboard.press('Escape');
  await answer(page, 'Yes');
  await open(page);
  await expect(source(page)).toHaveText('Website');

  // With the route still in place the next save would be refused as well.
  await page.unrouteAll();
  await choose(page, 'Employee');
  await page.getByRole('combobox', { name: 'Referral employee' }).click();
  await page.getByRole('option', { name: 'Marcus Lind' }).click();
  await save(page).click();
  await expect(source(page)).toHaveCount(0);
  await page.reload();
  await open(page);
  await expect(page.getByRole('combobox', { name: 'Referral employee' })).toHaveText('Marcus Lind');
});

test('a referring client who is still loading is kept', async ({ page }) => {
  const client = page.getByRole('combobox', { name: 'Referral client' });
  // A handler that neither answers nor continues leaves the request pending, so the client's name
  // never arrives.
  await page.route('**/clients/{details,get}/*', () => undefined);
  await stepTo(page, '/estimator/client/project/lead/20003');
  await open(page);
  await expect(client).toHaveText('Loading...');
  // Saved while the name is unknown: the client must survive although the form could only show
  // Loading.
  await save(page).click();
  await expect(source(page)).toHaveCount(0);
  await page.unrouteAll();
  await page.reload();
  await open(page);
  await expect(client).toHaveText('Margaret Whitlock');
});
