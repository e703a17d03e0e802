import { Directive, inject, TemplateRef } from '@angular/core';

/** Marks the template for the rows of a `wlist`: `<ng-template item let-lead>`. */
@Directive({ selector: 'ng-template[item]' })
export class ItemDirective {
  readonly template = inject<TemplateRef<{ $implicit: unknown }>>(TemplateRef);
}
