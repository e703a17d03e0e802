/*
 * Checks which screens a user can open as their rights change, by going to typed addresses and
 * reading where the browser ends up. The tests either set the rights before the sign-in, or take
 * them away during a session and then expire the tokens. `expectLeads` does the comparing from a
 * map of addresses, and `placesOf` builds the addresses around a crew's job that such maps are
 * made of.
 */
import type { Page } from '@playwright/test';
import type { Company } from '../company.ts';
import { keysWith } from '../device.ts';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, expectSignedIn, signInByForm, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';

/** Expects each typed address to open its own screen, or the one that is given for it. */
async function expectLeads(page: Page, leads: Record<string, string | true>): Promise<void> {
  for (const [typed, to] of Object.entries(leads)) {
    // `goto` loads the page anew, so the app has to decide about the address at its start, with no
    // earlier screen to fall back on.
    await page.goto(typed);
    await expectSignedIn(page);
    // With `home` for '/estimator/schedule' the dashboard is expected, with `true` for
    // '/estimator/agenda' that same address.
    const expected = to === true ? typed : to;
    // A soft expectation notes a wrong address and lets the loop go on, so one run reports each of
    // them and the test still fails at its end. Path and query are compared together, without the
    // origin.
    await expect
      .soft(page, `what ${typed} opens`)
      .toHaveURL((url) => url.pathname + url.search === expected);
  }
}

test("an estimator without the right to clients opens the other screens, and no client's", async ({
  page,
  company,
}) => {
  const home = '/estimator/dashboard';
  await company.setRights(1, { CL: 0 });
  await signInByForm(page, 'olivia.hart');
  await expectLeads(page, {
    '/estimator/client/list': home,
    '/estimator/client/profile/10001': home,
    '/estimator/client/project/lead/20017': home,
    '/estimator/lead/map': home,
    '/estimator/estimate/profile/30044': home,
    '/estimator/fill/invoice': home,
    '/estimator/workorder/profile/60013': home,
    '/estimator/invoice/profile/50001': home,
    '/estimator/schedule': home,
    '/estimator/search': home,
    '/estimator/tree_inventory/10030': home,
    '/estimator/agenda': true,
    '/estimator/task/create': true,
    '/estimator/task/70008': true,
    '/messenger': true,
    '/forms': true,
    '/profile': true,
  });
});

test('who loses the right to clients leaves them, and the device forgets them', async ({
  page,
  company,
}) => {
  // A function, because `poll` has to read the device again at each try. The pattern looks for the
  // property names of stored JSON.
  const clients = () => keysWith(page, /"(primaryContact|clientId)":/);
  await signInByForm(page, 'olivia.hart');
  await page.goto('/estimator/client/list');
  // Something about clients must be on the device first, or the empty list at the end would prove
  // nothing.
  await expect.poll(clients).not.toEqual([]);
  await company.setRights(1, { CL: 0 });
  // The rights change while the page stays open. There is no reload here: the search typed next is
  // what sets the app to work with its expired tokens.
  await company.expireTokens();
  await page.getByRole('searchbox').fill('elm');
  await expect(page).toHaveURL(/dashboard$/);
  await expect(page.locator('#usClients')).toHaveCount(0);
  // Reading the page can fail while it navigates. The text then takes the place of the list,
  // differs from `[]`, and makes `poll` try again.
  await expect.poll(() => clients().catch(() => 'the app restarts')).toEqual([]);
});

test('who is no estimator any more leaves the clients for the crew', async ({ page, company }) => {
  // The user starts with both roles, so that a field worker's dashboard is left to land on once
  // the estimator's role is gone.
  await company.setRights(1, {}, { fieldworker: true });
  await signInByForm(page, 'olivia.hart');
  await page.goto('/estimator/client/profile/10001');
  await expect(page.locator('#usClients')).toBeAttached();
  await company.setRights(1, {}, { estimator: false });
  await company.expireTokens();
  await page.reload();
  await expect(page).toHaveURL(/fieldworker\/dashboard$/);
  await expect(page.locator('#usClients')).toHaveCount(0);
});

/** The addresses of a job, of what its crew may do with its estimate, and the same for estimates of others. */
async function placesOf(company: Company) {
  // Needs two jobs today: the second one only lends its estimate as one that doesn't belong to the
  // first.
  const [own, other] = await todaysJobs(company);
  const job = addressOf(own);
  // Leaves the job's id and date, as '12/<date>' from '/fieldworker/job/12/<date>'.
  const place = job.replace('/fieldworker/job/', '');
  // Ends with an open `estimate_id=`, so that either estimate can be appended while client and
  // lead stay those of the own job.
  const ids = `client_id=${own.client_id}&lead_id=${own.lead_id}&estimate_id=`;
  const work = `/fieldworker/estimate/create/job/${place}?type=estimate&${ids}`;
  const signature = (id: number) => `/fieldworker/estimate/sign/${id}/${place}`;
  return {
    job,
    own: { work: work + own.estimate_id, signature: signature(own.estimate_id) },
    others: [work + other.estimate_id, signature(other.estimate_id)],
  };
}

// The last column names the keys of `own` that should open. `as const` keeps these names literal,
// which lets `own[name]` pass the type check.
for (const [user, id, rights, opens] of [
  ['nia.brooks', 5, { fwAdditionalWork: 1, SCPI: 1 }, []],
  ['diego.ramos', 4, { fwAdditionalWork: 0 }, []],
  ['diego.ramos', 4, { fwAdditionalWork: 2 }, ['work']],
  ['diego.ramos', 4, { fwAdditionalWork: 1, SCPI: 0 }, ['work']],
  ['diego.ramos', 4, { fwAdditionalWork: 1 }, ['work', 'signature']],
] as const)
  test(`of a job's estimate, ${user} with ${JSON.stringify(rights)} opens [${opens}]`, async ({
    page,
    company,
  }) => {
    const { job, own, others } = await placesOf(company);
    await company.setRights(id, rights);
    await signInByForm(page, user);
    // The order of the spreads counts, as a later entry replaces an earlier one with the same
    // address. For `['work']`, both own addresses first lead back to the job, then `work` is set
    // to `true` and the signature keeps the job.
    await expectLeads(page, {
      ...Object.fromEntries(others.map((address) => [address, job])),
      ...Object.fromEntries(Object.values(own).map((address) => [address, job])),
      ...Object.fromEntries(opens.map((name) => [own[name], true])),
    });
  });

test("a crew's leader opens the job's estimate and signature without network too", async ({
  page,
  context,
  company,
}) => {
  const { own } = await placesOf(company);
  await company.setRights(4, { fwAdditionalWork: 1 });
  await signInByForm(page, 'diego.ramos');
  // The round with network comes first, so the one without it repeats screens that this session
  // has already shown.
  for (const isOffline of [false, true]) {
    await context.setOffline(isOffline);
    await stepTo(page, own.work);
    await expect(page.locator('#estimateSubmit')).toBeVisible();
    await stepTo(page, own.signature);
    await expect(page.locator('#estimateSignSums')).toBeVisible();
  }
});
