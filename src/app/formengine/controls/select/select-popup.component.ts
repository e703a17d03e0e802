import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
  viewChildren,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectVirtualizer } from '@tanstack/angular-virtual';
import { IconComponent } from '../../../core/ui/icon.component';
import { SwipeToCloseDirective } from '../../../core/ui/swipe-to-close.directive';
import { ConfigService } from '../../../signin/config.service';
import { linesOf, SelectLine } from './select-items';
import { SelectRowComponent } from './select-row.component';
import { SelectViewComponent } from './select-view.component';
import type { WSelectComponent } from './wselect.component';

/** Of a list with more lines only those in view are drawn. */
const SHORT_LIST = 60;
/** Pixels from the end at which more is asked for, and the milliseconds until it is asked for again. */
const NEAR_END = 10;
const LOAD_MORE_PAUSE = 300;
/** Letters that follow each other within this time are the beginning of one name. */
const TYPING_PAUSE = 700;
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 };

/** What a `wselect` opens. The focus stays in the search box, or on the list; the keys move a mark over the lines. */
@Component({
  selector: 'select-popup',
  imports: [
    IconComponent,
    NgTemplateOutlet,
    SelectRowComponent,
    SelectViewComponent,
    SwipeToCloseDirective,
    TranslatePipe,
  ],
  templateUrl: './select-popup.component.html',
})
export class SelectPopupComponent {
  readonly select = input.required<WSelectComponent>();

  protected readonly isLoadingMore = inject(ConfigService).selectLoadMore;

  private readonly box = viewChild<ElementRef<HTMLInputElement>>('box');
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
  private readonly elements = viewChildren<ElementRef<HTMLElement>>('drawnLine');

  private readonly text = computed(() => this.select()._search().trim());
  private readonly filter = computed(() =>
    this.select().disableSearchPipe() && !this.select().grouped() ? '' : this.text(),
  );
  protected readonly isLoading = computed(
    () => this.select().loading() && !this.select().grouped(),
  );
  /** The groups that the user has opened or closed since the search last changed. */
  private readonly toggled = linkedSignal({
    source: this.filter,
    computation: () => new Map<number, boolean>(),
  });
  protected readonly lines = computed(() => {
    const select = this.select();
    if (this.isLoading()) return [];
    const searchBy = select.searchBy() ?? [select.name()];
    return linesOf(select.groups(), this.filter(), searchBy, this.toggled());
  });

  /** The line that Enter takes: the best guess of a search, at first the choice. A server's answer isn't there yet. */
  protected readonly active = linkedSignal<string, number>({
    source: this.text,
    computation: (text) => untracked(() => this.firstActive(text)),
  });
  /** The mark is of no use to a finger. */
  protected readonly usesKeys = signal(false);
  /** The sheet doesn't shrink under the finger while a search narrows the list. */
  protected readonly keptHeight = signal(0);

  private readonly isLong = computed(() => this.lines().length > SHORT_LIST);
  private readonly window = injectVirtualizer<HTMLElement, HTMLElement>(() => ({
    scrollElement: this.list(),
    count: this.isLong() ? this.lines().length : 0,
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

  private askedAt = 0;
  private typed = { text: '', at: 0 };

  constructor() {
    const injector = inject(Injector);
    afterRenderEffect(() => {
      if (!this.isLong()) return;
      const elements = this.elements();
      untracked(() => elements.forEach((line) => this.window.measureElement(line.nativeElement)));
    });
    afterNextRender(() => {
      this.sheet.set(this.list().nativeElement.closest<HTMLElement>('.modal-content'));
      this.usesKeys.set(!!this.text() || !globalThis.matchMedia?.('(pointer: coarse)').matches);
      (this.box() ?? this.list()).nativeElement.focus({ preventScroll: true });
      // a long list has its height once its first lines are drawn
      afterNextRender(() => this.reveal('center'), { injector });
    });
  }

  protected type(text: string): void {
    const list = this.list().nativeElement;
    if (!this.keptHeight()) this.keptHeight.set(list.clientHeight);
    this.usesKeys.set(true);
    this.select().editSearch(text);
    list.scrollTop = 0;
  }

  protected toggle(group: number, expanded: boolean): void {
    this.toggled.update((toggled) => new Map(toggled).set(group, !expanded));
  }

  protected scrolled(): void {
    const { scrollHeight, clientHeight, scrollTop } = this.list().nativeElement;
    if (!scrollTop || scrollHeight - clientHeight - scrollTop > NEAR_END) return;
    if (Date.now() - this.askedAt < LOAD_MORE_PAUSE) return;
    this.askedAt = Date.now();
    this.select().loadMore.emit(this.select()._search());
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
    if (ctrlKey || metaKey) this.select().closeSelectPopup();
    else if (this.activeId() && (inList || this.usesKeys())) this.tapActive();
    else if (!inList) this.select().emitSearch();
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
    const select = this.select();
    const find = (test: (line: SelectLine) => boolean) =>
      this.lines().findIndex(
        (line) => line.group === undefined && !select.isDisabled(line.item) && test(line),
      );
    if (!text) return find((line) => line.group === undefined && select.isChosen(line.item));
    if (!this.filter()) return -1;
    const beginning = find((line) => this.begins(line, text));
    return beginning < 0 ? find(() => true) : beginning;
  }

  private begins(line: SelectLine, text: string): boolean {
    const name = line.group === undefined ? this.select().nameOf(line.item) : line.title;
    return name.toLowerCase().startsWith(text.toLowerCase());
  }
}
