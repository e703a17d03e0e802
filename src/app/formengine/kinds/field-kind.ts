import { computed, Directive, input } from '@angular/core';
import type { FieldContext } from '../form.model';

/** Base of the field kinds. Each writes its value into the submission itself and then reports the change. */
@Directive()
export abstract class FieldKind {
  readonly context = input.required<FieldContext>();

  protected readonly component = computed(() => this.context().component);
  protected readonly label = computed(() => this.text('Label'));

  protected text(setting: string): string {
    return String(this.context().field[setting] ?? '');
  }
}
