import { computed, Directive } from '@angular/core';
import { isInvalid, isOn } from '../form-rules';
import type { Flag } from '../form.model';
import { FieldKind } from './field-kind';

/** Base of the kinds that put a control into a form: they hand it their settings, and write what it reports. */
@Directive()
export abstract class ControlKind extends FieldKind {
  protected readonly key = computed(() => this.component().key ?? '');
  protected readonly isRequired = computed(
    () => !!this.component().required || this.setting('required') === true,
  );
  protected readonly isDisabled = computed(
    () => isOn(this.setting<Flag>('disabled')) || isOn(this.component().disabled),
  );
  /** A submit was refused, and this field is a reason. */
  protected readonly isAtFault = computed(() => {
    const { component, config, submition } = this.context();
    return !!config.isRefused && isInvalid(component, submition);
  });
  /** The setting `Fault` then says what to do. */
  protected readonly faultText = computed(() => (this.isAtFault() ? this.text('Fault') : ''));

  /** What the submission holds for this field. */
  protected stored<T>(): T | undefined {
    return this.context().submition[this.key()] as T | undefined;
  }

  protected setting<T>(name: string): T | undefined {
    return this.context().field[name] as T | undefined;
  }

  /** Calls a setting that is a function, if the screen has given it. */
  protected call(name: string, ...values: unknown[]): unknown {
    return this.setting<(...values: unknown[]) => unknown>(name)?.(...values);
  }

  /** Into the submission; the form hears of it only by `wChange`. */
  protected write(value: unknown): void {
    if (this.key()) this.context().submition[this.key()] = value;
  }
}
