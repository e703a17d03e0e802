/*
 * Walks through the onboarding in a browser that has stored nothing, by button and by drag, and
 * checks where its ways out lead. `goToLastStep` loads the app and clicks through the steps, while
 * `drag` needs the app to be open already. The last tests abort the chunks that hold a part of the
 * onboarding and expect sign-in to work regardless.
 */
import type { Page } from '@playwright/test';
import { expect, expectSignedIn, submitSignIn, test } from '../fixtures.ts';

test.use({ storageState: { cookies: [], origins: [] } });

declare global {
  interface Window {
    sawSignIn?: boolean;
  }
}

async function drag(page: Page, pixels: number): Promise<void> {
  await page.mouse.move(200, 300);
  await page.mouse.down();
  await page.mouse.move(200 + pixels, 300, { steps: 4 });
  await page.mouse.up();
}

async function goToLastStep(page: Page): Promise<void> {
  await page.goto('/');
  for (let step = 0; step < 4; step++) await page.getByRole('button', { name: 'Continue' }).click();
}

test('a new user is led to the request without a glimpse of sign-in, and only once @wide', async ({
  page,
}) => {
  await page.addInitScript(() => {
    new MutationObserver(() => {
      // `||=` keeps a sighting once made, even if the field is gone at the next change. The first
      // change turns undefined into false, so the strict `toBe(false)` below also proves that the
      // observer ran.
      window.sawSignIn ||= !!document.querySelector('#loginNoAccount');
    }).observe(document, { childList: true, subtree: true });
  });
  await goToLastStep(page);
  await page.getByRole('button', { name: 'Get started' }).click();
  await expect(page.getByLabel('Contact name')).toBeFocused();
  expect(await page.evaluate(() => window.sawSignIn)).toBe(false);

  await page.goBack();
  await expect(page.getByLabel('Company ID')).toBeFocused();
  await page.reload();
  await expect(page.getByLabel('Company ID')).toBeFocused();
});

test('booking a demo opens its page and frees the sign-in', async ({ page, context }) => {
  await goToLastStep(page);
  const opened = context.waitForEvent('page');
  await page.getByRole('button', { name: 'Book a demo' }).click();
  await expect(await opened).toHaveURL(/demo\?utm_source=app&utm_medium=web&utm_campaign=demo$/);
  await expect(page.getByLabel('Company ID')).toBeVisible();
});

for (const [locale, onward] of [
  ['en-US', -1],
  ['ar', 1],
] as const) {
  test.describe(locale, () => {
    test.use({ locale });

    test('a drag of 50 pixels along the text turns one step', async ({ page }) => {
      await page.goto('/');
      // A trial click waits until the link can be clicked but doesn't click it, so no drag starts
      // too early.
      await page.locator('#loginIHaveAnAccount').click({ trial: true });
      // Each row goes on from the step the last one left: 49 pixels stay on step 0, 50 reach step
      // 1, 160 still turn just one, to step 2, and -50 goes back to 1. Multiplied by `onward`, 50
      // is a drag to the left in en-US and to the right in ar.
      for (const [pixels, step] of [
        [-120, 0],
        [49, 0],
        [50, 1],
        [160, 2],
        [-50, 1],
      ] as const) {
        await drag(page, pixels * onward);
        await expect(page.locator('h1').nth(step)).toBeVisible();
      }
      await page.locator('#loginIHaveAnAccount').click();
      await expect(page.locator('#formTextInput_company')).toBeFocused();
    });
  });
}

for (const [what, mark] of [
  ['script', 'loginOnboardingContinue'],
  ['texts', 'Everything in One Place'],
] as const) {
  test(`without the onboarding's ${what} the sign-in form is there`, async ({ page }) => {
    await page.route('**/chunk-*.js', async (route) => {
      const response = await route.fetch();
      await ((await response.text()).includes(mark) ? route.abort() : route.fulfill({ response }));
    });
    await page.goto('/');
    await submitSignIn(page, 'olivia.hart');
    await expectSignedIn(page);
    await page.unrouteAll({ behavior: 'ignoreErrors' });
  });
}
