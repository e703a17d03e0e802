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

  constructor() {
    // before the input's owner reads the value
    this.box.addEventListener('input', () => this.dropThousandsMark(), { capture: true });
  }

  protected read(event: InputEvent): void {
    const typed = event.data ?? '';
    if (this.box.type !== 'number' || !typed || !event.cancelable) return;
    if (/^[,،٫]$/.test(typed)) {
      this.isMarkAComma = typed === ',';
      return this.insert(event, '.');
    }
    if (/[.,٫]/.test(typed)) this.isMarkAComma = false;
    if (/[,٫]/.test(typed)) {
      return this.insert(event, (/^\s*-/.test(typed) ? '-' : '') + (parseAmount(typed) ?? ''));
    }
    const text = this.isPositive() ? latinDigits(typed).replace('-', '') : latinDigits(typed);
    if (!text) event.preventDefault();
    else if (text !== typed) this.insert(event, text);
  }

  /** The browser lets a number below `min` stand in the box, as if it counted. */
  private isPositive(): boolean {
    return !!this.box.min && Number(this.box.min) >= 0;
  }

  /** Runs after the edit, because only then is it known where a digit went and what it replaced. */
  private dropThousandsMark(): void {
    if (!this.isMarkAComma || !/^-?[1-9]\d*\.\d{3}$/.test(this.box.value)) return;
    this.isMarkAComma = false;
    this.box.value = this.box.value.replace('.', '');
  }

  /** A number input doesn't tell where its caret is, so only the browser can insert there. */
  private insert(event: InputEvent, text: string): void {
    event.preventDefault();
    const { isMarkAComma } = this;
    document.execCommand('insertText', false, text);
    this.isMarkAComma = isMarkAComma; // WebKit sends another `beforeinput` for the command
  }
}
