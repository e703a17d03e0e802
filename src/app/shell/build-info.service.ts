import { HttpClient } from '@angular/common/http';
import { inject, Service, signal } from '@angular/core';
import { CoreService } from '../core/core.service';
import { environment } from '../core/environment';
import { LocalStorageService } from '../core/local-storage.service';
import { isRecord } from '../core/records';
import { injectUpdates } from './optional-services';

/** Describes the source from which this bundle was built. The build writes it. */
export interface BuildInfo {
  buildDate: string;
  version: string;
  shortSHA: string;
  branch: string;
  lastCommitAuthor: string;
  lastCommitTime: string;
  lastCommitTitle: string;
  webAppVersion: string;
}

const STORED_COPY = 'buildInfo';
const TAPS_TO_SHOW = 5;

@Service()
export class BuildInfoService {
  private readonly client = inject(HttpClient);
  private readonly core = inject(CoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly updates = injectUpdates();

  readonly buildInfo = signal<BuildInfo>({
    buildDate: 'local',
    version: '',
    shortSHA: '',
    branch: '',
    lastCommitAuthor: '',
    lastCommitTime: '',
    lastCommitTitle: '',
    webAppVersion: environment.web_version,
  });
  clicksToShowInfo = 0;

  /** Loads the build info; without network, it uses the cached one from the last start. */
  loadInfo(): void {
    if (!navigator.onLine) return this.apply(this.stored());
    this.client.get<BuildInfo>(`assets/build-info.json?_=${Date.now()}`).subscribe({
      next: (file) => {
        const info = { ...file, webAppVersion: environment.web_version || file.version };
        this.apply(info);
        this.storage.set(STORED_COPY, info);
      },
      error: () => undefined, // not built: stays "local"
    });
  }

  /** Shows the whole build info at every fifth tap on the version, for users who report a fault. */
  async showBuildInfo(): Promise<void> {
    this.clicksToShowInfo = (this.clicksToShowInfo + 1) % TAPS_TO_SHOW;
    if (this.clicksToShowInfo) return;
    const bundleVersion = (await (await this.updates())?.getBundleVersion()) ?? '';
    alert(JSON.stringify({ ...this.buildInfo(), bundleVersion }, null, 2));
  }

  private apply(info: BuildInfo): void {
    this.buildInfo.set(info);
    this.core.setAppVersion(environment.web_version || info.version);
  }

  private stored(): BuildInfo {
    const stored = this.storage.get<BuildInfo>(STORED_COPY);
    return isRecord(stored) ? stored : this.buildInfo();
  }
}
