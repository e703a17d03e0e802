import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { readable } from '../../../core/alert/alert.model';
import { AlertService } from '../../../core/alert/alert.service';
import { injectIsWanted } from '../../../core/modal/open-dialog';
import { areIdsEqual, deepEqual } from '../../../core/records';
import { leftToRight, questionAbout } from '../../../core/text';
import { IconComponent } from '../../../core/ui/icon.component';
import { isFreeLine, isOpenLine } from '../../../estimates/lines/line-states';
import { LineStatusComponent } from '../../../fieldwork/job-items/line-status.component';
import { MoneyMaskDirective } from '../../../formengine/controls/money/money-mask.directive';
import { EditFontPipe } from '../../../formengine/controls/textarea/edit-font.pipe';
import { AskService } from '../../../offline/ask.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { ServiceModel } from '../../../company/models/service.model';
import type { RawWorkorder } from '../../../company/models/workorder.model';
import { UxService } from '../../../company/ux.service';
import { withInvoice } from '../../projects/lines/line-changes';
import { LineRowComponent } from '../../projects/lines/line-row.component';
import type { PartialInvoiceOptions } from '../../projects/project-dialogs.service';
import { ProjectService } from '../../projects/project.service';
import { InvoiceService } from '../invoice.service';
import {
  aboveAgreed,
  afterDiscount,
  discountFault,
  leastDiscount,
  sumOfLines,
} from './invoice-sums';
import { IncompleteDirective } from '../../../formengine/incomplete.directive';
import { keepInput } from '../../../formengine/kept-input.effect';

/** The dialog that makes an invoice over some of the lines of a work order. */
@Component({
  selector: 'app-create-invoice',
  imports: [
    EditFontPipe,
    IconComponent,
    IncompleteDirective,
    LineRowComponent,
    LineStatusComponent,
    MoneyMaskDirective,
    MoneyPipe,
    TranslatePipe,
  ],
  templateUrl: './create-invoice.dialog.html',
  styleUrl: './create-invoice.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class CreateInvoiceModalComponent {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly invoices = inject(InvoiceService);
  private readonly isWanted = injectIsWanted();
  private readonly money = new MoneyPipe();
  private readonly projects = inject(ProjectService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly estimate = input.required<PartialInvoiceOptions['estimate']>();
  readonly items = input<ServiceModel[]>();
  readonly leadId = input.required<number>();
  readonly workorderId = input.required<number>();
  /** Called with the new invoice; by default it is shown in its project. */
  readonly onInvoiceCreated = input<PartialInvoiceOptions['onInvoiceCreated']>();
  readonly close = input.required<() => void>();

  /** The estimate as it was read last. */
  private readonly billed = linkedSignal(() => this.estimate());
  protected readonly lines = computed(() => {
    const ids = this.items()?.map(({ _id }) => _id);
    return (this.billed().items ?? []).filter(({ _id }) => !ids || ids.includes(_id));
  });
  protected readonly discount = computed(() => this.billed().discount);
  private readonly checked = signal<ReadonlySet<number>>(new Set());
  /** The checked lines, without those that somebody else has invoiced or declined since they were checked. */
  protected readonly chosen = computed(() =>
    this.lines().filter((line) => isOpenLine(line) && this.isChecked(line)),
  );
  /** The part of the discount that the user has typed; undefined until they do. */
  protected readonly typed = signal<number | null | undefined>(undefined);
  /** Whether a part of the discount can be typed: it is in money, and invoices haven't used it up. */
  protected readonly canType = computed(() => {
    const { isPercent, free } = this.discount();
    return !isPercent && (free ?? 0) > 0;
  });
  /** How much this invoice takes of a discount in money. */
  protected readonly amount = computed(() => {
    const typed = this.canType() ? this.typed() : undefined;
    return typed === undefined ? leastDiscount(this.billed(), this.chosen()) || null : typed;
  });
  protected readonly above = computed(() =>
    aboveAgreed(this.billed(), this.chosen(), this.amount() ?? 0),
  );
  private readonly sum = computed(() => sumOfLines(this.chosen()));
  protected readonly total = computed(() =>
    afterDiscount(this.sum(), this.discount(), this.amount() ?? 0),
  );
  protected readonly isCreating = signal(false);

  constructor() {
    keepInput({
      name: () => `invoice ${this.workorderId()}`,
      values: () => ({ lines: [...this.checked()], discount: this.typed() }),
      restore: ({ lines = [], discount }) => {
        this.checked.set(new Set(lines as number[]));
        this.typed.set(discount as number | null | undefined);
        this.uncheckInvoiced();
      },
      isSending: this.isCreating,
    });
  }

  protected isChecked({ _id }: ServiceModel): boolean {
    return this.checked().has(_id!);
  }

  protected check({ _id }: ServiceModel, isChecked: boolean): void {
    const others = [...this.checked()].filter((id) => id !== _id);
    this.checked.set(new Set(isChecked ? [...others, _id!] : others));
  }

  /** Checks all lines that are neither completed nor invoiced. Completed ones can be checked one by one. */
  protected checkNew(): void {
    const free = this.lines().filter(isFreeLine);
    this.checked.update((ids) => new Set([...ids, ...free.map(({ _id }) => _id!)]));
  }

  /**
   * Unchecks lines that have an invoice by now. That may be this one, whose answer was lost: the discount typed for it
   * would then be taken again by the next invoice, so it is forgotten too.
   */
  private uncheckInvoiced(): void {
    const invoiced = this.lines().filter((line) => line.invoiceId && this.isChecked(line));
    if (!invoiced.length) return;
    for (const line of invoiced) this.check(line, false);
    this.typed.set(undefined);
  }

  protected async create(): Promise<void> {
    if (this.isCreating() || !this.chosen().length) return;
    const amount = this.amount() ?? 0;
    const fault = discountFault(amount, this.sum(), this.discount());
    // at the foot it would cover the button
    if (fault)
      return this.alert.warning({ text: this.translate.instant(fault), position: 'topCenter' });

    const ids = this.chosen().map(({ _id }) => _id!);
    this.isCreating.set(true);
    const isStillRight = () => this.isAsSeen(ids, amount);
    const invoice = await this.invoices.create(ids, this.workorderId(), amount, isStillRight);
    this.isCreating.set(false);
    // somebody else may have invoiced a line, or the answer was lost
    if (!invoice) return void this.showProject();
    // the user may have closed the dialog, and gone on with something else
    const isWanted = !this.destroyRef.destroyed;
    if (!isWanted) {
      const text = questionAbout(this.translate.instant('a.tooLateToCancel'), invoice.no);
      this.alert.warning(readable(text));
    }
    this.close()();
    const onCreated = this.onInvoiceCreated();
    if (onCreated) return void onCreated(ids, invoice._id, invoice.no);
    // the project may fail to load
    if (this.isOpen()) this.projects.update((project) => withInvoice(project, invoice, ids));
    await this.showProject();
    if (!isWanted) return;
    if (this.isOpen()) this.projects.setTab('invoice', invoice._id);
    else await this.projects.openProfile('invoice', this.leadId(), invoice._id);
  }

  /**
   * Reads the work order again, as somebody may have given a discount or changed a price since it was shown. If the
   * invoice would be another one now, the dialog shows that, and the user has to press the button again.
   */
  private async isAsSeen(ids: number[], amount: number): Promise<boolean> {
    const [total, above] = [this.total(), this.above()];
    const answer = await this.ask.get<RawWorkorder>(`/workorders/fetch/${this.workorderId()}`);
    if (!this.isWanted()) {
      this.ask.tellCancelled('c.invoice');
      return false;
    }
    const estimate = this.ux.getFormattedEstimate(answer.data?.estimate);
    if (!estimate) {
      if (answer.failure !== 'left') this.ask.tell(answer);
      return false;
    }
    this.billed.set(estimate);
    this.uncheckInvoiced();
    const chosen = this.chosen().map(({ _id }) => _id!);
    const isSame = deepEqual([chosen, this.amount() ?? 0, this.total()], [ids, amount, total]);
    // with a typed discount the total may be the same, though the other lines can't carry the rest any more
    const isDearer = this.above() > above + 0.01;
    if (isSame && !isDearer) return true;
    const sums = [total, this.total()].map((sum) => this.money.inText(sum));
    const texts: string[] = [this.translate.instant('x.changedSinceSeen')];
    if (!isSame) texts.push(leftToRight(sums.join(' → ')));
    if (isDearer)
      texts.push(this.translate.instant('e.aboveAgreed'), this.money.inText(this.above()));
    // at the foot it would cover the button
    this.alert.warning({ text: texts.join(' '), position: 'topCenter' });
    return false;
  }

  /** Whether the invoice's project is the open one. */
  private isOpen(): boolean {
    return areIdsEqual(this.projects.projectId(), this.leadId());
  }

  private async showProject(): Promise<void> {
    if (this.isOpen()) await this.projects.load();
  }
}
