import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { newDate } from '../../core/dates';
import { APP_LIFE } from '../../core/platform/app-life';
import { notKeptText } from '../../offline/queue/stored-work';
import { ConfigService } from '../../company/config.service';
import type { Draft } from './draft';
import { EstimateDraftDocuments } from './estimate-draft-documents.service';

/** Milliseconds from a change of a draft until it is written to the device. */
const PAUSE = 200;

/** Writes changed drafts to the device a little later, so that no keystroke waits, and at once when the app is left. */
@Service()
export class DraftWriter {
  private readonly documents = inject(EstimateDraftDocuments);
  private readonly config = inject(ConfigService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  /** The drafts that the device doesn't have yet as they are now, each with a mark for its latest change. */
  private readonly unwritten = new Map<Draft, symbol>();
  private writing?: Promise<void>;

  constructor() {
    inject(APP_LIFE).onActive((isActive) => isActive || void this.writeNow());
    addEventListener('pagehide', () => {
      for (const draft of this.unwritten.keys()) this.documents.putAtExit(draft);
    });
  }

  /** Schedules the writing of a draft. The promise ends after it. `isUsed`: its date is that of the user's last work on it. */
  write(draft: Draft, isUsed = true): Promise<void> {
    if (isUsed)
      draft.estimate.createdAt = newDate({
        tz: this.config.timezone(),
        asFormat: 'yyyy-MM-dd HH:mm',
      });
    this.unwritten.set(draft, Symbol());
    this.writing ??= new Promise((resolve) => setTimeout(resolve, PAUSE)).then(() =>
      this.writeNow(),
    );
    return this.writing;
  }

  async writeNow(): Promise<void> {
    this.writing = undefined;
    const writings = [...this.unwritten].map(async ([draft, change]) => {
      await this.documents.put(draft);
      if (this.unwritten.get(draft) === change) this.unwritten.delete(draft);
    });
    await Promise.all(writings).catch((error: unknown) => {
      // with network the server keeps it
      if (this.config.online()) return;
      this.alert.error({
        ...readable(this.translate.instant(notKeptText(error))),
        unique: 'draft',
      });
    });
  }

  isWritten(draft: Draft): boolean {
    return !this.unwritten.has(draft);
  }

  forget(draft: Draft): void {
    this.unwritten.delete(draft);
  }
}
