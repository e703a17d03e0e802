import { Directive, inject, TemplateRef } from '@angular/core';
import type { SelectItem } from './select-items';
import type { WSelectComponent } from './wselect.component';

export interface SelectItemContext {
  item: SelectItem;
  select: WSelectComponent;
}

/**
 * Marks the template inside a `wselect` that renders a whole row. `select-row` adds the check box and handles the tap:
 * `<ng-template select-item let-item="item" let-select="select"><select-row [item]="item" [select]="select">…`
 */
@Directive({ selector: 'ng-template[select-item]' })
export class SelectItemDirective {
  readonly template = inject<TemplateRef<SelectItemContext>>(TemplateRef);
}
