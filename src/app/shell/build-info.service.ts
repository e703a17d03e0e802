import { HttpClient } from '@angular/common/http';
import { inject, Service, signal } from '@angular/core';
import { CoreService } from '../core/core.service';
import { environment } from '../core/environment';

/** Which source this bundle was built from; written by the build. */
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

const STORED_COPY = 'quorv_buildInfo';
const TAPS_TO_SHOW = 5;

@Service()
export class BuildInfoService {
  private readonly client = inject(HttpClient);
  private readonly core = inject(CoreService);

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

  /** Without network the copy of the last start stands in. */
  loadInfo(): void {
    if (!navigator.onLine) return this.apply(this.stored());
    this.client.get<BuildInfo>(`assets/build-info.json?_=${Date.now()}`).subscribe({
      next: (file) => {
        const info = { ...file, webAppVersion: environment.web_version || file.version };
        this.apply(info);
        localStorage.setItem(STORED_COPY, JSON.stringify(info));
      },
      error: () => undefined, // not built: stays "local"
    });
  }

  /** For who reports a fault: every fifth tap on a version line shows the whole record. */
  showBuildInfo(): void {
    this.clicksToShowInfo = (this.clicksToShowInfo + 1) % TAPS_TO_SHOW;
    if (!this.clicksToShowInfo) alert(JSON.stringify(this.buildInfo(), null, 2));
  }

  private apply(info: BuildInfo): void {
    this.buildInfo.set(info);
    this.core.setAppVersion(environment.web_version || info.version);
  }

  private stored(): BuildInfo {
    try {
      return JSON.parse(localStorage.getItem(STORED_COPY) ?? '') as BuildInfo;
    } catch {
      return this.buildInfo();
    }
  }
}
