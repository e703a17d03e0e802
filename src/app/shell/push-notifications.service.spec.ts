/*
 * Checks, with a simple push object and a faked clock, which token the service gives: the phone's
 * own or the current time.
 */
import { TestBed } from '@angular/core/testing';
import { PUSH } from '../core/platform/push';
import { PushNotificationsService } from './push-notifications.service';

describe('PushNotificationsService', () => {
  beforeEach(() => {
    // Starting at 17 makes the time predictable: after the five-second limit it is 17 + 5000 =
    // "5017", and without any wait "17".
    vi.useFakeTimers({ now: 17 });
    vi.spyOn(console, 'error').mockReturnValue();
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it.each([
    ['the phone’s token, which comes late', 'granted', 400, 'phone-token'],
    ['the time when the phone’s token never comes', 'granted', 9000, '5017'],
    ['the time at once when the user wants no messages', 'denied', 0, '17'],
  ])('gives %s', async (_, permission, delay, token) => {
    let tell: (token: string) => void;
    const push = {
      permission: async () => permission,
      onToken: (listener: typeof tell) => (tell = listener),
      // The service calls onToken before register, so tell is set by then.
      register: async () => setTimeout(() => tell('phone-token'), delay),
    };
    TestBed.configureTestingModule({ providers: [{ provide: PUSH, useValue: push }] });
    const given = TestBed.inject(PushNotificationsService).getNotificationsToken(true);
    await vi.advanceTimersByTimeAsync(delay);
    expect(await given).toBe(token);
  });
});
