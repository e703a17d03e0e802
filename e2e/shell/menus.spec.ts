/*
 * Covers two menus whose position and lifetime depend on the device. The menu of a row is opened
 * and closed in two ways, and its place is measured each time: at the bottom edge on a phone,
 * beside the dots elsewhere. The side menu must outlast a change in the window's height.
 */
import { expect, signIn, test } from '../fixtures.ts';

test('the menu of a row opens beside its dots too, names the record, and gives the focus back @wide', async ({
  page,
  isMobile,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/lead/list');
  const row = page.locator('#leadList .lead').nth(2);
  // The menu's accessible name is built from the row's client and number, so finding the dialog by
  // it proves that it belongs to this row.
  const client = await row.locator('.row-open').innerText();
  const number = await row.locator('.row-no').innerText();
  const dots = row.getByRole('button', { name: 'Menu' });
  const menu = page.getByRole('dialog', { name: `Menu ${client} ${number}` });

  for (const close of ['Escape', 'beside']) {
    // The place of the dots is measured again in each round, since the click goes to a point and
    // not to an element.
    const { x, y, width, height } = (await dots.locator('app-icon').boundingBox())!;
    const middle = { x: x + width / 2, y: y + height / 2 };
    if (isMobile) {
      // a thumb's width, up to the edge of the screen
      const reached = await page.evaluate(
        ({ x, y }) =>
          [-21, 21].map((by) => !!document.elementFromPoint(x + by, y)?.closest('.row-menu')),
        middle,
      );
      expect(reached).toEqual([true, true]);
    }
    await page.mouse.click(middle.x, middle.y);
    await expect(menu).toContainText(client);
    // While the menu is still moving, its box would give a passing position, so its animations
    // have to finish first.
    await menu.evaluate((sheet) => Promise.all(sheet.getAnimations().map((one) => one.finished)));
    const sheet = (await menu.boundingBox())!;
    const window = page.viewportSize()!;
    if (isMobile) expect(sheet.y + sheet.height).toBeCloseTo(window.height, 0);
    else {
      // Beside the dots means less than 20 pixels below them, with the right edges less than 20
      // pixels apart and the whole menu above the window's lower end.
      expect(sheet.y - (y + height)).toBeLessThan(20);
      expect(Math.abs(sheet.x + sheet.width - (x + width))).toBeLessThan(20);
      expect(sheet.y + sheet.height).toBeLessThan(window.height);
    }
    // The veil is clicked near its corner, because its middle could lie under the menu.
    if (close === 'beside')
      await page.locator('.popmenu > .veil').click({ position: { x: 9, y: 9 } });
    else await page.keyboard.press(close);
    await expect(menu).toBeHidden();
    await expect(dots).toBeFocused();
  }
});

test("the side menu stays open when a phone's keyboard resizes the window", async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.locator('#usMenu').click();
  const menu = page.locator('.side');
  await expect(menu).toHaveClass(/_ok/);
  await page.setViewportSize({ width: 390, height: 500 });
  // Gives the page a frame to react to the new size. Without it the check could pass before the
  // menu had a chance to close.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await expect(menu).toHaveClass(/_ok/);
});
