import { EnvironmentProviders, InjectionToken, makeEnvironmentProviders } from '@angular/core';
import type { StoreBackEnd } from './store.service';

/** The settings of the core services, given once at start-up. */
export interface CoreConfig {
  meta?: {
    useTitleSuffix?: boolean;
    warnMissingGuard?: boolean;
    defaults?: Record<string, string>;
  };
  http?: { url?: string; headers?: Record<string, string> };
  /** Prefix of the stored keys, and operations that replace those on the web view's storage. */
  store?: { prefix?: string } & Partial<StoreBackEnd>;
}

export const CORE_CONFIG = new InjectionToken<CoreConfig>('config', { factory: () => ({}) });

export const CoreModule = {
  forRoot(config: CoreConfig = {}): EnvironmentProviders {
    return makeEnvironmentProviders([{ provide: CORE_CONFIG, useValue: config }]);
  },
};
