/*
 * Starts the app with different build settings, on a phone or in the browser, and checks which
 * optional services get to work. The tests go through start, which writes the settings into the
 * shared environment, provides recorders for the platform's plugins, then runs the initializer,
 * creates the root component and makes the first navigation. The recorders are renewed before each
 * test, so a test can prepare one, for example with a bundle version, before it calls start.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { environment } from '../core/environment';
import { ANALYTICS } from '../core/platform/analytics';
import { CRASH_REPORTS } from '../core/platform/crash-reports';
import { LIVE_UPDATE } from '../core/platform/live-update';
import { PLATFORM } from '../core/platform/platform';
import { PUSH } from '../core/platform/push';
import {
  RecordingAnalytics,
  RecordingCrashReports,
  RecordingLiveUpdate,
  RecordingPush,
} from '../core/platform/recording.testing';
import { SessionService } from '../signin/session.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../signin/session.testing';
import { AppRootComponent } from './app-root.component';
import { appInitializer } from './app.initializer';
import { BuildInfoService } from './build-info.service';

/**
 * A copy from before the first test. afterEach writes it back, because start changes the shared
 * object in place.
 */
const off = { ...environment };
const on = { push: true, crashReports: true, liveUpdates: true, mixpanel_token: 'abc' };

let push: RecordingPush;
let crashes: RecordingCrashReports;
let updates: RecordingLiveUpdate;
let analytics: RecordingAnalytics;

async function start(platform: string, settings: object, kept: Record<string, string> = {}) {
  Object.assign(environment, settings);
  const server = startApp(kept, [
    { provide: PLATFORM, useValue: platform },
    { provide: PUSH, useValue: push },
    { provide: CRASH_REPORTS, useValue: crashes },
    { provide: LIVE_UPDATE, useValue: updates },
    { provide: ANALYTICS, useValue: analytics },
  ]);
  await TestBed.runInInjectionContext(appInitializer);
  const root = TestBed.createComponent(AppRootComponent);
  // Without this wait the next check could pass merely because a lazily imported service is still
  // loading.
  await vi.dynamicImportSettled();
  expect(updates.calls, 'no screen has been shown yet').toEqual([]);
  TestBed.inject(Router).initialNavigation();
  await root.whenStable();
  await vi.dynamicImportSettled();
  return server;
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  vi.spyOn(console, 'error').mockReturnValue();
  push = new RecordingPush();
  crashes = new RecordingCrashReports();
  updates = new RecordingLiveUpdate();
  analytics = new RecordingAnalytics();
});
afterEach(() => {
  Object.assign(environment, off);
  // These elements belong to the page and not to the TestBed, so their styles and classes would
  // last into the next test.
  document.documentElement.style.cssText = document.body.className = '';
  vi.restoreAllMocks();
});

// The settings are laid over the environment, so a row with one setting leaves the others off. In
// the last row all four are on, but the browser gets only analytics, as the other three need a
// phone.
it.each([
  ['android', off, []],
  ['android', { push: true }, ['push']],
  ['android', { crashReports: true }, ['crashes']],
  ['android', { liveUpdates: true }, ['updates']],
  ['android', { mixpanel_token: 'abc' }, ['analytics']],
  ['web', on, ['analytics']],
])(
  'on %s only what the build has switched on is started (%#)',
  async (platform, settings, names) => {
    await start(platform, settings);
    const all = Object.entries({ push, crashes, updates, analytics });
    expect(all.filter(([, { calls }]) => calls.length).map(([name]) => name)).toEqual(names);
  },
);

it('without push, a sign-in on a phone waits for no token', async () => {
  const server = await start('android', off);
  void TestBed.inject(SessionService).start(tokenOf(), COMPANY);
  // expectOne throws until the request is there, so waitFor repeats it.
  await vi.waitFor(() => server.expectOne(({ url }) => /\/auth\/device\/\d{13}$/.test(url)));
});

it('a crash of the last run is reported with who is signed in', async () => {
  // Set before start, because the report is made while the app starts.
  crashes.crashed = true;
  const kept = signedIn(tokenOf(), { id: 7, name: 'Zoë', isEstimator: true });
  await start('android', on, { ...kept, base_url: 'https://oak.example/' });
  expect(crashes.given('setUserId')).toEqual([
    { userId: expect.stringMatching(/oak\.example.*Zoë.*"estimator":true/) },
  ]);
});

it.each([
  ['beta.quorvin.app', 1],
  ['cn.quorvin.app', 0],
])('the app %s says %i times that its bundle has started', async (id, times) => {
  updates.id = id;
  await start('android', on);
  expect(updates.given('ready')).toHaveLength(times);
});

it.each([
  ['2.0.12', '', '2.0.12'],
  [null, '', ''],
  ['2.0.12', 'bundleVersion', ''],
])('the build’s record ends with the bundle %s (failing: "%s")', async (version, fails, shown) => {
  const show = vi.spyOn(window, 'alert').mockReturnValue();
  updates.version = version;
  updates.failing.add(fails);
  await start('android', on);
  const build = TestBed.inject(BuildInfoService);
  // Six calls at once must end in a single alert.
  await Promise.all([1, 2, 3, 4, 5, 6].map(() => build.showBuildInfo()));
  expect(show).toHaveBeenCalledOnce();
  // JSON.parse keeps the order of these keys, so pop gives the last entry of the record.
  expect(Object.entries(JSON.parse(show.mock.calls[0][0])).pop()).toEqual(['bundleVersion', shown]);
});
