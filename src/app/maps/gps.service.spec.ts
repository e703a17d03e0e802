/*
 * Drives `GpsService` with a fake Android phone whose permission state, answers and fixes each
 * test chooses. `onPhone` builds the phone and the service together, and the tests then compare
 * the calls that reached the phone with the state the service publishes.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../core/alert/alert.service';
import { GEOLOCATION } from '../core/platform/geolocation';
import { PLATFORM } from '../core/platform/platform';
import { SYSTEM_SETTINGS } from '../core/platform/system-settings';
import { startApp } from '../signin/session.testing';
import { UserService } from '../signin/user.service';
import { GpsService } from './gps.service';

/**
 * `agreed` is the user's stored consent and `GPS` the company's tracking flag. `state` is what the
 * phone says when its permissions are read, `answer` what it says after being asked.
 */
function onPhone({ agreed = false, GPS = 0, state = 'prompt', answer = 'granted' }) {
  const phone = {
    fix: vi.fn(),
    permissions: vi.fn(async () => ({ location: state })),
    askPermissions: vi.fn(async () => ({ location: answer })),
    openApp: vi.fn(),
  };
  startApp({ quorvin_allow_getting_my_location: String(agreed) }, [
    { provide: PLATFORM, useValue: 'android' },
    { provide: GEOLOCATION, useValue: phone },
    { provide: SYSTEM_SETTINGS, useValue: phone },
    {
      provide: UserService,
      useValue: { user: () => ({ permissions: { GPS } }), isAuthorized: () => false },
    },
  ]);
  return { phone, gps: TestBed.inject(GpsService) };
}

describe('GpsService', () => {
  afterEach(() => localStorage.clear());

  it('gives 0, 0 when a fix fails, and keeps the last known position', async () => {
    const { phone, gps } = onPhone({});
    phone.fix.mockResolvedValueOnce({ coords: { latitude: 44, longitude: -79 } });
    await gps.getCurrentPosition();
    expect(gps.gps_allowed$.value).toBe(true);

    phone.fix.mockRejectedValueOnce(new Error('denied'));
    expect((await gps.getCurrentPosition()).coords).toEqual({ latitude: 0, longitude: 0 });
    // The 0, 0 of a failed fix goes to the caller alone. The signals keep 44, -79, while the
    // permission flag drops to false.
    expect([gps.latitude(), gps.longitude(), gps.gps_allowed$.value]).toEqual([44, -79, false]);
  });

  // With neither consent nor tracking the phone isn't asked, and the flag keeps its initial false.
  // Either one is enough to ask, even after an earlier "denied"; a permission already granted
  // needs no question.
  it.each([
    [{}, 0, false],
    [{ agreed: true }, 1, true],
    [{ GPS: 1, state: 'denied' }, 1, true],
    [{ GPS: 1, answer: 'denied' }, 1, false],
    [{ GPS: 1, state: 'granted' }, 0, true],
  ])('with %j asks the phone %d times; allowed: %s', async (given, asked, isAllowed) => {
    const { phone, gps } = onPhone(given);
    await gps.requestPermission();
    expect(phone.askPermissions).toHaveBeenCalledTimes(asked);
    expect(gps.gps_allowed$.value).toBe(isAllowed);
  });

  it('gives coordinates only of a tracked user, and only with a fix', async () => {
    const fix = { coords: { latitude: 44, longitude: -79 } };
    const untracked = onPhone({});
    // This phone could give a fix, so the rejection must come from the missing tracking.
    untracked.phone.fix.mockResolvedValue(fix);
    await expect(untracked.gps.getCoordinates()).rejects.toThrow();

    const { phone, gps } = onPhone({ GPS: 1 });
    // The second call must reject although 44, -79 is still the last known position: an old one
    // doesn't count as new.
    phone.fix.mockResolvedValueOnce(fix).mockRejectedValueOnce(new Error('timeout'));
    expect(await gps.getCoordinates()).toEqual(fix.coords);
    await expect(gps.getCoordinates()).rejects.toThrow();
  });

  it("doesn't fail when the phone's location is switched off", async () => {
    const { phone, gps } = onPhone({ agreed: true });
    const failure = new Error('Location services are not enabled');
    phone.permissions.mockRejectedValue(failure);
    phone.askPermissions.mockRejectedValue(failure);
    expect((await gps.checkPermissions()).location).toBe('denied');
    expect(gps.devicePermits$.value?.location).toBe('denied');
    expect(await gps.requestPermission()).toBe(false);
  });

  it('offers the settings once at a time, and again after a question that went unanswered', async () => {
    const { phone, gps } = onPhone({ GPS: 1, state: 'prompt-with-rationale' });
    const answers: ((yes: boolean) => void)[] = [];
    // Each question stays open until the test calls its resolver, so the length of `answers` is
    // the number of questions shown.
    TestBed.inject(AlertService).confirm = () => new Promise((resolve) => answers.push(resolve));
    await gps.requestPermission();
    await gps.requestPermission();
    expect(answers).toHaveLength(1);

    answers[0](false);
    await gps.requestPermission();
    expect(phone.openApp).not.toHaveBeenCalled();
    // Nothing awaits the question inside `requestPermission`, so the settings open some time after
    // the answer and the test has to poll for it.
    answers[1](true);
    await vi.waitFor(() => expect(phone.openApp).toHaveBeenCalledOnce());
  });
});
