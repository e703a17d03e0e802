/*
 * Stores clients, sales and other records for an estimator who may see all of them, then narrows
 * that user's right and compares which keys are left. A test calls start first, which resolves
 * once the service has noted the initial right, and then change, which runs the service's effects.
 * The removal goes on asynchronously after that, so results are polled.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { DataStoreService } from '../../core/data-store.service';
import { reportBegunWork } from '../../core/unsaved';
import { setUploadedFilesAmount } from '../../offline/queue/upload-amount';
import { signedIn, startApp } from '../../signin/session.testing';
import { newUser, type UserModel } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { WithdrawnRecords } from './withdrawn-records.service';

/**
 * UNSENT must pass isTemporaryId, which marks a record as not sent yet.
 */
const [ME, COLLEAGUE, UNSENT] = [7, 8, 1766750000001];
const lead = (_id: number, estimatorId: number) => ({ _id, estimatorId });
/**
 * Ownership is mixed on purpose: estimate_30001 is the user's by its estimator although its lead
 * is a colleague's, and workorder_60001 is theirs only through its lead.
 */
const records: Record<string, unknown> = {
  client_details10001: { _id: 10001 },
  docs_oak_clients: [{ _id: 10001 }, { _id: UNSENT }],
  docs_oak_leads: [lead(20001, ME), lead(20002, COLLEAGUE), lead(UNSENT, COLLEAGUE)],
  estimate_30001: { _id: 30001, estimator: { _id: ME }, lead: lead(20002, COLLEAGUE) },
  estimate_30002: { _id: 30002, estimator: { _id: COLLEAGUE }, lead: lead(20002, COLLEAGUE) },
  project_20002: { lead: lead(20002, COLLEAGUE) },
  project_20003: { lead: lead(20003, COLLEAGUE), estimate: { _id: UNSENT } },
  workorder_60001: { _id: 60001, lead: lead(20001, ME) },
  LeadMap: [{ metaData: { id: '20001' } }],
  task_70001: { task_id: 70001 },
  offline_services: [{ id: 1 }],
};
/**
 * These survive even without any right: the project holds an unsent estimate, and the other two
 * keys match none of the service's patterns.
 */
const stays = ['project_20003', 'task_70001', 'offline_services'];

async function start() {
  localStorage.clear();
  setUploadedFilesAmount(0); // the app doesn't restart during an upload
  const user = { ...newUser(), id: ME, isEstimator: true, permissions: { CL: 1 } };
  startApp(signedIn(undefined, user));
  const store = TestBed.inject(DataStoreService);
  for (const [key, record] of Object.entries(records)) await store.setJson(key, record);
  const users = TestBed.inject(UserService);
  await users.restored;
  TestBed.inject(WithdrawnRecords);
  TestBed.tick();
  await vi.waitFor(async () => expect(await store.getJson('records_access')).toBe(1));
  return {
    store,
    left: async () => (await store.keys('')).filter((key) => key in records).sort(),
    change: (user: Partial<UserModel>) => {
      users.update(user);
      TestBed.tick();
    },
  };
}

/**
 * Both lists keep their key because one entry in each is unsent; the service shortens them instead
 * of removing them.
 */
const withoutClients = ['docs_oak_clients', 'docs_oak_leads', ...stays];

// The last column is the length of docs_oak_leads: 3 untouched, 2 with the user's own and the
// unsent lead, 1 with the unsent one alone. In the last row CL is still 1, but without the role of
// an estimator it counts as 0.
it.each<[string, Partial<UserModel>, string[], number]>([
  ['all records', { permissions: { CL: 1 } }, Object.keys(records), 3],
  [
    'their own records',
    { permissions: { CL: 2 } },
    ['client_details10001', 'docs_oak_clients', 'docs_oak_leads', 'estimate_30001'].concat(
      'workorder_60001',
      stays,
    ),
    2,
  ],
  ['no records', { permissions: { CL: 0 } }, withoutClients, 1],
  ['no estimators’ screens', { isEstimator: false }, withoutClients, 1],
])(
  'keeps what a user with the right to %s may see, and what waits to be sent',
  async (_right, user, expected, leads) => {
    const { store, left, change } = await start();
    change(user);
    await vi.waitFor(async () => expect(await left()).toEqual(expected.sort()));
    expect(await store.getJson('docs_oak_leads')).toHaveLength(leads);
  },
);

it('waits until the user has left what they were changing', async () => {
  const { left, change } = await start();
  let isChanging = true;
  const asked = vi.fn(() => isChanging);
  TestBed.runInInjectionContext(() => reportBegunWork(asked));
  change({ permissions: { CL: 0 } });
  // Once asked, the service waits for a navigation to end, so nothing may be gone yet.
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  expect(await left()).toEqual(Object.keys(records).sort());
  isChanging = false;
  // Clearing the flag isn't enough, as the service looks again only after a NavigationEnd. Without
  // reload, the router would skip a navigation to the address that is open already.
  await TestBed.inject(Router).navigateByUrl('/', { onSameUrlNavigation: 'reload' });
  await vi.waitFor(async () => expect(await left()).not.toContain('client_details10001'));
});
