/*
 * Checks when the app's messages and questions catch a tap and when they let it through to the
 * page. Points are probed with `elementFromPoint`, which gives the topmost element that a tap
 * there would hit. Some tests have the app open its own dialog; others write a message into the
 * `#bottomCenter` column by hand, and so control the moment at which it appears.
 */
import { expect, signIn, test } from '../fixtures.ts';

test('messages and questions come through when the network went right after the start', async ({
  page,
}) => {
  // Set before the page loads, so no chunk arrives. Playwright's `dialog` event is raised for the
  // browser's own alert and confirm, not for elements of the page, so it is those that must open
  // here.
  await page.route('**/chunk-*.js', (route) => route.abort());
  await page.goto('/');
  for (const [button, type] of [
    ['#loginForgotPassword', 'alert'],
    ['#loginClearAppCache', 'confirm'],
  ]) {
    // The browser's dialog blocks the page until it is dismissed, so the wait for it has to run
    // alongside the click. Awaiting the click first could hang.
    const [dialog] = await Promise.all([
      page.waitForEvent('dialog').then(async (dialog) => {
        await dialog.dismiss();
        return dialog;
      }),
      page.locator(button).click(),
    ]);
    expect([dialog.type(), dialog.message().length > 10]).toEqual([type, true]);
  }
});

test('the second half of a double tap does not answer the question that the first one opened', async ({
  page,
}) => {
  await page.goto('/');
  await page.locator('#loginClearAppCache').waitFor();
  // All of this runs inside the page, so the button is probed in the first frame that finds it. A
  // round trip to the test would give the dialog time to begin catching taps.
  const answered = await page.evaluate(async () => {
    document.getElementById('loginClearAppCache')?.click();
    let yes: HTMLElement | null = null;
    while (!yes) {
      await new Promise(requestAnimationFrame);
      yes = document.getElementById('alertBtn0');
    }
    const { x, y } = yes.getBoundingClientRect();
    return yes === document.elementFromPoint(x + 20, y + 20);
  });
  expect(answered).toBe(false);
  await page.locator('#alertBtn1').click();
  await expect(page.locator('.qix-alert')).toHaveCount(0);
});

test('a question that was asked as the phone stood still can be answered afterwards', async ({
  page,
}) => {
  await page.clock.install({ time: '2027-01-04T10:00:00' });
  await page.goto('/');
  await page.locator('#loginClearAppCache').click();
  const question = page.getByRole('alertdialog');
  await expect(question).toBeVisible();
  await page.clock.pauseAt('2027-01-04T11:00:00');
  await question.dispatchEvent('pointerdown'); // its time counts from now on
  // The jump fires each due timer at most once, as after a sleep, while `runFor` goes through the
  // time in between. Counted from the tap, the question still stands at 5 + 1 = 6 seconds and is
  // gone by 6 + 4 = 10.
  await page.clock.fastForward(5000);
  await page.clock.runFor(1000);
  await expect(question).toBeVisible();
  await page.clock.runFor(4000);
  await expect(question).toHaveCount(0);
});

test('a tap that lands as a message appears reaches what the message covers', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  await page.locator('#bottomCenter').waitFor({ state: 'attached' });
  // `||=` fills the column only when it is empty, so later polls probe the same message as it goes
  // on appearing. The first call inserts and probes in one step.
  const isHit = () =>
    page.evaluate(() => {
      const column = document.getElementById('bottomCenter')!;
      column.innerHTML ||= '<div class="qix-alert"><p class="qix-alert-in">All is saved.</p></div>';
      const { x, y } = column.firstElementChild!.getBoundingClientRect();
      return column.contains(document.elementFromPoint(x + 20, y + 20));
    });
  expect(await isHit()).toBe(false);
  await expect.poll(isHit).toBe(true); // a tap on it then closes it
});

test('a tap that begins before a message catches taps, and ends after it, counts', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  const column = page.locator('#bottomCenter');
  await column.waitFor({ state: 'attached' });
  const covered = await column.evaluateHandle((column) => {
    const button = document.createElement('button');
    // Fills the screen one layer beneath the messages, so a tap that a message lets through lands
    // here.
    button.style.cssText = 'position: fixed; inset: 0; z-index: calc(var(--z-alert) - 1)';
    button.addEventListener('click', () => (button.textContent = 'Tapped'));
    document.body.prepend(button);
    column.innerHTML = '<div class="qix-alert"><p class="qix-alert-in">All is saved.</p></div>';
    // on a busy machine it would catch taps before the tap begins
    for (const appearing of column.firstElementChild!.getAnimations()) appearing.pause();
    return button;
  });
  const message = column.locator('.qix-alert');
  const { x, y } = (await message.boundingBox())!;
  await page.mouse.move(x + 20, y + 20);
  await page.mouse.down();
  // The press is already down on the button when the message finishes appearing. If the release
  // went to the message, the browser would send the click to a common ancestor, and the button
  // would not hear it.
  await message.evaluate(async (it) => {
    const appearing = it.getAnimations();
    for (const one of appearing) one.play();
    await Promise.all(appearing.map(({ finished }) => finished));
  });
  await page.mouse.up();
  expect(await covered.evaluate((button) => button.textContent)).toBe('Tapped');
});

test('a message leaves the button that it is about free, under a resting mouse too @wide', async ({
  page,
}) => {
  await signIn(page, 'olivia.hart');
  await page.goto('/estimator/schedule?id=60013&no=20017-W');
  const slot = page.locator('crew-column').first().getByRole('button', { name: '12:15 PM' });
  await slot.press('Enter');
  const save = page.locator('.dock').getByRole('button', { name: 'Save' });
  // the page looks for itself, in each frame that has the message: that leaves soon
  const isFreeBesideMessage = save.evaluate(
    (button) =>
      new Promise<boolean>((resolve) => {
        // Tells a message that has not come yet from one that has gone: the first keeps the loop
        // waiting, the second ends it with false.
        let wasShown = false;
        const look = () => {
          const message = document.querySelector('.qix-alert')?.textContent ?? '';
          const isShown = message.includes('Please choose service');
          const { x, y, width, height } = button.getBoundingClientRect();
          const hit = document.elementFromPoint(x + width / 2, y + height / 2);
          if (isShown && button.contains(hit)) return resolve(true);
          if (wasShown && !isShown) return resolve(false);
          wasShown = isShown;
          requestAnimationFrame(look);
        };
        look();
      }),
  );
  await save.click();
  expect(await isFreeBesideMessage).toBe(true);
  await expect(page.locator('.qix-alert')).toHaveCount(0); // although the mouse rests
});

test('a message leaves what is fixed at the foot of a screen free', async ({ page }) => {
  await signIn(page, 'olivia.hart');
  for (const [address, button] of [
    ['/chat/4', '#chatAddRecord'],
    ['/estimator/client/project/lead/20071', '#leadCreateEstimate'],
    ['/estimator/client/profile/10003', '#clientMenu'],
  ]) {
    await page.goto(address);
    await page.locator(button).waitFor();
    await page.locator('#bottomCenter').evaluate((column) => {
      const text = 'Your data has been saved and will be synchronized. '.repeat(2);
      column.innerHTML = `<div class="qix-alert"><p class="qix-alert-in">${text}</p></div>`;
    });
    // A trial click makes Playwright's checks, including that nothing else covers the point, but
    // doesn't press. So the screen stays as it is, and a covered button fails after 5 seconds.
    await page.locator(button).click({ trial: true, timeout: 5000 });
  }
  // nor over the rows of the menu that opens below it
  await page.locator('#clientMenu').click();
  await page.locator('.popmenu_item').first().click({ trial: true, timeout: 5000 });
});
