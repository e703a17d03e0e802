/*
 * Checks on a touch screen that formatting leaves the text area focused and that the box grows
 * with its lines.
 */
import { expect, signIn, test } from '../fixtures.ts';

test.use({ hasTouch: true });

test('the font bar keeps the focus under a thumb, and the text area grows with its text', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/estimate/create?type=estimate&client_id=10002&lead_id=20072');
  await page.getByRole('button', { name: 'Crown cleaning', exact: true }).click();
  const box = page.locator('#servDescription');
  const height = async () => (await box.boundingBox())!.height;
  await box.fill('Keep the <b>oak');
  await box.evaluate((element: HTMLTextAreaElement) => {
    // Selects "Keep " with its space. The stars must close before the space, and the "s" typed
    // next must land inside them.
    element.setSelectionRange(0, 5);
    // Any blur, however brief, removes the box and so fails the test.
    element.onblur = () => element.remove();
  });
  await page.getByRole('button', { name: 'Bold' }).tap();
  await page.keyboard.type('s');
  await expect(box).toHaveValue('*Keeps* the <b>oak');

  const oneRow = await height();
  await box.fill('line\n'.repeat(20) + 'line');
  await expect.poll(height).toBeGreaterThan(oneRow + 300);
  // Nothing is left to scroll inside the box; the margin of under 2 allows for rounding.
  expect(await box.evaluate((one) => one.scrollHeight - one.clientHeight)).toBeLessThan(2);
});
