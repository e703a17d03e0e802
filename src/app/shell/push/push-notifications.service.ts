import { inject, Service } from '@angular/core';
import { BehaviorSubject, filter, firstValueFrom, of, timeout } from 'rxjs';
import { PUSH, PushNotification } from '../../core/platform/push';
import { DeviceRegistrationService } from '../../signin/device-registration.service';
import { PushRoutingService } from './push-routing.service';

/** Milliseconds that the phone has to provide its push token. */
const TOKEN_TIME = 5000;
/** Milliseconds within which a repeated message is ignored. */
const REPEAT_TIME = 1000;

/** Connects this phone to the push service: asks for the permission, gets the token, and receives messages. */
@Service()
export class PushNotificationsService {
  private readonly push = inject(PUSH);
  private readonly registration = inject(DeviceRegistrationService);
  private readonly routing = inject(PushRoutingService);

  /** The phone's push token; undefined while it may still arrive, null when there will be none. */
  private readonly token = new BehaviorSubject<string | null | undefined>(undefined);
  private readonly receivedPushesIds = new Set<string>();
  private listening?: Promise<void>;

  /** Registers the phone for push messages. The token is sent to the company's server whenever it arrives. */
  initPushNotifications(): Promise<void> {
    return this.registerDeviceForPushNotifications();
  }

  /** Asks for the permission, and registers the device. If either fails, the app runs without push messages. */
  async registerDeviceForPushNotifications(): Promise<void> {
    if (!this.token.value) this.token.next(undefined);
    // this comes first, as the tap that has started the app is waiting to be handled
    await (this.listening ??= this.addNotificationListeners());
    try {
      let permission = await this.push.permission();
      if (permission.startsWith('prompt')) permission = await this.push.askPermission();
      if (permission !== 'granted') throw new Error('User denied permissions!');
      await this.push.register();
    } catch (error) {
      console.error('Error occurred while requesting push notification permissions: ', error);
      this.expectNoToken();
    }
  }

  /** The token to which the company's server sends messages; null if the phone doesn't provide one in time. */
  getNotificationsToken(): Promise<string | null> {
    return firstValueFrom(
      this.token.pipe(
        filter((token) => token !== undefined),
        timeout({ first: TOKEN_TIME, with: () => of(null) }),
      ),
    );
  }

  private async addNotificationListeners(): Promise<void> {
    try {
      await this.push.listen({
        onToken: (token) => this.setNotificationsToken(token),
        onRegistrationError: (error) => {
          const text = JSON.stringify(error);
          console.error('Error occurred during push notification registration: ', text);
          this.expectNoToken();
        },
        onReceived: (notification) => {
          if (!notification || this.isRepeated(notification)) return;
          this.routing
            .received(notification)
            .catch((error) => console.error('Error while receive notification: ', error));
        },
        onAction: (action) => {
          if (!action || this.isRepeated(action.notification) || action.actionId !== 'tap') return;
          this.routing
            .tapped(action.notification)
            .catch((error) => console.error('Error while notification action performed: ', error));
        },
      });
    } catch (error) {
      console.error('Error while add notifications listeners', error);
    }
  }

  private setNotificationsToken(token: string): void {
    if (!token || token === this.token.value) return;
    this.token.next(token);
    void this.handleRefreshToken();
  }

  private expectNoToken(): void {
    if (!this.token.value) this.token.next(null);
  }

  /** Sends a new token to the company's server. If nobody is signed in, this happens at the next sign-in. */
  private handleRefreshToken(): Promise<void> {
    return this.registration.registerAgain();
  }

  private isRepeated({ id }: PushNotification): boolean {
    if (!id) return false;
    if (this.receivedPushesIds.has(id)) return true;
    this.receivedPushesIds.add(id);
    setTimeout(() => this.receivedPushesIds.delete(id), REPEAT_TIME);
    return false;
  }
}
