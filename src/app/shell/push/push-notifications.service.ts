import { inject, Service } from '@angular/core';
import { BehaviorSubject, filter, firstValueFrom, of, timeout } from 'rxjs';
import { PUSH, PushNotification } from '../../core/platform/push';
import { DeviceRegistrationService } from '../../signin/device-registration.service';
import { PushRoutingService } from './push-routing.service';

/** How long the phone may take to tell its push token. */
const TOKEN_TIME = 5000;
/** How long a message that comes again counts as the same one. */
const REPEAT_TIME = 1000;

/** This phone's link to the push service: the permission, the token, and what comes in. */
@Service()
export class PushNotificationsService {
  private readonly push = inject(PUSH);
  private readonly registration = inject(DeviceRegistrationService);
  private readonly routing = inject(PushRoutingService);

  /** Undefined while one may still come, null when none will. */
  private readonly token = new BehaviorSubject<string | null | undefined>(undefined);
  private readonly receivedPushesIds = new Set<string>();
  private listening?: Promise<void>;

  /** The token that this brings goes to the company server when it comes, however late. */
  initPushNotifications(): Promise<void> {
    return this.registerDeviceForPushNotifications();
  }

  /** Asks for the permission and registers the device; refused or failed, the app goes on without push. */
  async registerDeviceForPushNotifications(): Promise<void> {
    if (!this.token.value) this.token.next(undefined);
    // first: the tap that has started the app is waiting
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

  /** The token that the company server sends messages to; null when the phone has none in time. */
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

  /** Who isn't signed in yet registers the device with his sign-in. */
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
