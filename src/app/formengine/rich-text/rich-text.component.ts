import {
  afterRenderEffect,
  Component,
  ElementRef,
  input,
  model,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { toLightHtml } from './light-html';

const TOOLS = ['bold', 'italic', 'underline'] as const;

/**
 * Edits text with bold, italic and underlined words, as HTML; it grows with its lines. `value` changes only with the
 * user's input. Projected content joins the toolbar. With the kind "chat" it has no frame of its own: toolbar and text
 * are part of the surrounding `composer` grid.
 */
@Component({
  selector: 'app-rich-text',
  imports: [IconComponent, TranslatePipe],
  host: {
    '[attr.id]': 'null',
    '(document:selectionchange)': 'readTools()',
  },
  template: `
    <div class="rich-text" [class.editor]="kind() === 'note'" [class._disabled]="disabled()">
      <div [class]="kind() === 'chat' ? 'composer-bar' : 'editor-bar'">
        @for (tool of tools; track tool) {
          <button
            type="button"
            class="ibtn"
            [class._active]="active()[tool]"
            [disabled]="disabled()"
            [attr.aria-pressed]="active()[tool]"
            [attr.aria-label]="'x.' + tool | translate"
            (mousedown)="$event.preventDefault()"
            (click)="apply(tool)"
          >
            <app-icon [name]="tool" />
          </button>
        }
        <ng-content />
      </div>
      <div
        class="input"
        role="textbox"
        aria-multiline="true"
        spellcheck="true"
        autocapitalize="sentences"
        [id]="id()"
        [class._blank]="!value()"
        [class._disabled]="disabled()"
        [attr.contenteditable]="!disabled()"
        [attr.tabindex]="disabled() ? null : 0"
        [attr.dir]="value() ? 'auto' : null"
        [attr.data-placeholder]="placeholder()"
        [attr.aria-label]="label() || placeholder()"
        [attr.aria-disabled]="disabled()"
        (paste)="paste($event)"
        (beforeinput)="guard($event)"
        (input)="report()"
        (blur)="readTools()"
        #box
      ></div>
    </div>
  `,
  styleUrl: './rich-text.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class RichTextComponent {
  readonly kind = input<'chat' | 'note'>('chat');
  /** Id of the editable element. */
  readonly id = input('');
  /** Accessible name, for an editor without a visible label. */
  readonly label = input('');
  readonly placeholder = input('');
  readonly disabled = input(false);
  readonly value = model('');

  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');
  /** The value that the editor shows. */
  private shown = '';
  private isInserting = false;

  protected readonly tools = TOOLS;
  protected readonly active = signal<Partial<Record<(typeof TOOLS)[number], boolean>>>({});

  constructor() {
    afterRenderEffect(() => {
      const value = this.value() ?? '';
      if (value === this.shown) return;
      this.shown = value;
      const box = this.box().nativeElement;
      box.innerHTML = toLightHtml(value);
      if (value && document.activeElement === box) this.focus(); // the caret has gone to the start
      this.readTools();
    });
  }

  /** Places the caret after the last character. */
  focus(): void {
    const box = this.box().nativeElement;
    box.focus();
    getSelection()?.selectAllChildren(box);
    getSelection()?.collapseToEnd();
  }

  protected apply(tool: string): void {
    this.box().nativeElement.focus();
    document.execCommand(tool);
    this.readTools();
  }

  protected readTools(): void {
    const isHere = document.activeElement === this.box().nativeElement;
    this.active.set(
      isHere
        ? Object.fromEntries(TOOLS.map((tool) => [tool, document.queryCommandState(tool)]))
        : {},
    );
  }

  /** Inserts the clipboard's text, as WebKit's `beforeinput` event lacks the line breaks of pasted text. */
  protected paste(event: ClipboardEvent): void {
    event.preventDefault();
    this.insert(event.clipboardData?.getData('text/plain') ?? '');
  }

  /** Prevents all browser edits except text, line breaks, and the three tools. */
  protected guard(event: InputEvent): void {
    if (this.isInserting) return; // WebKit asks about the editor's own commands too
    const { inputType, dataTransfer } = event;
    if (inputType === 'insertParagraph') {
      event.preventDefault();
      document.execCommand('insertLineBreak');
    } else if (dataTransfer && inputType !== 'insertReplacementText') {
      event.preventDefault();
      this.insert(dataTransfer.getData('text/plain'));
    } else if (/^format(?!Bold|Italic|Underline)|^insert.*(List|Rule|Link)$/.test(inputType)) {
      event.preventDefault();
    }
  }

  protected report(): void {
    if (this.isInserting) return;
    this.shown = toLightHtml(this.box().nativeElement.innerHTML);
    this.value.set(this.shown);
  }

  /** Inserts a text as HTML, as WebKit would turn line breaks into one line or several blocks. */
  private insert(text: string): void {
    if (!text) return;
    const lines = document.createElement('div');
    lines.innerText = text;
    this.isInserting = true;
    document.execCommand('insertHTML', false, lines.innerHTML);
    this.isInserting = false;
    this.report();
  }
}
