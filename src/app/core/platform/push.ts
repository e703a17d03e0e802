import { InjectionToken } from '@angular/core';
import type { PermissionState } from '@capacitor/core';
import { listening } from './listening';
import { isNative } from './platform';

export interface PushNotification {
  id?: string;
  data?: Record<string, unknown>;
}

export interface PushAction {
  /** "tap" for a plain tap. */
  actionId: string;
  notification: PushNotification;
}

/** Messages that the phone shows for the app. Each listening returns its end. */
export interface PushAbility {
  permission(): Promise<PermissionState>;
  askPermission(): Promise<PermissionState>;
  /** The token then comes to those who listen for it, at once and whenever it changes. */
  register(): Promise<void>;
  onToken(listener: (token: string) => void): () => void;
  onRegistrationError(listener: (error: unknown) => void): () => void;
  /** A message that comes while the app is open. */
  onReceived(listener: (notification: PushNotification) => void): () => void;
  onAction(listener: (action: PushAction) => void): () => void;
}

const never = () => () => undefined;

const browser: PushAbility = {
  permission: async () => 'denied',
  askPermission: async () => 'denied',
  register: async () => undefined,
  onToken: never,
  onRegistrationError: never,
  onReceived: never,
  onAction: never,
};

const load = () => import('@capacitor/push-notifications');

type Plugin = Awaited<ReturnType<typeof load>>['PushNotifications'];

const listen = (add: (plugin: Plugin) => Promise<{ remove(): Promise<void> }>) =>
  listening(load().then(({ PushNotifications }) => add(PushNotifications)));

const phone: PushAbility = {
  permission: async () => (await (await load()).PushNotifications.checkPermissions()).receive,
  askPermission: async () => (await (await load()).PushNotifications.requestPermissions()).receive,
  register: async () => (await load()).PushNotifications.register(),
  onToken: (listener) =>
    listen((plugin) => plugin.addListener('registration', ({ value }) => listener(value))),
  onRegistrationError: (listener) =>
    listen((plugin) => plugin.addListener('registrationError', listener)),
  onReceived: (listener) =>
    listen((plugin) => plugin.addListener('pushNotificationReceived', listener)),
  onAction: (listener) =>
    listen((plugin) => plugin.addListener('pushNotificationActionPerformed', listener)),
};

export const PUSH = new InjectionToken<PushAbility>('push', {
  factory: () => (isNative ? phone : browser),
});
