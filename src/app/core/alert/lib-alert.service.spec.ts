/*
 * Tests `LibAlertService` with the real alert components: where its errors stand, how long they
 * stay, and when `onClose` is called. As the components load in real time, the timers are faked
 * only after a first alert has gone through.
 */
import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AlertOptions, AlertService } from './alert.service';
import { LibAlertService } from './lib-alert.service';

describe('LibAlertService', () => {
  let alert: LibAlertService;

  beforeEach(async () => {
    TestBed.configureTestingModule({ providers: [provideTranslateService()] });
    alert = TestBed.inject(LibAlertService);
    // This alert has no text and leaves no box behind, so the tests below count only their own.
    await alert.show({ timeout: 0 }); // the first one waits for its code
    // a rendering that real timers have begun would draw the next alert late
    await TestBed.inject(ApplicationRef).whenStable();
    vi.useFakeTimers();
  });

  afterEach(() => {
    document.body.replaceChildren();
    vi.useRealTimers();
  });

  const places = () =>
    [...document.querySelectorAll('.qix-alert')].map(
      (box) => box.closest('.qix-alert-wrapper')?.id,
    );

  // Each row gives the options, the expected container and the countdown. Short names such as "tc"
  // and full ids such as "center" both work, and null means 2000 ms here. An empty text draws
  // nothing, but `onClose` still comes.
  it.each<[AlertOptions, string[], number]>([
    [{ text: 'Refused' }, ['bottomRight'], 5000],
    [{ text: 'Refused', position: 'tc', timeout: null }, ['topCenter'], 2000],
    [{ text: 'Refused', position: 'center', timeout: 9000 }, ['center'], 9000],
    [{ text: '' }, [], 5000],
  ])('%j stands at %j for %i ms', async (options, shown, time) => {
    const onClose = vi.fn();
    alert.error({ ...options, onClose });
    await vi.advanceTimersByTimeAsync(time - 10);
    expect([places(), onClose.mock.calls.length]).toEqual([shown, 0]);
    // Goes 390 ms past the countdown, enough for the fade of 350.
    await vi.advanceTimersByTimeAsync(400);
    expect([places(), onClose.mock.calls.length]).toEqual([[], 1]);
  });

  it('an alert that its caller closes says so at once, and only once', async () => {
    const options: AlertOptions = { text: 'Refused', onClose: vi.fn() };
    alert.error(options);
    await vi.advanceTimersByTimeAsync(100);
    // `close` was put on the caller's own object while the alert was shown. The 6000 ms below
    // exceed the usual 5000 and the fade, so a countdown still running would show up as a second
    // call.
    options.close?.();
    expect(places()).toEqual([]);
    expect(options.onClose).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(6000);
    expect(options.onClose).toHaveBeenCalledOnce();
  });

  it('the end of a wait does not take its error away', async () => {
    const others = TestBed.inject(AlertService);
    others.loading({ text: 'Sending', timeout: 0 });
    alert.error({ text: 'Refused', timeout: 0 });
    // Clears only `bottomCenter`, where the loading alert stands; the error is at `bottomRight`.
    others.destroy();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(places()).toEqual(['bottomRight']);
    alert.destroy();
    expect(places()).toEqual([]);
  });
});
