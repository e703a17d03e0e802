import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { ClientAddress as RawAddress } from '../../../../server/clients/records';
import { ClientService } from '../../clients/client.service';
import { AlertService } from '../../core/alert/alert.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { areIdsEqual, deepEqual, isTemporaryId } from '../../core/records';
import { FormComponent } from '../../formengine/form.component';
import type { PreparedForm, Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { makeReactive } from '../../formengine/reactive';
import type { RecordFormView } from '../../formengine/record-form';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { AskService } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { TaxModel } from '../../company/configuration.model';
import type { ClientAddress, ClientModel } from '../../company/models/client.model';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import type { LeadFormRecord } from '../lead-form.model';
import { copyReferral, Referral, returningReferral } from '../referral/referral';
import { leadForm } from './lead-form-fields';
import { finishedLead, fromClient, isComplete, startLead, taxOfClient } from './lead-form-rules';

/** Milliseconds before the loading notice shows: most details are there before anybody could read it. */
const NOTICE_DELAY = 400;

/** The members of the record that are made reactive here, because most aren't the value of any field. */
const SIDE_MEMBERS = ['client', 'contacts', 'projectContact', 'reference'] as const;

/** The form for a new lead, or for a known one. Its screen gets the record, and sends it. */
@Component({
  selector: 'core-lead-create',
  imports: [FormComponent, TranslatePipe],
  template: `
    @if (view() === 'modal') {
      <h2 class="modal-head">{{ title() | translate }}</h2>
    }
    @if (form(); as form) {
      <!-- What is typed while the lead is being sent wouldn't go with it. -->
      <wnform
        [config]="form.config"
        [submition]="form.values"
        [inert]="form.config.isSubmitted"
        (ready)="begin()"
        (wSubmit)="submit()"
      />
    } @else {
      <div class="loading"></div>
    }
  `,
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class CoreLeadCreateComponent {
  readonly view = input<RecordFormView>('page');
  readonly hideClient = input(false);
  /** The dialog's title: a text, or its translation key. */
  readonly title = input('s.newLead');
  readonly submitButtonTitle = input('');
  readonly cancelButtonTitle = input('');
  readonly isShowCancelButton = input(false);
  /** Whether a known lead is edited. The form then has no files, which are changed where the lead is shown. */
  readonly isEditing = input(false);
  /** The lead to edit, of which the form makes a copy. */
  readonly lead = input<LeadFormRecord | null>();
  /** Id of the client for whom files are picked, if the form doesn't ask for the client. */
  readonly requestPayloadClientId = input<number | string | null>();
  /** Name under which the typed input is kept (see `FormConfig`); by default the id of the lead or its client. */
  readonly record = input<string>();
  /** Tax of a client who is made together with the lead. The lead has the same until the user chooses another one. */
  readonly clientTax = input<TaxModel>();
  /**
   * Called with the lead by a dialog, which stays open for a retry when this returns false. `isWanted`: whether the dialog is
   * still open (`injectIsWanted`).
   */
  readonly onSubmit =
    input<
      (lead: LeadFormRecord, seen: LeadFormRecord | undefined, isWanted: () => boolean) => unknown
    >();
  readonly close = input<() => void>();

  /** Emits the submitted lead. The screen then calls `finish` once it is sent, or `clearSubmition` if that failed. */
  readonly wSubmit = output<LeadFormRecord>();
  readonly wCancel = output<LeadFormRecord>();

  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly forms = inject(WFormService);
  private readonly isWanted = injectIsWanted();
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);

  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap);
  /** Id of the client that the page's address names; 0 without one, or if the client can't be loaded. */
  private readonly clientId = linkedSignal(() =>
    this.hideClient() ? 0 : Number(this.query()?.get('client_id')) || 0,
  );

  protected readonly form = computed(() => {
    const given = this.lead();
    return this.config.done() ? untracked(() => this.build(given)) : undefined;
  });

  /** The last choice of a client. Late answers for an earlier one are dropped. */
  private choice: { client?: Partial<ClientModel> | null } = {};
  private readonly isFilling = signal(false);
  private followedTax?: TaxModel;
  /** The company's default tax as it was filled in. Another object in the lead is a choice, or the client's tax. */
  private usualTax?: LeadFormRecord['tax'];
  private notice?: ReturnType<typeof setTimeout>;
  /** Id of the client who counts as their own referrer, because they have had leads before. */
  private readonly returningClient = signal<number | undefined>(undefined);
  /** The referral that was replaced when the client became their own referrer. */
  private replaced?: Referral;
  private readonly addresses = signal<ClientAddress[]>([]);

  private readonly uploadRequest = computed(
    (): UploadRequest => {
      const id = this.form()?.lead.client?._id ?? this.requestPayloadClientId();
      // The server takes the files without a client who is still to be made. What is picked without network must be able
      // to go out before that, and a request that changes with the network would lose its files.
      const isNamed = id && !isTemporaryId(id);
      return {
        filesAttachedAlias: 'files',
        requestUrl: '/leads/preupload',
        requestPayload: isNamed ? { client_id: id } : {},
        parseFilesSeparately: true,
      };
    },
    { equal: deepEqual },
  );

  constructor() {
    effect(() => {
      const [form, tax] = [this.form(), this.clientTax()];
      if (form && tax) untracked(() => this.followTax(form.lead, tax));
    });
    // the form may open with the configuration of the last run, before the server has sent a new one
    effect(() => {
      if (this.config.defaultTax()) untracked(() => this.renewUsualTax());
    });
    inject(DestroyRef).onDestroy(() => {
      this.choice = {};
      this.endLoading();
    });
  }

  /** Enables the form again after the lead couldn't be sent. */
  clearSubmition(): void {
    this.form()?.config.clearSubmition();
  }

  /** Deletes the typed input from the device, once the lead was sent or queued. */
  finish(): void {
    this.form()?.config.kept?.end();
  }

  protected async submit(): Promise<void> {
    const { config, catalogue } = this;
    const form = this.form()!;
    const lead = finishedLead(form.lead, {
      office: config.office,
      getReference: (id) => config.getReference(id),
      service: (id) => catalogue.service(id, true),
    });
    this.wSubmit.emit(lead);
    const [onSubmit, close] = [this.onSubmit(), this.close()];
    if (!onSubmit) return close?.();
    const isSent = await onSubmit(lead, form.config.kept?.seen(), this.isWanted);
    if (isSent === false) return this.clearSubmition();
    this.finish();
    close?.();
  }

  private cancel(): void {
    this.wCancel.emit({ ...this.form()!.lead });
    this.close()?.();
  }

  private build(given?: LeadFormRecord | null) {
    const { config } = this;
    const lead = startLead(given, {
      estimatorId: this.users.UserId(),
      tax: config.defaultTax(),
      refferedBy: config.defaultReferredBy(),
    });
    this.usualTax = lead._id || given?.tax ? undefined : lead.tax;
    lead.reference ??= this.sourceOf(lead.refferedBy);
    const [view, hideClient] = [this.view(), this.hideClient()];
    const clientId = this.clientId() || (lead.client?._id ?? lead.clientId);
    const text = (key: string): string => this.translate.instant(key);
    const form: PreparedForm = this.forms.getForm('formLead', {
      record: this.record() ?? lead._id ?? (clientId ? `client ${clientId}` : ''),
      seen: lead._id && given,
      ...leadForm({
        lead: makeReactive(lead, SIDE_MEMBERS),
        view,
        hideClient,
        isEditing: this.isEditing(),
        config,
        catalogue: this.catalogue,
        text,
        isClientGiven: () => this.clientId() > 0,
        returningClient: this.returningClient,
        knownAddresses: this.addresses,
        uploadRequest: this.uploadRequest,
        canSubmit: () =>
          !this.isFilling() &&
          isComplete(lead, {
            client: !hideClient,
            source: config.needsReference(),
            zip: config.isZipCodeMandatory(),
          }),
        submitTitle: () => text(this.submitButtonTitle() || 'c.create'),
        cancelTitle: () => text(this.cancelButtonTitle() || 'c.cancel'),
        hasCancel: () => !!lead._id || this.isShowCancelButton(),
        chooseSource: (id) => this.chooseSource(id),
        chooseClient: (client) => void this.chooseClient(client),
        cancel: () => this.cancel(),
      }),
    });
    return { lead, values: lead as Submission, config: form };
  }

  /** Takes over the client that the form begins with, as the fields report no change at their start. */
  protected begin(): void {
    const [{ lead }, given] = [this.form()!, this.clientId()];
    this.endLoading();
    this.isFilling.set(false);
    this.choice = {};
    this.returningClient.set(undefined);
    this.addresses.set([]);
    // what was typed for one client goes on with a new one
    if (this.hideClient() && lead.client && !this.lead()?.client) this.forgetClient(lead);
    const known = lead.client?._id ?? lead.clientId;
    if (given && !areIdsEqual(known, given)) return void this.chooseClient({ _id: given });
    if (!known) return;
    this.choice = { client: { _id: known } };
    if (!lead._id && lead.refferedClientId === known) this.returningClient.set(known);
    void this.loadAddresses(known);
  }

  /** Takes over what belongs to the client, and takes back what was filled in for the one before. */
  private async chooseClient(client: Partial<ClientModel> | null): Promise<void> {
    const lead = this.form()!.lead;
    const hasAddress = () => !!lead.isDifferentAddress && !!lead.addressInfo?.address;
    const takeOver = (from: Partial<ClientModel> | null, keepsAddress: boolean) => {
      const { addressInfo, ...rest } = fromClient(from);
      Object.assign(lead, { client: from, ...rest }, !keepsAddress && { addressInfo });
    };
    // who has typed an address before they look for the client keeps it
    takeOver(client, !this.choice.client && hasAddress());
    const choice = (this.choice = { client });
    lead.tax = this.newUsualTax();
    if (this.returningClient()) Object.assign(lead, this.replaced ?? this.defaultReferral());
    this.returningClient.set(undefined);
    this.addresses.set([]);
    this.endLoading();
    this.isFilling.set(!!client?._id);
    if (!client?._id) return;

    this.notice = setTimeout(() => {
      this.alert.loading({ text: this.translate.instant('a.loadingClientData'), timeout: 0 });
    }, NOTICE_DELAY);
    void this.loadAddresses(client._id);
    const source = lead.refferedBy;
    const details = await this.clients.fetch(client._id);
    if (choice !== this.choice) return;
    this.endLoading();
    this.isFilling.set(false);

    if (!client.name && !details) {
      this.clientId.set(0);
      this.alert.error(this.translate.instant('a.clientInfoNotAvailable'));
      return this.chooseClient(null);
    }
    if (!details) return;
    // what the user has typed or chosen meanwhile stays
    if (!client.name) takeOver(details, hasAddress());
    if (lead.tax === this.usualTax) {
      lead.tax = taxOfClient(details, (own) => this.config.companyTax(own)) ?? lead.tax;
    }
    const referral = returningReferral(details, this.config.getClientReference());
    if (!referral || lead.refferedBy !== source) return;
    this.replaced = copyReferral(lead);
    this.returningClient.set(details._id);
    Object.assign(lead, referral);
  }

  private forgetClient(lead: LeadFormRecord): void {
    const { addressInfo, ...rest } = fromClient(null);
    const isOwnReferrer = areIdsEqual(lead.refferedClientId, lead.client?._id);
    if (isOwnReferrer) Object.assign(lead, this.defaultReferral());
    Object.assign(
      lead,
      { client: undefined, ...rest },
      !lead.isDifferentAddress && { addressInfo },
    );
    const tax = this.clientTax();
    lead.tax = tax ? { ...tax } : this.newUsualTax();
  }

  private renewUsualTax(): void {
    const lead = this.form()?.lead;
    if (this.usualTax && lead?.tax === this.usualTax) lead.tax = this.newUsualTax();
  }

  private newUsualTax(): LeadFormRecord['tax'] {
    return (this.usualTax = { ...this.config.defaultTax() });
  }

  private followTax(lead: LeadFormRecord, tax: TaxModel): void {
    const followed = this.followedTax;
    const isChosen = followed ? lead.tax?.title !== followed.title : !!this.lead()?.tax;
    if (!isChosen) lead.tax = { ...tax };
    this.followedTax = tax;
  }

  private endLoading(): void {
    clearTimeout(this.notice);
    if (this.isFilling()) this.alert.destroyLoading();
  }

  private chooseSource(id: number): void {
    const { lead } = this.form()!;
    if (this.returningClient()) lead.refferedClientId = null;
    this.returningClient.set(undefined);
    lead.reference = this.sourceOf(id);
  }

  private defaultReferral(): Referral {
    const refferedBy = this.config.defaultReferredBy() ?? undefined;
    return { refferedBy, reference: this.sourceOf(refferedBy), refferedClientId: null };
  }

  /** The record of a source; undefined for one that the company no longer has. */
  private sourceOf(id?: number): LeadFormRecord['reference'] {
    const source = this.config.getReference(id);
    return source.id ? source : undefined;
  }

  private async loadAddresses(client_id: number): Promise<void> {
    const { choice } = this;
    const { reply } = await this.ask.post('/leads/addresses', { client_id });
    const { addresses = [] } = (reply ?? {}) as { addresses?: RawAddress[] };
    if (choice !== this.choice) return;
    this.addresses.set(addresses.map((one) => this.ux.getFormattedClientAddress(one)));
  }
}
