import { InjectionToken } from '@angular/core';

/** The phone's service that replaces the web bundle between two releases. A browser never loads this. */
export interface LiveUpdateAbility {
  /** What the stores know the app by. */
  appId(): Promise<string>;
  /** A bundle that doesn't say so in time is taken back. */
  ready(): Promise<void>;
  /** Null for the bundle that came with the app. */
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
