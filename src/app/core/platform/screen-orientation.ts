import { InjectionToken } from '@angular/core';
import { unsubscriberOf } from './unsubscriber';
import { isNative } from './platform';

export interface ScreenOrientationAbility {
  /** The present orientation, such as "portrait-primary". */
  type(): string;
  /** Calls back when the orientation changes. Returns the function that ends the listening. */
  onChange(listener: (type: string) => void): () => void;
}

const browser: ScreenOrientationAbility = {
  // older web views know only the shape of the window
  type: () =>
    screen.orientation?.type ??
    (innerWidth > innerHeight ? 'landscape-primary' : 'portrait-primary'),
  onChange(listener) {
    const tell = () => listener(browser.type());
    const source = screen.orientation ?? window;
    const event = screen.orientation ? 'change' : 'resize';
    source.addEventListener(event, tell);
    return () => source.removeEventListener(event, tell);
  },
};

const phone: ScreenOrientationAbility = {
  type: browser.type,
  onChange: (listener) =>
    unsubscriberOf(
      import('@capacitor/screen-orientation').then(({ ScreenOrientation }) =>
        ScreenOrientation.addListener('screenOrientationChange', ({ type }) => listener(type)),
      ),
    ),
};

export const SCREEN_ORIENTATION = new InjectionToken<ScreenOrientationAbility>(
  'screen orientation',
  { factory: () => (isNative ? phone : browser) },
);
