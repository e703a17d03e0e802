/*
 * Builds estimates in the editor, starting from leads, and checks lines, bundles and totals as the
 * user sees them. Tests that need a fresh estimate start with the helper that opens it from the
 * lead's menu, and line actions go through a second helper for numbered line menus. Where the page
 * alone can't prove a result, a reload, the address or a request by another user does.
 */
import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { answer, expect, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';

/** Number of a lead that asks for stumps to be ground, and for mulch. */
const LEAD = '20050-L';

async function addEstimate(page: Page): Promise<void> {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  await page.locator(`#leadListItemMenu${LEAD}`).click();
  // the second tap is not for the lead that lies under the menu
  await page.getByRole('button', { name: 'Add estimate' }).dblclick();
}

/**
 * Line menus are numbered by position, from 0. The name must match exactly, so an entry that
 * merely contains the word isn't tapped.
 */
async function choose(page: Page, menu: string, action: string): Promise<void> {
  await page.locator(menu).click();
  await page.getByRole('button', { name: action, exact: true }).click();
}

test('a bundle is filled, multiplied and thinned out, and is still there after a reload', async ({
  page,
}) => {
  await addEstimate(page);
  // The double tap must add one bundle: with two, the quantity locator below would match two
  // boxes, and filling it would fail.
  await page.getByRole('button', { name: 'Storm set' }).dblclick();
  await page.getByRole('button', { name: 'Add Product' }).click();
  const catalogue = page.getByRole('dialog', { name: 'Select products' });
  await catalogue.getByText('Mulch and wood').click();
  await catalogue.getByRole('button', { name: 'Apply' }).click();

  const bundle = page.locator('estimate-bundle');
  const quantity = bundle.getByLabel('Quantity');
  await quantity.fill('3');
  await expect(bundle).toContainText('Bark mulch (3)');
  // on a busy phone both may happen before the page is drawn again
  await quantity.evaluate((box: HTMLInputElement) => {
    // Setting the value by script fires no event, so the input event is sent by hand. Input and
    // blur run in one go, with no drawing in between, as fill and a later tap could not guarantee.
    box.value = '';
    box.dispatchEvent(new Event('input', { bubbles: true }));
    box.blur();
  });
  // An emptied box falls back to the last quantity, 3, rather than to nothing or 0.
  await expect(quantity).toHaveValue('3');
  await choose(page, '#estimateLineMenu5', 'Delete'); // firewood
  await answer(page, 'Yes');
  await expect(bundle).not.toContainText('Firewood');
  await choose(page, '#estimateLineMenu0', 'Optional');
  // The wait starts before the text is typed, or a quick answer could be missed. It looks for the
  // text in the request's body, because earlier requests may still be under way without it.
  const isSent = page.waitForResponse(
    (answer) => !!answer.request().postData()?.includes('After the *storm*'),
  );
  await bundle.getByLabel('Description').fill('After the *storm*');
  // three times hauling, a bag of bark and a yard of cedar
  await expect(page.locator('#estimateTotal')).toHaveText('$ 754.50');

  // Without this wait the reload could overtake the request that carries the description.
  await isSent;
  await page.reload();
  await expect(bundle.getByLabel('Description')).toHaveValue('After the *storm*');
  await expect(bundle).toContainText('Hide in PDF, Optional');
  await expect(page.locator('#estimateTotal')).toHaveText('$ 754.50');
});

test('what the client asks for is one tap away, and stays only if it is wanted', async ({
  page,
}) => {
  await addEstimate(page);
  const line = page.locator('services-view').getByRole('button', { name: 'Stump grinding' });
  const wish = page.locator('lead-info').getByRole('button', { name: 'Stump grinding' });
  await wish.dblclick();
  await expect(page).toHaveURL(/\/estimator\/service\/service\/0/);
  await page.goBack();
  // A count of 0 also holds for a page that isn't drawn yet, so the wish has to be visible first.
  // Going back without Save must leave no line, even after a double tap.
  await expect(wish).toBeVisible();
  await expect(line).toHaveCount(0);

  await wish.click();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(line).toContainText('$ 220.00');
  await choose(page, '#estimateLineMenu0', 'Copy');
  await expect(line).toHaveCount(2);
  await line.last().click();
  await expect(page).toHaveURL(/\/estimator\/service\/service\/1/);
  await page.goBack();
  await expect(line).toHaveCount(2);
});

test('a lead that has an estimate opens that one', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  // The address names no estimate; the page has to find 30020 by the lead and put it into the
  // address itself.
  await page.goto('/estimator/estimate/create?type=estimate&client_id=10020&lead_id=20020');
  await expect(page.getByRole('heading', { name: 'Update estimate' })).toBeVisible();
  await expect(page).toHaveURL(/estimate_id=30020/);
  await expect(page.locator('services-view .row').first()).toBeVisible();
});

test('a line that the client has declined is marked, until it is offered again', async ({
  page,
  company,
}) => {
  const office = await new Office(company.port, 'marcus.lind').signIn();
  const { data } = await office.get<{ data: { estimate: Estimate } }>('/project/details/20043');
  const [removal] = data.estimate.estimates_service;
  // Status 1 is the one that the editor shows as Declined further down.
  const declined = { estimates_services_id: removal.id, estimates_services_status_id: 1 };
  await office.ask('/estimatesservices/update_status', declined);

  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/client/project/estimate/20043');
  await choose(page, '#estimateMenu', 'Edit');
  const line = page.locator('estimate-line');
  // A list with one pattern demands exactly one declined line. The s flag lets the dots run across
  // line breaks in the line's text.
  await expect(line.filter({ hasText: 'Declined' })).toHaveText([/Tree removal.*Mandatory/s]);
  await choose(page, '#estimateLineMenu0', 'Mandatory');
  await expect(line.filter({ hasText: 'Declined' })).toHaveCount(0);
});
