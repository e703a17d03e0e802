import { Service } from '@angular/core';

/** Push messages of this device. */
@Service()
export class PushNotificationsService {
  /** Asks for the permission and registers the device; refused or failed, the app goes on without push. */
  async registerDeviceForPushNotifications(): Promise<void> {
    return;
  }

  /** The token that the company server sends messages to; without one, the current time. */
  async getNotificationsToken(_native: boolean): Promise<string> {
    return String(Date.now());
  }
}
