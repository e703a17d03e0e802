import { expect, type Page } from '@playwright/test';

/** As the client does it, on the screen to sign an estimate. */
export async function drawSignature(page: Page): Promise<void> {
  await expect(page.locator('#estimateSignConfirm')).toBeDisabled();
  await sign(page);
}

/** On the only pad of the screen. */
export async function sign(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Sign here' }).click();
  const { x, y, width, height } = (await page.locator('signature canvas').boundingBox())!;
  await page.mouse.move(x + width * 0.2, y + height * 0.3);
  await page.mouse.down();
  await page.mouse.move(x + width * 0.7, y + height * 0.6, { steps: 5 });
  await page.mouse.up();
}
