import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject } from 'rxjs';
import { AlertOptions, AlertService } from '../../core/alert/alert.service';
import { asyncUrlToBlob } from '../../core/bytes';
import { NetworkService } from '../../core/network.service';
import { DOWNLOADS } from '../../core/platform/downloads';
import { downloadName, DownloadRefused, fetchWithProgress } from './download';

/** Downloads files for the user to keep, one at a time. */
@Service()
export class FileDownloadService {
  private readonly device = inject(DOWNLOADS);
  private readonly network = inject(NetworkService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  private readonly busy = signal(false);

  /** Downloads from a remote address, a data URL or an object URL. Never fails: the user is told. */
  async downloadFile(address: string, fileName?: string, openWithDefault = false): Promise<void> {
    if (this.busy()) {
      const text = this.translate.instant('a.waitFileFullyDownloadedToDownloadOther');
      return this.alert.warning({ text, unique: 'download' });
    }
    this.busy.set(true);
    const isRemote = !/^(data|blob):/.test(address);
    const percent = new BehaviorSubject(0);
    const waiting: AlertOptions = {
      type: isRemote ? 'progress' : 'loading',
      text: this.translate.instant('a.waitFileLoading'),
      progressConfig: percent,
      progress: false,
      timeout: 0,
    };
    try {
      if (!(await this.device.permit())) return;
      this.alert.open(waiting);
      const bytes = await (isRemote
        ? fetchWithProgress(address, (part) => percent.next(part))
        : asyncUrlToBlob(address));
      const name = downloadName(address, fileName, bytes.type);
      await this.device.deliver(name, bytes, openWithDefault);
    } catch (error) {
      console.error(error);
      this.alert.error({ text: this.wordsFor(error, isRemote), unique: 'download' });
    } finally {
      waiting.close?.();
      this.busy.set(false);
    }
  }

  /** Text for the user about a failure. Errors of the web view itself aren't meant for people. */
  private wordsFor(error: unknown, isRemote: boolean): string {
    const { code, message } = (error ?? {}) as { code?: unknown; message?: string };
    if (message && (error instanceof DownloadRefused || typeof code === 'string')) return message;
    const isOffline = isRemote && !this.network.isOnline();
    return this.translate.instant(isOffline ? 'a.youOffline' : 'a.somethingWrong');
  }

  // Part of the service's interface, not used by the app's screens.

  readonly downloading = this.busy.asReadonly();
}
