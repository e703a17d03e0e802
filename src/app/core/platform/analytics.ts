import { InjectionToken } from '@angular/core';
import type { Config, Mixpanel } from 'mixpanel-browser';

/** Access to the analytics library, which is the same on a phone and in a browser. */
export interface AnalyticsAbility {
  init(token: string, options: Partial<Config>): Promise<void>;
}

const mixpanel: AnalyticsAbility = {
  async init(token, options) {
    // without the recorder of sessions, which is most of the library; its types lack the default export
    const core: object = await import('mixpanel-browser/src/loaders/loader-module-core');
    (core as { default: Mixpanel }).default.init(token, options);
  },
};

export const ANALYTICS = new InjectionToken<AnalyticsAbility>('analytics', {
  factory: () => mixpanel,
});
