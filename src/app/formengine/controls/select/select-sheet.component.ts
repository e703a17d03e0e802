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
import { SwipeToCloseDirective } from '../../../core/ui/swipe-to-close.directive';
import type { Choosing, SelectLine } from './select-items';

/** Of a list with more lines only those in view are drawn. */
const SHORT_LIST = 60;
/** Pixels from the end at which more is asked for, and the milliseconds until it is asked for again. */
const NEAR_END = 10;
const LOAD_MORE_PAUSE = 300;
/** Letters that follow each other within this time are the beginning of one name. */
const TYPING_PAUSE = 700;
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 };

/**
 * The whole content of a dialog in which something is chosen from a list. The focus stays in the search box, or on the
 * list; the keys move a mark over the lines. What is put into it stands under the box; or, marked so, `besideSearch`,
 * as a `tool` beside "All" and "None", or in the `footer`.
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
  /** Draws a line, given with its `index`, and brings its tap. */
  readonly line = input.required<TemplateRef<unknown>>();
  readonly tree = input(false);
  /** The lines are short, and stand side by side. */
  readonly chips = input(false);
  readonly loading = input(false);
  /** Lines didn't come: the sheet offers to ask again, by `nearEnd`. */
  readonly failed = input(false);
  /** The key of what is said where there are no lines. */
  readonly nothing = input('c.notFound');
  readonly allAndNone = input(false);

  readonly searchable = input(true);
  /** Stands in place of the search box. */
  readonly ownSearch = input<TemplateRef<unknown>>();
  /** By default "Search". */
  readonly prompt = input('');
  readonly text = input('');
  /** A button of the sheet needs a text. */
  readonly asksText = input(false);
  /** A search marks its best line for Enter. Not where the lines don't answer the text yet. */
  readonly guesses = input(true);

  readonly textChange = output<string>();
  /** The box was emptied by its button. */
  readonly textCleared = output<void>();
  /** Enter in the box, while no line is marked. */
  readonly entered = output<void>();
  readonly all = output<void>();
  readonly none = output<void>();
  readonly nearEnd = output<void>();
  /** It was swiped away. */
  readonly dismissed = output<void>();
  /** Ctrl and Enter: the user is done. */
  readonly finished = output<void>();

  private readonly box = viewChild<ElementRef<HTMLInputElement>>('box');
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
  private readonly elements = viewChildren<ElementRef<HTMLElement>>('drawnLine');

  private readonly sought = computed(() => this.text().trim());
  /** The line that Enter takes: the best guess of a search, at first the choice. */
  protected readonly active = linkedSignal({
    source: () => ({ text: this.sought(), isGuessed: this.guesses() }),
    computation: ({ text }, previous?: { source: { text: string }; value: number }): number =>
      // the user may have moved the mark before the server's answer came
      previous && previous.source.text === text && previous.value >= 0
        ? previous.value
        : untracked(() => this.firstActive(text)),
  });
  /** The mark is of no use to a finger. */
  protected readonly usesKeys = signal(false);
  /** The sheet doesn't shrink under the finger while a search or a tool narrows the list. */
  protected readonly keptHeight = signal(0);

  private readonly isLong = computed(() => !this.chips() && this.lines().length > SHORT_LIST);
  private readonly window = injectVirtualizer<HTMLElement, HTMLElement>(() => ({
    scrollElement: this.list(),
    count: this.chips() ? 0 : this.lines().length,
    estimateSize: () => 48,
    overscan: 10,
    useAnimationFrameWithResizeObserver: true,
  }));
  /** The lines that are drawn, and the room for those above and below them. */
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

  /** When more lines were last asked for, and how many there were. */
  private asked = { length: 0, at: 0 };
  private typed = { text: '', at: 0 };

  constructor() {
    const injector = inject(Injector);
    const destroyRef = inject(DestroyRef);
    afterRenderEffect(() => {
      if (this.chips()) return;
      // of a short list too: when another page makes it a long one, the lines in view stay in their places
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
    // the letter goes on into the box
    else if (this.box()) return this.box()!.nativeElement.focus();
    else this.jumpTo((isTyping ? this.typed.text : '') + key);
    event.preventDefault();
  }

  private enter({ ctrlKey, metaKey }: KeyboardEvent, inList: boolean): void {
    if (ctrlKey || metaKey) this.finished.emit();
    else if (this.activeId() && (inList || this.usesKeys())) this.tapActive();
    else if (!inList) this.entered.emit();
  }

  /** As a tap, because a screen's own row has its own handler. */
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
    return name.toLowerCase().startsWith(text.toLowerCase());
  }
}
