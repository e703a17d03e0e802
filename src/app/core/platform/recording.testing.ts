import type { PermissionState } from '@capacitor/core';
import type { AnalyticsAbility } from './analytics';
import type {
  BackgroundTrackerAbility,
  TrackerListener,
  TrackerSettings,
} from './background-tracker';
import type { CrashReportsAbility } from './crash-reports';
import type { LiveUpdateAbility } from './live-update';
import type { PushAbility, PushListeners } from './push';

/** Base class of test doubles that do nothing but record their calls. */
class Recording {
  readonly calls: [name: string, ...given: unknown[]][] = [];
  /** Names of the calls that are to fail. */
  readonly failing = new Set<string>();

  /** Lists the first argument of each recorded call of that name. */
  given(name: string): unknown[] {
    return this.calls.filter((call) => call[0] === name).map((call) => call[1]);
  }

  protected call<T = void>(name: string, answer?: () => T) {
    return async (...given: unknown[]): Promise<T> => {
      this.calls.push([name, ...given]);
      if (this.failing.has(name)) throw new Error(`${name} has failed`);
      return answer?.() as T;
    };
  }
}

export class RecordingPush extends Recording implements PushAbility {
  state: PermissionState = 'granted';
  /** The user's answer when they are asked for the permission. */
  answer: PermissionState = 'granted';

  permission = this.call('permission', () => this.state);
  askPermission = this.call('askPermission', () => (this.state = this.answer));
  register = this.call('register');
  listen = this.call('listen');

  /** Simulates a push event for everybody who listens. */
  tell(event: (listeners: PushListeners) => void): void {
    (this.given('listen') as PushListeners[]).forEach(event);
  }
}

export class RecordingCrashReports extends Recording implements CrashReportsAbility {
  crashed = false;

  enable = this.call('enable');
  didCrashOnPreviousExecution = this.call('didCrashOnPreviousExecution', () => this.crashed);
  setCustomKey = this.call('setCustomKey');
  setUserId = this.call('setUserId');
  log = this.call('log');
  recordException = this.call('recordException');
}

export class RecordingLiveUpdate extends Recording implements LiveUpdateAbility {
  id = 'beta.quorvin.app';
  version: string | null = null;

  appId = this.call('appId', () => this.id);
  ready = this.call('ready');
  bundleVersion = this.call('bundleVersion', () => this.version);
}

export class RecordingAnalytics extends Recording implements AnalyticsAbility {
  init = this.call('init');
}

export class RecordingTracker extends Recording implements BackgroundTrackerAbility {
  /** Settings of the running tracker; undefined while it is stopped. */
  settings?: TrackerSettings;
  listener?: TrackerListener;
  /** The positions that the phone would have posted. */
  readonly uploads: { url: string; token: string; latitude: number }[] = [];

  async start(settings: TrackerSettings, listener: TrackerListener): Promise<void> {
    await this.call('start')(settings);
    this.settings = settings;
    this.listener = listener;
  }

  async setHeaders(headers: Record<string, string>): Promise<void> {
    await this.call('setHeaders')(headers);
    this.settings &&= { ...this.settings, headers };
  }

  stop = this.call('stop', () => void (this.settings = undefined));

  /** Simulates a move of the phone. */
  move(latitude: number, longitude: number): void {
    if (!this.settings) return;
    const { url, headers } = this.settings;
    this.uploads.push({ url, token: headers['Authorization'], latitude });
    this.listener?.position({ coords: { latitude, longitude }, timestamp: Date.now() });
  }
}
