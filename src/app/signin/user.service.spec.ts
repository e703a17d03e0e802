/*
 * Tests how the user service restores a stored sign-in, files the company's users, keeps the role
 * and clears the device at sign-out. `start` fills the storage through `startApp`, injects the
 * service and waits for `restored`; `load` then runs one `loadUsers` and answers its request. They
 * share `server`, `users` and `documents`, so `start` has to come before `load`. Two tests call
 * `startApp` themselves, and still assign `server`, because `afterEach` checks it.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { UserDocumentsStore } from '../offline/cache/document-stores';
import { COMPANY, signedIn, startApp, userRow } from './session.testing';
import { newUser, UserModel } from './user.model';
import { UserService } from './user.service';

const ALL_USERS = COMPANY + '/allUsers';

describe('UserService', () => {
  let server: HttpTestingController;
  let users: UserService;
  let documents: { getAll: () => Promise<UserModel[]>; mutateMany: ReturnType<typeof vi.fn> };

  // `known` is what the device has stored. `getAll` gives this same list at each load, since the
  // mocked `mutateMany` writes nothing back.
  const start = async (kept: Record<string, string>, known: UserModel[] = []) => {
    documents = { getAll: async () => known, mutateMany: vi.fn() };
    server = startApp(kept, [{ provide: UserDocumentsStore, useValue: documents }]);
    users = TestBed.inject(UserService);
    await users.restored;
  };
  const load = async (answer: (call: ReturnType<HttpTestingController['expectOne']>) => void) => {
    const loading = users.loadUsers();
    // `loadUsers` waits for `restored` and `getAll` before it sends anything. Until then
    // `expectOne` throws and `waitFor` tries again, so `answer` runs only once the request is
    // there.
    await vi.waitFor(() => answer(server.expectOne(ALL_USERS)));
    await loading;
  };
  const names = (list: UserModel[]) => list.map(({ id }) => id);

  beforeEach(() => {
    localStorage.clear();
    sessionStorage.clear();
    vi.spyOn(console, 'error').mockReturnValue();
  });
  afterEach(() => {
    // Fails a test that leaves a request open which it has neither expected nor matched.
    server.verify();
    vi.restoreAllMocks();
  });

  it('files the company’s users by role, each once, and keeps who the user is', async () => {
    await start(signedIn(undefined, { ...newUser(), id: 7, permissions: { CL: 2 } }));
    const rows = [
      userRow(7, { emp_field_estimator: '1', emp_feild_worker: '1', user_email: 'new@oak' }),
      userRow(8, { emp_feild_worker: '1' }),
      userRow(9),
      userRow(10, { emp_field_estimator: '1', inactive: true }),
    ];
    await load((call) => call.flush({ data: rows }));
    // The same rows again must replace the lists, not add to them.
    await load((call) => call.flush({ data: rows }));
    // User 7 has both roles but counts as an estimator only, because `fieldworkers` leaves
    // estimators out. User 10 is inactive and in none of the three lists, although the row says
    // estimator.
    expect([users.estimators(), users.fieldworkers(), users.otherWorkers()].map(names)).toEqual([
      [7],
      [8],
      [9],
    ]);
    expect([...users.inactiveUsersIds()]).toEqual([10]);
    expect(users.user()).toMatchObject({ email: 'new@oak', isFieldworker: true, authorized: true });
    // `loadUsers` passes the signed-in user's permissions to `userFromRow`, so the 2 from the
    // stored user outlives both loads.
    expect(users.currentUserCRMAccessPermission).toBe(2);
    expect(JSON.parse(localStorage['quorvin_user'])).toEqual(users.user());
    expect(names(documents.mutateMany.mock.calls[0][0])).toEqual([7, 8, 9]);
    // 99999 is the entry for nobody. The user follows as an entry of their own and is filtered out
    // of the estimators after it, so 7 comes once.
    expect(users.getEstimators().map(({ _id }) => _id)).toEqual([99999, 7]);
  });

  it.each([
    ['worker', 'fieldworker'],
    ['estimator', 'estimator'],
  ])('who has both roles works on as %s after a restart', async (role, expected) => {
    const kept = signedIn(undefined, { id: 7, isEstimator: true, isFieldworker: true });
    // `sessionStorage` is empty here, so the stored header decides. With `worker`, a user who has
    // both roles isn't taken as an estimator, and `fieldworker` is next in line.
    const headers = { ...JSON.parse(kept.http_headers), role };
    await start({ ...kept, http_headers: JSON.stringify(headers) });
    expect(users.role()).toBe(expected);
  });

  it('a tab keeps its role over a reload, whatever another tab has stored', async () => {
    const kept = signedIn(undefined, { id: 7, isEstimator: true, isFieldworker: true });
    await start(kept);
    users.useRole('fieldworker');
    // The headers in `kept` are the old ones, but `sessionStorage` still has `worker` under
    // `role_of_7`, which `setAuthorizedUser` reads before the header.
    await start(kept);
    expect([users.role(), TestBed.inject(HttpService).header('role')]).toEqual([
      'fieldworker',
      'worker',
    ]);
  });

  it('files those that the device knows when the server can’t be asked', async () => {
    const known = [
      { ...newUser(), id: 8, isEstimator: true },
      { ...newUser(), id: 9, isEstimator: true, inactive: true },
    ];
    await start(signedIn(), known);
    await load((call) => call.flush({}, { status: 500, statusText: 'Down' }));
    // Without rows `loadUsers` ends after filing the device's users: 9 stays in `users`, but is
    // inactive and so no estimator.
    expect([names(users.users()), names(users.estimators())]).toEqual([[8, 9], [8]]);
  });

  it('leaves nothing of the user behind, without waiting for the server', async () => {
    const chats = {
      quorvin_cached_chats: '[3]',
      quorvin_chat_3_messages: '[]',
      quorvin_chat_3_data: 'draft',
      quorvin_messenger_user7: '[]',
    };
    // The services that wrote these were never created in this run.
    const copies = {
      quorvin_client_details12: '{}',
      quorvin_workorder_3: '{}',
      'quorvin_latLong4 Draft Lane': '{}',
      'quorvin_clientDocuments https://oak.example/app 9': '[]',
      client_data_id: '7',
    };
    // These keys must survive, though some resemble those that go: `estimateDraft_data_id` stays
    // while `client_data_id` is removed.
    const settings = {
      quorvin_lang: 'fr',
      quorvin_requests: '{}',
      quorvin_requests_owners: '[]',
      quorvin_wo_update_status_payload_5: '{}',
      quorvin_estimateDraftDocuments: '[]',
      estimateDraft_data_id: '7',
    };
    await start({ ...signedIn(), ...chats, ...copies, ...settings, memorizeUrl: '/chat/3' });
    await load((call) => call.flush({ data: [userRow(7)] }));
    const router = vi.spyOn(TestBed.inject(Router), 'navigateByUrl');
    const http = TestBed.inject(HttpService);
    const core = TestBed.inject(CoreService);
    // `_logout` calls the router right after it emits this signal, before a waiting test can go
    // on, so the spy below has the call by then.
    const complete = new Promise((resolve) => core.on('logout_complete').subscribe(resolve));
    const late = users.loadUsers();
    const call = await vi.waitFor(() => server.expectOne(ALL_USERS));

    core.emit('logout');
    // Nothing is awaited between the signal and these checks, so `_logout` must do all this before
    // its own first `await`.
    expect(http.header('authorization')).toBeUndefined();
    expect(localStorage.getItem('quorvin_authorization')).toBeNull();
    expect([users.user(), users.users(), users.role()]).toEqual([newUser(), [], '']);

    // `loadUsers` checks `isAuthorized` only before its request, so the lists stay empty only if
    // this late answer yields no rows.
    call.flush({ data: [userRow(7)] });
    await Promise.all([late, complete]);
    // The condition given to `keepCacheWhile` needs a stored user id, which is gone, so the write
    // is refused.
    expect(await TestBed.inject(DataStoreService).set('latLong1 Late Road', '{}')).toBe(false);
    expect(users.users()).toEqual([]);
    expect(router).toHaveBeenCalledWith('/');
    const { deviceID: _, http_headers, ...rest } = localStorage;
    expect(rest).toEqual(settings);
    expect(JSON.parse(http_headers)).toEqual({ version: '2' });
    // the session's end still reaches the server, if it can be reached at all
    expect(server.expectOne(COMPANY + '/auth/logout').request.headers.has('authorization')).toBe(
      true,
    );
  });

  it('removes the copies that an interrupted sign-out has left', async () => {
    server = startApp({ quorvin_workorder_3: '{}', quorvin_requests: '{}' });
    await TestBed.inject(UserService).restored;
    // `restore` starts `removeCached` without waiting for it, so `restored` may resolve before the
    // copy is gone.
    await vi.waitFor(() => expect(localStorage['quorvin_workorder_3']).toBeUndefined());
    expect(localStorage['quorvin_requests']).toBe('{}');
  });

  it('shows the picture that the user has sent over an older answer, until there is another', async () => {
    await start(signedIn());
    const data = (file: string) => [userRow(7, { picture: `https://oak.example/${file}` })];
    const sentPicture = { path: 'new.jpg', dataUrl: 'data:new' };
    await load((call) => {
      // The picture changes while the request is open. `loadUsers` noted `sentPicture` before it,
      // finds another one afterwards and so doesn't apply the row with `old.jpg`.
      users.update({ thumb: 'https://oak.example/new.jpg', sentPicture });
      call.flush({ data: data('old.jpg') });
    });
    expect(users.userPicture()).toBe('data:new');
    await load((call) => call.flush({ data: data('from-the-office.jpg') }));
    // This time `sentPicture` is the same before and after, so the row is applied. Its address
    // doesn't end in `new.jpg`, and the sent data gives way to it.
    expect(users.userPicture()).toBe('https://oak.example/from-the-office.jpg');
  });

  it.each([
    ['quorvin_user', 1],
    ['quorvin_authorization', 1],
    ['http_url', 1],
    ['http_headers', 1],
    // by then another tab has signed the user in
    ['http_headers', 0],
  ])('signs out when the device has lost a part of the sign-in: %s', async (lost, times) => {
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    // Never settles, so whatever waits for a fetch stays where it is during the test.
    vi.stubGlobal('fetch', () => new Promise(() => undefined));
    const signedOut = vi.fn();
    const { [lost]: part, ...kept } = signedIn() as Record<string, string>;
    server = startApp(kept);
    TestBed.inject(CoreService).on('logout').subscribe(signedOut);
    const { restored } = TestBed.inject(UserService);
    await vi.advanceTimersByTimeAsync(500);
    // Falls within the 2000 ms that `restore` waits. It then finds stored headers that this tab
    // lacks and gives up the tab instead of emitting `logout`.
    if (!times) localStorage.setItem('quorv_http_headers', part);
    await vi.advanceTimersByTimeAsync(2000);
    await restored;
    expect(signedOut).toHaveBeenCalledTimes(times);
    // Takes out a request that the sign-out may have sent. Unlike `expectOne`, `match` accepts
    // that there is none.
    server.match(() => true);
    // `restoreAllMocks` undoes neither fake timers nor stubbed globals.
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
});
