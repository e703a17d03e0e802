/*
 * Tries the sign-in form with right and wrong entries, with an unknown company or an absent
 * server, with a passcode or a captcha, and by keyboard alone. Where an entry is refused, the same
 * page is then used to sign in after all, which shows that a refusal leaves the form usable. The
 * last test checks instead that the form doesn't take the focus from a user who is quicker.
 */
import {
  expect,
  expectTold,
  expectSignedIn,
  settled,
  signInByForm,
  submitSignIn,
  test,
} from '../fixtures.ts';

/** Users of each role, with a text that their first screen shows. */
const people = [
  { username: 'olivia.hart', text: 'This week' },
  { username: 'diego.ramos', text: 'Diego Ramos' },
  { username: 'hugo.berg', text: 'Hugo Berg' },
];
for (const { username, text } of people) {
  test(`${username} signs in, and is still there after a restart @wide`, async ({ page }) => {
    await signInByForm(page, username);
    const main = page.getByRole('main');
    await expect(main.getByText(text)).toBeVisible();
    await page.goto('/');
    await expect(main.getByText(text)).toBeVisible();
  });
}

const refusals = [
  { what: 'a wrong password', username: 'olivia.hart', password: 'fernhallow' },
  { what: 'a user who has left', username: 'ines.costa', password: 'fernhollow' },
];
for (const { what, username, password } of refusals) {
  test(`${what} is refused, and the next try may succeed`, async ({ page }) => {
    await page.goto('/');
    await submitSignIn(page, username, password);
    await expectTold(page, 'Incorrect username or password');
    await submitSignIn(page, 'olivia.hart');
    await expectSignedIn(page);
  });
}

test('an unknown company is told before anything is sent to it', async ({ page }) => {
  await page.goto('/');
  await page.getByLabel('Company ID').fill('fernhallow');
  await page.getByLabel('Username').focus();
  await expect(page.getByText("Sorry, we didn't recognise this company name")).toBeVisible();
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeDisabled();
  await submitSignIn(page, 'olivia.hart');
  await expectSignedIn(page);
});

test('while the server is away nothing typed is lost, and the same button works again', async ({
  page,
  company,
}) => {
  await page.goto('/');
  await company.stop();
  await page.getByLabel('Company ID').fill('fernhollow');
  await page.getByLabel('Username').fill('olivia.hart@example.com');
  await expect(page.getByText("Sorry, we didn't recognise this company name")).toBeVisible();
  await page.getByLabel('Password', { exact: true }).fill('fernhollow');
  // leaving the field has made the first try, the button makes its own
  await settled(page);
  // The wait starts only after the field's own try has settled, so the failed request caught here
  // is the one the button made. The server returns after that, and the second click has to work
  // with what was typed before.
  const tried = page.waitForEvent('requestfailed', (it) => it.url().includes('/settings/online'));
  await page.getByRole('button', { name: 'Sign in' }).click();
  await tried;
  await company.restart();
  await page.getByRole('button', { name: 'Sign in' }).click();
  await expectSignedIn(page);
});

test('a passcode comes by e-mail', async ({ page, company }) => {
  await page.goto('/');
  await submitSignIn(page, 'sana.okafor');
  const passcode = page.getByLabel('Verification passcode');
  const button = page.getByRole('button', { name: 'Sign in' });
  await expect(passcode).toBeFocused();
  await expect(button).toBeDisabled();
  await passcode.fill('000000');
  await button.click();
  await expectTold(page, 'Invalid passcode');

  // Takes the first word of exactly six characters in the latest mail. If there were no mail or no
  // such word, `code` would be null and the next line would throw.
  const code = /\b\w{6}\b/.exec((await company.lastMail())?.text ?? '');
  await passcode.fill(code![0]);
  await button.click();
  await expectSignedIn(page);
});

test('the passcode of one user is not asked of the next', async ({ page }) => {
  await page.goto('/');
  await submitSignIn(page, 'sana.okafor');
  await expect(page.getByLabel('Verification passcode')).toBeVisible();
  await submitSignIn(page, 'olivia.hart');
  await expectSignedIn(page);
});

test('after three failures a captcha must be solved', async ({ page }) => {
  await page.goto('/');
  for (let i = 0; i < 3; i++) {
    // The wait is set up before the form is submitted so that a quick reply isn't missed, and
    // awaiting it makes sure that each failure is answered before the next try.
    const reply = page.waitForResponse('**/app/auth');
    await submitSignIn(page, 'olivia.hart', 'wrong');
    await reply;
  }
  // After three failures even the right password isn't enough by itself: the box has to be ticked
  // and the form submitted once more.
  await submitSignIn(page, 'olivia.hart');
  await page.getByLabel('I am not a robot').check();
  await submitSignIn(page, 'olivia.hart');
  await expectSignedIn(page);
});

test('the keyboard alone is enough', async ({ page }) => {
  await page.goto('/');
  await expect(page.getByLabel('Company ID')).toBeFocused();
  for (const text of ['fernhollow', 'olivia.hart@example.com', 'fernhollow']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Tab');
  }
  // The third Tab has moved the focus off the password, and `press` puts it back on the field
  // before Enter goes out.
  await page.getByLabel('Password', { exact: true }).press('Enter');
  await expectSignedIn(page);
});

test('who has gone to a field already stays there', async ({ page }) => {
  await page.goto('/');
  await page.getByLabel('Company ID').fill('fernhollow');
  const kept = () => page.evaluate(() => localStorage.getItem('quorvin_local_form_formCompany'));
  await expect.poll(kept).toContain('fernhollow');
  // Plays a quick user: from the start of the next load it looks once per frame and focuses the
  // username as soon as the field exists, in competition with the form's own choice of field.
  await page.addInitScript(() => {
    const look = () => {
      const username = document.querySelector<HTMLElement>('#formTextInput_username');
      if (username) username.focus();
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
  // the form looks for the company of the last time right after it has chosen the field to begin with
  const looked = page.waitForRequest(/\/settings\/online\?/);
  await page.goto('/');
  // Without this wait, the check of the focus could pass before the form had made its choice.
  await looked;
  await expect(page.getByLabel('Username')).toBeFocused();
});
