import { InjectionToken } from '@angular/core';
import { unsubscriberOf } from './unsubscriber';
import { isNative } from './platform';

export interface KeyboardAbility {
  /** Calls back when the on-screen keyboard opens and closes. Returns the function that ends the listening. */
  onChange(listener: (isOpened: boolean) => void): () => void;
  hide(): Promise<void>;
}

// a browser makes room for its keyboard by itself
const browser: KeyboardAbility = { onChange: () => () => undefined, hide: async () => undefined };

const phone: KeyboardAbility = {
  onChange(listener) {
    const plugin = import('@capacitor/keyboard');
    const ends = [
      plugin.then(({ Keyboard }) => Keyboard.addListener('keyboardDidShow', () => listener(true))),
      plugin.then(({ Keyboard }) => Keyboard.addListener('keyboardDidHide', () => listener(false))),
    ].map(unsubscriberOf);
    return () => ends.forEach((end) => end());
  },
  hide: async () => (await import('@capacitor/keyboard')).Keyboard.hide(),
};

export const KEYBOARD = new InjectionToken<KeyboardAbility>('keyboard', {
  factory: () => (isNative ? phone : browser),
});
