import { Directive, input, viewChild } from '@angular/core';
import { WSelectComponent } from './wselect.component';

/** Base of the controls that are one `wselect` over a list of their own. */
@Directive()
export abstract class Picker {
  readonly disabled = input(false);
  /** The choice is wrong; a text says what to do about it. */
  readonly fault = input<string | boolean>(false);

  protected readonly select = viewChild(WSelectComponent);

  focus(): void {
    this.select()?.focus();
  }

  /** Whether the field would show this value as a choice. */
  canShow(value: unknown): boolean {
    return this.select()?.canShow(value) ?? true;
  }
}
