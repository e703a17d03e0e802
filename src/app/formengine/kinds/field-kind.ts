import { computed, Directive, input } from '@angular/core';
import { readFlag } from '../form-rules';
import type { FieldContext, Flag } from '../form.model';

/** Base of all kinds of fields. Each writes its value into the submission, and then reports the change. */
@Directive()
export abstract class FieldKind {
  readonly context = input.required<FieldContext>();

  protected readonly component = computed(() => this.context().component);
  protected readonly label = computed(() => this.text('Label'));
  protected readonly isDisabled = computed(
    () => readFlag(this.context().field['disabled'] as Flag) || readFlag(this.component().disabled),
  );

  protected text(setting: string): string {
    return String(this.context().field[setting] ?? '');
  }
}
