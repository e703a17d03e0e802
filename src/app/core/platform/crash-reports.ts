import { inject, InjectionToken } from '@angular/core';
import { environment } from '../environment';
import { PLATFORM } from './platform';

export interface CustomKeyOptions {
  key: string;
  value: string | number | boolean;
  type: 'string' | 'boolean' | 'int' | 'long' | 'float' | 'double';
}

export interface StackFrame {
  functionName?: string;
  fileName?: string;
  lineNumber?: number;
}

/** The phone's service that collects crashes, together with what the app has reported before. */
export interface CrashReportsAbility {
  enable(): Promise<void>;
  /** Whether the previous run of the app has crashed; the answer stays the same for the whole run. */
  didCrashOnPreviousExecution(): Promise<boolean>;
  setCustomKey(options: CustomKeyOptions): Promise<void>;
  setUserId(options: { userId: string }): Promise<void>;
  log(options: { message: string }): Promise<void>;
  recordException(options: { message: string; stacktrace: StackFrame[] }): Promise<void>;
}

const load = () => import('@capacitor-firebase/crashlytics');

const phone: CrashReportsAbility = {
  enable: async () => (await load()).FirebaseCrashlytics.setEnabled({ enabled: true }),
  didCrashOnPreviousExecution: async () =>
    (await (await load()).FirebaseCrashlytics.didCrashOnPreviousExecution()).crashed,
  setCustomKey: async (options) => (await load()).FirebaseCrashlytics.setCustomKey(options),
  setUserId: async (options) => (await load()).FirebaseCrashlytics.setUserId(options),
  log: async (options) => (await load()).FirebaseCrashlytics.log(options),
  recordException: async (options) => (await load()).FirebaseCrashlytics.recordException(options),
};

/** Access to the crash service; null in a browser, and in a build without crash reports. */
export const CRASH_REPORTS = new InjectionToken<CrashReportsAbility | null>('crash reports', {
  factory: () => (environment.crashReports && inject(PLATFORM) !== 'web' ? phone : null),
});
