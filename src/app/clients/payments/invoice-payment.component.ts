import { Component, computed, inject, input, model, OnInit, output } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { cents } from '../../core/money';
import { FormComponent } from '../../formengine/form.component';
import { WFormService } from '../../formengine/wform.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { InvoiceService } from '../invoices/invoice.service';
import { PaymentDraft } from './payment-draft.service';
import { PaymentService } from './payment.service';

/**
 * The form for the payment without which an invoice can't be completed. Its dialog provides the `PaymentDraft`, so that
 * what is entered outlasts this component.
 */
@Component({
  selector: 'app-invoice-payment',
  imports: [FormComponent],
  providers: [MoneyPipe],
  template: `<wnform
    [config]="form"
    [submition]="draft.entry"
    (wSubmit)="form.clearSubmition()"
  />`,
})
export class InvoicePaymentComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly invoices = inject(InvoiceService);
  private readonly isWanted = injectIsWanted();
  private readonly money = inject(MoneyPipe);
  private readonly payments = inject(PaymentService);
  private readonly translate = inject(TranslateService);
  protected readonly draft = inject(PaymentDraft);

  readonly invoiceId = input.required<number>();
  readonly estimateId = input.required<number>();
  readonly clientId = input.required<number>();
  /** The amount that is due, updated from the server. It is below 0 once too much was paid. */
  readonly due = model.required<number>();
  /** Emits when a colleague has deleted the invoice, so that nothing was paid. The user has been told. */
  readonly deleted = output();

  /** Time at which `due` was asked for; 0 for the opener's value, which may be old. */
  private dueFrom = 0;
  /** The last load of `due`. One from before a payment is dropped, as it would ask for that payment again. */
  private last?: object;

  readonly canPay = computed(() => this.draft.isComplete());
  protected readonly form = inject(WFormService).getForm('invoicePayment', {
    components: this.draft.fields(),
  });

  ngOnInit(): void {
    this.form.record = this.invoiceId();
    const { entry } = this.draft;
    if (!entry.clientId) {
      this.draft.begin(this.clientId());
      entry.amount = this.due();
    }
    void this.loadDue();
  }

  /** Sends the payment. True once the server has taken at least what is due. */
  async pay(): Promise<boolean> {
    const [{ entry }, due] = [this.draft, this.due()];
    const amount = entry.amount ?? 0;
    if (amount < due) {
      const text = this.translate.instant('a.minimumPaymentAmountIs');
      this.alert.warning(`${text} ${this.money.transform(due)}`);
      return false;
    }
    const [invoiceId, estimateId] = [this.invoiceId(), this.estimateId()];
    const shares = [{ type: 'invoice' as const, estimateId, invoiceId, amount, due }];
    this.last = undefined;
    let isDeleted = false;
    const outcome = await this.payments.send({ ...entry }, shares, {
      from: this.dueFrom,
      isWanted: this.isWanted,
      now: async () => {
        const now = await this.ask();
        isDeleted = now === undefined && (await this.invoices.isGone(invoiceId));
        // nothing is due on it
        if (isDeleted) return [0];
        return now === undefined ? undefined : [now];
      },
    });
    if (outcome === 'outdated' && isDeleted) {
      const text = ['a.deletedByColleague', 'c.invoice'].map((key) => this.translate.instant(key));
      this.alert.warning({ text: text.join(' '), position: 'topCenter', unique: 'payment' });
      this.deleted.emit();
      return false;
    }
    if (outcome === 'taken') this.due.set(cents(due - amount));
    if (outcome === 'unanswered' || outcome === 'outdated') await this.loadDue();
    return outcome === 'taken';
  }

  private async loadDue(): Promise<void> {
    const [load, time, { entry }] = [(this.last = {}), Date.now(), this.draft];
    const due = await this.ask();
    if (load !== this.last || due === undefined) return;
    if (entry.amount === this.due()) entry.amount = due;
    this.due.set(due);
    this.dueFrom = time;
  }

  /** Asks the server what is due. Undefined if it doesn't answer: a cached value may be older than the opener's. */
  private async ask(): Promise<number | undefined> {
    const invoice = await this.invoices.fetch(this.invoiceId());
    return invoice && this.invoices.isFromServer(invoice) ? invoice.totalDue : undefined;
  }
}
