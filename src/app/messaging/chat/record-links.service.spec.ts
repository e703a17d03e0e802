/*
 * Follows links against canned server answers and checks where they lead: to a route in the app,
 * to a page in the browser, or nowhere. The helper `follow` signs a user in, builds a link from
 * attributes and returns the first address that the router or the browser was given.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { BROWSER } from '../../core/platform/browser';
import { AskService } from '../../offline/ask.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { UserService } from '../../signin/user.service';
import { RecordLinksService } from './record-links.service';

const JOB = 1700000000000;
/**
 * Answers by path. A job link needs both: "20001-W" leads to project 20001, whose work order 60001
 * holds the schedules.
 */
const answers: Record<string, unknown> = {
  '/project/details/20001': {
    estimate: { invoices: [{ id: 50001, invoice_no: '20001-I-1' }], workorder: { id: 60001 } },
  },
  '/workorders/fetch/60001': {
    schedules: [{ id: JOB, event_date_time: '2026-03-18 08:00:00', team: { team_id: 3 } }],
  },
};

const estimator = { isEstimator: true, permissions: { CL: 1 } };

async function follow(attributes: Record<string, string>, user = estimator, isWanted = true) {
  const openPage = vi.fn();
  startApp(signedIn(undefined, user), [
    { provide: BROWSER, useValue: { openPage } },
    { provide: AskService, useValue: { get: async (path: string) => ({ data: answers[path] }) } },
  ]);
  // The service reads the user's rights at once, so the session must be restored before the link
  // is followed.
  await TestBed.inject(UserService).restored;
  const navigate = vi.spyOn(TestBed.inject(Router), 'navigateByUrl').mockResolvedValue(true);
  const link = document.createElement('a');
  link.setAttribute('fakehref', 'https://oak.example/x');
  for (const [name, value] of Object.entries(attributes)) link.setAttribute(name, value);
  await TestBed.inject(RecordLinksService).follow(link, () => isWanted);
  // The router gets a `UrlTree`, which `String` turns into its address. If neither spy was called,
  // the result is the text "undefined", which the tests expect for a link that leads nowhere.
  return String(navigate.mock.calls[0]?.[0] ?? openPage.mock.calls[0]?.[0]);
}

beforeEach(() => localStorage.clear());

const route = '/estimator/client/project/estimate/20001';
const project = '/estimator/client/project';

// An invoice or job that isn't in the answers, such as "20001-I-2", leads nowhere instead of
// falling back to `routerLink`. A `routerLink` that doesn't start with "/" opens the `fakehref` in
// the browser.
it.each([
  [{ routerLink: route }, route],
  [
    { routerLink: '/estimator/client/profile/10001', client: '10001' },
    '/estimator/client/profile/10001?tab=1',
  ],
  [{ routerLink: route, partialInvoice: '20001-I-1' }, `${project}/invoice/20001/50001`],
  [{ routerLink: route, partialInvoice: '20001-I-2' }, 'undefined'],
  [
    { routerLink: route, jobData: `20001-W/${JOB}` },
    `/estimator/workorder/appointment?team_id=3&date=2026-03-18&workorder_id=60001&start_time=08:00:00&event_id=${JOB}`,
  ],
  [{ routerLink: route, jobData: '20001-W/1700000000001' }, 'undefined'],
  [{ routerLink: 'https://staging.oak.example/10001', client: '10001' }, 'https://oak.example/x'],
])('an estimator who follows %j sees %s', async (attributes, seen) => {
  expect(decodeURIComponent(await follow(attributes))).toBe(seen);
});

it('shows the record in the browser to who may not open it here, and nothing after the chat was left', async () => {
  // Each of these users lacks one of the two requirements, which is enough to be sent to the
  // browser.
  for (const user of [
    { ...estimator, isEstimator: false },
    { ...estimator, permissions: { CL: 0 } },
  ]) {
    expect(await follow({ routerLink: route }, user)).toBe('https://oak.example/x');
  }
  // This user has the rights, so only `isWanted` keeps the router from being called.
  expect(await follow({ routerLink: route }, estimator, false)).toBe('undefined');
});
