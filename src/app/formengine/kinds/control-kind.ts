import { afterNextRender, computed, Directive, effect, ElementRef, viewChild } from '@angular/core';
import { isInvalid } from '../form-rules';
import { FieldKind } from './field-kind';

/**
 * Base of the kinds that put a control into a form: they hand it their settings, and write what it reports.
 * What their template calls `#control` takes the focus.
 */
@Directive()
export abstract class ControlKind extends FieldKind {
  private readonly control = viewChild<{ focus(): void } | ElementRef<HTMLElement>>('control');

  protected readonly key = computed(() => this.component().key ?? '');
  protected readonly isRequired = computed(
    () => !!this.component().required || this.setting('required') === true,
  );
  /** A submit was refused, and this field is a reason. */
  protected readonly isAtFault = computed(() => {
    const { component, config, submition } = this.context();
    return !!config.isRefused && isInvalid(component, submition);
  });
  /** The setting `Fault` then says what to do. */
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

  /** What `required` asks for. */
  protected isFilled(): boolean {
    const value = this.stored();
    return Array.isArray(value) ? value.length > 0 : !!value;
  }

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
