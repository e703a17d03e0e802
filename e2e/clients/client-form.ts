/** Helpers that the tests of new clients share. */
import type { Page } from '@playwright/test';

export const contact = (page: Page, place: number) =>
  page.locator('.contact-editor fieldset').nth(place);
export const next = (page: Page) => page.locator('#formButton_createClientNext');
export const create = (page: Page) => page.locator('#formButton_createLeadCreate');

/** Fills in all that a client needs. */
export async function fillClient(page: Page, name: string): Promise<void> {
  await page.locator('#formTextInput_name').fill(name);
  const unfold = page.getByRole('button', { name: 'Address in separate fields' });
  if (await unfold.isVisible()) await unfold.click(); // without network it is unfolded
  await page.getByLabel('Street').fill('9 Elm Street');
  await page.getByLabel('State').fill('ON');
  await page.getByLabel('City').fill('Fernhollow');
  await contact(page, 0).getByRole('textbox', { name: 'Email' }).fill('ann@example.com');
}

/** Fills in the client's first lead, on the next page. */
export async function fillLead(page: Page, description: string): Promise<void> {
  await page.getByRole('combobox', { name: 'Referred by' }).click();
  await page.getByRole('option', { name: 'Website' }).click();
  await page.getByLabel('Lead description').fill(description);
}
