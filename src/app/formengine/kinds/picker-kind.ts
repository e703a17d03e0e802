import { computed, Directive, effect, untracked, viewChild } from '@angular/core';
import { ControlKind } from './control-kind';

/** Base of the kinds of fields that contain a select. */
@Directive()
export abstract class PickerKind extends ControlKind {
  protected readonly fault = computed(() => this.faultText() || this.isAtFault());
  private readonly select = viewChild<{ canShow?(value: unknown): boolean }>('control');

  /** Whether a value is chosen that the select can show. Others read "Not selected", and don't satisfy `required`. */
  protected override isFilled(): boolean {
    return super.isFilled() && (this.select()?.canShow?.(this.stored()) ?? true);
  }

  /**
   * Writes the initial choice into the submission once it is known, and follows the screen's setting. It never replaces
   * a different value, and isn't reported as a change.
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
