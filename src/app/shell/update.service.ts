import { inject, Service } from '@angular/core';
import { LIVE_UPDATE } from '../core/platform/live-update';

/** Id of the app that gets new bundles only from the stores. */
const STANDARD_BUILD = 'cn.quorvin.app';

/** Live updates of the web bundle on a phone. The phone downloads and switches the bundles itself. */
@Service()
export class UpdateService {
  private readonly liveUpdate = inject(LIVE_UPDATE);

  /** Reports that this bundle has started successfully, so that the phone keeps it. */
  async init(): Promise<void> {
    if ((await this.liveUpdate.appId()) !== STANDARD_BUILD) await this.liveUpdate.ready();
  }

  /** Version of the running bundle; empty if the phone doesn't provide it. */
  async getBundleVersion(): Promise<string> {
    return (await this.liveUpdate.bundleVersion().catch(() => null)) ?? '';
  }
}
