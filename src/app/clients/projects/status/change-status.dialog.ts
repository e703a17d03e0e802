/*
 * Lets the user pick a new status and carries the change through to the server, the caches and the
 * opener. The picked id drives computed values that tell whether a reason or a payment is needed
 * and whether the change can be applied. Applying takes the payment first, then asks for
 * certainty, then sends the request. What succeeds ends in finish, which updates the caches before
 * it calls back and closes; a failed request or an outdated record closes the dialog through
 * leaveOutdated.
 */
import {
  Component,
  computed,
  inject,
  Injector,
  input,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { readable } from '../../../core/alert/alert.model';
import { AlertService } from '../../../core/alert/alert.service';
import { injectIsWanted } from '../../../core/modal/open-dialog';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { EstimateCache } from '../../../estimates/list/estimate-cache.service';
import { LeadMapService } from '../../../leads/lead-map/lead-map.service';
import { LeadService } from '../../../leads/lead.service';
import { AskService } from '../../../offline/ask.service';
import { ChangesService } from '../../../offline/changes.service';
import type { RecordCache } from '../../../offline/cache/record-cache.store';
import { refusalMessage } from '../../../offline/replay/outcome';
import { ConfigService } from '../../../company/config.service';
import { PlannedJobs } from '../../../workorders/planned-jobs.service';
import { WorkorderCache } from '../../../workorders/workorder-cache.service';
import { InvoiceCache } from '../../invoices/invoice-cache.service';
import { InvoicePaymentComponent } from '../../payments/invoice-payment.component';
import { PaymentDraft } from '../../payments/payment-draft.service';
import { PlannedVisits } from '../../planned-visits.service';
import { ProjectDecisions } from '../decisions/project-decisions.service';
import { FINISH, openWork } from '../decisions/shared-finish.service';
import type { StatusChangeOptions } from '../project-dialogs.service';
import type { ProjectStage } from '../project.model';
import {
  isWaiting,
  mayUndo,
  needsReason,
  reasonIn,
  type Status,
  statusesFor,
  statusRequest,
} from './status-change';
import { IncompleteDirective } from '../../../formengine/incomplete.directive';
import { inSignals, keepInput } from '../../../formengine/kept-input.effect';

/** The dialog that gives a lead, an estimate, a work order or an invoice another of the company's statuses. */
@Component({
  selector: 'app-change-status',
  imports: [IncompleteDirective, InvoicePaymentComponent, TranslatePipe, WSelectComponent],
  providers: [PaymentDraft],
  templateUrl: './change-status.dialog.html',
})
export class ChangeStatusModalComponent {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly decisions = inject(ProjectDecisions);
  private readonly injector = inject(Injector);
  private readonly isWanted = injectIsWanted();
  private readonly translate = inject(TranslateService);

  readonly type = input<ProjectStage>('lead');
  readonly entityId = input.required<number>();
  readonly leadId = input.required<number>();
  readonly statusId = input.required<number>();
  readonly total = input<number>();
  readonly estimate = input<StatusChangeOptions['estimate']>();
  readonly reasonId = input<number | null>();
  readonly clientId = input<number>();
  readonly estimateId = input<number>();
  readonly totalDue = input(0);
  readonly onStatusChanged = input<StatusChangeOptions['onStatusChanged']>();
  readonly onRefused = input<StatusChangeOptions['onRefused']>();
  readonly onChangeToEstimatedStatus = input<StatusChangeOptions['onChangeToEstimatedStatus']>();
  readonly close = input.required<() => void>();

  /**
   * The final call reads only the list that belongs to the type, so a change in the other lists
   * doesn't recompute this.
   */
  private readonly all = computed<Status[]>(() =>
    ({
      lead: this.config.leadStatuses,
      estimate: this.config.estimateStatuses,
      workorder: this.config.workorderStatuses,
      invoice: this.config.invoiceStatuses,
    })[this.type()](),
  );
  /**
   * For a record with status 12 that is listed as -12, that entry stays in the list. The choice
   * starts at 12, which matches no id, so nothing can be applied until another status is chosen.
   */
  protected readonly statuses = computed(() => statusesFor(this.all(), this.statusId()));
  protected readonly chosenId = linkedSignal(() => Number(this.statusId()));
  /** The chosen status; undefined for one that the company doesn't list: a record can keep it, but not get it. */
  private readonly chosen = computed(() => this.statusOf(this.chosenId()));
  protected readonly isListed = computed(() => !!this.chosen());

  protected readonly reasons = computed(() =>
    this.type() === 'lead'
      ? this.config.leadDeclinedReasons()
      : this.config.estimateDeclinedReasons(),
  );
  /**
   * A company without reasons isn't asked for one; the change then goes out with null as its
   * reason.
   */
  protected readonly showReasons = computed(
    () => needsReason(this.type(), this.chosen()) && this.reasons().length > 0,
  );
  protected readonly pickedReason = linkedSignal(() => this.reasonId());
  /**
   * A picked id that isn't in the list gives the reason with id 1. If that is missing too, this is
   * undefined and canApply stays false while reasons are shown.
   */
  protected readonly reason = computed(() => reasonIn(this.reasons(), this.pickedReason()));

  /** The amount that is due, which has to be paid before an invoice is completed. */
  protected readonly due = linkedSignal(() => this.totalDue());
  protected readonly needsPayment = computed(
    () => this.type() === 'invoice' && !!this.chosen()?.completed && this.due() > 0,
  );
  private readonly payment = viewChild(InvoicePaymentComponent);

  protected readonly isBusy = signal(false);
  /**
   * The payment form is a view child, undefined until it is rendered, so a change that needs a
   * payment can't be applied before the form is there and can pay.
   */
  protected readonly canApply = computed(
    () =>
      !!this.chosen() &&
      (!this.showReasons() || !!this.reason()) &&
      (!this.needsPayment() || !!this.payment()?.canPay()),
  );

  constructor() {
    keepInput({
      ...inSignals({ status: this.chosenId, reason: this.pickedReason }),
      isSending: this.isBusy,
    });
  }

  protected async apply(): Promise<void> {
    if (this.isBusy() || !this.canApply()) return;
    // A lead that becomes estimated sends nothing from here: the dialog closes and the opener's
    // callback takes over.
    if (this.type() === 'lead' && this.chosen()?.estimated) {
      this.close()();
      this.onChangeToEstimatedStatus()?.();
      return;
    }
    // Set before the first await, so that a second call returns at the guard above while this one
    // is running.
    this.isBusy.set(true);
    // Kept from before the payment, since needsPayment turns false once the due amount drops to 0
    // or less.
    const isByPayment = this.needsPayment();
    // totalDue holds the amount from the opener, while due can move below it. With 100 at first
    // and -20 now, the invoice is overpaid, and finish runs with the overpaid status without
    // another request.
    const isPaid = !isByPayment || (await this.payment()!.pay());
    // the server has given an overpaid invoice the status for that
    if (isPaid && this.totalDue() > 0 && this.due() < 0) await this.finish(this.overpaidId());
    else if (isPaid && (await this.isSure())) {
      if (this.isWanted()) await this.send();
      // a payment changes the status, whether the dialog is open or not
      else if (!isByPayment) this.ask.tellCancelled('e.changeStatus');
    }
    this.isBusy.set(false);
  }

  /**
   * Falls back to the chosen status if the company has none that is marked as overpaid.
   */
  private overpaidId(): number {
    return this.config.invoiceStatuses().find(({ overpaid }) => overpaid)?.id ?? this.chosenId();
  }

  private statusOf(id: number): Status | undefined {
    return this.all().find((status) => status.id === id);
  }

  private async isSure(): Promise<boolean> {
    const [type, chosen] = [this.type(), this.chosen()!];
    // the payment has changed its status, or nothing is due
    if (type === 'invoice' && chosen.completed) return true;
    // Completed invoices have returned above, so only a finished work order gets here. It needs
    // the user's confirmation, not a decision about the project.
    if (!mayUndo(type, chosen)) {
      const question = this.translate.instant('a.completeServicesMakeWorkorderFinished');
      return this.alert.confirm(question, { class: '_danger' });
    }
    const ids = [this.entityId(), this.leadId()] as const;
    const seen = { statusId: this.statusId(), total: this.total() };
    // Only 'yes' lets the change go on. 'outdated' also closes the dialog; after other verdicts it
    // stays open with nothing sent.
    const verdict = await this.decisions.mayChangeStatus(type, ...ids, seen, chosen, this.isWanted);
    if (verdict === 'outdated') this.leaveOutdated();
    return verdict === 'yes';
  }

  private async send(): Promise<void> {
    const [type, status] = [this.type(), this.chosenId()];
    // A reason picked earlier is dropped if the status chosen now doesn't ask for one.
    const reason = this.showReasons() ? this.reason()!.id : null;
    const [path, body] = statusRequest(type, this.entityId(), status, reason);
    const onRefused = (refusal: unknown) => this.tell(refusal);
    const estimate = this.estimate();
    const { isWanted } = this;
    // There are three ways to send. A change that may undo something goes through sendNow, as it
    // must not be queued. Finishing a work order with a known estimate goes through FINISH,
    // together with the open work seen here. The rest, a completed invoice or a finished work
    // order without an estimate, uses send.
    const outcome = mayUndo(type, this.chosen()!)
      ? await this.changes.sendNow(path, body, undefined, onRefused)
      : type === 'workorder' && estimate
        ? await this.changes.update(FINISH, { body, seen: openWork(estimate), onRefused, isWanted })
        : await this.changes.send(path, body, undefined, onRefused, { isWanted });
    // Every outcome but 'failed' counts as done here, so the caches and the opener get the new
    // status.
    if (outcome !== 'failed') return this.finish(status, reason);
    this.leaveOutdated();
  }

  /** Closes the dialog, and has the record shown as it is now. */
  protected leaveOutdated(): void {
    this.onRefused()?.();
    this.close()();
  }

  private async finish(status: number, reason: number | null = null): Promise<void> {
    // Read before the opener is told, because statusId is an input that the opener may then
    // change.
    const wasDeclined = this.statusOf(this.statusId())?.declined;
    // first, so that a list which the user goes back to has it
    await this.changeCached(status, reason ?? 0).catch(console.error);
    this.onStatusChanged()?.(status, reason);
    if (this.type() === 'lead') void this.injector.get(LeadMapService).loadLeadsTasks(true);
    // only leads and estimates can be declined
    const visits = this.injector.get(PlannedVisits);
    // A newly declined record has the planned visits of its lead cancelled. One that leaves a
    // declined status, say from declined to a plain one, goes to tellCancelled instead. Neither
    // call is awaited, so the dialog closes without waiting for them.
    if (this.chosen()?.declined) void visits.cancel(visits.of(this.leadId()));
    else if (wasDeclined) void visits.tellCancelled(this.leadId());
    if (this.type() === 'workorder') {
      const planned = this.injector.get(PlannedJobs);
      if (isWaiting(this.chosen()!)) void planned.tellPlanned(this.entityId());
      if (this.chosen()?.finished) void planned.tellNeedless(this.entityId());
    }
    this.close()();
  }

  /** Changes the status in the caches too, from which the lists are shown without network. */
  private changeCached(statusId: number, reasonStatusId: number): Promise<void> {
    const [type, id] = [this.type(), this.entityId()];
    const changed = <T extends object>(record: T) => ({ ...record, statusId, reasonStatusId });
    // Leads are patched through their own service. Returning here also narrows the type to the
    // three keys of the map below.
    if (type === 'lead') return this.injector.get(LeadService).patch(id, changed);
    const caches = { estimate: EstimateCache, workorder: WorkorderCache, invoice: InvoiceCache };
    const cache = this.injector.get<RecordCache<object>>(caches[type]);
    return cache.change(id, changed);
  }

  /**
   * Shows the server's message if the refusal has one, otherwise a general translated text.
   */
  private tell(refusal: unknown): boolean {
    const text = refusalMessage(refusal) || this.translate.instant('a.statusWasNotChanged');
    this.alert.error(readable(text));
    return true;
  }
}
