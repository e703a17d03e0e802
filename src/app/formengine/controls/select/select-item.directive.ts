import { Directive, inject, TemplateRef } from '@angular/core';
import type { SelectItem } from './select-items';
import type { WSelectComponent } from './wselect.component';

export interface SelectItemContext {
  item: SelectItem;
  select: WSelectComponent;
}

/**
 * Marks the template inside a `wselect` that draws a whole row. `select-row` brings the box and the tap:
 * `<ng-template select-item let-item="item" let-select="select"><select-row [item]="item" [select]="select">…`
 */
@Directive({ selector: 'ng-template[select-item]' })
export class SelectItemDirective {
  readonly template = inject<TemplateRef<SelectItemContext>>(TemplateRef);
}
