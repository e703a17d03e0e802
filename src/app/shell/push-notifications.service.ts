import { inject, Service } from '@angular/core';
import { firstValueFrom, map, race, ReplaySubject, timer } from 'rxjs';
import { PUSH } from '../core/platform/push';

/** How long the phone may take to tell its push token. */
const TOKEN_TIME = 5000;

/** Push messages of this device. */
@Service()
export class PushNotificationsService {
  private readonly push = inject(PUSH);
  private readonly token = new ReplaySubject<string>(1);
  private endListening?: () => void;

  /** Asks for the permission and registers the device; refused or failed, the app goes on without push. */
  async registerDeviceForPushNotifications(): Promise<void> {
    try {
      let permission = await this.push.permission();
      if (permission.startsWith('prompt')) permission = await this.push.askPermission();
      if (permission !== 'granted') throw new Error('User denied permissions!');
      this.endListening ??= this.push.onToken((token) => this.token.next(token));
      await this.push.register();
    } catch (error) {
      console.error('Error occurred while requesting push notification permissions: ', error);
    }
  }

  /** The token that the company server sends messages to; a device without one gives the current time. */
  async getNotificationsToken(native: boolean): Promise<string> {
    if (native && !this.endListening) await this.registerDeviceForPushNotifications();
    const none = timer(this.endListening ? TOKEN_TIME : 0).pipe(map(() => String(Date.now())));
    return firstValueFrom(race(this.token, none));
  }
}
