import { InjectionToken } from '@angular/core';
import { isNative } from './platform';

export interface SiteEvents {
  /** A page has come. Only a phone tells. */
  loaded(): void;
  /** The user has closed the window. */
  finished(): void;
}

/** One window for a page of the web from which the user comes back: a pop-up, on a phone the browser inside the app. */
export interface SiteWindowAbility {
  /** Fails, and leaves no window, when the address fails. */
  open(address: () => Promise<string>, events: SiteEvents): Promise<void>;
  /** Nothing is told about that window any more. */
  close(): Promise<void>;
}

/** The browser doesn't let the app open a window. */
export class PopUpBlockedError extends Error {}

/** Milliseconds between two looks at a pop-up: it doesn't say when it closes. */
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
