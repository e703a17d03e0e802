import { inject, Service } from '@angular/core';
import { PLATFORM } from './platform/platform';
import { SITE_WINDOW } from './platform/site-window';
import { isWebAddress } from './text';

/** Milliseconds after which a browser that is still empty is opened anew. */
const LOAD_TIME = 2100;

/** Sends the user to a page of the web, and tells when he is back. */
@Service()
export class BrowserService {
  private readonly site = inject(SITE_WINDOW);
  /** The browser inside the app sometimes stays empty on iOS. */
  private readonly _reopenOnFail = inject(PLATFORM) === 'ios';
  private reopening?: ReturnType<typeof setTimeout>;

  /**
   * Call it in the user's tap, or a browser blocks the window; an address that has to be fetched first comes as a
   * function. Fails when no window opens, and for anything but an http(s) address.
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
