/*
 * Follows lasting alerts through restarts, sign-outs and changes of the connection on a simulated
 * device. `seen` makes a change, goes offline and online, and gives the texts shown meanwhile, so
 * an alert shown twice would be listed twice.
 */
import { TestBed } from '@angular/core/testing';
import type { AlertOptions } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { LastingAlertsService } from './lasting-alerts.service';
import { Device } from './offline.testing';

it('a lasting alert comes back with the app and its user until they have closed it', async () => {
  const device = new Device();
  const shown: AlertOptions[] = [];
  /** What the user sees after a restart, or after they have signed in. */
  const seen = async (begin: () => void) => {
    begin();
    shown.length = 0;
    const show = async (alert: AlertOptions | string = {}) =>
      void shown.push(alert as AlertOptions);
    vi.spyOn(TestBed.inject(AlertService), 'show').mockImplementation(show as AlertService['show']);
    for (const isOnline of [false, true]) await device.online(isOnline);
    return shown.map(({ text }) => text);
  };
  const alerts = () => TestBed.inject(LastingAlertsService);
  alerts().show({ unique: 'numbers', text: '#1 → #2', timeout: 0 });
  alerts().show({ unique: 'message', text: 'Not sent', timeout: 0 });
  expect(await seen(() => device.start())).toEqual(['#1 → #2', 'Not sent']);
  // Without a restart both are still in the service's `open`, so coming online doesn't show them
  // again.
  expect(await seen(() => undefined)).toEqual([]);
  alerts().close('message');

  const change = (user: string) => () => {
    device.signOut();
    device.signIn(user);
  };
  expect(await seen(change('bob'))).toEqual([]);
  expect(await seen(change('ann'))).toEqual(['#1 → #2']);
  const replaced = shown[0];
  alerts().show({ unique: 'numbers', text: '#1 → #3', timeout: 0 });
  // The key now belongs to `#1 → #3`. `onClose` finds other options than its own in `open` and
  // returns, so the newer alert stays stored.
  replaced.onClose!();
  expect(await seen(() => device.start())).toEqual(['#1 → #3']);
  shown[0].onClose!();
  expect(await seen(() => device.start())).toEqual([]);
});
