/*
 * Runs the position reporting with a recording tracker and a fake phone in place of the platform,
 * and reads the outcome from the calls and uploads that the tracker has noted. A test opens the
 * app, drives it through `GpsService`, core events or the phone, lets queued updates finish with
 * `settle()`, and then compares. Storage outlives `open()` within a test, so a second `open()`
 * acts as the app's next run on the same phone.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { APP_LIFE } from '../core/platform/app-life';
import { BACKGROUND_TRACKER } from '../core/platform/background-tracker';
import { GEOLOCATION } from '../core/platform/geolocation';
import { PLATFORM } from '../core/platform/platform';
import { RecordingTracker } from '../core/platform/recording.testing';
import { SYSTEM_SETTINGS } from '../core/platform/system-settings';
import { DeviceRegistrationService } from '../signin/device-registration.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../signin/session.testing';
import { newUser } from '../signin/user.model';
import { USER_ID_KEY, UserService } from '../signin/user.service';
import { GpsService } from './gps.service';

const CONSENT = 'allow_getting_my_location';
const token = tokenOf();
/**
 * A timer fires only after the pending promise callbacks, so updates that wait for nothing but
 * promises are finished by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/** Starts the app on a phone whose tracker may still run from before. */
async function open({ agreed = true, GPS = 1, platform = 'android' } = {}, kept?: object) {
  const listeners: ((isActive: boolean) => void)[] = [];
  // One object serves as geolocation, system settings and app life, so a change of `location`
  // reaches them all at once.
  const phone = {
    location: 'granted',
    fix: async () => ({ coords: { latitude: 43, longitude: -80 } }),
    permissions: async () => ({ location: phone.location }),
    isAllowed: async () => phone.location === 'granted',
    openApp: vi.fn(),
    comeBack: () => listeners.forEach((listener) => listener(true)),
    onActive: (listener: (isActive: boolean) => void) => (listeners.push(listener), vi.fn()),
  };
  const tracker = new RecordingTracker();
  const session = signedIn(token, { id: 7, permissions: { GPS } });
  const server = startApp({ ...session, [`quorvin_${CONSENT}`]: String(agreed), ...kept }, [
    { provide: PLATFORM, useValue: platform },
    { provide: BACKGROUND_TRACKER, useValue: tracker },
    { provide: DeviceRegistrationService, useValue: registration },
    ...[GEOLOCATION, SYSTEM_SETTINGS, APP_LIFE].map((provide) => ({ provide, useValue: phone })),
  ]);
  const gps = TestBed.inject(GpsService);
  await settle();
  return { gps, tracker, phone, server, core: TestBed.inject(CoreService) };
}

const registration = { headers: async () => ({ version: '2' }), registerAgain: vi.fn() };

describe('reporting positions', () => {
  afterEach(() => {
    localStorage.clear();
    vi.restoreAllMocks();
  });

  it('posts between start and stop, with the renewed token after a refresh', async () => {
    const { gps, tracker, server } = await open();
    expect([gps.latitude(), tracker.calls]).toEqual([43, []]);
    // Both calls queue an update. The second finds the tracker running for the same owner and
    // token and leaves it alone, hence the single start below.
    await Promise.all([gps.start_gps(), gps.start_gps()]);
    tracker.move(44, -79);
    expect([gps.latitude(), gps.gps_tracking()]).toEqual([44, true]);

    TestBed.inject(HttpService).get('/anything');
    const expired = { status: 401, statusText: 'Unauthorized' };
    server.expectOne(`${COMPANY}/anything`).flush({ message: 'Expired Token' }, expired);
    await settle();
    server.expectOne(`${COMPANY}/token/refresh`).flush({ status: true, data: { Token: 'new' } });
    await settle();
    // The running tracker has received the renewed token as new headers, so 45 carries it without
    // a second start.
    tracker.move(45, -79);

    gps.stop_gps();
    await settle();
    tracker.move(46, -79);
    expect(gps.gps_tracking()).toBe(false);
    expect(tracker.given('start')).toHaveLength(1);
    expect(tracker.uploads).toEqual([
      { url: `${COMPANY}/gps/create`, token, latitude: 44 },
      { url: `${COMPANY}/gps/create`, token: 'new', latitude: 45 },
    ]);
  });

  it("stops at sign-out, and posts the next user's positions under that user's name only", async () => {
    const { gps, tracker, core } = await open();
    await gps.start_gps();
    core.emit('logout');
    await settle();
    tracker.move(44, -79);
    expect(gps.latitude()).toBe(0);

    const http = TestBed.inject(HttpService);
    http.setUrl('https://elm.example/app');
    http.set('authorization', 'second');
    localStorage.setItem(USER_ID_KEY, '8');
    TestBed.inject(UserService).setAuthorizedUser({ ...newUser(), permissions: { GPS: 1 } });
    core.emit('login', true);
    // Neither event may start the tracker: sign-out has emptied the wanted owner, and only
    // `start_gps()` names the second user. So 45 is not uploaded, while 46 is.
    core.emit('tokenRenewed');
    await settle();
    tracker.move(45, -79);
    await gps.start_gps();
    tracker.move(46, -79);
    expect(tracker.uploads).toEqual([
      { url: 'https://elm.example/app/gps/create', token: 'second', latitude: 46 },
    ]);
  });

  it.each([
    ['the same user', {}, 'start'],
    ['another user', { [USER_ID_KEY]: '8' }, 'stop'],
  ])('deals with a tracker that was left running when %s opens the app', async (_, kept, call) => {
    await (await open()).gps.start_gps();
    // The first run has left its owner in storage. The same user takes the tracker over by
    // starting it again; user 8 does not match that owner, so it is stopped.
    const { tracker } = await open({}, kept);
    expect(tracker.calls.map(([name]) => name)).toEqual([call]);
  });

  it('tries a failed start again when the app comes to the front', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const { gps, tracker, phone } = await open();
    await gps.start_gps();
    tracker.listener?.failed(new Error('The app is in the background'));
    // The failure has cleared the running upload but not the wanted owner. The first visit starts
    // the tracker again and the second finds it running, which makes two starts in total.
    for (let visits = 0; visits < 2; visits++) {
      phone.comeBack();
      await settle();
    }
    expect(tracker.given('start')).toHaveLength(2);
  });

  it('tries a failed stop again, also in the next run, and never takes it for a running shift', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const { gps, tracker, phone } = await open();
    await gps.start_gps();
    tracker.failing.add('stop');
    gps.stop_gps();
    phone.comeBack();
    await settle();
    expect(tracker.given('stop')).toHaveLength(2);
    // A failed stop leaves a mark in storage that matches no user, so the next run stops the
    // tracker instead of resuming it. That stop succeeds and removes the mark, and the run after
    // it has nothing to do.
    expect((await open()).tracker.calls).toEqual([['stop']]);
    expect((await open()).tracker.calls).toEqual([]);
  });

  it.each([{ GPS: 0 }, { platform: 'web' }, { agreed: false }])(
    'starts nothing with %j',
    async (given) => {
      const { gps, tracker } = await open(given);
      await gps.start_gps();
      expect(tracker.calls).toEqual([]);
    },
  );

  it('starts when the consent is given later', async () => {
    const { gps, tracker, core } = await open({ agreed: false });
    // The wish to run is remembered although nothing starts yet, so the consent event alone is
    // enough later.
    await gps.start_gps();
    await TestBed.inject(DataStoreService).setJson(CONSENT, true);
    core.emit('locationConsent');
    await settle();
    expect(tracker.settings).toBeDefined();
  });

  it('asks once when the permission is taken away, and goes on when it is given again', async () => {
    const { gps, tracker, phone } = await open();
    const confirm = vi.spyOn(TestBed.inject(AlertService), 'confirm').mockResolvedValue(true);
    await gps.start_gps();
    tracker.move(44, -79);

    phone.location = 'denied';
    tracker.listener?.denied();
    tracker.listener?.denied();
    await settle();
    expect(confirm).toHaveBeenCalledOnce();
    expect(phone.openApp).toHaveBeenCalledOnce();
    expect([gps.gps_allowed$.value, gps.gps_tracking()]).toEqual([false, false]);
    expect(tracker.settings).toBeUndefined();

    phone.location = 'granted';
    // After a denial an update by itself keeps the tracker stopped, because only `start()` resets
    // `isDenied`. Coming back must therefore lead to a new start.
    phone.comeBack();
    await settle();
    // Tracking counts as active only from the first position, so the check needs this move.
    tracker.move(45, -79);
    expect([gps.gps_allowed$.value, gps.gps_tracking()]).toEqual([true, true]);
  });
});
