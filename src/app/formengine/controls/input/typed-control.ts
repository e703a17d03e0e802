import {
  afterNextRender,
  DestroyRef,
  Directive,
  effect,
  ElementRef,
  inject,
  input,
  model,
  untracked,
} from '@angular/core';
import type { AbstractControl } from '@angular/forms';

/** Milliseconds before a field takes the focus, so that it can be rendered and a dialog can take the focus first. */
const FOCUS_DELAY = 100;

/** Base of `winput` and `wtextarea`: their value, which may be bound to a form control, and the focus. */
@Directive()
export abstract class TypedControl {
  /** The value. A bound value is shown, but not reported as a change. */
  readonly set = model<unknown>();
  /** The form control that is kept in sync with the value. */
  readonly formControl = input<AbstractControl | null>();
  readonly label = input<string | undefined>('');
  readonly name = input('name');
  readonly placeholder = input('');
  readonly disabled = input(false);
  readonly required = input(false);
  readonly requiredIcon = input(false);
  readonly focused = input(false);
  /** CSS classes of the field; `_error` marks it as invalid. */
  readonly wClass = input<string | undefined>('');

  protected readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private focusing?: ReturnType<typeof setTimeout>;

  constructor() {
    effect((onCleanup) => {
      const control = this.formControl();
      if (!control) return;
      if (untracked(this.set) === undefined) this.set.set(control.value);
      const subscription = control.valueChanges.subscribe((value) => this.set.set(value));
      onCleanup(() => subscription.unsubscribe());
    });
    effect(() => {
      const [control, value] = [this.formControl(), this.set()];
      if (control && control.value !== value) {
        untracked(() => control.setValue(value, { emitEvent: false }));
      }
    });
    afterNextRender(() => this.focused() && this.focus());
    inject(DestroyRef).onDestroy(() => clearTimeout(this.focusing));
  }

  focus(): void {
    clearTimeout(this.focusing);
    this.focusing = setTimeout(
      () => this.host.querySelector<HTMLElement>('input:enabled, textarea')?.focus(),
      FOCUS_DELAY,
    );
  }

  protected isWrong(): boolean {
    return /\b_error\b/.test(this.wClass() ?? '');
  }

  /** Stores a value that the user has entered. */
  protected take(value: unknown): void {
    this.set.set(value);
    this.formControl()?.markAsDirty();
    this.formControl()?.setValue(value);
  }
}
