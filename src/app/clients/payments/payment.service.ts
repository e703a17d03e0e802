import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { type AlertOptions, readable, READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { asyncUrlToBlob } from '../../core/bytes';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { NetworkService } from '../../core/network.service';
import { digest } from '../../core/digest';
import { currentOwner } from '../../offline/cache/own-records';
import { MARK } from '../../offline/replay/outcome';
import { type Answer, AskService, mayBeDone } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { ClientService } from '../client.service';
import { InvoiceService } from '../invoices/invoice.service';
import { ClientProfileService } from '../profile/client-profile.service';
import { ProjectService } from '../projects/project.service';
import {
  containsTip,
  hasReceipt,
  type PaymentEntry,
  paymentFields,
  type PaymentShare,
  surplusOf,
} from './payment';
import { withPayment } from './payment-change';
import {
  identityOf,
  isRepeated,
  isStillDue,
  mayHavePaid,
  type SentPayment,
  stillKnown,
} from './sent-payments';
import { UnansweredPayments } from './unanswered-payments.service';

/**
 * How a payment has ended. "unanswered": the server may have taken it all the same. "outdated": nothing was sent, as
 * something else is due by now. The user has been told of each.
 */
export type PaymentOutcome = 'taken' | 'unanswered' | 'outdated' | 'failed';

/** The dues that the user has seen, and a way to read them again. */
export interface SeenDues {
  /** Time at which the dues that the user sees were asked for, in milliseconds; 0 for unknown. */
  from: number;
  /** Asks for the present dues, in the order of the shares. Undefined when the server doesn't give them. */
  now(): Promise<number[] | undefined>;
  /** Whether the user still wants to pay; asked right before the payment leaves. */
  isWanted(): boolean;
}

type MarkedAnswer = Answer<unknown> & { isRepeat?: boolean; isOutdated?: boolean };

const SENT = 'sent_payments';

/** Position of the messages: at the foot they would cover the button that sends the payment again. */
const position = 'topCenter';

/** Sends payments, and prevents that anybody pays twice. */
@Service()
export class PaymentService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly invoices = inject(InvoiceService);
  private readonly money = new MoneyPipe();
  private readonly network = inject(NetworkService);
  private readonly profile = inject(ClientProfileService);
  private readonly projects = inject(ProjectService);
  private readonly storage = inject(LocalStorageService);
  private readonly translate = inject(TranslateService);
  private readonly underWay = inject(UnansweredPayments);

  private sent: SentPayment[] = [];
  /** The message that a payment got no answer. */
  private unanswered?: AlertOptions;

  /**
   * Sends a payment, without automatic retries, and only while the dues are those that the user has seen: somebody else
   * may have taken the money. If the same payment was taken after `dues.from`, it is taken for a repeat, and isn't
   * charged again.
   */
  async send(entry: PaymentEntry, shares: PaymentShare[], dues: SeenDues): Promise<PaymentOutcome> {
    const text = (key: string): string => this.translate.instant(key);
    const [owner, timeout] = [currentOwner(this.http), READING_TIME];
    const payment = digest(owner + identityOf(entry, shares));
    const client = digest(`${owner} ${entry.clientId}`);
    const isSure = async (question: string) => {
      const isYes = await this.alert.confirm(question, { class: '_danger' }, undefined, timeout);
      if (!isYes || dues.isWanted()) return isYes;
      // the question outlasts its dialog
      this.alert.error(text('a.paymentNotAdded'));
      return false;
    };
    this.alert.destroy();
    const sent = this.remembered();
    if (mayHavePaid(sent, client, payment) && !(await isSure(text('a.confirmAnotherPayment'))))
      return 'failed';
    const surplus = surplusOf(entry, shares);
    // the dues that the user sees may lack this very payment already, as its answer was lost
    const isKnown = sent.some((one) => one.payment === payment && isRepeated(one, dues.from));
    const hasTip = containsTip(entry, shares);
    if ((hasTip || surplus > 0) && !isKnown) {
      const [sum, key] = hasTip ? [entry.tips, 'a.tipInAmount'] : [surplus, 'a.moreThanIsDue'];
      if (!(await isSure(`${this.money.transform(sum)} ${text(key)}`))) return 'failed';
    }
    this.alert.loading({ text: text('a.paymentSending'), timeout: 0 });
    const seen = this.projects.project();
    const noted = { payment, owner, clientId: entry.clientId!, amount: entry.amount ?? 0 };
    const answer = await this.underWay.during(noted, () =>
      this.sendMarked(entry, shares, { payment, client }, dues).catch((error): MarkedAnswer => {
        console.error(error); // the receipt can't be read
        return { failure: 'refused' };
      }),
    );
    this.alert.destroyLoading();

    const { failure, message, isRepeat, isOutdated } = answer;
    if (failure === 'left') return 'failed';
    // the new message replaces the one about an earlier try
    const unique = 'payment';
    if (isOutdated) {
      this.alert.warning({ text: text('a.dueHasChanged'), timeout, position, unique });
      this.loadDues();
      return 'outdated';
    }
    if (failure === 'refused')
      this.alert.error({ ...readable(message || text('a.paymentNotAdded')), position, unique });
    else if (failure === 'offline') this.ask.tell(answer);
    else if (failure)
      this.alert.warning(
        (this.unanswered = { text: text('a.paymentUnanswered'), timeout, position, unique }),
      );
    else if (isRepeat) this.alert.success({ text: text('a.paymentSentBefore'), timeout, unique });
    else this.alert.success({ text: text('a.paymentAdded'), unique });
    if (failure === 'refused' || failure === 'offline') return 'failed';
    // the sums on the screen may include a payment that was sent before
    if (seen && !failure && !isRepeat)
      this.projects.update((project) => withPayment(project, entry.amount ?? 0, shares, seen));
    this.loadDues();
    return failure ? 'unanswered' : 'taken';
  }

  /**
   * Removes the message that a payment got no answer. It says what to do in the payment's dialog, and would cover the
   * tabs below that.
   */
  hideUnanswered(): void {
    this.unanswered?.close?.();
  }

  /** Sends the payment under its idempotency key, by which the server carries it out only once. */
  private async sendMarked(
    entry: PaymentEntry,
    shares: PaymentShare[],
    ids: Pick<SentPayment, 'payment' | 'client'>,
    dues: SeenDues,
  ): Promise<MarkedAnswer> {
    const form = await this.formOf(entry, shares);
    const { payment } = ids;
    const former = this.remembered().find((one) => one.payment === payment);
    const repeated = former && isRepeated(former, dues.from) ? former : undefined;
    // sending a payment again that the server is known to have taken changes nothing, whatever is due
    if (!repeated?.takenAt) {
      const now = await dues.now();
      if (!now) return this.unread(!!repeated);
      const mayBeTaken = !!repeated && repeated.sentAt >= dues.from;
      if (!isStillDue(shares, now, mayBeTaken ? (entry.amount ?? 0) : undefined))
        return { isOutdated: true };
    }
    // The user may have closed the dialog because it said that the payment is being sent, so they are told. An earlier try may
    // have been taken all the same.
    if (!dues.isWanted()) return { failure: repeated ? 'silence' : 'refused' };
    const sent = { mark: this.core.UUID(), ...ids, ...repeated, sentAt: Date.now() };
    this.note(payment, sent);
    form.set(MARK, sent.mark);
    const answer = await this.ask.post('/projects/process-payment', form);
    const failure = mayBeDone(answer) ? 'silence' : answer.failure;
    if (!failure) this.note(payment, { ...sent, takenAt: sent.takenAt ?? Date.now() });
    // this time it wasn't taken
    if (failure === 'refused' || failure === 'offline') this.note(payment, former);
    return { ...answer, failure, isRepeat: !!repeated };
  }

  /** The answer when the present dues can't be read: nothing is sent, but an earlier try may have been taken. */
  private unread(isRepeat: boolean): MarkedAnswer {
    if (!this.http.header('authorization')) return { failure: 'left' };
    if (!this.network.isOnline()) return { failure: 'offline' };
    if (isRepeat) return { failure: 'silence' };
    const texts = ['a.paymentNotAdded', 'a.somethingWrongNoInternet'];
    const message = texts.map((key) => this.translate.instant(key)).join('. ');
    return { failure: 'refused', message };
  }

  /** Loads the dues anew wherever they are shown. */
  private loadDues(): void {
    this.clients.forgetDetails();
    if (this.projects.projectId()) void this.projects.load();
    if (this.profile.clientId()) void this.profile.load();
    if (this.invoices.invoices().length) void this.invoices.refresh();
  }

  private async formOf(entry: PaymentEntry, shares: PaymentShare[]): Promise<FormData> {
    const form = new FormData();
    for (const [name, value] of paymentFields(entry, shares, this.config)) form.set(name, value);
    const [file] = hasReceipt(entry, this.config) ? entry.file : [];
    const address = file?.editedUrl || file?.url;
    if (address) form.set('payment_file', await asyncUrlToBlob(address), file.name);
    return form;
  }

  private remembered(): SentPayment[] {
    // a full device can still send: then this tab alone remembers
    return stillKnown(this.storage.get<SentPayment[]>(SENT) ?? this.sent, Date.now());
  }

  /** Remembers a sent payment; without `sent` it is forgotten. */
  private note(payment: string, sent?: SentPayment): void {
    const others = this.remembered().filter((one) => one.payment !== payment);
    this.sent = sent ? [...others, sent] : others;
    // an older list there would count for more than this one
    if (!this.storage.set(SENT, this.sent)) this.storage.removeItem(SENT);
  }
}
