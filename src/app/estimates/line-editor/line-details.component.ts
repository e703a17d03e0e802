/*
 * Handles the edits of a line's description and quantity, and gives its parent access to the
 * line's files. Both handlers work on the line itself and end in the inherited `change`, which
 * marks the line as no longer new and has it priced. The editor screen reaches `files` through
 * this component to let pending files finish before it goes back or switches the calculator.
 */
import { Component, computed, inject, input, output, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DatePickerComponent } from '../../formengine/controls/date/date-picker.component';
import { MoneyMaskDirective } from '../../formengine/controls/money/money-mask.directive';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { ConfigService } from '../../company/config.service';
import { isInBundle } from '../lines/line-order';
import { setDescription } from '../lines/tree-line';
import { SelectClassComponent } from './class/select-class.component';
import { LineFilesComponent } from './line-files.component';
import { LinePart } from './line-part.base';
import { setProductQuantity } from './line-rules';
import { TreeFieldsComponent } from './tree-fields.component';

/** The details of a line: what it is, when it should be done, and its files; for a product also quantity and price. */
@Component({
  selector: 'line-details',
  imports: [
    DatePickerComponent,
    LineFilesComponent,
    MoneyMaskDirective,
    SelectClassComponent,
    TranslatePipe,
    TreeFieldsComponent,
    WSelectComponent,
    WTextareaComponent,
  ],
  templateUrl: './line-details.component.html',
})
export class LineDetailsComponent extends LinePart {
  protected readonly config = inject(ConfigService);

  readonly isInvoiced = input(false);
  readonly isLocked = input(false);

  readonly viewPdf = output();

  readonly files = viewChild.required(LineFilesComponent);

  protected readonly quantityFormat = { prefix: '', suffix: '' };
  /** Code of the line's account; null for none, where the server says "0". */
  protected readonly account = computed(() => Number(this.live().accountingCode) || null);

  protected describe(description: string): void {
    this.change(setDescription(this.line(), description));
  }

  protected setQuantity(quantity: number | null): void {
    const line = this.line();
    // Only a line in a bundle has a parent to look up, by its index in the estimate's items.
    // Without one, the quantity is divided by 1.
    const bundle = isInBundle(line)
      ? this.estimates.estimate()?.items[line.parentIndex!]
      : undefined;
    // Must come before `change()`, which prices the line from its quantity. In a bundle of 3, a
    // quantity of 12 is remembered as 4 for each bundle; a cleared field counts as 0.
    setProductQuantity(line, quantity ?? 0, bundle);
    this.change();
  }
}
