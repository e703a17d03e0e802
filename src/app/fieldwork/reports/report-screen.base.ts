import { DestroyRef, Directive, inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import type { MediaFile } from '../../core/media-file';
import type { PreparedForm } from '../../formengine/form.model';
import type { WaitingPath } from '../../offline/calls';
import type { Payload } from '../../offline/queue/offline-request';
import { ReportsService } from '../../offline/reports.service';
import { UxService } from '../../company/ux.service';
import { ReportListsService } from './report-lists.service';

/** Base of screens for a report with photos. The screen closes once the report is sent or queued. */
@Directive()
export abstract class ReportScreenBase {
  private readonly alert = inject(AlertService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly reports = inject(ReportsService);
  private readonly ux = inject(UxService);
  protected readonly lists = inject(ReportListsService);
  protected readonly translate = inject(TranslateService);

  /**
   * Sends the report; after a failure the user can try again. `sentText` is the translation key of the success message.
   */
  protected async send(
    config: PreparedForm,
    report: { path: WaitingPath; body: Payload; photos: MediaFile[] },
    sentText: string,
  ): Promise<void> {
    const end = await this.reports.send(report.path, report.body, report.photos);
    if (end === 'failed') return config.clearSubmition();
    config.kept?.end();
    if (end === 'taken') this.alert.success(this.translate.instant(sentText));
    // who has gone on to another screen stays there
    if (!this.destroyRef.destroyed) this.ux.historyBack();
  }
}
