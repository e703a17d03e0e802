import { Directive, ElementRef, inject, input, output } from '@angular/core';
import { latinDigits } from '../../../core/text';
import { ConfigService } from '../../../company/config.service';
import { InputMaskDirective } from '../input/input-mask.directive';
import {
  caretAfter,
  dropTypedExit,
  dropTypedPrefix,
  editPhone,
  lacksZero,
  PhoneEdit,
  phonesIn,
} from './phone-entry';
import { splitExtension } from './phone-text';

/**
 * Edits the text of a phone field itself, and uses the mask only for formatting. The mask alone would insert a pasted
 * number with its country code, switch to a shorter mask at a typed space, and lose a digit typed before an equal one.
 */
@Directive({ selector: 'input[appMask][phonesPasted]', host: { '(blur)': 'heldExtension = ""' } })
export class PhoneKeysDirective {
  private readonly box = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  private readonly line = inject(InputMaskDirective);
  private readonly settings = inject(ConfigService).phone;

  /** Whether the field contains a domestic number. */
  readonly isLocal = input.required<boolean>();
  /** Emits complete numbers that were pasted; they aren't inserted into the field. */
  readonly phonesPasted = output<string[]>();
  /** Emits a typed character that isn't inserted into the field. */
  readonly signTyped = output<string>();

  /** The edit to apply after the browser has made its own, as not all phone keyboards allow preventing that. */
  private planned?: PhoneEdit;
  private before = '';
  private caretBefore = 0;
  /** The extension while digits before it are missing, as the mask has no place for it then. */
  protected heldExtension = '';

  constructor() {
    // before the mask handles them
    const first = { capture: true };
    this.box.addEventListener('beforeinput', (event) => this.plan(event), first);
    this.box.addEventListener('input', (event) => this.apply(event), first);
    this.box.addEventListener(
      'paste',
      (event) => this.takeNumbers(event, event.clipboardData?.getData('text')),
      first,
    );
  }

  private plan(event: InputEvent): void {
    const { inputType } = event;
    // One letter of "ext 12", "poste 12" or "تحويلة 12" begins the extension; without it, those digits would join the number.
    const data = latinDigits(event.data ?? '').replace(/^[xpت]$/i, '#');
    this.planned = undefined;
    // a phone's keyboard pastes by typing the text at once
    if (this.takeNumbers(event, data)) return;
    if (inputType !== 'insertText' && !inputType.startsWith('deleteContent')) return;
    event.stopImmediatePropagation();
    if (data && !/[\d#]/.test(data)) {
      event.preventDefault();
      return this.signTyped.emit(data);
    }
    const { value, selectionStart, selectionEnd } = this.box;
    this.before = value;
    this.caretBefore = selectionStart ?? 0;
    this.planned = editPhone(
      value,
      [selectionStart ?? 0, selectionEnd ?? 0],
      data,
      inputType.endsWith('Forward'),
    );
  }

  private apply(event: Event): void {
    if (!this.planned) return;
    const dropCode = this.isLocal() ? dropTypedPrefix : dropTypedExit;
    const edit = dropCode(this.planned, this.settings());
    const { tail } = edit;
    const isZeroMissing = this.isLocal() && lacksZero(edit.head + tail, this.settings());
    const head = (isZeroMissing ? '0' : '') + edit.head;
    this.planned = undefined;
    event.stopImmediatePropagation();

    const [number, extension = (tail && this.heldExtension) || undefined] = splitExtension(
      head + tail,
    );
    const hasRoom = extension !== undefined && this.line.fills(number);
    const text = hasRoom ? `${number}#${extension}` : number;
    const isDeletion = (event as InputEvent).inputType.startsWith('delete');
    // a mask that is full would drop its last digit for one that is put in before it
    if (tail && !isDeletion && !this.line.holds(text)) {
      this.line.enter(this.before);
      return this.box.setSelectionRange(this.caretBefore, this.caretBefore);
    }
    this.heldExtension = (!hasRoom && extension) || '';
    this.line.enter(text);
    // the mask always restores its own prefix, such as "+1 ("
    const isOnlyMask = !/\d/.test(number) || this.box.value.startsWith(this.before);
    if (isDeletion && !tail && isOnlyMask) this.line.enter('');
    const caret = tail ? caretAfter(this.box.value, head.length) : this.box.value.length;
    this.box.setSelectionRange(caret, caret);
  }

  private takeNumbers(event: Event, text = ''): boolean {
    const phones = phonesIn(text);
    if (!phones.length || !event.cancelable) return false;
    event.preventDefault();
    event.stopImmediatePropagation();
    this.heldExtension = '';
    this.phonesPasted.emit(phones);
    return true;
  }
}
