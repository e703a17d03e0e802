import { NgTemplateOutlet } from '@angular/common';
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
  linkedSignal,
  output,
  signal,
  TemplateRef,
  untracked,
  viewChild,
  viewChildren,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectVirtualizer } from '@tanstack/angular-virtual';
import { hangOnOpener } from '../../../core/ui/hang-on';
import { IconComponent } from '../../../core/ui/icon.component';
import { plain } from '../../../core/text';
import { SwipeToCloseDirective } from '../../../core/ui/swipe-to-close.directive';
import type { Choosing, SelectLine } from './select-items';

/** Number of lines up to which a list is drawn completely. In longer ones, only the lines in view are drawn. */
const SHORT_LIST = 60;
/** Distance in pixels from the list's end at which more lines are requested. */
const NEAR_END = 10;
const LOAD_MORE_PAUSE = 300;
/** Maximum milliseconds between two keys that belong to the same typed name. */
const TYPING_PAUSE = 700;
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 };

/**
 * The content of a dialog in which something is chosen from a list. The focus stays in the search box or on the list,
 * and the keys move the active line. Projected content stands below the search box, or where its attribute says:
 * `besideSearch`, `tool` (beside "All" and "None"), or `footer`.
 */
@Component({
  selector: 'select-sheet',
  imports: [IconComponent, NgTemplateOutlet, SwipeToCloseDirective, TranslatePipe],
  templateUrl: './select-sheet.component.html',
})
export class SelectSheetComponent {
  readonly choosing = input.required<Choosing>();
  readonly name = input.required<string>();
  readonly showsName = input(true);

  readonly lines = input.required<readonly SelectLine[]>();
  /** Template for a line, which gets its `index` and handles the tap. */
  readonly line = input.required<TemplateRef<unknown>>();
  readonly tree = input(false);
  /** Whether the lines are short and stand side by side. */
  readonly chips = input(false);
  readonly loading = input(false);
  /** Whether loading lines has failed. The sheet then offers to try again, by `nearEnd`. */
  readonly failed = input(false);
  /** Translation key of the text for an empty list. */
  readonly nothing = input('c.notFound');
  readonly allAndNone = input(false);

  readonly searchable = input(true);
  /** Template that replaces the search box. */
  readonly ownSearch = input<TemplateRef<unknown>>();
  /** Placeholder of the search box; by default "Search". */
  readonly prompt = input('');
  readonly text = input('');
  /** Whether a button of the sheet needs the text in the search box. */
  readonly asksText = input(false);
  /**
   * Whether a search activates the best line for Enter. Set it to false while the lines don't belong to the text yet.
   */
  readonly guesses = input(true);

  readonly textChange = output<string>();
  /** Emits when the search text was cleared with its button. */
  readonly textCleared = output<void>();
  /** Emits when Enter is pressed in the search box while no line is active. */
  readonly entered = output<void>();
  readonly all = output<void>();
  readonly none = output<void>();
  readonly nearEnd = output<void>();
  /** Emits when the sheet was swiped away. */
  readonly dismissed = output<void>();
  /** Emits when the user presses Ctrl and Enter to finish. */
  readonly finished = output<void>();

  private readonly box = viewChild<ElementRef<HTMLInputElement>>('box');
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
  private readonly elements = viewChildren<ElementRef<HTMLElement>>('drawnLine');

  private readonly sought = computed(() => this.text().trim());
  /** Index of the line that Enter chooses: at first the chosen line, for a search the best match. */
  protected readonly active = linkedSignal({
    source: () => ({ text: this.sought(), isGuessed: this.guesses() }),
    computation: ({ text }, previous?: { source: { text: string }; value: number }): number =>
      // the user may have moved the mark before the server's answer came
      previous && previous.source.text === text && previous.value >= 0
        ? previous.value
        : untracked(() => this.firstActive(text)),
  });
  /** Whether the active line is marked, which is useful only with a keyboard. */
  protected readonly usesKeys = signal(false);
  /** Minimum height of the list in pixels, so that the sheet doesn't shrink while a search shortens the list. */
  protected readonly keptHeight = signal(0);

  private readonly isLong = computed(() => !this.chips() && this.lines().length > SHORT_LIST);
  private readonly window = injectVirtualizer<HTMLElement, HTMLElement>(() => ({
    scrollElement: this.list(),
    count: this.chips() ? 0 : this.lines().length,
    estimateSize: () => 48,
    overscan: 10,
    useAnimationFrameWithResizeObserver: true,
  }));
  /** The lines to draw, and the heights of the space above and below them. */
  protected readonly drawn = computed(() => {
    const lines = this.lines();
    if (!this.isLong()) return { first: 0, lines, above: 0, below: 0 };
    const inView = this.window.getVirtualItems();
    const { index: first = 0, start: above = 0 } = inView[0] ?? {};
    const below = this.window.getTotalSize() - (inView.at(-1)?.end ?? 0);
    return { first, lines: lines.slice(first, first + inView.length), above, below };
  });
  protected readonly activeId = computed(() =>
    this.lines()[this.active()] ? `selectLine${this.active()}` : null,
  );

  protected readonly sheet = signal<HTMLElement | null>(null);

  /** When more lines were last requested, and how many there were. */
  private asked = { length: 0, at: 0 };
  private typed = { text: '', at: 0 };

  constructor() {
    const injector = inject(Injector);
    const destroyRef = inject(DestroyRef);
    afterRenderEffect(() => {
      if (this.chips()) return;
      // short lists are measured too, so that the lines don't move when another page makes the list a long one
      const elements = this.elements();
      untracked(() => elements.forEach((line) => this.window.measureElement(line.nativeElement)));
    });
    afterNextRender(() => {
      const sheet = this.list().nativeElement.closest<HTMLElement>('.modal-content');
      this.sheet.set(sheet);
      sheet?.parentElement?.classList.add('w-select-popup');
      if (sheet) destroyRef.onDestroy(hangOnOpener(sheet));
      this.usesKeys.set(!!this.sought() || !globalThis.matchMedia?.('(pointer: coarse)').matches);
      this.focus();
      // a long list has its height once its first lines are drawn
      afterNextRender(() => this.reveal('center'), { injector });
    });
  }

  focus(): void {
    (this.box() ?? this.list()).nativeElement.focus({ preventScroll: true });
  }

  protected type(text: string): void {
    this.keepHeight();
    this.usesKeys.set(true);
    this.textChange.emit(text);
    this.list().nativeElement.scrollTop = 0;
  }

  protected clear(): void {
    this.textChange.emit('');
    this.textCleared.emit();
    this.focus();
  }

  protected keepHeight(): void {
    if (!this.keptHeight()) this.keptHeight.set(this.list().nativeElement.clientHeight);
  }

  protected scrolled(): void {
    const { scrollHeight, clientHeight, scrollTop } = this.list().nativeElement;
    if (!scrollTop || scrollHeight - clientHeight - scrollTop > NEAR_END) return;
    const { length } = this.lines();
    const isAsked = this.asked.length === length && Date.now() - this.asked.at < LOAD_MORE_PAUSE;
    if (isAsked) return;
    this.asked = { length, at: Date.now() };
    this.nearEnd.emit();
  }

  protected press(event: KeyboardEvent): void {
    if (event.isComposing) return;
    const { key } = event;
    const inList = event.target === this.list().nativeElement;
    const isTyping = Date.now() - this.typed.at < TYPING_PAUSE;
    const last = this.lines().length - 1;

    if (key in STEPS) this.moveTo(Math.min(Math.max(this.active() + STEPS[key], 0), last));
    else if (key === 'Enter') this.enter(event, inList);
    else if (!inList || event.ctrlKey || event.metaKey) return;
    else if (key === 'Home' || key === 'End') this.moveTo(key === 'Home' ? 0 : last);
    else if (key === ' ' && !isTyping) this.tapActive();
    else if (key.length > 1) return;
    // the letter is typed into the search box, which gets the focus
    else if (this.box()) return this.box()!.nativeElement.focus();
    else this.jumpTo((isTyping ? this.typed.text : '') + key);
    event.preventDefault();
  }

  private enter({ ctrlKey, metaKey }: KeyboardEvent, inList: boolean): void {
    if (ctrlKey || metaKey) this.finished.emit();
    else if (this.activeId() && (inList || this.usesKeys())) this.tapActive();
    else if (!inList) this.entered.emit();
  }

  /** Clicks the active line, as a screen's own row may have its own click handler. */
  private tapActive(): void {
    const line = this.activeElement();
    const row = line?.querySelector<HTMLElement>('select-row') ?? line?.firstElementChild;
    // scrolled out of a long list's view
    if (!row) this.reveal('center');
    else (row as HTMLElement).click();
  }

  private jumpTo(text: string): void {
    this.typed = { text, at: Date.now() };
    const index = this.lines().findIndex((line) => this.begins(line, text));
    if (index >= 0) this.moveTo(index);
  }

  private moveTo(index: number): void {
    this.usesKeys.set(true);
    this.active.set(index);
    this.reveal('nearest');
  }

  private reveal(block: 'center' | 'nearest'): void {
    if (!this.activeId()) return;
    if (!this.isLong()) this.activeElement()?.scrollIntoView?.({ block });
    else this.window.scrollToIndex(this.active(), { align: block === 'center' ? block : 'auto' });
  }

  private activeElement(): Element | null {
    return this.list().nativeElement.querySelector(`#selectLine${this.active()}`);
  }

  private firstActive(text: string): number {
    const select = this.choosing();
    const find = (test: (line: SelectLine) => boolean) =>
      this.lines().findIndex(
        (line) => line.group === undefined && !select.isDisabled(line.item) && test(line),
      );
    if (!text && this.chips()) return -1;
    if (!text) return find((line) => line.group === undefined && select.isChosen(line.item));
    if (!this.guesses()) return -1;
    const beginning = find((line) => this.begins(line, text));
    return beginning < 0 ? find(() => true) : beginning;
  }

  private begins(line: SelectLine, text: string): boolean {
    const name = line.group === undefined ? this.choosing().nameOf(line.item) : line.title;
    return plain(name).startsWith(plain(text));
  }
}
