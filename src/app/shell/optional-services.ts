/*
 * Decides from the build settings and the platform which optional services may be loaded. The
 * exported functions must be called in an injection context; the functions they return can be
 * called later and import a service only if it is enabled.
 */
import { inject, Type } from '@angular/core';
import { environment } from '../core/environment';
import { injectLazy } from '../core/inject-lazy';
import { PLATFORM } from '../core/platform/platform';

/**
 * Returns a function that loads a service which a build setting enables. If it is disabled, the function loads nothing
 * and returns undefined.
 */
function optional<T>(isOn: boolean, load: () => Promise<Type<T>>): () => Promise<T | undefined> {
  const service = injectLazy(load);
  return async () => (isOn ? service() : undefined);
}

/**
 * Stands after && below, so the platform is injected only when the setting is on.
 */
const isPhone = () => inject(PLATFORM) !== 'web';

export const injectPush = () =>
  optional(
    environment.push && isPhone(),
    async () => (await import('./push/push-notifications.service')).PushNotificationsService,
  );

export const injectCrashReports = () =>
  optional(
    environment.crashReports && isPhone(),
    async () => (await import('../core/crashlytics.service')).CrashlyticsService,
  );

export const injectUpdates = () =>
  optional(
    environment.liveUpdates && isPhone(),
    async () => (await import('./update.service')).UpdateService,
  );

/**
 * Needs no phone: a non-empty token is enough, in the browser too.
 */
export const injectAnalytics = () =>
  optional(
    !!environment.mixpanel_token,
    async () => (await import('./analytics-init.service')).AnalyticsInitService,
  );
