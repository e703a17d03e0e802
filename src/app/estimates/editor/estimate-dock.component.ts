import { Location } from '@angular/common';
import { Component, computed, DestroyRef, inject, input, signal } from '@angular/core';
import { type NavigationBehaviorOptions, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { FileUploadProgressService } from '../../core/file-upload-progress.service';
import { HttpService } from '../../core/http.service';
import { briefNames, questionAbout } from '../../core/text';
import { formUrl } from '../../fieldwork/forms/company-forms';
import { NAVIGATED_FROM } from '../../fieldwork/forms/form-run.service';
import { FormsService } from '../../fieldwork/forms/forms.service';
import { UnsavedPicturesService } from '../../media/file-input/unsaved-pictures.service';
import { FileService } from '../../offline/files/file.service';
import { ConfigService } from '../../company/config.service';
import { UxService } from '../../company/ux.service';
import { saveAndSend } from '../../messaging/save-and-send';
import { EstimateChanges } from '../drafts/estimate-changes.service';
import { EstimateService } from '../estimate.service';
import { formerUpload, lineUpload } from '../line-editor/line-files';
import { allLines } from '../lines/line-order';
import { SignedTotalService } from '../saving/signed-total.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { AdditionalWork, isAdded } from './additional-work.service';
import type { EditorTarget } from './editor-target';
import { EstimateMail } from './estimate-mail.service';
import type { EstimateSendingComponent } from './estimate-sending.component';
import { EstimateTotalsComponent } from './estimate-totals.component';
import { lacksLines } from './lacks-lines';
import { unpricedLines } from './unpriced-lines';

/** The bar below the editor: the sums, a preview of the client's PDF, and the save. */
@Component({
  selector: 'estimate-dock',
  imports: [EstimateTotalsComponent, TranslatePipe],
  host: { class: 'dock _sums' },
  template: `
    @if (canPreview()) {
      <button
        type="button"
        id="estimatePreview"
        class="btn _light"
        [class._busy]="busy() === 'preview'"
        [disabled]="!isReady()"
        (click)="openDraftPreview()"
      >
        {{ 'c.preview' | translate }}
      </button>
    }
    <button
      type="button"
      id="estimateSubmit"
      class="btn"
      [class._busy]="busy() === 'save'"
      [disabled]="!isReady()"
      (click)="submit()"
    >
      {{ title() }}
    </button>
    @if (estimates.showsPrices()) {
      <estimate-totals [isLocked]="isJob() || isFinancialLocked()" />
    }
  `,
})
export class EstimateDockComponent {
  private readonly additionalWork = inject(AdditionalWork);
  private readonly alert = inject(AlertService);
  private readonly changes = inject(EstimateChanges);
  private readonly destroyRef = inject(DestroyRef);
  protected readonly estimates = inject(EstimateService);
  private readonly files = inject(FileService);
  private readonly forms = inject(FormsService);
  private readonly http = inject(HttpService);
  private readonly location = inject(Location);
  private readonly mail = inject(EstimateMail);
  private readonly pictures = inject(UnsavedPicturesService);
  private readonly progress = inject(FileUploadProgressService);
  private readonly router = inject(Router);
  private readonly signedTotal = inject(SignedTotalService);
  private readonly store = inject(DataStoreService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);

  readonly target = input.required<EditorTarget>();
  /** Whether the estimate was made in a period that the company has closed. */
  readonly isFinancialLocked = input(false);
  /** Whether files that were picked on this page are still being uploaded, and get on. */
  readonly isUploading = input(false);
  /** The page's form for sending the estimate; undefined when the page doesn't offer it. */
  readonly sending = input<EstimateSendingComponent>();

  protected readonly isJob = computed(() => !!this.target().jobId);
  /** The button whose action is under way. Until it ends, a tap on either button is ignored. */
  protected readonly busy = signal<'preview' | 'save' | undefined>(undefined);
  private isAsking = false;
  protected readonly canPreview = computed(
    () => this.config.online() && !this.target().estimateId && !this.isJob(),
  );
  /** Whether any file is being uploaded, also one of a line that the user has left. One that hangs waits for the queue. */
  private readonly isAnyUploading = this.estimates.live((estimate) => {
    const files = estimate ? filesOf(estimate) : [];
    const underWay = files.filter((uuid) => this.files.isUnderWay(uuid));
    return underWay.length > 0 && !underWay.some((uuid) => this.progress.isHanging(uuid));
  });
  private readonly hasLines = this.estimates.live((estimate) => {
    const items = estimate?.items ?? [];
    return this.isJob() ? items.some(isAdded) : !!items.length;
  });
  private readonly waitsForFiles = computed(() => this.isUploading() || this.isAnyUploading());
  protected readonly isReady = computed(
    () => this.hasLines() && !this.waitsForFiles() && !this.estimates.schemeIsStoring(),
  );
  protected readonly title = this.estimates.live((estimate) => {
    if (this.hasLines() && this.waitsForFiles()) return this.text('e.uploadingFiles');
    if (this.isJob()) return this.text('e.updateEstimateAndJob');
    const save = this.text(this.target().estimateId ? 'c.update' : 'c.save');
    const isSent = this.sending() && (estimate?.isSendEmail || estimate?.isSendSms);
    return isSent ? `${save} & ${this.text('c.send')}` : save;
  });

  protected async submit(): Promise<void> {
    const estimate = this.estimates.estimate();
    if (!estimate || this.busy() || this.isAsking) return;
    const items = estimate.items.filter(({ _id }) => !this.isJob() || !_id);
    const missing =
      this.sending()?.missing() ?? (lacksLines({ items }) && 'a.addAtLeastOneServiceOrProduct');
    if (missing) {
      this.alert.destroy();
      return this.alert.error(this.text(missing));
    }
    this.isAsking = true;
    const isSure = await this.isSure(estimate).finally(() => (this.isAsking = false));
    if (!isSure) return;
    await this.work('save', async () => {
      await this.files.holdHanging(filesOf(estimate));
      await (this.isJob() ? this.addToJob(estimate) : this.save(estimate));
    });
  }

  private async isSure(estimate: WorkingEstimate): Promise<boolean> {
    if (await this.openLineWithPicture(estimate)) return false;
    const question = await this.questionBefore(estimate);
    return !question || this.alert.confirm(question, undefined, undefined, READING_TIME);
  }

  /**
   * Opens the line of which a picture was in the image editor when the app ended: there it comes back, and else the saved
   * estimate would lack it without a word. False if there is none.
   */
  private async openLineWithPicture(estimate: WorkingEstimate): Promise<boolean> {
    const lines = allLines(estimate.items).filter(({ type }) => type !== 'bundle');
    const uploads = lines.flatMap((line) =>
      [lineUpload(line, estimate), formerUpload(line, estimate) ?? []]
        .flat()
        .map((request) => ({ line, request })),
    );
    const left = await this.pictures.firstLeft(uploads.map(({ request }) => request));
    const found = uploads.find(({ request }) => request === left);
    return !!found && this.estimates.openLine(found.line);
  }

  /**
   * The question before a save that adds to a client's bill, changes the total that they have signed, or gives them work
   * for nothing.
   */
  private async questionBefore(estimate: WorkingEstimate): Promise<string | undefined> {
    if (this.isJob()) return this.text('a.sureAddServiceToEstimateCurrentJob');
    const signed = await this.signedTotal.question(estimate._id, estimate);
    const unpriced = this.estimates.showsPrices()
      ? unpricedLines(estimate, this.changes.beforeOf(estimate))
      : [];
    if (!unpriced.length) return signed;
    const noPrice = questionAbout(this.text('e.noPrice'), ...briefNames(unpriced));
    return `${noPrice}\n${signed ?? this.text('c.areYouSure')}`;
  }

  /** Opens the client's PDF. The server draws it from its own draft, so the last changes are sent before. */
  protected async openDraftPreview(): Promise<void> {
    if (this.busy()) return;
    await this.work('preview', async () => {
      const { clientId, leadId, brandId } = this.estimates.estimate()!;
      const isWhole = await this.estimates.flushDraft();
      if (this.destroyRef.destroyed || isWhole === undefined) return;
      if (!isWhole) return this.alert.error(this.text('a.somethingWrongNoInternet'));
      this.estimates.blockRestoreToggling.set(true);
      const ids = `client_id=${clientId}&lead_id=${leadId}&brand_id=${brandId}`;
      const url = `${this.http.url}/estimates/get_preview_draft_estimate?${ids}&clear=cache`;
      await this.router.navigate(['/pdf'], { queryParams: { url } });
    });
  }

  private async save(estimate: WorkingEstimate): Promise<void> {
    const { type } = this.target();
    const saved = await saveAndSend(
      (onStored) => this.estimates.createEstimate(type, onStored),
      (saved) => this.mail.send(estimate, type, saved),
    );
    if (!saved) return;
    // who has gone on to another screen stays there
    if (this.estimates.estimate() === estimate) await this.goOn();
    if (this.estimates.estimate() === estimate) this.estimates.close();
  }

  private async addToJob(estimate: WorkingEstimate): Promise<void> {
    const { jobId, jobDate } = this.target();
    const isSent = !!this.sending();
    const isAdded = await saveAndSend(
      (onStored) =>
        this.changes.whileSaving(estimate, () =>
          this.additionalWork.add(estimate, jobId, () => {
            onStored();
            this.changes.handOver(estimate);
          }),
        ),
      (saved) =>
        isSent && this.mail.send(estimate, 'estimate', saved, this.estimates.showsPrices()),
    );
    if (!isAdded) return;
    void this.changes.forget(estimate);
    if (this.destroyRef.destroyed) return;
    // work that has been added is no step to go back to
    const { isAfterJob } = (this.location.getState() ?? {}) as { isAfterJob?: boolean };
    if (isAfterJob && !estimate.isOpenSignPage) return this.ux.historyBack();
    const job = `/fieldworker/job/${jobId}/${jobDate}`;
    const sign = `/fieldworker/estimate/sign/${estimate._id}/${jobId}/${jobDate}`;
    await this.open(estimate.isOpenSignPage ? sign : job, {
      replaceUrl: true,
      state: { isAfterJob },
    });
  }

  /** Opens the screen after a save. A company may have a form that is filled in before it for each new estimate. */
  private async goOn(): Promise<void> {
    const { type, estimateId } = this.target();
    const next = `/estimator/navigation/${type}/${estimateId ? 'update' : 'create'}`;
    const form = !estimateId && this.forms.estimateForm();
    if (!form) return this.open(next);
    await this.store.setJson(NAVIGATED_FROM, next);
    await this.open(formUrl(form));
  }

  private async open(path: string, options?: NavigationBehaviorOptions): Promise<void> {
    await this.router.navigateByUrl(path, options).catch(console.error);
  }

  private async work(button: 'preview' | 'save', job: () => Promise<void>): Promise<void> {
    this.busy.set(button);
    await job().finally(() => this.busy.set(undefined));
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/** The `uuid`s of the estimate's files and those of its lines. */
const filesOf = ({ clientFiles, items }: WorkingEstimate): string[] =>
  [...clientFiles, ...allLines(items).flatMap(({ files }) => files)].flatMap(
    ({ uuid }) => uuid ?? [],
  );
