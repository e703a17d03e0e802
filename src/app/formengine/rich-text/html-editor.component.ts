import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  input,
  model,
  output,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { CLIPBOARD } from '../../core/platform/clipboard';
import { closeOnBack } from '../../core/platform/close-on-back';
import { PRINTER } from '../../core/platform/printer';
import { IconComponent } from '../../core/ui/icon.component';
import { PopmenuComponent } from '../../core/ui/popmenu.component';
import { FaultComponent } from '../fault.component';
import { HTML_TOOLS, HtmlParts, HtmlTool, linkAddress, splitHtml, TOGGLES } from './html-tools';

/**
 * Font size that marks the text for which a size in points was chosen, as the browser's command knows only seven sizes.
 */
const SIZE_MARK = '7';

/**
 * Content security policy of an edited mail. It may load pictures, styles and fonts, but no frames or plug-ins, and
 * this also applies where the page is printed.
 */
const PAGE_POLICY = `<meta http-equiv="Content-Security-Policy" content="default-src 'none';
  img-src * data: blob:; media-src * data: blob:; font-src * data:; style-src * 'unsafe-inline'">`;

const PAGE_STYLE = `
  html { color-scheme: light; background: #fff; color: #15201a;
    font-family: system-ui, sans-serif; line-height: 1.45; }
  body { min-height: 90vh; margin: 0.75rem; outline: 0; overflow-wrap: anywhere; }
  img { max-width: 100%; }`;

/**
 * Edits a mail's HTML in a frame without scripts, and changes only what the user edits. WebKit calls no event listeners
 * in such a frame, so the editor uses a `MutationObserver` instead.
 */
@Component({
  selector: 'app-html-editor',
  imports: [FaultComponent, IconComponent, PopmenuComponent, TranslatePipe],
  host: {
    '[attr.id]': 'null',
    '(window:blur)': 'hearEntry()',
    '(body:keydown.escape)': 'escape($event)',
  },
  templateUrl: './html-editor.component.html',
  styleUrl: './html-editor.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class HtmlEditorComponent {
  private readonly alert = inject(AlertService);
  private readonly clipboard = inject(CLIPBOARD);
  private readonly injector = inject(Injector);
  private readonly printer = inject(PRINTER);

  readonly id = input('');
  readonly label = input('');
  readonly value = model('');
  /** Emits when the user has placed the caret in the text. */
  readonly entered = output<void>();

  private readonly frame = viewChild.required<ElementRef<HTMLIFrameElement>>('frame');
  private readonly observer = new MutationObserver(() => this.report());
  /** The value that the frame shows. */
  private shown?: string;
  private parts: HtmlParts = splitHtml('');
  /** The font size that was chosen last. */
  private size = '48px';

  protected readonly rows = HTML_TOOLS;
  protected readonly view = signal<'edit' | 'source' | 'preview'>('edit');
  protected readonly isFull = signal(false);
  protected readonly isLarge = computed(() => this.isFull() || this.view() === 'preview');
  protected readonly active = signal<Record<string, boolean>>({});
  /** The tool whose menu or address field is open. */
  protected readonly asking = signal<HtmlTool | null>(null);
  protected readonly isWrongAddress = signal(false);

  constructor() {
    afterRenderEffect(() => {
      const [value, view] = [this.value() ?? '', this.view()];
      if (view !== 'source') this.show(value, view === 'edit');
    });
    closeOnBack(this.isLarge, () => this.shrink());
    inject(DestroyRef).onDestroy(() => this.observer.disconnect());
  }

  focus(): void {
    this.page().body.focus();
  }

  protected use(tool: HtmlTool): void {
    this.isWrongAddress.set(false);
    switch (tool.command) {
      case 'insertImage':
      case 'createLink':
        return this.asking.set(tool);
      case 'paste':
        return void this.paste();
      case 'print':
        return void this.printer.printPage(this.frame().nativeElement);
      case 'preview':
      case 'source':
        return this.view.update((view) =>
          view === tool.command ? 'edit' : (tool.command as 'source'),
        );
      case 'fullScreen':
        return this.isFull.update((isFull) => !isFull);
      default:
        if (tool.choices) this.asking.set(tool);
        else this.run(tool.command);
    }
  }

  protected choose({ command }: HtmlTool, value: string): void {
    this.leaveMenu(() => {
      if (command !== 'fontSize') return this.run(command, value);
      this.sizeMarked('48px'); // the look of text in the mail that already has the marker size
      this.size = value;
      this.run(command, SIZE_MARK);
    });
  }

  /** Closes the tool's menu, and runs `then` after it has disappeared, as an open menu keeps the focus. */
  protected leaveMenu(then = () => this.focus()): void {
    this.asking.set(null);
    afterNextRender(then, { injector: this.injector });
  }

  protected insertAddress(tool: HtmlTool, typed: string): void {
    const address = linkAddress(typed);
    const isRight = tool.command === 'createLink' ? address : /^https?:/i.test(address);
    this.isWrongAddress.set(!isRight);
    if (!isRight) return;
    this.leaveMenu(() => {
      const isEmpty = this.page().getSelection()?.isCollapsed ?? true;
      if (tool.command === 'createLink' && isEmpty) {
        const link = this.page().createElement('a');
        link.href = address;
        link.textContent = typed.trim();
        this.run('insertHTML', link.outerHTML);
      } else this.run(tool.command, address);
    });
  }

  /** Leaves the full screen or the preview on Escape, without closing the surrounding dialog. */
  protected escape(event: Event): void {
    if (!this.isLarge()) return;
    event.preventDefault();
    this.shrink();
  }

  protected hearEntry(): void {
    if (document.activeElement === this.frame().nativeElement) this.entered.emit();
  }

  protected isPressed({ command }: HtmlTool): boolean | null {
    if (command === 'fullScreen') return this.isFull();
    if (command === 'source') return this.view() === 'source';
    return TOGGLES.includes(command) ? !!this.active()[command] : null;
  }

  private shrink(): void {
    this.isFull.set(false);
    if (this.view() === 'preview') this.view.set('edit');
  }

  /** Whether a tool works without the frame, so that it can be used in the source view, too. */
  protected isLocal({ command }: HtmlTool): boolean {
    return command === 'source' || command === 'fullScreen';
  }

  private page(): Document {
    return this.frame().nativeElement.contentDocument!;
  }

  private run(command: string, value?: string): void {
    this.focus();
    this.page().execCommand(command, false, value);
    this.readTools();
  }

  private async paste(): Promise<void> {
    try {
      const { type, text } = await this.clipboard.read();
      this.run(type === 'text/html' ? 'insertHTML' : 'insertText', text);
    } catch {
      this.alert.warning({ text: 'a.pasteByKeys' });
    }
  }

  private show(value: string, canEdit: boolean): void {
    const page = this.page();
    if (value !== this.shown) {
      this.shown = value;
      this.parts = splitHtml(value);
      page.open();
      page.write(`<!doctype html>${PAGE_POLICY}${this.parts.before || '<body>'}${this.parts.body}`);
      page.close();
      const style = page.createElement('style');
      style.textContent = PAGE_STYLE;
      page.head.prepend(style);
      page.addEventListener('selectionchange', () => this.readTools());
    }
    page.body.contentEditable = String(canEdit);
    // a followed link would replace the mail in the frame
    page.body.inert = !canEdit;
    // the app then handles the frame's keys, such as Escape
    if (!canEdit) this.frame().nativeElement.blur();
    this.observer.disconnect();
    this.observer.observe(page.body, {
      attributes: true,
      characterData: true,
      childList: true,
      subtree: true,
    });
  }

  private report(): void {
    this.sizeMarked(this.size);
    const { before, after } = this.parts;
    this.shown = before + this.page().body.innerHTML + after;
    this.value.set(this.shown);
    this.readTools();
  }

  private sizeMarked(size: string): void {
    for (const element of this.page().querySelectorAll<HTMLElement>(`font[size="${SIZE_MARK}"]`)) {
      element.style.fontSize = size;
      element.removeAttribute('size');
    }
  }

  private readTools(): void {
    const page = this.page();
    this.active.set(
      Object.fromEntries(TOGGLES.map((command) => [command, page.queryCommandState(command)])),
    );
  }
}
