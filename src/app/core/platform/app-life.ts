import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

export interface RestoredResult {
  pluginId: string;
  success: boolean;
  error?: { message?: string };
}

/** The app's life in the phone: to the front and back, the hardware back button. Each call returns its end. */
export interface AppLifeAbility {
  onActive(listener: (isActive: boolean) => void): () => void;
  onBackButton(listener: () => void): () => void;
  onRestoredResult(listener: (result: RestoredResult) => void): () => void;
}

const never = () => () => undefined;

const browser: AppLifeAbility = {
  onActive(listener) {
    const tell = () => listener(document.visibilityState === 'visible');
    document.addEventListener('visibilitychange', tell);
    return () => document.removeEventListener('visibilitychange', tell);
  },
  onBackButton: never,
  onRestoredResult: never,
};

type App = typeof import('@capacitor/app').App;

function listening(add: (app: App) => Promise<{ remove(): Promise<void> }>): () => void {
  const handle = import('@capacitor/app').then(({ App }) => add(App));
  return () => void handle.then((listener) => listener.remove());
}

const phone: AppLifeAbility = {
  onActive: (listener) =>
    listening((app) => app.addListener('appStateChange', ({ isActive }) => listener(isActive))),
  onBackButton: (listener) => listening((app) => app.addListener('backButton', () => listener())),
  onRestoredResult: (listener) =>
    listening((app) => app.addListener('appRestoredResult', (result) => listener(result))),
};

export const APP_LIFE = new InjectionToken<AppLifeAbility>('app life', {
  factory: () => (isNative ? phone : browser),
});
