/*
 * Edits a list of titled amounts directly in the array that the caller passes in. The template
 * draws its rows from a copy of that list, while the handlers write to the original objects and
 * array. Each handler ends in `changed()`, which makes the view read the list again and then tells
 * the caller. Nothing is held back until the dialog closes, so closing it neither saves nor undoes
 * anything.
 */
import { Component, input, signal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { MoneyMaskDirective } from '../../../formengine/controls/money/money-mask.directive';
import { WTextareaComponent } from '../../../formengine/controls/textarea/wtextarea.component';
import type { ServiceModel } from '../../../company/models/service.model';

type Expense = ServiceModel['expenses'][number];

/**
 * Makes a new object on each call, because rows are tracked by identity and edited in place; one
 * shared object would tie two rows together.
 */
const newExpense = (): Expense => ({ title: '', amount: 0 });

/** The expenses of a line: what it costs besides its work. The list is the line's own, and changes in place. */
@Component({
  selector: 'service-expenses-modal',
  imports: [IconComponent, MoneyMaskDirective, TranslatePipe, WTextareaComponent],
  template: `
    <h2 class="modal-head">{{ 'e.estimateExpenses' | translate }}</h2>
    <div class="modal-scroll">
      @for (expense of rows(); track expense) {
        <div class="expense">
          <wtextarea
            [id]="'expenseNote' + $index"
            [placeholder]="'e.expenseNote' | translate"
            [set]="expense.title"
            (wChangeTextarea)="change(expense, { title: $event })"
          />
          <input
            [id]="'expenseAmount' + $index"
            [attr.aria-label]="'c.amount' | translate"
            [amount]="expense.amount"
            (amountChange)="change(expense, { amount: $event ?? 0 })"
          />
          <button
            type="button"
            class="ibtn _danger"
            [id]="'expenseDelete' + $index"
            [attr.aria-label]="('c.delete' | translate) + ': ' + expense.title"
            (click)="removeExpense(expense)"
          >
            <app-icon name="trash" />
          </button>
        </div>
      } @empty {
        <p class="muted">{{ 'e.noExpenses' | translate }}</p>
      }
      <button id="expenseAdd" type="button" class="btn _light" (click)="add()">
        {{ 'e.addExpense' | translate }}
      </button>
    </div>
    <div class="modal-footer">
      <button id="expensesDone" type="button" class="btn" (click)="close()()">
        {{ 'c.done' | translate }}
      </button>
    </div>
  `,
  styleUrl: './service-expenses.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class ServiceExpensesModalComponent {
  readonly expenses = input<Expense[]>([newExpense()]);
  /** Called after each change, so that the line's costs are right however the dialog is closed. */
  readonly onChange = input<() => void>();
  /**
   * The input holds a function, so the template's `close()()` first reads the input and then calls
   * what it holds.
   */
  readonly close = input.required<() => void>();

  /**
   * Changing the array in place keeps its reference, which the `expenses` signal can't notice.
   * This counter is the signal that does change.
   */
  private readonly edits = signal(0);

  protected rows(): Expense[] {
    // Read only to make the view depend on the counter; the number itself isn't used.
    this.edits();
    return [...this.expenses()];
  }

  protected change(expense: Expense, changes: Partial<Expense>): void {
    Object.assign(expense, changes);
    this.changed();
  }

  protected add(): void {
    this.expenses().push(newExpense());
    this.changed();
  }

  protected removeExpense(expense: Expense): void {
    // Finds the row by identity, so of two expenses with equal title and amount the clicked one
    // goes.
    this.expenses().splice(this.expenses().indexOf(expense), 1);
    this.changed();
  }

  private changed(): void {
    this.edits.update((count) => count + 1);
    this.onChange()?.();
  }
}
