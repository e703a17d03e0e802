import { Directive, inject, input, TemplateRef } from '@angular/core';
import type { WFormSlotContext } from './wform.model';

/**
 * Marks the template that renders entries whose `custom` is this name: `<ng-template formcomponent="price" let-slot>`.
 */
@Directive({ selector: 'ng-template[formcomponent]' })
export class FormComponentSlotDirective {
  readonly formcomponent = input.required<string>();
  readonly template = inject<TemplateRef<{ $implicit: WFormSlotContext }>>(TemplateRef);

  static ngTemplateContextGuard(
    _directive: FormComponentSlotDirective,
    context: unknown,
  ): context is { $implicit: WFormSlotContext } {
    return !!context;
  }
}
