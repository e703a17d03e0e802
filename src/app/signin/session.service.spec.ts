/*
 * Runs `SessionService.start()` against a fake server and checks what a sign-in leaves in the
 * services, in `localStorage` and in the router. Each test starts the session without awaiting it,
 * answers the device registration, and only then awaits the result, since `start()` can't finish
 * before that answer. The failure cases check that no part of the session remains.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { ConfigService } from '../company/config.service';
import { SessionService } from './session.service';
import { COMPANY, startApp, tokenOf } from './session.testing';
import { UserService } from './user.service';

describe('SessionService', () => {
  let server: HttpTestingController;
  // The request goes out only after some asynchronous steps. `expectOne` throws until it is there,
  // and `waitFor` tries again.
  const registration = () =>
    vi.waitFor(() => server.expectOne(({ url }) => url.startsWith(COMPANY + '/auth/device/')));

  beforeEach(() => {
    localStorage.clear();
    vi.spyOn(console, 'error').mockReturnValue();
    server = startApp();
  });
  afterEach(() => vi.restoreAllMocks());

  it('starts the signed-in state', async () => {
    const token = tokenOf({ roles: { estimator: false, fieldworker: true } });
    const login = vi.fn();
    TestBed.inject(CoreService).on('login').subscribe(login);
    const started = TestBed.inject(SessionService).start(token, COMPANY);
    const call = await registration();
    expect(call.request.headers.get('Authorization')).toBe(token);
    expect(call.request.url).toBe(
      `${COMPANY}/auth/device/${call.request.headers.get('Firebase-Token')}`,
    );
    call.flush('');
    expect(await started).toBe(true);

    const users = TestBed.inject(UserService);
    expect(users.user()).toMatchObject({
      id: 7,
      name: 'Zoë Łęcka',
      shortName: 'ZŁ',
      email: 'zoe@oak.example',
    });
    // The app and the server's header name the same role differently.
    expect([users.role(), TestBed.inject(HttpService).header('role')]).toEqual([
      'fieldworker',
      'worker',
    ]);
    expect(TestBed.inject(ConfigService).permissions().CL).toBe(2);
    expect(localStorage).toMatchObject({
      http_url: COMPANY,
      quorv_user_id: '7',
      quorvin_authorization: token,
      quorvin_token_expire: '4000000000',
    });
    expect(login).toHaveBeenCalledExactlyOnceWith(true);
    // The store was cleared, so there is no last page to return to and the role decides the
    // address.
    expect(TestBed.inject(Router).url).toBe('/fieldworker/dashboard');
    // Both requests are still unanswered here although `start()` has finished: it doesn't wait for
    // the configuration.
    for (const path of ['/configurations?app=plus', '/allUsers']) {
      await vi.waitFor(() => server.expectOne(COMPANY + path));
    }
  });

  it('reads permissions that come as texts: "0" is not set', async () => {
    // Replaces the whole default set, as `tokenOf` merges only the top level. The cast lets texts
    // and null stand where the type wants numbers.
    const permissions = { CL: '0', fwAdditionalWork: '2', GPS: null } as never;
    const started = TestBed.inject(SessionService).start(tokenOf({ permissions }), COMPANY);
    (await registration()).flush('');
    await started;
    // "0" has to become the number 0, because as a text it would be truthy. The null entry is left
    // out.
    expect(TestBed.inject(ConfigService).permissions()).toEqual({ CL: 0, fwAdditionalWork: 2 });
  });

  it.each<[string, () => Promise<void>]>([
    [
      'the device is refused',
      async () => (await registration()).flush('', { status: 500, statusText: 'Down' }),
    ],
    [
      'the device’s store is full',
      async () => {
        const call = await registration();
        // Set up only once the registration is under way, so that it hits the step that stores the
        // session. One of the three parallel writes fails, which is enough for `start()` to give
        // up.
        vi.spyOn(Storage.prototype, 'setItem').mockImplementation((key) => {
          if (key === 'quorvin_user') throw new DOMException('full', 'QuotaExceededError');
        });
        call.flush('');
      },
    ],
  ])('keeps nothing when %s', async (_, answer) => {
    const started = TestBed.inject(SessionService).start(tokenOf(), COMPANY);
    await answer();
    expect(await started).toBe(false);
    expect(TestBed.inject(UserService).isAuthorized()).toBe(false);
    // The header is set only after everything has been stored, so it was never there.
    expect(TestBed.inject(HttpService).header('authorization')).toBeUndefined();
    expect(localStorage.getItem('quorvin_authorization')).toBeNull();
  });
});
