/*
 * Shows what the line costs the company and lets the user change the travel time, the overhead
 * rate, the markup and the expenses. Figures are read from `live()`, and typed values go to the
 * line through the inherited `change`; man-hours and the total cost are disabled fields. The
 * overhead field also keeps its typed value apart until it loses the focus. Expenses are edited in
 * a dialog that works on the line's own list.
 */
import { Component, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../../core/modal/modal.service';
import { MoneyMaskDirective } from '../../../formengine/controls/money/money-mask.directive';
import { MoneyPipe } from '../../../company/format/money.pipe';
import { LinePart } from '../line-part.base';
import { FoldComponent } from './fold.component';

/** The line's costs for the company, and the markup that it adds to them. */
@Component({
  selector: 'line-costs',
  imports: [FoldComponent, MoneyMaskDirective, MoneyPipe, TranslatePipe],
  template: `@let line = live();
    <line-fold
      #fold
      id="servCalculations"
      [title]="'e.calculations' | translate"
      [isOpen]="true"
      [amount]="line.companyCost"
    >
      @if (fold.isOpen()) {
        <div class="form-row">
          <label class="form-label">
            <span>{{ 'e.travel' | translate }}</span>
            <input
              id="servTravel"
              [disabled]="!line.time"
              [currencyMask]="plainFormat"
              [amount]="line.travelTime"
              (amountChange)="change({ travelTime: $event ?? 0, travelLock: true })"
            />
          </label>
          <label class="form-label">
            <span>{{ 'e.overhead' | translate }}</span>
            <input
              id="servOverhead"
              [amount]="typedOverhead() === undefined ? line.overheadRate : typedOverhead()"
              (amountChange)="changeOverhead($event)"
              (blur)="typedOverhead.set(undefined)"
            />
          </label>
          <label class="form-label">
            <span>{{ 'e.markup' | translate }}</span>
            <input
              id="servMarkup"
              [currencyMask]="markupFormat"
              [amount]="line.markup"
              (amountChange)="change({ markup: $event ?? 0 })"
            />
          </label>
          <label class="form-label">
            <span>{{ 'e.mh' | translate }}</span>
            <input id="servMh" disabled [currencyMask]="plainFormat" [amount]="line.manHrs" />
          </label>
          <div class="form-label">
            <span>{{ 'f.expenses' | translate }}</span>
            <button
              id="servExpenses"
              type="button"
              class="input num"
              aria-haspopup="dialog"
              (click)="showExpensesModal()"
            >
              <bdi dir="ltr">{{ line.totalExpense | money }}</bdi>
            </button>
          </div>
          <label class="form-label">
            <span>{{ 'e.cost' | translate }}</span>
            <input id="servCompanyCost" disabled [amount]="line.companyCost" />
          </label>
        </div>
      }
    </line-fold>`,
})
export class CostsComponent extends LinePart {
  private readonly modal = inject(ModalService);

  /**
   * Shared by travel time and man-hours, which are not money. It has to stand before
   * `markupFormat`, which copies it when the fields are initialized.
   */
  protected readonly plainFormat = { prefix: '', suffix: '' };
  /** Format of the markup, which is negative when the price of a man-hour is low. */
  protected readonly markupFormat = { ...this.plainFormat, isSigned: true };
  /** The overhead rate as typed. An emptied field means the company's rate, which mustn't appear while typing. */
  protected readonly typedOverhead = signal<number | null | undefined>(undefined);

  /**
   * The typed value has three states: undefined shows the line's rate, null shows an empty field
   * and a number shows itself. If a rate of 20 is deleted, the signal holds null and the line gets
   * 0, yet the field stays empty. On blur the signal returns to undefined and the field shows the
   * line's rate again.
   */
  protected changeOverhead(rate: number | null): void {
    this.typedOverhead.set(rate);
    // The line stores a number, so an emptied field is written as 0.
    this.change({ overheadRate: rate ?? 0 });
  }

  protected showExpensesModal(): void {
    // A line without expenses gets an empty list here, stored on the line at once, so that the
    // dialog and the line share one array.
    const expenses = (this.line().expenses ??= []);
    // The dialog is given the array itself, and `onChange` puts that same array on whatever line
    // is current by then. Without passing it, changes could stay in a list that the line no longer
    // holds.
    this.modal.show({
      component: 'serviceExpenses',
      expenses,
      // the server's draft may have come meanwhile, with a list of its own
      onChange: () => this.change({ expenses }),
    });
  }
}
