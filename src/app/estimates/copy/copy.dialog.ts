import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  resource,
  signal,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../clients/client.service';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { areIdsEqual } from '../../core/records';
import { leftToRight, questionAbout } from '../../core/text';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { RadioInputComponent } from '../../formengine/controls/radio/radio-input.component';
import { SelectClientComponent } from '../../formengine/controls/records/select-client.component';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { taxModel } from '../../company/configuration';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { SaveType } from '../working-estimate.model';
import {
  copyBody,
  CopyKind,
  copyKinds,
  firstStatuses,
  kindOf,
  missedTax,
  usualContact,
} from './copy-rules';
import { type Copied, CopyService } from './copy.service';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { keepInput } from '../../formengine/kept-input.effect';

const STATUS_LABELS = {
  estimate: 'c.estStatus',
  workorder: 'c.woStatus',
  invoice: 'c.invStatus',
};

/** Makes a new project from the lines of an estimate, for the same client or for another. */
@Component({
  selector: 'app-copy',
  imports: [
    IncompleteDirective,
    RadioInputComponent,
    SelectClientComponent,
    TranslatePipe,
    WSelectComponent,
  ],
  templateUrl: './copy.dialog.html',
})
export class CopyModalComponent {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly copies = inject(CopyService);
  private readonly isWanted = injectIsWanted();
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);

  /** The kind of record from which the user has opened the dialog. */
  readonly type = input<SaveType>('estimate');
  readonly estimateId = input.required<number>();
  /** Id of the client whose estimate is copied. */
  readonly clientId = input.required<number>();
  readonly invoiceId = input<number>();
  readonly onChange = input<(leadId: number, invoiceId?: number) => unknown>();
  readonly close = input.required<() => void>();

  private readonly owner = resource({
    params: () => this.clientId(),
    loader: ({ params }) => this.clients.fetch(params),
  });
  private readonly estimate = computed(() => {
    const leads = this.owner.value()?.leads ?? [];
    const isIt = (id?: number) => areIdsEqual(id, this.estimateId());
    return leads.find(({ estimate }) => isIt(estimate?._id))?.estimate;
  });
  protected readonly isReady = computed(() => !!this.owner.value());

  // ── the user's choices ──

  protected readonly newClientId = linkedSignal<number | undefined>(() => this.clientId());
  /** The client who gets the copy, loaded by id because the picker's own record may lack the contacts. */
  protected readonly client = resource({
    params: () => this.newClientId(),
    loader: ({ params }) => this.clients.fetch(params),
  });
  protected readonly contacts = computed(() => this.client.value()?.contacts ?? []);
  protected readonly contactId = linkedSignal(() => usualContact(this.contacts())?._id);

  private readonly kinds = computed(() => copyKinds(this.estimate()));
  protected readonly kind = linkedSignal(() => kindOf(this.kinds(), this.type(), this.invoiceId()));
  /** The kinds with their names; apart from `kinds`, as a language that loads later mustn't reset the choice. */
  protected readonly choices = computed(() =>
    this.kinds().map((value) => ({ name: this.nameOf(value), value })),
  );
  protected readonly disabledKinds = computed(() =>
    this.kinds().filter(({ disabled }) => disabled),
  );

  private readonly newType = computed(() => this.kind().type);
  protected readonly statusLabel = computed(() => STATUS_LABELS[this.newType()]);
  protected readonly statuses = computed(() => firstStatuses(this.config, this.newType()));
  protected readonly statusId = linkedSignal(
    () => this.statuses().find((status) => status.default)?.id,
  );

  private readonly body = computed(() => {
    const to = {
      clientId: this.newClientId(),
      contactId: this.contactId(),
      statusId: this.statusId(),
    };
    const { clientId, contactId, statusId } = to;
    if (!clientId || !contactId || !statusId) return undefined;
    return copyBody(this.estimateId(), this.kind(), { clientId, contactId, statusId });
  });
  /** Whether everything is chosen. The network doesn't matter here: without it, the request tells the user. */
  protected readonly canCopy = computed(() => !!this.body());
  protected readonly isCopying = signal(false);
  /** The question about tax and discount to which the user has said yes. It isn't asked again when they retry. */
  private agreed = '';

  constructor() {
    keepInput({
      values: () => ({
        client: this.newClientId(),
        contact: this.contactId(),
        kind: this.kind(),
        status: this.statusId(),
      }),
      isSending: this.isCopying,
    });
    effect(() => {
      if (this.owner.status() !== 'resolved' || this.isReady()) return;
      this.alert.error(this.translate.instant('a.clientInfoNotAvailable'));
      this.close()();
    });
  }

  protected async copy(): Promise<void> {
    const body = this.body();
    if (!body || this.isCopying()) return;
    this.isCopying.set(true);
    // a closed dialog forgets what was chosen
    const [type, clientId] = [this.newType(), this.newClientId()!];
    const answer = (await this.isSureOfTerms()) && (await this.copies.copy(body, this.isWanted));
    this.isCopying.set(false);
    if (!answer) return;

    const { result } = (answer.reply ?? {}) as { result?: Copied };
    if (answer.failure === 'left') return;
    if (answer.failure || !result) return this.ask.tell(answer);
    this.clients.forgetDetails();
    this.onChange()?.(result.lead_id, result.invoice_id);
    const open = () => this.openProject(type, result.lead_id, result.invoice_id);
    // the user may have closed the dialog and gone on with something else
    if (!this.isWanted()) return this.tellMade(result, clientId, open);
    this.close()();
    open();
  }

  /** Tells a user who has cancelled too late that there is a copy, which the client might have to pay. */
  private async tellMade({ lead_id, invoice_id }: Copied, clientId: number, onTap: () => void) {
    const client = await this.clients.fetch(clientId);
    const lead = client?.leads?.find(({ _id }) => areIdsEqual(_id, lead_id));
    const invoice = lead?.estimate?.invoices?.find(({ _id }) => areIdsEqual(_id, invoice_id));
    const text = this.translate.instant('a.tooLateToCancel');
    this.alert.warning({
      text: questionAbout(text, client?.name, invoice?.no ?? lead?.estimate?.no),
      timeout: READING_TIME,
      unique: `copy ${lead_id}`,
      onTap,
    });
  }

  /** The server copies the tax and the discount too, so the user is asked if they may not suit the client. */
  private async isSureOfTerms(): Promise<boolean> {
    const [client, estimate] = [this.client.value(), this.estimate()];
    if (!client || !estimate) return true;
    const isSame = areIdsEqual(client._id, this.clientId());
    const { tax, invoices } = estimate;
    const invoice = invoices?.find(({ _id }) => areIdsEqual(_id, this.kind().invoiceId));
    const { amount = 0, isPercent = false } = (invoice ?? estimate).discount ?? {};
    const missed = missedTax(tax, client, isSame, this.config);

    const line = (label: string, value: string) =>
      `${new ColonPipe().transform(this.translate.instant(label))} ${leftToRight(value)}`;
    const terms: string[] = [];
    if (missed) {
      const { title } = taxModel(tax.name ?? '', tax.value, tax.rate);
      terms.push(line('c.tax', title), line('cl.clientTax', missed.title));
    }
    if (amount && !isSame) {
      terms.push(line('c.discount', isPercent ? `${amount}%` : new MoneyPipe().inText(amount)));
    }
    if (!terms.length) return true;
    const question = [...terms, this.translate.instant('a.sureCopyTerms')].join('\n');
    const text = questionAbout(question, client.name);
    if (text === this.agreed) return true;
    const isSure = await this.alert.confirm(text, undefined, undefined, READING_TIME);
    if (isSure) this.agreed = text;
    if (isSure && !this.isWanted()) this.ask.tellCancelled('c.copy');
    return isSure && this.isWanted();
  }

  private openProject(type: SaveType, leadId: number, invoiceId?: number): void {
    const place = type === 'invoice' ? [leadId, invoiceId] : [leadId];
    void this.router.navigateByUrl(['/estimator/client/project', type, ...place].join('/'));
  }

  private nameOf({ type, no }: CopyKind): string {
    return [this.translate.instant(`c.${type}`), no].filter(Boolean).join(' ');
  }
}
