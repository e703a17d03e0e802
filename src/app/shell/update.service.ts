import { inject, Service } from '@angular/core';
import { LIVE_UPDATE } from '../core/platform/live-update';

/** This app gets new bundles from the stores only. */
const STANDARD_BUILD = 'cn.quorvin.app';

/** Live updates of the web bundle on a phone; the phone fetches and switches the bundles itself. */
@Service()
export class UpdateService {
  private readonly liveUpdate = inject(LIVE_UPDATE);

  /** Reports that this bundle has started, so that it is kept. */
  async init(): Promise<void> {
    if ((await this.liveUpdate.appId()) !== STANDARD_BUILD) await this.liveUpdate.ready();
  }

  /** Empty when the phone can't tell. */
  async getBundleVersion(): Promise<string> {
    return (await this.liveUpdate.bundleVersion().catch(() => null)) ?? '';
  }
}
