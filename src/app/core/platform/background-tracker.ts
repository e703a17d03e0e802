import { InjectionToken } from '@angular/core';
import type { BackgroundGeolocationPlugin } from '@capgo/background-geolocation';
import type { Fix } from './geolocation';
import { isNative, type PlatformName, platformName } from './platform';

export interface TrackerSettings {
  /** Address that the phone itself posts each position to, also while the page sleeps. */
  url: string;
  headers: Record<string, string>;
  /** Metres between two recorded positions. */
  distanceFilter: number;
  /** Notification that Android shows for as long as the tracker runs. */
  notice: { title: string; text: string };
}

export interface TrackerListener {
  position(fix: Fix): void;
  /** Called when the permission is refused or taken away, or when the phone's location is switched off. */
  denied(): void;
  /**
   * Called when the tracker has failed and must be started again. Android, for one, refuses to start it while the app
   * is in the background.
   */
  failed(error: Error): void;
}

/** Records the phone's positions in the background. Wait for each call before making the next. */
export interface BackgroundTrackerAbility {
  /** Starts the tracker, in place of one that runs already. */
  start(settings: TrackerSettings, listener: TrackerListener): Promise<void>;
  setHeaders(headers: Record<string, string>): Promise<void>;
  /** Stops the tracker, also one that an earlier run of the app has left running. Fails when that can't be done now. */
  stop(): Promise<void>;
}

const nothing = async () => undefined;

const browser: BackgroundTrackerAbility = { start: nothing, setHeaders: nothing, stop: nothing };

type Plugin = Pick<
  BackgroundGeolocationPlugin,
  'start' | 'stop' | 'updateHeaders' | 'requestPermissions'
>;

/**
 * Makes the phone's tracker from the plugin, whose `start` resolves at once: its failures come through the callback.
 */
export function phoneTracker(
  load: () => Promise<{ BackgroundGeolocation: Plugin }>,
  platform: PlatformName,
): BackgroundTrackerAbility {
  return {
    async start({ url, headers, distanceFilter, notice }, listener) {
      const { BackgroundGeolocation: plugin } = await load();
      await plugin.stop(); // a second start is refused, even after a reload of the page
      if (platform === 'android') {
        // Android 13 hides the notice without it, and the plugin asks only together with the location.
        await plugin.requestPermissions({ permissions: ['notification'] }).catch(console.error);
      }
      const texts = { backgroundTitle: notice.title, backgroundMessage: notice.text };
      await plugin.start({ url, headers, distanceFilter, ...texts }, (place, error) => {
        if (error?.code === 'NOT_AUTHORIZED') listener.denied();
        else if (error) listener.failed(error);
        if (!place) return;
        const { latitude, longitude, accuracy, time } = place;
        listener.position({
          coords: { latitude, longitude, accuracy },
          timestamp: time ?? Date.now(),
        });
      });
    },

    setHeaders: async (headers) => (await load()).BackgroundGeolocation.updateHeaders({ headers }),

    async stop() {
      const { BackgroundGeolocation: plugin } = await load();
      let refusal: Error | undefined;
      // Android's service outlives the app. The plugin can only stop one that it is connected to, and only a start
      // connects it. That start is refused while the location is switched off or not allowed.
      if (platform === 'android') {
        await plugin.start({ requestPermissions: false }, (_, error) => {
          if (error && error.code !== 'ALREADY_STARTED') refusal = error;
        });
      }
      // This erases the stored token. It is answered only once the start has connected or has been refused.
      await plugin.updateHeaders({ headers: {} }).catch(console.error);
      await plugin.stop();
      if (refusal) throw new Error('The tracker may still be running', { cause: refusal });
    },
  };
}

const load = () => import('@capgo/background-geolocation');

export const BACKGROUND_TRACKER = new InjectionToken<BackgroundTrackerAbility>(
  'background tracker',
  { factory: () => (isNative ? phoneTracker(load, platformName) : browser) },
);
