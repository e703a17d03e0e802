/*
 * Lists a record's sums down to the amount due, and lets the user change discount and tax in
 * modals. A modal's onChange leads to send, which first asks SignedTotalService, then calls
 * EstimateService, and at last loads the project if it is still the same one. The buttons for
 * discount and tax are disabled from the start of send to its end. The sums come in as
 * calculation; only the discount's amount is worked out here.
 */
import { Component, computed, inject, input, output, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ModalService } from '../../../core/modal/modal.service';
import { areIdsEqual } from '../../../core/records';
import { EstimateService } from '../../../estimates/estimate.service';
import type { Terms } from '../../../estimates/pricing/totals';
import { SignedTotalService } from '../../../estimates/saving/signed-total.service';
import type { EstimateDiscount, EstimateTax } from '../../../estimates/working-estimate.model';
import { ConfigService } from '../../../company/config.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type {
  CalculationModel,
  DiscountModel,
  EstimateModel,
} from '../../../company/models/estimate.model';
import type { LeadModel } from '../../../company/models/lead.model';
import type { ServiceModel } from '../../../company/models/service.model';
import { ProjectService } from '../project.service';
import { withoutDeclined } from './without-declined';

/** The sums of an estimate or an invoice, and what is paid. An estimate's discount and tax are changed here. */
@Component({
  selector: 'client-project-calculation',
  imports: [MoneyPipe, TranslatePipe],
  template: `
    @if (calculation(); as sums) {
      <section class="card card-in sums" [attr.aria-busy]="isChanging()">
        <b>{{ 'e.totalForServices' | translate }}</b>
        <b>{{ sums.totalClearServices | money }}</b>
        @if (discount(); as discount) {
          @let name =
            ('c.discount' | translate) +
            (discount.isPercent && discount.amount ? percent(discount.amount) : '');
          @if (isChangesDisabled()) {
            <span>{{ name }}</span>
          } @else {
            <button
              type="button"
              class="link-btn"
              [disabled]="isChanging()"
              (click)="showDiscountModal(discount)"
            >
              {{ name }}
            </button>
          }
          <!-- what came off, which may be less than was asked for -->
          <span>{{ sums.totalServices - sums.totalClearServices | money }}</span>
        }
        <b>{{ 'cl.totalFor' | translate }} {{ recordName() }}</b>
        <b>{{ sums.totalServices | money }}</b>
        @let taxName = ('c.tax' | translate) + percent(tax()?.value);
        @if (isChangesDisabled()) {
          <span>{{ taxName }}</span>
        } @else {
          <button type="button" class="link-btn" [disabled]="isChanging()" (click)="showTaxModal()">
            {{ taxName }}
          </button>
        }
        <span>{{ tax()?.total || 0 | money }}</span>
        <b>{{ 'e.totalWithTax' | translate }}</b>
        <b>{{ sums.total | money }}</b>
        @if (canPay()) {
          <button type="button" class="link-btn" (click)="addPayment.emit()">
            {{ 'c.depositAmount' | translate }}
          </button>
        } @else {
          <span>{{ 'c.depositAmount' | translate }}</span>
        }
        <span>{{ -sums.totalPaid | money }}</span>
        <span class="_sum">{{ 'c.totalDue' | translate }}</span>
        <span class="_sum">{{ sums.totalDue | money }}</span>
        @if (isSending()) {
          <p class="loading _row" role="status">{{ 'x.sending' | translate }}</p>
        }
      </section>
    }
  `,
})
export class ClientProjectCalculationComponent {
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly signedTotal = inject(SignedTotalService);
  private readonly translate = inject(TranslateService);

  readonly type = input<'estimate' | 'invoice'>('estimate');
  /**
   * Without it the card is absent. The discount's row is a difference of two of its members: with
   * totalClearServices 1000 and totalServices 900 it shows -100.
   */
  readonly calculation = input<CalculationModel>();
  readonly discount = input<DiscountModel>();
  readonly tax = input<Partial<EstimateModel['tax']>>();
  readonly items = input<ServiceModel[]>();
  /** Id of the estimate whose discount and tax are changed. */
  readonly estimateId = input<number>();
  readonly estimateNo = input<string | null>();
  readonly dateCreated = input<string>();
  /** The project's lead, whose address determines the local tax. */
  readonly lead = input<LeadModel>();

  readonly addPayment = output();

  /**
   * The signal itself, not its value, so the template follows later changes.
   */
  protected readonly canPay = this.projects.canAsk;
  /**
   * A record without a date counts as not locked.
   */
  private readonly isFinancialLocked = computed(() => {
    const date = this.dateCreated();
    return !!date && this.config.financialLocked(date);
  });
  /** Whether discount and tax stay as they are, such as on an invoice, or once a line is invoiced. */
  readonly isChangesDisabled = computed(
    () =>
      !this.projects.canAsk() ||
      this.type() === 'invoice' ||
      this.isFinancialLocked() ||
      !!this.items()?.some(({ invoiceId }) => invoiceId),
  );

  /** Whether a change is being sent, or the sums that follow from it are being loaded. */
  protected readonly isChanging = signal(false);
  /** Whether the server hasn't answered a change yet, which is lost if the app ends now. */
  protected readonly isSending = signal(false);

  /**
   * Stands within the line "total for", hence the lower case.
   */
  protected readonly recordName = computed(() =>
    this.translate.instant(`c.${this.type()}`).toLocaleLowerCase(),
  );

  /**
   * Rounds to three decimals, and Number then drops the zeros at the end: 8.8756 gives " (8.876%)"
   * and 13 gives " (13%)". A missing value is shown as 0%.
   */
  protected percent(value = 0): string {
    return ` (${Number(value.toFixed(3))}%)`;
  }

  /**
   * The modal gets copies of discount and tax, so that members it sets on them don't change the
   * record shown behind it. Declined lines are left out, as they don't count for the sums.
   */
  protected showDiscountModal(discount: DiscountModel): void {
    this.modal.show({
      component: 'discount',
      record: this.estimateId(),
      discount: { ...discount },
      tax: { ...this.tax() },
      items: withoutDeclined(this.items()),
      // Here the modal itself hands back the discount that the user saw. The estimate added to it
      // is the one that send finds when the change is confirmed.
      onChange: (changed: EstimateDiscount, seen: DiscountModel) =>
        this.send({ discount: changed }, (id, estimate) =>
          this.estimates.updateDiscount(id, changed, { ...seen, estimate }),
        ),
    });
  }

  /**
   * Without a lead the parts of the address are undefined, and the modal opens all the same.
   */
  protected showTaxModal(): void {
    const { address, city, zip, country, state } = this.lead() ?? {};
    const no = this.estimateNo() ?? '';
    // Copied when the modal opens: if the project is loaded anew meanwhile, the change is still
    // sent with the tax that the user had before them.
    const seen = { ...this.tax() };
    this.modal.show({
      component: 'tax',
      tax: { ...seen, name: seen.name ?? undefined },
      address: { address, city, zip, country, state },
      // The tax goes two ways: as a term for the question in isSure, and with the former tax to
      // the server.
      onChange: (tax: EstimateTax, isLocal: boolean) =>
        this.send({ tax }, (id, estimate) =>
          this.estimates.updateTax(id, no, tax, { ...seen, estimate }, isLocal),
        ),
    });
  }

  /** Sends a change, and loads the sums anew, also after a refusal, and when the user has gone to another tab. */
  private async send(
    terms: Partial<Terms>,
    change: (estimateId: number, seen?: EstimateModel) => Promise<boolean>,
  ): Promise<void> {
    // Kept before the first wait, since the input may belong to another estimate by the time an
    // answer comes.
    const id = this.estimateId()!;
    const seen = this.projects.estimate();
    this.isChanging.set(true);
    // If the user isn't sure, nothing is sent, but the project is still loaded below.
    if (await this.isSure(terms, seen)) {
      this.isSending.set(true);
      // The result isn't needed here: the load below brings what the server has, whether it took
      // the change or not.
      await change(id, seen);
      this.isSending.set(false);
    }
    // Once another project is open, a load would fetch that one, which this change doesn't
    // concern. The wait keeps isChanging set until the new sums are there, so no second change
    // starts from the old ones.
    if (areIdsEqual(this.projects.estimate()?._id, id)) await this.projects.load();
    this.isChanging.set(false);
  }

  /**
   * The changed terms are spread last and so replace the present ones: with { tax } the discount
   * stays that of the input, and the new tax takes the place of the old. The input calculation is
   * still the one from before the change.
   */
  private isSure(terms: Partial<Terms>, seen?: EstimateModel): Promise<boolean> {
    return this.signedTotal.isSure(this.estimateId(), {
      signedAt: seen?.signedAt,
      items: this.items() ?? [],
      calculation: this.calculation()!,
      discount: this.discount()!,
      tax: this.tax(),
      ...terms,
    });
  }
}
