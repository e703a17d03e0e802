import { expect, type Locator, type Page } from '@playwright/test';

/** Draws a client's signature on the screen to sign an estimate. */
export async function drawSignature(page: Page): Promise<void> {
  const confirm = page.locator('#estimateSignConfirm');
  await expect(confirm).toBeDisabled();
  // what loads late may still move the pad, so that the line is drawn beside it
  await expect(async () => {
    await sign(page);
    await expect(confirm).toBeEnabled({ timeout: 1000 });
  }).toPass();
}

/** Signs on the only pad of the screen. */
export async function sign(page: Page): Promise<void> {
  const start = page.getByRole('button', { name: 'Sign here' });
  await expect(start.or(page.locator('signature canvas')).first()).toBeVisible();
  if (await start.isVisible()) await start.click();
  await drawOn(page.locator('signature canvas'));
}

/** Draws a line on a signature pad with the mouse. */
export async function drawOn(pad: Locator): Promise<void> {
  await pad.hover(); // what loads late may still move it
  const { x, y, width, height } = (await pad.boundingBox())!;
  const { mouse } = pad.page();
  await mouse.move(x + width * 0.2, y + height * 0.3);
  await mouse.down();
  await mouse.move(x + width * 0.7, y + height * 0.6, { steps: 5 });
  await mouse.up();
}
