import { Directive, input } from '@angular/core';
import type { FieldContext } from './form.model';

const LAST_LETTER_OF_NEW_WORD = /(^| )[A-Za-zА-Яа-яІіЄєЇї]$/;

/**
 * Capitalizes the first letter of each word while it is typed, if the setting `capitalize` asks for it. After a
 * deletion the letter stays as typed, so that a capital can be corrected.
 */
@Directive({ selector: '[appAutoCapitalize]', host: { '(input)': 'capitalize($event)' } })
export class AutoCapitalizeDirective {
  readonly appAutoCapitalize = input.required<FieldContext>();

  private lastInputType = '';

  protected capitalize(event: Event): void {
    if (!this.appAutoCapitalize().field['capitalize']) return;
    const box = event.target as HTMLInputElement;
    const { length } = box.value;
    // a correction inside the text doesn't move the caret
    const isTypedAtEnd = box.selectionStart === length;
    const afterDeletion = this.lastInputType === 'deleteContentBackward';
    if (isTypedAtEnd && !afterDeletion && LAST_LETTER_OF_NEW_WORD.test(box.value)) {
      box.setRangeText(box.value.slice(-1).toUpperCase(), length - 1, length, 'end');
    }
    this.lastInputType = (event as InputEvent).inputType;
  }
}
