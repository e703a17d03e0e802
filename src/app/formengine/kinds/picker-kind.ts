import { computed, Directive, effect, untracked, viewChild } from '@angular/core';
import { ControlKind } from './control-kind';

/** Base of the kinds that host a select. */
@Directive()
export abstract class PickerKind extends ControlKind {
  protected readonly fault = computed(() => this.faultText() || this.isAtFault());
  private readonly select = viewChild<{ canShow?(value: unknown): boolean }>('control');

  /** A value that isn't in the list reads "Not selected", so it doesn't satisfy `required`. */
  protected override isFilled(): boolean {
    return super.isFilled() && (this.select()?.canShow?.(this.stored()) ?? true);
  }

  /**
   * What the field shows unasked goes into the submission as soon as it is known, and follows the screen's setting. It
   * never replaces another value, and no change is reported.
   */
  protected startWith(read: () => unknown): void {
    const value = computed(read);
    let written: unknown;
    effect(() => {
      const [given, stored] = [value(), this.stored()];
      if (stored && stored !== written) written = undefined;
      if (!given || given === stored || (stored && !written)) return;
      untracked(() => this.write((written = given)));
    });
  }
}
