import type { Page } from '@playwright/test';
import { addressOf, todaysJobs } from '../fieldwork/jobs.ts';
import { expect, expectSignedIn, signInByForm, signOut, test } from '../fixtures.ts';
import { stepTo } from '../media/documents.ts';

/** Expects each typed address to open its own screen, or the one that is given for it. */
async function expectLeads(page: Page, leads: Record<string, string | true>): Promise<void> {
  for (const [typed, to] of Object.entries(leads)) {
    await page.goto(typed);
    await expectSignedIn(page);
    const expected = to === true ? typed : to;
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

test("only the crew's leader opens its job's estimate and signature, without network too", async ({
  page,
  context,
  company,
}) => {
  const [own, other] = await todaysJobs(company);
  const job = addressOf(own);
  const place = job.replace('/fieldworker/job/', '');
  const ids = `client_id=${own.client_id}&lead_id=${own.lead_id}&estimate_id=`;
  const editor = `/fieldworker/estimate/create/job/${place}?type=estimate&${ids}`;
  const [mine, foreign] = [own, other].map(({ estimate_id }) => editor + estimate_id);
  const signature = (id: number, at = place) => `/fieldworker/estimate/sign/${id}/${at}`;
  const sign = signature(own.estimate_id);

  const cases: [user: string, id: number, rights: object, leads: Record<string, string | true>][] =
    [
      [
        'nia.brooks',
        5,
        { fwAdditionalWork: 2, SCPI: 1 },
        { [mine]: job, [sign]: job, [signature(30035, '1/2026-01-05')]: '/fieldworker/dashboard' },
      ],
      ['diego.ramos', 4, { fwAdditionalWork: 0 }, { [mine]: job, [sign]: job }],
      ['diego.ramos', 4, { fwAdditionalWork: 1, SCPI: 0 }, { [mine]: true, [sign]: job }],
      [
        'diego.ramos',
        4,
        { SCPI: 1 },
        { [foreign]: job, [signature(30035)]: job, [sign]: true, [mine]: true },
      ],
    ];
  for (const [user, id, rights, leads] of cases) {
    await company.setRights(id, rights);
    await signInByForm(page, user);
    await expectLeads(page, leads);
    if (leads[mine] !== true || leads[sign] !== true) await signOut(page);
  }
  for (const isOffline of [false, true]) {
    await context.setOffline(isOffline);
    await stepTo(page, mine);
    await expect(page.locator('#estimateSubmit')).toBeVisible();
    await stepTo(page, sign);
    await expect(page.locator('#estimateSignSums')).toBeVisible();
  }
});
