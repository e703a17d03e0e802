import { Directive, ElementRef, inject } from '@angular/core';
import { parseAmount } from '../../../core/money';
import { latinDigits } from '../../../core/text';

/**
 * Accepts a comma as the decimal separator in a number input. Many keypads offer no point, and the browser would turn
 * "1,5" into 15. A third digit after the comma makes it a thousands separator, as in a money field.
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

  /** Whether negative numbers are excluded by `min`, which the browser doesn't enforce while typing. */
  private isPositive(): boolean {
    return !!this.box.min && Number(this.box.min) >= 0;
  }

  /**
   * Removes a comma that turned out to be a thousands separator. It runs after the edit, as only then the result is
   * known.
   */
  private dropThousandsMark(): void {
    if (!this.isMarkAComma || !/^-?[1-9]\d*\.\d{3}$/.test(this.box.value)) return;
    this.isMarkAComma = false;
    this.box.value = this.box.value.replace('.', '');
  }

  /** Inserts text at the caret. Only the browser can do this, as number inputs don't expose the caret's position. */
  private insert(event: InputEvent, text: string): void {
    event.preventDefault();
    const { isMarkAComma } = this;
    document.execCommand('insertText', false, text);
    this.isMarkAComma = isMarkAComma; // WebKit sends another `beforeinput` for the command
  }
}
