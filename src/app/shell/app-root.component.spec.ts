/*
 * Tests the root component with the real router and a simulated phone or browser: which screen the
 * app starts on, what the back button does, and what ends when the screen changes. `start` builds
 * the app from stored values and returns the address it arrived at. The tests share `pressBack`,
 * which each start on a phone or in a browser sets anew.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { FrameService } from '../core/frame.service';
import { APP_LIFE } from '../core/platform/app-life';
import { PLATFORM } from '../core/platform/platform';
import { ConfigService } from '../company/config.service';
import { signedIn, startApp } from '../signin/session.testing';
import { AppRootComponent } from './app-root.component';

const lastPage = '/estimator/lead/list';
let pressBack: () => void;

/**
 * Creates the component before the first navigation, because its constructor subscribes to the
 * router's events and would miss them otherwise.
 */
async function start(platform: string, kept: Record<string, string>): Promise<string> {
  const listen = () => () => undefined;
  const appLife = {
    onActive: listen,
    onRestoredResult: listen,
    // Keeps the listener that the component registers, so that a test can press the button itself.
    onBackButton: (listener: () => void) => {
      pressBack = listener;
      return () => undefined;
    },
  };
  startApp(kept, [
    { provide: PLATFORM, useValue: platform },
    { provide: APP_LIFE, useValue: appLife },
  ]);
  document.body.innerHTML = '<div id="initialPageLoader"></div>';
  const root = TestBed.createComponent(AppRootComponent);
  const router = TestBed.inject(Router);
  router.initialNavigation();
  await root.whenStable();
  // The loader's disappearance marks the end of the start, which comes after the first navigation.
  await vi.waitFor(() => expect(document.getElementById('initialPageLoader')).toBeNull());
  return router.url;
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

it.each([
  { what: 'a phone with a signed-in user', platform: 'android', kept: signedIn(), url: lastPage },
  { what: 'a phone without one', platform: 'android', kept: {}, url: '/' },
  { what: 'a browser, which has an address', platform: 'web', kept: signedIn(), url: '/' },
])('$what starts on $url', async ({ platform, kept, url }) => {
  expect(await start(platform, { ...kept, memorizeUrl: lastPage })).toBe(url);
  // Only a signed-in user's page is remembered: in the browser, "/" replaces the old value, while
  // without a user the stored page stays untouched.
  expect(localStorage.getItem('memorizeUrl')).toBe('http_url' in kept ? url : lastPage);
});

it.each([
  ['', 1],
  ['<div class="popmenu"></div>', 0],
  ['<div class="modal"></div>', 0],
  ['<aside class="side _ok"></aside>', 0],
])('with %o on the page, the back button goes back %i pages', async (overlay, pages) => {
  await start('android', {});
  // Mocked, so that the test's own page doesn't leave its history.
  const back = vi.spyOn(history, 'back').mockReturnValue();
  document.body.innerHTML = overlay;
  pressBack();
  expect(back).toHaveBeenCalledTimes(pages);
});

it('closes the menu of the old screen’s record, and ends its spinner, when another screen opens', async () => {
  await start('web', signedIn());
  // `whileHere` is asked before the navigation, as it stands for the screen that is open at the
  // time of the call.
  const [config, isHere] = [
    TestBed.inject(ConfigService),
    TestBed.inject(FrameService).whileHere(),
  ];
  config.menu.set([{ name: 'delete', click: () => undefined }]);
  config.addSpinner();
  expect([config.showSpinner(), isHere()]).toEqual([true, true]);
  await TestBed.inject(Router).navigateByUrl('/profile');
  expect([config.menu(), config.showSpinner(), isHere()]).toEqual([[], false, false]);
});
