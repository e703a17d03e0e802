import { Directive, input, viewChild } from '@angular/core';
import { WSelectComponent } from './wselect.component';

/** Base of the controls that are one `wselect` over a list of their own. */
@Directive()
export abstract class Picker {
  /** What to do about a wrong choice. */
  readonly fault = input('');

  private readonly select = viewChild(WSelectComponent);

  focus(): void {
    this.select()?.focus();
  }
}
