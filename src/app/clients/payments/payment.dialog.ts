/*
 * Lets a user pay for a client's estimates and invoices in a modal form. Once the form is ready,
 * the client's payable projects are loaded into `dues`, from which `projects` and `canPay` are
 * derived; these decide what is shown and whether a payment can be sent. The form writes to the
 * one `draft.entry`, and the handlers in `components` keep its amount in step with the chosen
 * projects. `pay` hands a copy of the entry to `PaymentService`, with a callback for reading the
 * dues again, and the outcome decides whether the dialog closes, reloads the dues or shows newer
 * ones.
 */
import { Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { ModalService } from '../../core/modal/modal.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { leftToRight } from '../../core/text';
import { FormComponent } from '../../formengine/form.component';
import type { FormComponentSpec } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import { settings } from '../../formengine/reactive';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import { ClientService } from '../client.service';
import type { PaymentOptions } from '../projects/project-dialogs.service';
import {
  choose,
  followDues,
  keepChoice,
  type Payable,
  payablesOf,
  preselect,
  sharesOf,
  spread,
  totalOf,
} from './payable-projects';
import { isByCard } from './payment';
import { PaymentDraft } from './payment-draft.service';
import { PaymentService } from './payment.service';

/** What a client can pay for, and the time when that was asked for; 0 for a cached answer. */
interface Dues {
  from: number;
  projects: Payable[];
}

/** The dialog for one payment of a client, for any of their estimates and invoices. */
@Component({
  selector: 'app-payment',
  imports: [FormComponent, IncompleteDirective, TranslatePipe],
  providers: [PaymentDraft],
  template: `
    <h2 class="modal-head">{{ 'c.addPayment' | translate }}</h2>
    <!-- What is entered while the payment is being sent wouldn't go with it. -->
    <div class="modal-scroll" [inert]="isSending()">
      <wnform [config]="form" [submition]="draft.entry" (ready)="begin()" (wSubmit)="pay()" />
      @if (isLoading()) {
        <p class="loading" role="status">{{ 'c.loading' | translate }}</p>
      }
    </div>
    <div class="modal-footer">
      <button type="button" id="closeBtn" class="btn _light" (click)="close()()">
        {{ 'c.cancel' | translate }}
      </button>
      <button
        type="button"
        id="addPaymentBtn"
        class="btn"
        [appIncomplete]="!canPay()"
        [isBusy]="isSending()"
        (click)="pay()"
      >
        {{ 'c.addPayment' | translate }}
      </button>
    </div>
  `,
})
export class PaymentModalComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly isWanted = injectIsWanted();
  private readonly modal = inject(ModalService);
  private readonly money = new MoneyPipe();
  private readonly payments = inject(PaymentService);
  private readonly translate = inject(TranslateService);
  protected readonly draft = inject(PaymentDraft);

  readonly clientId = input<number>();
  readonly entityId = input<number>();
  readonly onPaymentAdded = input<PaymentOptions['onPaymentAdded']>();
  readonly close = input.required<() => void>();

  /** The projects that the user had chosen to pay for, restored when the dialog is opened again. */
  private shares: Payable[] = [];
  /**
   * Undefined until the dues have been loaded, which differs from an empty list: only with that
   * does the text block say that nothing is payable.
   */
  private readonly dues = signal<Dues | undefined>(undefined);
  private readonly projects = computed(() => this.dues()?.projects ?? []);
  /** The last load of dues; the answer to an earlier one is dropped. */
  private last?: object;

  protected readonly isLoading = signal(false);
  protected readonly isSending = signal(false);
  protected readonly canPay = computed(
    () => this.draft.isComplete() && this.projects().some(({ selected }) => selected),
  );
  /**
   * Has to stay below `draft` and `projects`, as `components` reads both while the fields are
   * being initialised. The inputs have no values yet at that time, so they are read only inside
   * the callbacks.
   */
  protected readonly form = inject(WFormService).getForm('payment', {
    components: this.components(),
    submitDisabled: () => !this.canPay(),
  });

  constructor() {
    // the chosen projects are kept with the form's input
    Object.defineProperty(this.draft.entry, 'shares', {
      enumerable: true,
      // Until the dues are loaded, the restored projects are given back, so that they aren't lost
      // if the input is kept at that moment.
      get: () => this.dues()?.projects.filter(({ selected }) => selected) ?? this.shares,
      set: (shares: Payable[]) => (this.shares = shares),
    });
  }

  /**
   * The inputs have their values from here on, not yet in the constructor. Client 10002 with
   * entity 30002 makes the record "10002 30002"; an absent id is left out.
   */
  ngOnInit(): void {
    const [clientId, entityId] = [this.clientId(), this.entityId()];
    this.form.record = [clientId, entityId].filter(Boolean).join(' ');
    if (clientId) this.draft.begin(clientId);
  }

  protected async begin(): Promise<void> {
    if (!this.form.kept?.isRestored()) return this.loadDues();
    void this.draft.resume();
    const seen = this.shares;
    await this.loadDues(seen);
    // After a failed load there is nothing to compare with: each restored project would count as 0
    // due and be reported as changed.
    if (this.dues()) this.tellChanged(seen);
  }

  /**
   * Names the dues that have changed since the user entered the restored amounts: a colleague may have recorded the same
   * cheque meanwhile.
   */
  private tellChanged(seen: Payable[]): void {
    // A project that is no longer payable counts as 0 due. One seen with 300 due that has 200 now
    // gives "#12: 300 → 200", with the sums as `MoneyPipe` writes them; an equal sum gives no
    // line.
    const changes = seen.flatMap(({ _id, no, calculation: { totalDue } }) => {
      const due = this.projects().find((one) => one._id === _id)?.calculation.totalDue ?? 0;
      const dues = [totalDue, due].map((sum) => this.money.inText(sum));
      return due === totalDue ? [] : leftToRight(`#${no}: ${dues.join(' → ')}`);
    });
    if (!changes.length) return;
    const text = [this.translate.instant('x.changedSinceSeen'), ...changes].join('\n');
    // at the foot it would cover the button
    this.alert.warning({ text, timeout: READING_TIME, position: 'topCenter' });
  }

  protected async pay(): Promise<void> {
    // The button and the form's submit event both lead here, so a second call has to end while the
    // first is under way.
    if (this.isSending()) return;
    this.form.clearSubmition();
    if (!this.canPay()) return;
    // The dues are there, as `canPay` requires a selected project.
    const [{ entry }, { from, projects }] = [this.draft, this.dues()!];
    this.isSending.set(true);
    this.form.isSubmitted = true;
    // `paymentFields` sends whatever card id it gets, so a card chosen before the user switched to
    // another method is dropped here.
    const cardId = isByCard(entry, this.config) ? entry.cardId : null;
    let latest: Dues | undefined;
    const outcome = await this.payments.send({ ...entry, cardId }, sharesOf(projects), {
      from,
      isWanted: this.isWanted,
      // Only an answer from the server counts. One from the cache has `from` 0 and gives
      // undefined, upon which the service sends nothing.
      now: async () => {
        latest = await this.ask(projects);
        if (!latest?.from) return undefined;
        // A project that is missing from the new answer has 0 due. The sums follow the order of
        // the chosen projects, as the service expects them in the order of the shares.
        const dueOn = ({ _id }: Payable) =>
          latest!.projects.find((project) => project._id === _id)?.calculation.totalDue ?? 0;
        return projects.filter(({ selected }) => selected).map(dueOn);
      },
    });
    this.isSending.set(false);
    this.form.clearSubmition();
    // also when the user has closed the dialog meanwhile: the payment has been made
    if (outcome === 'taken') this.onPaymentAdded()?.(this.isWanted());
    // After "failed" the entry and the dues stay as they are. After "unanswered" the dues are read
    // anew, but the entered amount is kept, as passing `projects` prevents a new preselection.
    if (outcome === 'taken') this.close()();
    else if (outcome === 'unanswered') await this.loadDues(projects);
    else if (outcome === 'outdated' && latest) {
      // These dues were read during `send`, so they are shown without another request. Nothing has
      // been sent: the user sees the new total and has to press the button again.
      followDues(latest.projects, projects);
      entry.amount = totalOf(latest.projects);
      this.dues.set(latest);
    }
  }

  private async choose(clientId?: number): Promise<void> {
    this.draft.begin(clientId);
    // The former client's projects go at once, so that `canPay` is false until those of the new
    // client are there.
    this.dues.set(undefined);
    await this.loadDues();
  }

  /** Loads what is due, and keeps what the user has entered for the projects of `before`. */
  private async loadDues(before?: Payable[]): Promise<void> {
    // The new object marks this call as the latest by its identity. It is set before the check for
    // a client, so that clearing the client also drops an answer that is still on its way.
    const [load, { entry }] = [(this.last = {}), this.draft];
    this.isLoading.set(!before && !!entry.clientId);
    if (!entry.clientId) return;
    const dues = await this.ask(before);
    if (load !== this.last) return;
    this.isLoading.set(false);
    if (!dues) return this.alert.error(this.translate.instant('a.clientInfoNotAvailable'));

    if (!before) {
      preselect(dues.projects, this.entityId());
      entry.amount = totalOf(dues.projects);
    }
    this.dues.set(dues);
  }

  private async ask(before?: Payable[]): Promise<Dues | undefined> {
    // Taken before the request on purpose. If the dues are asked for at 150 and a payment is taken
    // at 200, before the answer arrives, it still counts as later than these dues, and sending it
    // again is known as a repeat.
    const time = Date.now();
    this.clients.forgetDetails();
    const client = await this.clients.fetch(this.draft.entry.clientId!);
    if (!client) return undefined;
    const from = this.clients.isFromServer(client) ? time : 0;
    return { from, projects: payablesOf(client.leads, this.config, this.entityId(), before) };
  }

  private components(): FormComponentSpec[] {
    const text = (key: string) => (): string => this.translate.instant(key);
    const { entry } = this.draft;
    return [
      {
        name: 'Client',
        key: 'clientSelect',
        hidden: () => !!this.clientId(),
        fields: settings(
          { returnType: 'id', required: true, onChange: (id?: number) => void this.choose(id) },
          { Placeholder: text('c.notSelected') },
        ),
      },
      {
        name: 'TextBlock',
        class: 'fault',
        hidden: () => this.dues()?.projects.length !== 0,
        fields: settings({ innerText: 'md.clientHasNoPayableProjects' }),
      },
      {
        hidden: () => !this.projects().length,
        components: this.draft.fields({
          addCard: () => this.addCard(),
          onMethod: () => this.draft.chooseCard(),
          onAmount: (amount) => spread(this.projects(), amount ?? 0),
          projects: {
            name: 'Projects',
            key: 'projectsList',
            fields: settings(
              {
                required: true,
                handleModelChange: (project: Payable) => {
                  entry.amount = choose(this.projects(), project, entry.amount);
                },
                onChangeProjectAmount: (project: Payable, amount: number | null) => {
                  // An emptied amount or 0 takes the project out of the payment. This has to come
                  // before the total is formed, which becomes the payment's amount.
                  project.selected = !!amount;
                  keepChoice(this.projects());
                  entry.amount = totalOf(this.projects());
                },
              },
              { Label: text('cl.projects'), projects: this.projects },
            ),
          },
        }),
      },
    ];
  }

  private addCard(): void {
    // Read from the entry, not from the input, as the client may have been chosen in the form.
    const { clientId } = this.draft.entry;
    this.modal.open({
      component: 'addCreditCard',
      clientId,
      onChange: () => this.draft.loadCards(),
    });
  }
}
