import { Directive, ElementRef, inject } from '@angular/core';
import { parseAmount } from '../../../core/money';
import { latinDigits } from '../../../core/text';

/**
 * Lets a number input take a comma as its decimal mark: many keypads offer no point, and the browser would drop the
 * comma and make 15 of "1,5". As in a money field, a third digit behind the comma shows that it parts the thousands.
 */
@Directive({
  selector: 'input[appDecimalComma]',
  host: { '(beforeinput)': 'read($event)', '(blur)': 'isMarkAComma = false' },
})
export class DecimalCommaDirective {
  private readonly box = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  protected isMarkAComma = false;

  protected read(event: InputEvent): void {
    const typed = event.data ?? '';
    if (this.box.type !== 'number' || !typed || !event.cancelable) return;
    if (/^[,،٫]$/.test(typed)) {
      this.isMarkAComma = typed === ',';
      return this.insert(event, '.');
    }
    if (typed.includes('.')) this.isMarkAComma = false;
    if (/[,٫]/.test(typed)) {
      return this.insert(event, (/^\s*-/.test(typed) ? '-' : '') + (parseAmount(typed) ?? ''));
    }
    const text = latinDigits(typed);
    if (this.isMarkAComma && /^-?[1-9]\d*\.\d{3}$/.test(this.box.value + text)) {
      this.isMarkAComma = false;
      const whole = this.box.value.replace('.', '') + text;
      this.box.select();
      this.insert(event, whole);
    } else if (text !== typed) this.insert(event, text);
  }

  /** A number input doesn't tell where its caret is, so only the browser can insert there. */
  private insert(event: InputEvent, text: string): void {
    event.preventDefault();
    const { isMarkAComma } = this;
    document.execCommand('insertText', false, text);
    this.isMarkAComma = isMarkAComma; // WebKit sends another `beforeinput` for the command
  }
}
