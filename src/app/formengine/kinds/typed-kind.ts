import { computed, Directive, signal } from '@angular/core';
import { isInvalid } from '../form-rules';
import { FieldKind } from './field-kind';

/** Base of the kinds of fields with a text that the user types. */
@Directive()
export abstract class TypedKind extends FieldKind {
  /** Whether the user has left the field, or pressed Enter in it. */
  private readonly isTried = signal(false);

  protected readonly value = computed(() => {
    const { component, submition } = this.context();
    return String(submition[component.key ?? ''] ?? '');
  });
  /** The text of the setting `Fault`, while the value is invalid and the user has finished typing it. */
  protected readonly fault = computed(() => {
    const { component, config, submition } = this.context();
    const isTried = this.isTried() || config.isRefused;
    return isTried && isInvalid(component, submition) ? this.text('Fault') : '';
  });

  /** Whether the field is marked as invalid. After a refused submit, this doesn't need a `Fault` text. */
  protected readonly isAtFault = computed(() => {
    const { component, config, submition } = this.context();
    return !!this.fault() || (!!config.isRefused && isInvalid(component, submition));
  });

  protected edit(text: string): void {
    const { component, field, submition, wChange } = this.context();
    if (component.key) submition[component.key] = text;
    wChange();
    (field['onChange'] as ((text: string) => void) | undefined)?.(text);
  }

  protected submit(event: Event): void {
    event.preventDefault();
    this.isTried.set(true);
    this.context().wSubmit();
  }

  protected enter(): void {
    this.component().onFocus?.();
    this.context().wFocus();
  }

  protected leave(): void {
    this.isTried.set(true);
    this.component().onBlur?.();
    this.context().wBlur();
  }
}
