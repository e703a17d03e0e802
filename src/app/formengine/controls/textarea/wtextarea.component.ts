import {
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  input,
  output,
  viewChild,
} from '@angular/core';
import { removeSpace } from '../../../core/value-checks';
import { TypedControl } from '../input/typed-control';
import { FontbarComponent } from './fontbar.component';

/** A text area that grows with its text. A projected `help` stands below the label, other content below the text. */
@Component({
  selector: 'wtextarea',
  imports: [FontbarComponent],
  host: { '[attr.id]': 'null' },
  template: `
    <div class="form-label" [class.is-req]="label() && requiredIcon()">
      @if (label()) {
        <label [for]="boxId()">{{ label() }}</label>
      }
      <ng-content select=".help" />
      <div [class.editor]="hasBar()" [class._error]="isWrong()" [class._disabled]="disabled()">
        @if (hasBar()) {
          <fontbar [element]="box" [disabled]="disabled()" (trigger)="enter($event)" />
        }
        <div class="growing" [style.--typed]="textInCss()" [style.--rows]="maxRows()">
          <textarea
            class="input"
            [class]="wClass()"
            [id]="boxId()"
            [name]="name()"
            [rows]="rows()"
            [placeholder]="placeholder()"
            [required]="required()"
            [disabled]="disabled()"
            [attr.dir]="text() ? 'auto' : null"
            [attr.aria-label]="label() || placeholder() || null"
            [attr.aria-required]="requiredIcon() || null"
            [attr.aria-invalid]="isWrong()"
            (input)="enter(box.value)"
            (blur)="wBlur.emit()"
            #box
          ></textarea>
        </div>
      </div>
      <ng-content />
    </div>
  `,
})
export class WTextareaComponent extends TypedControl {
  /** Id of the `textarea` element. */
  readonly id = input('');
  /** Whether the buttons for bold, italic and underline are shown; this needs a `label`. */
  readonly showFontBar = input(false);
  readonly rows = input(1);
  readonly maxRows = input(16);

  readonly wChangeTextarea = output<string>();
  readonly wBlur = output<void>();

  private readonly box = viewChild.required<ElementRef<HTMLTextAreaElement>>('box');

  protected readonly text = computed(() => String(this.set() ?? ''));
  /**
   * The text as a CSS string. It is bound as a style, as WebKit stops updating `attr()` after another style sheet is
   * loaded.
   */
  protected readonly textInCss = computed(() => {
    const escape = (character: string) => `\\${character.charCodeAt(0).toString(16)} `;
    return `"${this.text().replace(/["\\\n\r\f]/g, escape)}"`;
  });
  protected readonly boxId = computed(() => this.id() || 'textArea' + removeSpace(this.label()));
  protected readonly hasBar = computed(() => this.showFontBar() && !!this.label());

  constructor() {
    super();
    // a binding wouldn't notice a text that was put back at once
    afterRenderEffect(() => {
      const [box, text] = [this.box().nativeElement, String(this.set() ?? '')];
      if (box.value !== text) box.value = text;
    });
  }

  caret(): number {
    return this.box().nativeElement.selectionEnd;
  }

  /** Replaces the text that the user has just typed, without reporting it. */
  rewrite(text: string, caret: number): void {
    const box = this.box().nativeElement;
    this.set.set(text);
    box.value = text;
    box.setSelectionRange(caret, caret);
  }

  protected enter(text: string): void {
    this.take(text);
    this.wChangeTextarea.emit(text);
  }
}
