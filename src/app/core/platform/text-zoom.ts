import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

export interface TextZoomAbility {
  /** Resets the web view's text zoom, so that texts have the sizes that the app gives them. */
  reset(): Promise<void>;
}

// in a browser the zoom is the user's own
const browser: TextZoomAbility = { reset: async () => undefined };

const phone: TextZoomAbility = {
  reset: async () => (await import('@capacitor/text-zoom')).TextZoom.set({ value: 1 }),
};

export const TEXT_ZOOM = new InjectionToken<TextZoomAbility>('text zoom', {
  factory: () => (isNative ? phone : browser),
});
