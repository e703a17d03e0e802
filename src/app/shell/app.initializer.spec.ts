/*
 * Runs the real `appInitializer` as on an Android phone and checks what it leaves behind: the CSS
 * values for the bars, a stopped tracker and forms that still work. `startPhone` does the start
 * for each test and returns the tracker that records its calls.
 */
import { HttpRequest } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { BACKGROUND_TRACKER } from '../core/platform/background-tracker';
import { PLATFORM } from '../core/platform/platform';
import { RecordingTracker } from '../core/platform/recording.testing';
import { COMPANY, signedIn, startApp } from '../signin/session.testing';
import { UserService } from '../signin/user.service';
import { appInitializer } from './app.initializer';

async function startPhone(kept: Record<string, string> = {}) {
  const tracker = new RecordingTracker();
  startApp(kept, [
    { provide: PLATFORM, useValue: 'android' },
    { provide: BACKGROUND_TRACKER, useValue: tracker },
  ]);
  // The initializer calls `inject`, which works only inside an injection context.
  await TestBed.runInInjectionContext(appInitializer);
  // By the time this has resolved, the initializer is listening for the logout that a test may
  // emit next.
  await TestBed.inject(UserService).restored;
  return tracker;
}

afterEach(() => {
  // These live on the page itself, so resetting the test bed wouldn't clear them.
  document.documentElement.style.cssText = document.body.className = '';
  localStorage.clear();
});

it("keeps a phone's first screen clear of its bars", async () => {
  await startPhone();
  expect(document.documentElement.style.getPropertyValue('--android-safe-area-top')).toBe('28px');
});

it.each([
  ['is over', false],
  ['ends before the first screen', true],
])('stops a tracker that was left running when the session %s', async (_, isSignedIn) => {
  // Stands for a tracker that the last run started for user 7 and never stopped.
  const left = { quorvin_gps_tracker_owner: `${COMPANY} 7` };
  const tracker = await startPhone({ ...left, ...(isSignedIn && signedIn()) });
  if (isSignedIn) TestBed.inject(CoreService).emit('logout');
  // The code that stops the tracker is loaded on demand, hence the longer wait.
  await vi.waitFor(() => expect(tracker.calls).toEqual([['stop']]), 10_000);
});

it('lets a form be sent that was made before the mask library was loaded', async () => {
  await startPhone();
  const form = new FormData();
  await import('inputmask');
  expect(new HttpRequest('POST', '/', form).serializeBody()).toBe(form);
});
