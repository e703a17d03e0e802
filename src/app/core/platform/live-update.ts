import { InjectionToken } from '@angular/core';

/** The phone's service that replaces the web bundle between two releases. A browser never loads this. */
export interface LiveUpdateAbility {
  /** The id of the app in the stores. */
  appId(): Promise<string>;
  /** Confirms that the new bundle works. Without this in time, the phone goes back to the previous bundle. */
  ready(): Promise<void>;
  /** Version of the present bundle; null for the one that came with the app. */
  bundleVersion(): Promise<string | null>;
}

const load = () => import('@capawesome/capacitor-live-update');

const phone: LiveUpdateAbility = {
  appId: async () => (await (await import('@capacitor/app')).App.getInfo()).id,
  ready: async () => void (await (await load()).LiveUpdate.ready()),
  bundleVersion: async () => (await (await load()).LiveUpdate.getCurrentBundle()).bundleId,
};

export const LIVE_UPDATE = new InjectionToken<LiveUpdateAbility>('live update', {
  factory: () => phone,
});
