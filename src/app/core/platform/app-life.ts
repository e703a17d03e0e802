/*
 * Gives the app one interface for the life events of a phone and of a browser. The token picks the
 * implementation by `isNative`: the phone's loads the Capacitor plugin and passes its events on,
 * while the browser's only watches the page's visibility.
 */
import { InjectionToken } from '@angular/core';
import { unsubscriberOf } from './unsubscriber';
import { isNative } from './platform';

export interface RestoredResult {
  pluginId: string;
  success: boolean;
  error?: { message?: string };
}

/**
 * Events of the phone's app: it comes to the foreground or goes to the background, and the hardware back button. Each
 * call returns the function that ends the listening.
 */
export interface AppLifeAbility {
  onActive(listener: (isActive: boolean) => void): () => void;
  onBackButton(listener: () => void): () => void;
  onRestoredResult(listener: (result: RestoredResult) => void): () => void;
}

const never = () => () => undefined;

const browser: AppLifeAbility = {
  onActive(listener) {
    // The event carries no state, so it is read here. Removal needs this same function, hence the
    // constant.
    const tell = () => listener(document.visibilityState === 'visible');
    document.addEventListener('visibilitychange', tell);
    return () => document.removeEventListener('visibilitychange', tell);
  },
  onBackButton: never,
  onRestoredResult: never,
};

/**
 * Imported only when a phone's listener is registered, so a browser doesn't load the plugin.
 */
const load = () => import('@capacitor/app');

const phone: AppLifeAbility = {
  onActive: (listener) =>
    unsubscriberOf(
      load().then(({ App }) =>
        App.addListener('appStateChange', ({ isActive }) => listener(isActive)),
      ),
    ),
  onBackButton: (listener) =>
    unsubscriberOf(load().then(({ App }) => App.addListener('backButton', () => listener()))),
  onRestoredResult: (listener) =>
    unsubscriberOf(load().then(({ App }) => App.addListener('appRestoredResult', listener))),
};

export const APP_LIFE = new InjectionToken<AppLifeAbility>('app life', {
  factory: () => (isNative ? phone : browser),
});
