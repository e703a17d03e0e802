import { Directive, inject, TemplateRef } from '@angular/core';

/** Marks the template inside a `wlist` that draws a row: `<ng-template item let-lead>`. */
@Directive({ selector: 'ng-template[item]' })
export class ItemDirective {
  readonly template = inject<TemplateRef<{ $implicit: unknown }>>(TemplateRef);
}
