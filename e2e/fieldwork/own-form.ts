import type { Page } from '@playwright/test';
import { expect } from '../fixtures.ts';

/** Opens a company's form to change it, with a definition and a submission that the form service doesn't have. */
export async function openForm(page: Page, definition: object, data: object = {}): Promise<void> {
  const headers = { 'access-control-allow-origin': '*' };
  await page.route(/\/forms\/form\/\w+(\/submission\/own)?$/, (route) => {
    const request = route.request();
    if (request.method() !== 'GET') return route.continue();
    const isSubmission = request.url().endsWith('/own');
    const json = isSubmission ? { _id: 'own', data } : { _id: 'own', ...definition };
    return route.fulfill({ headers, json });
  });
  await page.goto('/forms');
  await page.getByText('Equipment handover').click();
  await expect(page).toHaveURL(/\/form\/general\/\w+$/);
  await page.goto(`${page.url()}?form=own`);
}
