import { Location } from '@angular/common';
import {
  Component,
  computed,
  effect,
  DestroyRef,
  inject,
  linkedSignal,
  resource,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import { everyMinute } from '../../core/every-minute';
import { ProjectService } from '../../clients/projects/project.service';
import { AlertService } from '../../core/alert/alert.service';
import { checkBeforeLeaving } from '../../core/leaving';
import { ModalService } from '../../core/modal/modal.service';
import { isTemporaryId } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { holdRestartWhile } from '../../core/unsaved';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { SelectEmailComponent } from '../../formengine/controls/email/select-email.component';
import { PhonePipe } from '../../formengine/controls/phone/phone.pipe';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { SeenPictureDirective } from '../../media/gallery/seen-picture.directive';
import { PhotosComponent } from '../../media/photos/photos.component';
import { SignatureComponent } from '../../media/signature/signature.component';
import { ConfigService } from '../../company/config.service';
import type { BrandModel } from '../../company/configuration.model';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import { SeenAndNowComponent } from '../../offline/merge/seen-and-now.component';
import type { ClashText } from '../../offline/merge/shared-record';
import type { EstimateModel } from '../../company/models/estimate.model';
import { fullAddress } from '../../company/models/server-image';
import { UxService } from '../../company/ux.service';
import { EstimateService } from '../estimate.service';
import { EstimateSigning } from './estimate-signing.service';
import { EstimateSignItemsComponent } from './estimate-sign-items.component';
import { contactOf, onlyToRead, senderOf, taxPercent, withClient } from './sign-rules';

/** The screen on which a client accepts an estimate with their signature. */
@Component({
  selector: 'estimate-sign',
  imports: [
    DateFormatPipe,
    EstimateSignItemsComponent,
    IconComponent,
    IncompleteDirective,
    MoneyPipe,
    PhonePipe,
    PhotosComponent,
    SeenAndNowComponent,
    SeenPictureDirective,
    SelectEmailComponent,
    SignatureComponent,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './estimate-sign.screen.html',
  styleUrl: './estimate-sign.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateSignComponent {
  private readonly alert = inject(AlertService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly estimates = inject(EstimateService);
  private readonly location = inject(Location);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly router = inject(Router);
  private readonly signing = inject(EstimateSigning);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);

  private readonly path = toSignal(inject(ActivatedRoute).paramMap, { requireSync: true });
  protected readonly loaded = resource({
    params: () => this.path().get('id') ?? '',
    loader: async ({ params: id }) => {
      // the app may have ended before the server had the signature
      this.hasSigned = await this.signing.isWaiting(id);
      return this.estimates.fetch(id);
    },
  });
  protected readonly isLoading = this.loaded.isLoading;
  protected readonly estimate = computed(() =>
    this.loaded.hasValue() ? this.loaded.value() : undefined,
  );

  /** The estimate's brand. One that was made before the company had brands gets the main one. */
  protected readonly brand = computed((): Partial<BrandModel> => {
    const brand = this.config.brand(this.estimate()?.brandId ?? 0);
    return brand.name ? brand : this.config.defaultBrand();
  });
  protected readonly sender = computed(() =>
    senderOf(this.brand(), this.config.defaultBrand(), this.config.office()),
  );
  protected readonly contact = computed(() => {
    const estimate = this.estimate();
    return estimate && contactOf(estimate);
  });
  protected readonly logo = computed(() => this.brand().logo || this.config.logo());
  protected readonly status = computed(() =>
    this.config.estimateStatuses().find(({ id }) => id === this.estimate()?.statusId),
  );
  /** Address of the scheme's picture. It contains the time of the drawing, so that no older picture is shown. */
  protected readonly scheme = computed(() => {
    const { scheme } = this.estimate() ?? {};
    return scheme && fullAddress(scheme, this.config.url());
  });
  protected readonly showSchema = signal(false);
  private readonly now = () => DateTz.getDateTimeInTz(this.config.timezone());
  /** The date beside the signature. */
  protected readonly today = signal(this.now());

  private readonly id = computed(() => this.estimate()?._id);
  protected readonly isSendEmail = linkedSignal({ source: this.id, computation: () => false });
  private readonly ownEmail = computed(() => this.contact()?.email);
  protected readonly emails = linkedSignal(() => {
    const email = this.ownEmail();
    return email ? [email] : [];
  });
  // the control changes its list in place
  protected readonly shownEmails = computed(() => [...this.emails()]);
  protected readonly signature = linkedSignal({ source: this.estimate, computation: () => '' });
  /** Whether an e-mail is offered. That stays while the client signs, as the sheet must not move under their hand. */
  protected readonly offersEmail = linkedSignal<boolean, boolean>({
    source: this.config.online,
    computation: (isOnline, before) => !!before?.value || (isOnline && !untracked(this.signature)),
  });
  protected readonly isConfirming = linkedSignal({
    source: this.estimate,
    computation: () => false,
  });
  /** What somebody else has changed while the client was signing. */
  protected readonly changes = linkedSignal({
    source: this.id,
    computation: (): ClashText[] => [],
  });
  /** Whether the device has a signature of this estimate that the server may lack. */
  private hasSigned = false;
  private readonly address = viewChild(SelectEmailComponent);

  private readonly isOpenedFromProject = this.ux
    .previousUrl()
    .startsWith('/estimator/client/project/');

  protected readonly onlyToRead = onlyToRead;
  protected readonly isTemporaryId = isTemporaryId;
  protected readonly taxPercent = taxPercent;

  constructor() {
    inject(FrameService).pageTitle.set(this.translate.instant('e.signEstimate'));
    effect(() => {
      const estimate = this.estimate();
      if (estimate) untracked(() => void this.signing.renewLetter(estimate));
    });
    const isUnsent = () => !!this.signature() && !this.isConfirming();
    holdRestartWhile(() => !!this.signature());
    // the client may sign after midnight
    everyMinute(() => this.today.set(this.now()));
    checkBeforeLeaving(
      () => !isUnsent() || this.alert.confirm(this.translate.instant('x.leaveWithoutSaving')),
    );
    // without network the next screen may not load: then this one goes on with what has become of the signature
    this.core
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.hasSigned && this.loaded.reload());
  }

  protected fillEmails(isSendEmail: boolean): void {
    this.isSendEmail.set(isSendEmail);
    if (isSendEmail) this.emails.update((emails) => withClient(emails, this.estimate()!));
  }

  /** Opens the e-mail dialog, which keeps the mail for `EstimateSigning`. */
  protected customizeEmail(estimate: EstimateModel): void {
    const { _id, client, lead } = estimate;
    this.modal.show({
      component: 'email',
      isCustomize: true,
      keptAs: this.signing.letterOf(estimate),
      templates: { email: ['confirmed_estimate'] },
      isHide: { email: false, sms: true },
      mail: {
        entityType: 'estimate',
        entityId: _id,
        clientId: client?._id,
        leadId: lead?._id,
        emails: this.shownEmails(),
      },
      onEmailsChanged: (emails: string[]) => this.emails.set(emails),
    });
  }

  protected showTerms({ brandId, client }: EstimateModel): void {
    const own = this.config.getBrandsTermsAndConditions(brandId, Number(client?.type));
    const terms = own || this.brand().terms;
    this.modal.show({ component: 'termsConditions', terms });
  }

  protected async submit(estimate: EstimateModel): Promise<void> {
    if (this.isConfirming()) return;
    const emails = this.isSendEmail() ? this.emails() : [];
    if (this.isSendEmail() && (!emails.length || this.address()?.hasWrong())) {
      this.alert.destroy();
      this.alert.error(this.translate.instant('a.fillLeadEmailField'));
      return;
    }
    this.isConfirming.set(true);
    const outcome = await this.signing.confirm(estimate, this.signature(), emails);
    // who has gone on to another screen stays there
    if (this.destroyRef.destroyed || this.estimate() !== estimate) return;
    // while the next screen loads this one stays busy: a second tap would send a second mail
    this.hasSigned = outcome === true;
    if (outcome === true) return this.leave(estimate);
    this.isConfirming.set(false);
    if (!outcome) return;
    const [contact, recipients] = [this.ownEmail(), this.emails()];
    // this also drops the signature, which was for the estimate as it was
    this.loaded.set(outcome.estimate);
    // the project may have another contact now
    const present = this.ownEmail() ?? [];
    const chosen = recipients.flatMap((email) => (email === contact ? present : email));
    this.emails.set([...new Set(chosen)]);
    this.changes.set(outcome.changes);
  }

  /** Opens the next screen, and leaves no way back to this one, as the estimate is signed. */
  private leave({ _id, lead }: EstimateModel): void {
    const [job, date] = ['job_id', 'job_date'].map((name) => this.path().get(name));
    const { isAfterJob } = (this.location.getState() ?? {}) as { isAfterJob?: boolean };
    if (job ? isAfterJob : this.isOpenedFromProject) this.ux.historyBack();
    else if (!job) void this.projects.openProfile('estimate', lead?._id, _id, true);
    else void this.router.navigateByUrl(`/fieldworker/job/${job}/${date}`, { replaceUrl: true });
  }
}
