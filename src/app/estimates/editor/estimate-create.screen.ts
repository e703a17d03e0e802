import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  Injector,
  linkedSignal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ClientInfoComponent } from '../../clients/client-card/client-info.component';
import { AlertService } from '../../core/alert/alert.service';
import { briefly } from '../../core/briefly';
import { deepEqual, isTemporaryId } from '../../core/records';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { SelectBrandComponent } from '../../formengine/controls/brand/select-brand.component';
import { SelectorTagComponent } from '../../formengine/controls/tags/selector-tag.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import { UxService } from '../../company/ux.service';
import { EditorNavigation } from '../editor-navigation.service';
import { EstimateService } from '../estimate.service';
import { LeadInfoComponent } from '../lines/lead-info.component';
import { ServicePickerComponent } from '../lines/service-picker.component';
import { ServicesViewComponent } from '../lines/services-view.component';
import type { ContactModel } from '../../company/models/contact.model';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf } from '../drafts/draft-fields';
import { EditorTarget, isMeant, targetOf, titleOf } from './editor-target';
import { EstimateEditing } from './estimate-editing.service';
import { EstimateDockComponent } from './estimate-dock.component';
import { EstimateFilesComponent } from './estimate-files.component';
import { EstimateSendingComponent } from './estimate-sending.component';
import { SchemeLinkComponent } from './scheme-link.component';

const LIST = '/estimator/estimate/list';

/** The estimate's editor: an estimator prices the work for a lead, or a crew adds work to its job's estimate. */
@Component({
  selector: 'estimate-create',
  imports: [
    ClientInfoComponent,
    ColonPipe,
    DateFormatPipe,
    EstimateDockComponent,
    EstimateFilesComponent,
    EstimateSendingComponent,
    IconComponent,
    LeadInfoComponent,
    MoneyPipe,
    SchemeLinkComponent,
    SelectBrandComponent,
    SelectorTagComponent,
    ServicePickerComponent,
    ServicesViewComponent,
    TranslatePipe,
    WTextareaComponent,
  ],
  templateUrl: './estimate-create.screen.html',
  styleUrl: './estimate-create.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateCreateComponent {
  private readonly alert = inject(AlertService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);
  private readonly frame = inject(FrameService);
  private readonly navigation = inject(EditorNavigation);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);
  protected readonly editing = inject(EstimateEditing);
  protected readonly estimates = inject(EstimateService);
  private readonly page = viewChild<ElementRef<HTMLElement>>('page');

  private readonly path = toSignal(inject(ActivatedRoute).paramMap, { requireSync: true });
  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
  protected readonly target = computed(() => targetOf(this.path(), this.query()), {
    equal: deepEqual,
  });
  protected readonly isJob = computed(() => !!this.target().jobId);
  /** The open estimate, if the address asks for it: another lead's may still be open for a moment. */
  protected readonly estimate = computed(
    () => {
      const estimate = this.estimates.estimate();
      return isMeant(estimate, this.target()) ? estimate : undefined;
    },
    { equal: () => false },
  );
  /** Sets the project's contact in this estimate, even if the user has left it before the server has answered. */
  protected readonly onProjectContactChanged = computed(() => {
    const estimate = this.estimate();
    return (id: number, contact: Partial<ContactModel>) =>
      estimate && this.editing.setContact(estimate, id, contact);
  });
  /** Whether the estimate was made in a period that the company has closed. */
  protected readonly isFinancialLocked = computed(() => {
    const date = this.estimate()?.dateCreated;
    return !!date && this.config.financialLocked(date);
  });
  /** Whether a crew may have the client sign at once what it has added. */
  protected readonly canSign = computed(
    () => this.isJob() && this.estimates.showsPrices() && !!this.config.permissions().SCPI,
  );
  private readonly files = viewChild(EstimateFilesComponent);
  protected readonly isUploading = computed(() => !!this.files()?.isUploading());
  /** Whether messages are offered, for which the app needs the network. What the user has chosen stays without it. */
  protected readonly offersSending = linkedSignal<boolean, boolean>({
    source: () => {
      const { isSendEmail, isSendSms } = this.estimate() ?? {};
      return this.config.online() || !!isSendEmail || !!isSendSms;
    },
    computation: (isOffered, before) => isOffered || !!before?.value,
  });
  protected readonly sending = viewChild(EstimateSendingComponent);

  constructor() {
    effect(() => {
      const target = this.target();
      untracked(() => void this.open(target));
    });
  }

  private async open(target: EditorTarget): Promise<void> {
    this.frame.pageTitle.set(this.translate.instant(titleOf(target)));
    this.navigation.noteAddress(this.router.url);
    if (!isMeant(this.estimates.estimate(), target) && !(await this.load(target))) return;
    const estimate = this.estimates.estimate()!;
    estimate.isWoCreating = target.type === 'workorder';
    estimate.isInvoiceCreating = target.type === 'invoice';
    const scroll = () => this.page()?.nativeElement.scrollTo(0, this.editing.scrollTop);
    afterNextRender(scroll, { injector: this.injector });
  }

  /** Opens the estimate that the address asks for. False when there is none, or when the user has gone on meanwhile. */
  private async load({ clientId, leadId, estimateId }: EditorTarget): Promise<boolean> {
    const target = this.target();
    const isWanted = () => !this.destroyRef.destroyed && this.target() === target;
    const id = Number(estimateId) || undefined;
    this.editing.scrollTop = 0;
    try {
      const estimate = await this.estimates.getDraft(clientId, leadId, id, this.isJob());
      if (!isWanted()) return false;
      if (!estimate) {
        void this.tellFailure(id);
        this.ux.historyBack();
      } else if (estimate.leadId !== leadId || estimate._id !== id) this.correctAddress(estimate);
      if (estimate) this.begin(estimate);
      return !!estimate;
    } catch (error) {
      console.error('Error while get estimate draft: ', error);
      if (!isWanted()) return false;
      // it was made on this device, which no longer has it: the server does
      const isSent = this.config.online() && isTemporaryId(estimateId);
      if (isSent) this.alert.warning(this.translate.instant('a.chooseEstimateFromList'));
      else void this.tellFailure(id);
      this.leave();
      return false;
    }
  }

  private async tellFailure(id?: number): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    if (id && !isTemporaryId(id) && (await briefly(this.estimates.isGone(id))))
      return this.alert.warning(`${text('a.deletedByColleague')} ${text('c.estimate')}`);
    this.alert.error(text(this.config.online() ? 'a.somethingWrong' : 'a.youOffline'));
  }

  /** Puts the opened estimate's ids into the address: the lead may have a new id, or had an estimate already. */
  private correctAddress({ leadId, _id }: WorkingEstimate): void {
    void this.router.navigate([], {
      queryParams: { lead_id: leadId, ...(_id && { estimate_id: _id }) },
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }

  /**
   * Sends a first field, so that the server has a draft too. Addresses that the user hasn't chosen aren't in it: each device
   * takes those that the contacts have when it opens the draft.
   */
  private begin({ officeNotes }: WorkingEstimate): void {
    void this.estimates.setDraftField(draftFieldsOf({ officeNotes }));
  }

  private leave(): void {
    void this.router.navigateByUrl(LIST, { replaceUrl: true });
  }
}
