import { InjectionToken } from '@angular/core';
import type { Fix } from './geolocation';
import { isNative, platformName } from './platform';

export interface TrackerSettings {
  /** Each position is posted there by the phone itself, also while the page sleeps. */
  url: string;
  headers: Record<string, string>;
  /** Metres between two recorded positions. */
  distanceFilter: number;
  /** Android shows this for as long as the tracker runs. */
  notice: { title: string; text: string };
}

export interface TrackerListener {
  position(fix: Fix): void;
  /** The permission is refused or taken away, or the phone's location is switched off. */
  denied(): void;
}

/** Records the phone's positions in the background. Wait for each call before making the next. */
export interface BackgroundTrackerAbility {
  /** Takes the place of a tracker that runs already. */
  start(settings: TrackerSettings, listener: TrackerListener): Promise<void>;
  setHeaders(headers: Record<string, string>): Promise<void>;
  /** Also stops a tracker that an earlier run of the app has left running. */
  stop(): Promise<void>;
}

const nothing = async () => undefined;

const browser: BackgroundTrackerAbility = { start: nothing, setHeaders: nothing, stop: nothing };

const load = () => import('@capgo/background-geolocation');

let isStartedByThisPage = false;

const phone: BackgroundTrackerAbility = {
  async start({ url, headers, distanceFilter, notice }, listener) {
    const { BackgroundGeolocation } = await load();
    await BackgroundGeolocation.stop(); // a second start is refused, even after a reload of the page
    isStartedByThisPage = true;
    const texts = { backgroundTitle: notice.title, backgroundMessage: notice.text };
    await BackgroundGeolocation.start(
      { url, headers, distanceFilter, ...texts },
      (place, error) => {
        if (error?.code === 'NOT_AUTHORIZED') listener.denied();
        else if (error) console.error(error);
        if (!place) return;
        const { latitude, longitude, accuracy, time } = place;
        listener.position({
          coords: { latitude, longitude, accuracy },
          timestamp: time ?? Date.now(),
        });
      },
    );
  },

  setHeaders: async (headers) => (await load()).BackgroundGeolocation.updateHeaders({ headers }),

  async stop() {
    const { BackgroundGeolocation } = await load();
    // Android's service outlives the app, and the plugin can only stop one that it is connected to.
    if (platformName === 'android' && !isStartedByThisPage) {
      await BackgroundGeolocation.start({ requestPermissions: false }, () => undefined);
    }
    isStartedByThisPage = false;
    // This erases the stored token, and it is answered only once that connection stands.
    await phone.setHeaders({}).catch(console.error);
    await BackgroundGeolocation.stop();
  },
};

export const BACKGROUND_TRACKER = new InjectionToken<BackgroundTrackerAbility>(
  'background tracker',
  { factory: () => (isNative ? phone : browser) },
);
