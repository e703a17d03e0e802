import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  contentChild,
  DestroyRef,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  Signal,
  signal,
  TemplateRef,
  untracked,
  viewChild,
  viewChildren,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { injectVirtualizer, Range, VirtualItem } from '@tanstack/angular-virtual';
import { NetworkService } from '../../../core/network.service';
import { isNative } from '../../../core/platform/platform';
import { injectSteppedBack } from '../../../core/stepped-back';
import { IconComponent } from '../../../core/ui/icon.component';
import { LoadFailureComponent } from '../../../core/ui/load-failure.component';
import type { Listed, Pager } from '../../../offline/lists/pager';
import { HiddenByFiltersComponent } from './hidden-by-filters.component';
import { ItemDirective } from './item.directive';

/** Estimated height of a row in pixels, until one has been drawn. */
const ROW_HEIGHT = 72;

/** Minimum number of rows of that height drawn outside the view in the direction of a scroll. */
const [FEWEST_AHEAD, MOST_AHEAD] = [8, 20];

/** Scroll positions and row heights of lists whose screens were left. */
const places = new WeakMap<object, { offset: number; rows: VirtualItem[]; rowHeight: number }>();

/**
 * Height of a row with its fraction. A rounded one would shift all rows whenever one leaves the view above, and repaint
 * them.
 */
const heightOf = (row: HTMLElement, entry?: ResizeObserverEntry) =>
  entry?.borderBoxSize[0].blockSize ?? row.getBoundingClientRect().height;

/** The members of a `RecordListService` that its list needs. */
export interface ShownRecords<T extends Listed = Listed> {
  readonly loading: Signal<boolean>;
  readonly list: Pick<Pager<T, unknown>, 'beginning' | 'failed' | 'rows' | 'seen' | 'shownFor'>;
  readonly filtersNow: Signal<object>;
  load(reset?: boolean): unknown;
  searchUnfiltered(): unknown;
}

/** A list of any length that draws only the rows in view, and emits `load` near its end. The caller loads the items. */
@Component({
  selector: 'wlist',
  imports: [
    HiddenByFiltersComponent,
    IconComponent,
    LoadFailureComponent,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './list.component.html',
})
export class ListComponent<T> {
  protected readonly online = inject(NetworkService).isOnline;

  readonly items = input<readonly T[]>([]);
  /**
   * The service whose records the list shows. It takes the place of `loading`, `failed`, `offline`, `rememberBy` and `load`,
   * and is told which rows are in view.
   */
  readonly records = input<ShownRecords>();
  readonly loading = input(false);
  /** Whether the last load failed; the list then offers to try again. */
  readonly failed = input(false);
  /** Whether to show a message when there is no network. */
  readonly offline = input(false);
  /** Name of the page. The list of "lead" loads more rows earlier than the others. */
  readonly page = input('');
  /** Number of items on a page. A list with fewer rows is complete. */
  readonly limit = input(20);
  /** Returns an item's id; the default is its `_id`. An item without an id is identified by its index. */
  readonly trackBy = input((item: T): string | number | undefined => (item as Partial<Listed>)._id);
  /**
   * An object that outlives the list, such as its pager's `beginning` or a `listPlace`. By it, a user who steps back to the screen finds
   * the old scroll position. A new object, such as one for each search text, scrolls the list to its top.
   */
  readonly rememberBy = input<object>();
  // eslint-disable-next-line @angular-eslint/no-output-native -- the load of a picture doesn't bubble
  readonly load = output<true>();

  readonly hideListByLoader = signal(false);

  protected readonly isLoading = computed(() => this.records()?.loading() ?? this.loading());
  protected readonly hasFailed = computed(() => this.records()?.list.failed() ?? this.failed());
  private readonly owner = computed(() => this.records()?.list.beginning() ?? this.rememberBy());

  protected readonly item = contentChild(ItemDirective);
  protected readonly title = contentChild('title', { read: TemplateRef });
  /** Template for what an empty list offers to do. */
  protected readonly wayOn = contentChild('wayOn', { read: TemplateRef });
  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');
  private readonly rows = viewChild.required<ElementRef<HTMLElement>>('rows');
  private readonly drawnRows = viewChildren<ElementRef<HTMLElement>>('drawnRow');

  protected readonly shown = computed(() => (this.hideListByLoader() ? [] : this.items()));
  private readonly keyAt = computed(() => {
    const [items, trackBy] = [this.shown(), this.trackBy()];
    return (index: number) => (index in items ? trackBy(items[index]) : undefined) ?? index;
  });
  private readonly scroller = computed(() => this.parentScroll() ?? this.box().nativeElement);
  /** Height in pixels of what scrolls above the first row. */
  private readonly margin = signal(0);
  protected readonly hasNotice = computed(
    () => (this.offline() || !!this.records()) && !this.online(),
  );
  /** What stood above the rows, and the first of them, when they were last drawn. */
  private before?: { hasNotice: boolean; height: number; first: string | number };

  private readonly hasSteppedBack = injectSteppedBack();
  private readonly place = computed(() => {
    const owner = this.owner();
    return this.hasSteppedBack && owner ? places.get(owner) : undefined;
  });
  /** Whether there have been rows. Those of a list to which the user returns may come after it, as from the device's storage. */
  private readonly hasBegun = linkedSignal<boolean, boolean>({
    source: () => this.shown().length > 0,
    computation: (has, before) => has || !!before?.value,
  });

  /** Expected height of a row. A wrong value causes an extra rendering for each new row. */
  private rowHeight = 0;

  private ahead = FEWEST_AHEAD;
  private last = { startIndex: 0, isDown: true, end: 0 };
  /**
   * Indexes of the rows to draw. While a scroll continues, it draws more and more rows ahead, a few at each step, so
   * that no step is slow, not even one after a new page was loaded.
   */
  private readonly rowsAround = ({ startIndex, endIndex, count }: Range): number[] => {
    const moved = startIndex - this.last.startIndex;
    const isDown = moved ? moved > 0 : this.last.isDown;
    const goesOn = moved && isDown === this.last.isDown;
    if (moved) this.ahead = goesOn ? Math.min(this.ahead + 1, MOST_AHEAD) : FEWEST_AHEAD;
    // fewer high rows reach as far, and each one that is drawn makes every frame slower
    const height = Math.min(Math.max(this.rowHeight, ROW_HEIGHT), 2 * ROW_HEIGHT);
    const [fewest, most] = [FEWEST_AHEAD, this.ahead].map((rows) =>
      Math.ceil((rows * ROW_HEIGHT) / height),
    );
    const [above, below] = isDown ? [fewest, most] : [most, fewest];
    const first = Math.max(startIndex - above, 0);
    const isNear = this.last.end > startIndex;
    const atMost = isNear ? Math.max(this.last.end + Math.max(moved, 0) + 1, endIndex + 1) : count;
    const end = Math.min(endIndex + below + 1, atMost, count);
    this.last = { startIndex, isDown, end };
    return Array.from({ length: end - first }, (_, place) => first + place);
  };

  protected readonly window = injectVirtualizer<HTMLElement, HTMLElement>(() => ({
    initialOffset: this.place()?.offset ?? 0,
    initialMeasurementsCache: this.place()?.rows ?? [],
    // an empty list can't be scrolled to its old place
    scrollElement: this.place() && !this.hasBegun() ? undefined : this.scroller(),
    count: this.shown().length,
    getItemKey: this.keyAt(),
    estimateSize: () => this.rowHeight || this.place()?.rowHeight || ROW_HEIGHT,
    scrollMargin: this.margin(),
    measureElement: heightOf,
    // rows that are added or removed above the view don't move it, except at the top, where new rows should be visible
    anchorTo: this.scroller().scrollTop > 0 ? 'end' : 'start',
    // … and the view doesn't follow the end of the list
    scrollEndThreshold: -1,
    rangeExtractor: this.rowsAround,
    useAnimationFrameWithResizeObserver: true,
  }));
  protected readonly drawn = this.window.getVirtualItems;
  protected readonly above = computed(
    () => (this.drawn()[0]?.start ?? this.margin()) - this.margin(),
  );

  /**
   * The list's end for which more items were requested. It prevents a second request until the rows change or the user
   * scrolls away.
   */
  private askedAt = '';
  private remembered?: object;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      const owner = this.owner();
      const offset = this.window.scrollOffset() ?? 0;
      const { rowHeight } = this;
      if (owner) places.set(owner, { offset, rows: this.window.takeSnapshot(), rowHeight });
    });
    afterRenderEffect(() => {
      const rows = this.drawnRows();
      this.drawn();
      this.hasNotice();
      untracked(() => {
        this.measureMargin();
        this.rowHeight ||= rows.length ? heightOf(rows[0].nativeElement) : 0;
        rows.forEach((row) => this.window.measureElement(row.nativeElement));
      });
    });
    afterRenderEffect(() => {
      const [range, list] = [this.window.range(), this.records()?.list];
      if (!range || !list) return;
      // the items may begin with records that the server doesn't have yet
      const others = Math.max(this.items().length - list.rows().length, 0);
      list.seen = [Math.max(range.startIndex - others, 0), Math.max(range.endIndex - others, 0)];
    });
    afterRenderEffect(() => {
      this.returnToTop(this.owner());
      // the end may come into view by scrolling, by a larger window, or with rows that don't fill it
      this.window.scrollOffset();
      this.window.scrollRect();
      this.window.getTotalSize();
      this.askForMore();
    });
    if (isNative) afterNextRender(() => this.hideKeyboardOnScroll());
  }

  /** Scrolls a row into view, no further than necessary, and smoothly if the row is drawn. */
  showElement(index: number): void {
    const rows = this.drawnRows().map(({ nativeElement }) => nativeElement);
    const row = rows.find(({ dataset }) => dataset['index'] === String(index));
    if (row) row.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    else this.window.scrollToIndex(index, { align: 'auto' });
  }

  private measureMargin(): void {
    const scroller = this.scroller();
    const top = (element: Element) => element.getBoundingClientRect().top;
    const height = top(this.rows().nativeElement) - top(scroller) + scroller.scrollTop;
    this.holdRows(height);
    this.margin.set(Math.round(height));
  }

  /** Keeps the rows in their place in the view when the notice comes or goes above them, as the user may just tap one. */
  private holdRows(height: number): void {
    const { before } = this;
    const [hasNotice, first] = [this.hasNotice(), this.keyAt()(0)];
    this.before = this.shown().length ? { hasNotice, height, first } : undefined;
    if (!before || before.hasNotice === hasNotice || before.first !== first) return;
    // the browser itself may have scrolled a list that has become shorter
    const offset = this.window.scrollOffset() ?? 0;
    this.scroller().scrollTop = offset + height - before.height;
  }

  /** Scrolls to the top for another list. One that has become shorter, as a row was deleted, stays where it is. */
  private returnToTop(list?: object): void {
    if (this.remembered && list !== this.remembered) this.box().nativeElement.scrollTop = 0;
    this.remembered = list;
  }

  private askForMore(): void {
    const { length } = this.shown();
    const { scrollHeight, scrollTop, clientHeight } = this.box().nativeElement;
    // rows that have just been measured get their height in the page only with the next rendering
    const growth = this.window.getTotalSize() - parseFloat(this.rows().nativeElement.style.height);
    const below = scrollHeight + growth - scrollTop - clientHeight;
    const isNear = below <= (this.page() === 'lead' ? 500 : 100);
    const end = `${length} ${this.keyAt()(length - 1)}`;
    if (!isNear || this.askedAt !== end) this.askedAt = '';
    if (this.isLoading() || this.hasFailed() || this.noWrapper() || length < this.limit()) return;
    // a hidden list has no height, and is always at its end
    if (!isNear || !clientHeight || this.askedAt) return;
    this.askedAt = end;
    untracked(() => this.loadMore());
  }

  protected loadMore(): void {
    this.load.emit(true);
    this.records()?.load();
  }

  /**
   * Hides the phone's keyboard when the user scrolls by touch. Other scrolling doesn't count, as a search scrolls the
   * list too.
   */
  private hideKeyboardOnScroll(): void {
    const leaveField = () =>
      document.querySelector<HTMLElement>(':is(input, textarea):focus')?.blur();
    this.box().nativeElement.addEventListener('touchmove', leaveField, { passive: true });
  }

  // Part of the component's interface, not used by the app's screens.

  scrollToElement(index: number, align: 'start' | 'center' = 'center'): void {
    this.window.scrollToIndex(index, { align });
  }

  /** Whether the list scrolls with `parentScroll` instead of by itself. It doesn't emit `load` then. */
  readonly noWrapper = input(false);

  readonly parentScroll = input<HTMLElement>();
}
