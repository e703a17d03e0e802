import { inject, Service } from '@angular/core';
import { PLATFORM } from './platform/platform';
import { SITE_WINDOW } from './platform/site-window';
import { isWebAddress } from './text';

/** Milliseconds after which a browser window that is still empty is opened anew. */
const LOAD_TIME = 2100;

/** Sends the user to a web page, and tells when they are back. */
@Service()
export class BrowserService {
  private readonly site = inject(SITE_WINDOW);
  /** Whether an empty window is opened anew: the browser inside the app sometimes stays empty on iOS. */
  private readonly _reopenOnFail = inject(PLATFORM) === 'ios';
  private reopening?: ReturnType<typeof setTimeout>;

  /**
   * Opens a web page. Must be called in the user's tap, or a browser blocks the window; pass a function for an address
   * that has to be fetched first. Fails when no window opens, and for anything but an http(s) address.
   */
  async openSite(
    address: string | (() => Promise<string>),
    onFinish?: () => void,
    tries = 3,
  ): Promise<void> {
    clearTimeout(this.reopening);
    let url = '';
    let isEmpty = true;
    const stay = () => {
      isEmpty = false;
      clearTimeout(this.reopening);
    };
    await this.site.open(
      async () => (url = webAddress(typeof address === 'string' ? address : await address())),
      {
        loaded: stay,
        finished: () => {
          stay();
          onFinish?.();
        },
      },
    );
    if (onFinish && this._reopenOnFail && isEmpty && tries > 0) {
      this.reopening = setTimeout(() => void this.reopen(url, onFinish, tries - 1), LOAD_TIME);
    }
  }

  closeBrowser(): Promise<void> {
    clearTimeout(this.reopening);
    return this.site.close();
  }

  private async reopen(url: string, onFinish: () => void, tries: number): Promise<void> {
    try {
      await this.closeBrowser();
      await this.openSite(url, onFinish, tries);
    } catch (error) {
      console.error(error);
      onFinish(); // the user stands in the app again
    }
  }
}

function webAddress(address: string): string {
  if (!isWebAddress(address)) throw new Error(`No web address: ${address}`);
  return address;
}
