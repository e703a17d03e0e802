import {
  afterRenderEffect,
  Directive,
  ElementRef,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import type { Masked } from 'inputmask';
import { latinDigits } from '../../../core/text';
import { loadMaskLibrary, maskLibrary, MaskOptions } from './mask-library';

/** Number of letters and digits in a text; the other characters belong to the mask. */
const signsOf = (text: string) => text.replace(/[^\p{L}\d]/gu, '').length;

/**
 * Binds the text of an input, optionally with a mask: `<input [appMask]="options" [(text)]="phone" />`. `textChange`
 * emits only the user's changes, as formatted by the mask.
 */
@Directive({
  selector: 'input[appMask]',
  exportAs: 'appMask',
  // listens before the library does
  host: {
    '(input)': 'readDigits()',
    '(beforeinput)': 'replaceSelection($event); insertTwin($event)',
  },
})
export class InputMaskDirective {
  readonly appMask = input<MaskOptions | null>();
  readonly text = input('');
  readonly textChange = output<string>();

  /** Whether the input has a text that doesn't fill the mask. */
  readonly isIncomplete = signal(false);

  private readonly box = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  private masked?: Masked;
  /** The text that the input last showed. It reveals input events that the mask library sends without a change. */
  private shown = '';
  private isWriting = false;

  constructor() {
    afterRenderEffect((onCleanup) => {
      const options = this.appMask();
      const Inputmask = options && maskLibrary();
      if (options && !Inputmask) void loadMaskLibrary();
      if (Inputmask) {
        this.masked = new Inputmask({
          showMaskOnHover: false,
          // Otherwise it drops a selection a moment after the focus has come, and typing would join the old text.
          positionCaretOnTab: false,
          onBeforePaste: latinDigits,
          // phone keyboards send no key events, so all keyboards use input events
          inputEventOnly: true,
          ...options,
        }).mask(this.box);
      }
      untracked(() => this.write(this.text()));
      const report = () => this.report();
      this.box.addEventListener('input', report);
      onCleanup(() => {
        this.box.removeEventListener('input', report);
        this.masked?.remove();
        this.masked = undefined;
      });
    });
    afterRenderEffect(() => this.show(this.text()));
  }

  /** Shows a text again that `text` already has, after the user has changed the input. */
  show(text: string): void {
    if (text !== this.shown && !this.isBeingTyped(text)) this.write(text);
  }

  /** Whether a text fills the mask completely. */
  fills(text: string): boolean {
    const [options, Inputmask] = [this.appMask(), maskLibrary()];
    if (!options || !Inputmask) return true;
    return Inputmask.isValid(Inputmask.format(text, options), options);
  }

  /** Whether the mask has room for all letters and digits of a text. */
  holds(text: string): boolean {
    const [options, Inputmask] = [this.appMask(), maskLibrary()];
    return !options || !Inputmask || signsOf(Inputmask.format(text, options)) >= signsOf(text);
  }

  /** Writes a text on behalf of the user, and reports it. */
  enter(text: string): void {
    const before = this.shown;
    this.write(text);
    if (this.shown !== before) this.textChange.emit(this.shown);
  }

  /** Replaces or deletes selected text itself, as the mask library would leave the end of the selection. */
  protected replaceSelection(event: InputEvent): void {
    const { selectionStart: from, selectionEnd: to, value } = this.box;
    if (!this.masked || !event.cancelable || event.defaultPrevented) return;
    if (from === null || to === null || from === to) return;
    const isDeletion = event.inputType.startsWith('delete');
    if (!isDeletion && event.inputType !== 'insertText') return;
    // WebKit drops its own insertion once the text has changed, so this edit is made here as a whole.
    event.preventDefault();
    const head = value.slice(0, from) + latinDigits(event.data ?? '');
    this.enter(head + value.slice(to));
    if (!isDeletion) this.placeCaretAfter(head);
    else if (this.shown) this.box.setSelectionRange(from, from);
  }

  /** Inserts a character in front of an equal one itself, as the mask library wouldn't notice that edit. */
  protected insertTwin(event: InputEvent): void {
    const { selectionStart: at, value } = this.box;
    const sign = latinDigits(event.data ?? '');
    if (!this.masked || !event.cancelable || event.defaultPrevented) return;
    if (event.inputType !== 'insertText' || at === null || value[at] !== sign) return;
    if (!signsOf(sign)) return;
    event.preventDefault();
    const head = value.slice(0, at) + sign;
    this.write(head + value.slice(at));
    // a mask that is full would drop its last sign
    const hasRoom = signsOf(this.shown) > signsOf(value);
    if (hasRoom) this.textChange.emit(this.shown);
    else this.write(value);
    this.placeCaretAfter(head);
  }

  protected readDigits(): void {
    if (!this.masked) return;
    // the library has put its own `value` on the element
    const typed: string = Reflect.get(HTMLInputElement.prototype, 'value', this.box);
    const caret = this.box.selectionEnd;
    if (latinDigits(typed) === typed) return;
    this.box.setRangeText(latinDigits(typed), 0, typed.length);
    this.box.setSelectionRange(caret, caret);
  }

  /**
   * Whether a bound number equals what is being typed. Writing 1.5 over a typed "1.50" would misplace the next digit.
   */
  private isBeingTyped(text: string): boolean {
    if (this.box.type !== 'number' || document.activeElement !== this.box) return false;
    return !!text && !!this.shown && Number(text) === Number(this.shown);
  }

  private placeCaretAfter(head: string): void {
    let caret = 0;
    while (caret < this.shown.length && signsOf(this.shown.slice(0, caret)) < signsOf(head))
      caret++;
    this.box.setSelectionRange(caret, caret);
  }

  private write(text: string): void {
    this.isWriting = true;
    this.box.value = text;
    this.isWriting = false;
    if (document.activeElement !== this.box) this.box.scrollLeft = 0;
    this.look();
  }

  private report(): void {
    if (this.isWriting || this.box.value === this.shown) return;
    this.look();
    this.textChange.emit(this.shown);
  }

  private look(): void {
    this.shown = this.box.value;
    this.isIncomplete.set(!!this.shown && this.masked?.isComplete() === false);
  }
}
