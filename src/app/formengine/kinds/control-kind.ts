import { afterNextRender, computed, Directive, effect, ElementRef, viewChild } from '@angular/core';
import { isInvalid } from '../form-rules';
import { FieldKind } from './field-kind';

/**
 * Base of the kinds of fields that wrap a control: they pass it their settings, and write what it reports into the
 * submission. The control is marked `#control` in the template, and takes the focus.
 */
@Directive()
export abstract class ControlKind extends FieldKind {
  private readonly control = viewChild<{ focus(): void } | ElementRef<HTMLElement>>('control');

  protected readonly key = computed(() => this.component().key ?? '');
  protected readonly isRequired = computed(
    () => !!this.component().required || this.setting('required') === true,
  );
  /** Whether the field is a reason why the last submit was refused. */
  protected readonly isAtFault = computed(() => {
    const { component, config, submition } = this.context();
    return !!config.isRefused && isInvalid(component, submition);
  });
  /** The text of the setting `Fault`, while the field is a reason why the last submit was refused. */
  protected readonly faultText = computed(() => (this.isAtFault() ? this.text('Fault') : ''));

  constructor() {
    super();
    effect(() => {
      const component = this.component();
      component.focus = () => this.focus();
      component.isFilled = () => this.isFilled();
    });
    afterNextRender(() => this.component().focused && this.focus());
  }

  protected focus(): void {
    const control = this.control();
    (control instanceof ElementRef ? control.nativeElement : control)?.focus();
  }

  /** Whether the field has a value that satisfies `required`. */
  protected isFilled(): boolean {
    const value = this.stored();
    return Array.isArray(value) ? value.length > 0 : !!value;
  }

  /** The field's value in the submission. */
  protected stored<T>(): T | undefined {
    return this.context().submition[this.key()] as T | undefined;
  }

  protected setting<T>(name: string): T | undefined {
    return this.context().field[name] as T | undefined;
  }

  /** Calls a setting that is a function, if the screen has provided it. */
  protected call(name: string, ...values: unknown[]): unknown {
    return this.setting<(...values: unknown[]) => unknown>(name)?.(...values);
  }

  /** Writes a value into the submission. The form is notified only by `wChange`. */
  protected write(value: unknown): void {
    if (this.key()) this.context().submition[this.key()] = value;
  }
}
