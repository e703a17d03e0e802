/*
 * Reports whether the device is connected, once through `status` and then by callbacks.
 * Subscribing in a browser doesn't call the listener with the present state, so a caller that
 * needs it asks `status` too.
 */
import { InjectionToken } from '@angular/core';
import { unsubscriberOf } from './unsubscriber';
import { isNative } from './platform';

export interface NetworkStatus {
  connected: boolean;
}

export interface NetworkAbility {
  status(): Promise<NetworkStatus>;
  /** Calls back when the connection changes. Returns the function that ends the listening. */
  onChange(listener: (status: NetworkStatus) => void): () => void;
}

const browser: NetworkAbility = {
  // True here means that there is some network, not that a server can be reached.
  status: async () => ({ connected: navigator.onLine }),
  onChange(listener) {
    // Both events share this one function, because removing a listener needs the same reference.
    const tell = () => listener({ connected: navigator.onLine });
    addEventListener('online', tell);
    addEventListener('offline', tell);
    return () => {
      removeEventListener('online', tell);
      removeEventListener('offline', tell);
    };
  },
};

const phone: NetworkAbility = {
  status: async () => (await import('@capacitor/network')).Network.getStatus(),
  onChange: (listener) =>
    unsubscriberOf(
      import('@capacitor/network').then(({ Network }) =>
        Network.addListener('networkStatusChange', listener),
      ),
    ),
};

export const NETWORK = new InjectionToken<NetworkAbility>('network', {
  factory: () => (isNative ? phone : browser),
});
