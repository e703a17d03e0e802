/** Helpers that the tests of a record's files share. */
import type { BrowserContext, Locator, Page } from '@playwright/test';
import { answer, expect } from '../fixtures.ts';

export const file = (name: string, mimeType: string, content: string | Buffer) => ({
  name,
  mimeType,
  buffer: Buffer.from(content),
});
export const pdf = (name: string) => file(name, 'application/pdf', `%PDF-1.4\n% ${name}\n%%EOF`);
export const photo = async (page: Page, name: string) =>
  file(name, 'image/jpeg', await page.screenshot({ type: 'jpeg', scale: 'css' }));

export const tiles = (strip: Locator) => strip.locator('photo-tile button');

/** Opens a project, and gives the files as the tab of one of its records shows them. */
export async function open(page: Page, stage: 'lead' | 'estimate' = 'lead', id = 20072) {
  await page.goto(`/estimator/client/project/${stage}/${id}`);
  const strip = page.locator(`#${stage}Photos`);
  await expect(strip.locator('photos')).toBeAttached();
  return strip;
}

/** Opens the form for a new lead, filled in but for its files, and gives their field. */
export async function openNewLead(page: Page): Promise<Locator> {
  await page.goto('/estimator/lead/create');
  for (const [field, option] of [
    ['Client', 'Astrid Nyberg'],
    ['Referred by', 'Website'],
  ]) {
    await page.getByRole('combobox', { name: field, exact: true }).click();
    await page.getByRole('option', { name: option }).click();
  }
  return page.locator('photos');
}

/** Adds files to a strip. Pictures are saved in the editor as they are. */
export async function add(strip: Locator, ...files: ReturnType<typeof file>[]): Promise<void> {
  const chooser = strip.page().waitForEvent('filechooser');
  const button = strip.getByRole('button', { name: 'Add file' });
  await button.click();
  const hasSheet = (await button.getAttribute('aria-haspopup')) === 'dialog';
  if (hasSheet) await strip.page().getByRole('button', { name: 'Upload files' }).click();
  await (await chooser).setFiles(files);
  if (files.some(({ mimeType }) => mimeType.startsWith('image/'))) await saveInEditor(strip.page());
}

export async function expectNames(strip: Locator, names: (string | RegExp)[]): Promise<void> {
  await expect(tiles(strip)).toHaveCount(names.length);
  for (const [i, name] of names.entries()) {
    await expect(tiles(strip).nth(i)).toHaveAccessibleName(name);
  }
}

export const expectDrawn = (picture: Locator) =>
  expect.poll(() => picture.evaluate((it: HTMLImageElement) => it.naturalWidth)).toBeGreaterThan(0);

/** Cuts the network, but still serves the app's own files, which a phone has without network too. */
export async function goOffline(context: BrowserContext, appUrl: string): Promise<void> {
  await context.route(`${appUrl}/**`, async (route) =>
    route.fulfill({ response: await route.fetch() }),
  );
  await context.setOffline(true);
}

export async function goOnline(context: BrowserContext): Promise<void> {
  // a page that came through the route counts as a public one, which needs leave to reach this machine
  await context.grantPermissions(['local-network-access']);
  // First the network: what the routes still hold goes there, such as the scripts of an app that is starting.
  await context.setOffline(false);
  await context.unrouteAll({ behavior: 'ignoreErrors' });
}

export async function saveInEditor(page: Page): Promise<void> {
  await page.locator('#ieCloseBtn').click();
  await expect(page.locator('#ieCloseBtn')).toHaveCount(0);
}

/** Opens a document of the strip. */
export async function viewPdf(page: Page, name: string): Promise<void> {
  const tile = page.getByRole('button', { name });
  // a file that is being sent doesn't open
  await expect(tile).not.toHaveAttribute('aria-busy');
  await tile.click();
  await page.getByRole('dialog').getByRole('button', { name: 'View PDF' }).click();
}

/** Deletes the file that the viewer shows. */
export async function deleteShown(page: Page): Promise<void> {
  await page.locator('#galleryDeleteFile').click();
  await answer(page, 'Yes');
  await expect(page.getByRole('button', { name: 'Yes' })).toHaveCount(0);
}

/** Opens the sheet for new files once, so that a browser has its code without waiting for idle time. */
export async function loadSheet(strip: Locator): Promise<void> {
  const page = strip.page();
  await strip.getByRole('button', { name: 'Add file' }).click();
  await page.locator('#addFileUpload').focus();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

/** Loads the sheet, the viewer and the editor like `loadSheet`. */
export async function loadDialogs(strip: Locator): Promise<void> {
  const page = strip.page();
  await loadSheet(strip);
  await tiles(strip).first().click();
  await page.locator('#galleryEdit').click();
  await page.locator('#ieUndo').click();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(0);
}
