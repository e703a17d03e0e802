import { Directive, input, viewChild } from '@angular/core';
import { WSelectComponent } from './wselect.component';

/** Base of the controls that consist of one `wselect` with its own list. */
@Directive()
export abstract class Picker {
  readonly disabled = input(false);
  /** Whether the choice is invalid; a text tells the user what to do. */
  readonly fault = input<string | boolean>(false);

  protected readonly select = viewChild(WSelectComponent);

  focus(): void {
    this.select()?.focus();
  }

  /** Whether the field can show this value as a choice. */
  canShow(value: unknown): boolean {
    return this.select()?.canShow(value) ?? true;
  }
}
