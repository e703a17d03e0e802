import { InjectionToken } from '@angular/core';
import type { PermissionState } from '@capacitor/core';

export interface PushNotification {
  id?: string;
  data?: Record<string, unknown>;
}

export interface PushAction {
  /** "tap" for a plain tap. */
  actionId: string;
  notification: PushNotification;
}

export interface PushListeners {
  onToken(token: string): void;
  onRegistrationError(error: unknown): void;
  /** A message that comes while the app is open. */
  onReceived(notification?: PushNotification): void;
  /** The phone keeps the tap that started the app until somebody listens. */
  onAction(action?: PushAction): void;
}

/** Messages that the phone shows for the app. A browser gets none, and never loads this. */
export interface PushAbility {
  permission(): Promise<PermissionState>;
  askPermission(): Promise<PermissionState>;
  /** The token then comes to those who listen, at once and whenever it changes. */
  register(): Promise<void>;
  /** For as long as the page lives. */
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
