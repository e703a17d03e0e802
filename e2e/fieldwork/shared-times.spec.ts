/*
 * Lets a page and a direct session of another user change one working time in turn. First they
 * change different ends of it, and both changes are kept without a question. Then the page saves
 * offline while the other session changes both ends, and the end changed on both sides has to be
 * chosen by hand.
 */
import type { FwDashboard } from '../../server/fieldwork/records.ts';
import { expect, offlineNote, signIn, test } from '../fixtures.ts';
import { Office } from '../office.ts';
import { skipAroundMidnight } from './midnight.ts';

test('a leader and a member of the crew correct the same working time', async ({
  page,
  context,
  companyPort,
}) => {
  skipAroundMidnight();
  const nia = await new Office(companyPort, 'nia.brooks').signIn();
  const member = 5;
  // The en-CA format gives year-month-day, and the fixed time zone makes the day independent of
  // the machine's.
  const date = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Toronto' }).format();
  const times = async () => {
    const { data } = await nia.get<{ data: FwDashboard }>(`/jobs/dashboard/${date}`);
    return data.members.find(({ id }) => id === member)!.times;
  };
  const correct = async (login: string, logout: string) => {
    // With no entry yet, `login_id` is undefined and JSON leaves it out; later calls name the
    // existing entry.
    const login_id = (await times())[0]?.login_id;
    const body = JSON.stringify({ date, member, data: { login, logout, login_id } });
    const address = `http://127.0.0.1:${companyPort}/app/payroll/setTeamMemberTime`;
    await fetch(address, { method: 'POST', headers: { authorization: nia.token }, body });
  };
  await correct('00:01', '00:05');

  await signIn(page, 'diego.ramos');
  await page.getByRole('button', { name: 'Work time' }).click();
  const block = page.getByRole('region', { name: 'Nia Brooks' });
  const [login, logout] = [block.getByLabel('Clock in'), block.getByLabel('Clock out')];
  const save = block.getByRole('button', { name: 'Save' });
  await login.fill('00:00');
  // The page still shows 00:05 as the end, so its save brings a new start and an outdated end.
  await correct('00:01', '00:06');
  await save.click();
  await expect(logout).toHaveValue('00:06');
  await expect.poll(times).toMatchObject([{ login: '00:00', logout: '00:06' }]);

  await context.setOffline(true);
  await expect(offlineNote(page)).toBeVisible();
  await logout.fill('00:07');
  await save.click();
  await expect(page.locator('#usWaiting')).toContainText('1');
  // The end is now 00:07 on the page and 00:08 on the server. The start was changed only here, so
  // 00:02 is taken unasked.
  await correct('00:02', '00:08');
  await context.setOffline(false);
  await page.locator('#usWaiting', { hasText: 'Not saved' }).click();
  await expect(page.getByRole('dialog')).toContainText(/Work time\s+· Nia Brooks, .*12:07 AM/);
  await page.getByRole('button', { name: 'What counts' }).click();
  // The question opens over the first dialog, hence the last one; the `s` flag lets the pattern
  // run across line breaks.
  await expect(page.getByRole('dialog').last()).toContainText(/What counts\?.*Nia Brooks/s);
  const question = page.getByRole('radiogroup', { name: 'Clock out' });
  await question.getByText('12:08 AM').click();
  await page.locator('#applyBtn').click();
  await expect(page.locator('#usWaiting')).toBeHidden();
  await expect.poll(times).toMatchObject([{ login: '00:02', logout: '00:08' }]);
});
