import { InjectionToken } from '@angular/core';
import type { PermissionState } from '@capacitor/core';

export interface PushNotification {
  id?: string;
  data?: Record<string, unknown>;
}

export interface PushAction {
  /** What the user has tapped: "tap" is the notification itself. */
  actionId: string;
  notification: PushNotification;
}

export interface PushListeners {
  onToken(token: string): void;
  onRegistrationError(error: unknown): void;
  /** Called with a notification that comes while the app is open. */
  onReceived(notification?: PushNotification): void;
  /** Called when the user taps a notification. The phone keeps the tap that started the app until somebody listens. */
  onAction(action?: PushAction): void;
}

/** Push notifications. A browser gets none, and never loads this. */
export interface PushAbility {
  permission(): Promise<PermissionState>;
  askPermission(): Promise<PermissionState>;
  /** Registers the device. The token goes to the listeners' `onToken`, at once and whenever it changes. */
  register(): Promise<void>;
  /** Listens to push events for as long as the page lives. */
  listen(listeners: PushListeners): Promise<void>;
}

const load = () => import('@capacitor/push-notifications');

const phone: PushAbility = {
  permission: async () => (await (await load()).PushNotifications.checkPermissions()).receive,
  askPermission: async () => (await (await load()).PushNotifications.requestPermissions()).receive,
  register: async () => (await load()).PushNotifications.register(),
  async listen({ onToken, onRegistrationError, onReceived, onAction }) {
    const { PushNotifications } = await load();
    await Promise.all([
      PushNotifications.addListener('registration', ({ value }) => onToken(value)),
      PushNotifications.addListener('registrationError', onRegistrationError),
      PushNotifications.addListener('pushNotificationReceived', onReceived),
      PushNotifications.addListener('pushNotificationActionPerformed', onAction),
    ]);
  },
};

export const PUSH = new InjectionToken<PushAbility>('push', { factory: () => phone });
