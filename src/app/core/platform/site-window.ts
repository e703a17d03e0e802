import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

export interface SiteEvents {
  /** Called when a page has loaded, but only on a phone. */
  loaded(): void;
  /** Called when the user has closed the window. */
  finished(): void;
}

/** One window for a web page from which the user comes back: a pop-up, or on a phone the browser inside the app. */
export interface SiteWindowAbility {
  /** Opens a page in the window. Fails, and closes the window, when the address can't be fetched. */
  open(address: () => Promise<string>, events: SiteEvents): Promise<void>;
  /** Closes the window, without an event. */
  close(): Promise<void>;
}

/** Error of a browser that doesn't let the app open a window. */
export class PopUpBlockedError extends Error {}

/** Milliseconds between two checks of whether a pop-up is still open: it has no event for that. */
const LOOK_AGAIN = 500;

function browser(): SiteWindowAbility {
  let popUp: Window | null = null;
  let watch: ReturnType<typeof setInterval> | undefined;
  const close = async () => {
    clearInterval(watch);
    popUp?.close();
  };
  return {
    close,
    async open(address, { finished }) {
      void close();
      // empty at first: after a wait it no longer counts as the user's tap, and is blocked
      const own = (popUp = window.open('', '_blank', 'width=800,height=600'));
      if (!own) throw new PopUpBlockedError('Failed to open new window.');
      // With an opener, the foreign page could send the app's window to an address of its own. Without one, the app
      // still sees the window close, but a browser may refuse to close it for the app.
      own.opener = null;
      try {
        const url = await address();
        if (!own.closed) own.location.replace(url);
      } catch (error) {
        own.close();
        throw error;
      }
      if (own !== popUp) return;
      watch = setInterval(() => {
        if (!own.closed) return;
        clearInterval(watch);
        finished();
      }, LOOK_AGAIN);
    },
  };
}

const load = () => import('@capacitor/browser');

const phone: SiteWindowAbility = {
  async open(address, { loaded, finished }) {
    const [url, { Browser }] = await Promise.all([address(), load()]);
    await Browser.removeAllListeners();
    await Browser.addListener('browserPageLoaded', loaded);
    await Browser.addListener('browserFinished', () => {
      void Browser.removeAllListeners();
      finished();
    });
    await Browser.open({ url });
  },
  async close() {
    const { Browser } = await load();
    await Browser.removeAllListeners();
    await Browser.close().catch(() => undefined); // iOS refuses when none is open
  },
};

export const SITE_WINDOW = new InjectionToken<SiteWindowAbility>('site window', {
  factory: () => (isNative ? phone : browser()),
});
