/*
 * Tests the calendar status from the stored value to the server's answer, with a fake site window,
 * fake timers and a test server. `start` builds a signed-in app and returns the service with the
 * records of opened pages and alerts. Each test triggers a request, takes it with `urlCall` or
 * `statusCall`, answers it, and lets `pass` settle the promises before it checks the result.
 */
import { TestRequest } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AlertOptions, AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { SITE_WINDOW, SiteEvents, SiteWindowAbility } from '../../core/platform/site-window';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { CALENDAR_KEY, UserService } from '../../signin/user.service';
import { GoogleOAuth2Service } from './google-oauth2.service';
import { syncStatusOf } from './sync-status';

const PAGE = 'https://calendar.example/authorize';
/**
 * Without an argument the clock stands still, but pending promise callbacks still run.
 */
const pass = (time = 0) => vi.advanceTimersByTimeAsync(time);

async function start(kept?: string) {
  const opened: SiteEvents[] = [];
  const site: SiteWindowAbility = {
    // Asks for the address first, as the service fetches it within this call. If that fails,
    // nothing is recorded, so `opened` stays empty.
    open: async (address, events) => void (await address(), opened.push(events)),
    close: async () => undefined,
  };
  const told: unknown[] = [];
  const server = startApp({ ...signedIn(), ...(kept && { [CALENDAR_KEY]: `"${kept}"` }) }, [
    { provide: SITE_WINDOW, useValue: site },
    { provide: AlertService, useValue: { error: ({ text }: AlertOptions) => told.push(text) } },
  ]);
  // The service reads the stored status in its constructor, so it is injected only after the
  // session is restored.
  await TestBed.inject(UserService).restored;
  return {
    opened,
    told,
    calendar: TestBed.inject(GoogleOAuth2Service),
    // `expectOne` fails unless exactly one such request is open, which also proves that a double
    // tap sends no second one.
    urlCall: () => server.expectOne(`${COMPANY}/users/getGoogleAuthUrl`),
    statusCall: () => server.expectOne(`${COMPANY}/users/getGoogleSyncStatus`),
  };
}

// Covers server replies as well as the strings kept in the store. The number 1 means on, but the
// text "1" does not.
describe('syncStatusOf', () => {
  it.each([
    [{ google_synchronisation: 1 }, 'true'],
    [{ google_synchronisation: '1' }, 'false'],
    [{ status: false }, 'pending'],
    [null, 'pending'],
    ['true', 'true'],
    ['pending', 'pending'],
    [true, 'false'],
  ])('%j is %s', (value, status) => expect(syncStatusOf(value)).toBe(status));
});

describe('GoogleOAuth2Service', () => {
  beforeEach(() => {
    localStorage.clear();
    vi.useFakeTimers();
  });
  afterEach(() => vi.useRealTimers());

  it('opens one page for a double tap, and looks twice when the server is late', async () => {
    const { calendar, opened, urlCall, statusCall } = await start('false');
    void calendar.changeGoogleOAuth();
    void calendar.changeGoogleOAuth();
    urlCall().flush({ url: PAGE });
    await pass();
    expect([calendar.status(), opened.length]).toEqual(['pending', 1]);
    opened[0].finished();
    statusCall().flush({ google_synchronisation: 0 });
    // The first answer equals the status before the tap, "false", so after `SECOND_LOOK` the
    // service asks again.
    await pass(2000);
    statusCall().flush({ google_synchronisation: 1 });
    await pass();
    expect([calendar.status(), localStorage[CALENDAR_KEY]]).toEqual(['true', '"true"']);
  });

  const failures: [string, (call: TestRequest) => void, string][] = [
    ['fails', (call) => call.flush('', { status: 500, statusText: '-' }), 'a.somethingWrong'],
    ['refuses', (call) => call.flush({ status: false, message: 'Not set up' }), 'Not set up'],
    ['never answers', () => undefined, 'a.somethingWrong'],
  ];

  it.each(failures)('goes back and says so when the server %s', async (_, answer, text) => {
    const { calendar, opened, told, urlCall } = await start('true');
    void calendar.changeGoogleOAuth();
    answer(urlCall());
    // As long as `PATIENCE`, so that the unanswered request times out.
    await pass(20_000);
    expect([calendar.status(), told, opened]).toEqual(['true', [text], []]);
  });

  it.each(failures)('ends a first "pending" when the server %s', async (_, answer, text) => {
    const { calendar, told, statusCall } = await start();
    // Nothing is stored, so the failure falls back to the initial `lastKnown`, "false".
    expect(calendar.status()).toBe('pending');
    void calendar.refreshGoogleSynchronization();
    answer(statusCall());
    await pass(20_000);
    expect([calendar.status(), told]).toEqual(['false', [text]]);
  });

  it('takes no answer that a newer one has overtaken', async () => {
    const { calendar, statusCall } = await start('false');
    void calendar.refreshGoogleSynchronization();
    // Taken before the second call, as `expectOne` would otherwise find two open requests.
    const slow = statusCall();
    void calendar.refreshGoogleSynchronization();
    statusCall().flush({ google_synchronisation: 1 });
    slow.flush({ google_synchronisation: 0 });
    await pass();
    expect(calendar.status()).toBe('true');
  });

  it('leaves nothing to the next user, not even a late answer', async () => {
    const { calendar, told, statusCall } = await start('true');
    void calendar.refreshGoogleSynchronization();
    // Signing out raises `turn`, so the earlier request can neither set the status nor raise an
    // alert.
    TestBed.inject(CoreService).emit('logout');
    statusCall().flush({ google_synchronisation: 1 });
    await pass();
    expect([calendar.status(), localStorage[CALENDAR_KEY], told]).toEqual([
      'pending',
      undefined,
      [],
    ]);
  });
});
