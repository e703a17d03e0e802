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
  output,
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
import { ItemDirective } from './item.directive';

/** Pixels: what a row is taken for until one has been drawn. */
const ROW_HEIGHT = 72;

/** Rows drawn beyond the view, in the direction of a scroll. */
const [FEWEST_AHEAD, MOST_AHEAD] = [8, 20];

/** How far down the lists were when their screens were left, and the heights of their rows. */
const places = new WeakMap<object, { offset: number; rows: VirtualItem[]; rowHeight: number }>();

/** With its fraction: rounded, each row that leaves above the view would shift the others, and all be painted again. */
const heightOf = (row: HTMLElement, entry?: ResizeObserverEntry) =>
  entry?.borderBoxSize[0].blockSize ?? row.getBoundingClientRect().height;

/** A list of any length that draws the rows in view, and asks for more near its end. The caller loads them. */
@Component({
  selector: 'wlist',
  imports: [IconComponent, LoadFailureComponent, NgTemplateOutlet, TranslatePipe],
  templateUrl: './list.component.html',
})
export class ListComponent<T> {
  protected readonly online = inject(NetworkService).isOnline;

  readonly items = input<readonly T[]>([]);
  readonly loading = input(false);
  /** The last load didn't come: the list offers to try again. */
  readonly failed = input(false);
  /** Says so when there is no network. */
  readonly offline = input(false);
  /** The list doesn't scroll by itself but with `parentScroll`, and asks for no more. */
  readonly noWrapper = input(false);
  readonly parentScroll = input<HTMLElement>();
  /** The list of the page "lead" asks earlier. */
  readonly page = input('');
  /** A list with fewer rows is complete. */
  readonly limit = input(20);
  /** Without it a row is known by its place. */
  readonly trackBy = input<(item: T) => string | number>();
  /**
   * What outlives the list, such as its pager's `beginning`: a user who steps back to the screen finds the place that
   * they left. Another object brings the list to its top.
   */
  readonly rememberBy = input<object>();
  /** The places of the first and the last row in view. */
  readonly seen = output<[first: number, last: number]>();
  // eslint-disable-next-line @angular-eslint/no-output-native -- the load of a picture doesn't bubble
  readonly load = output<true>();

  readonly hideListByLoader = signal(false);

  protected readonly item = contentChild(ItemDirective);
  protected readonly title = contentChild('title', { read: TemplateRef });
  /** What an empty list offers. */
  protected readonly wayOn = contentChild('wayOn', { read: TemplateRef });
  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');
  private readonly rows = viewChild.required<ElementRef<HTMLElement>>('rows');
  private readonly drawnRows = viewChildren<ElementRef<HTMLElement>>('drawnRow');

  protected readonly shown = computed(() => (this.hideListByLoader() ? [] : this.items()));
  private readonly keyAt = computed(() => {
    const [items, trackBy] = [this.shown(), this.trackBy()];
    return (index: number) => (index in items ? trackBy?.(items[index]) : undefined) ?? index;
  });
  private readonly scroller = computed(() => this.parentScroll() ?? this.box().nativeElement);
  /** The height of what scrolls above the first row. */
  private readonly margin = signal(0);

  private readonly hasSteppedBack = injectSteppedBack();
  private readonly place = computed(() => {
    const owner = this.rememberBy();
    return this.hasSteppedBack && owner ? places.get(owner) : undefined;
  });

  /** What a row is taken for: a wrong guess costs another drawing for each row that a scroll brings. */
  private rowHeight = 0;

  private ahead = FEWEST_AHEAD;
  private last = { startIndex: 0, isDown: true, end: 0 };
  /**
   * The rows to draw. The longer a scroll goes on, the more lie ahead of it: each step adds few, so that none is slow,
   * not even the one that finds another page loaded.
   */
  private readonly rowsAround = ({ startIndex, endIndex, count }: Range): number[] => {
    const moved = startIndex - this.last.startIndex;
    const isDown = moved ? moved > 0 : this.last.isDown;
    const goesOn = moved && isDown === this.last.isDown;
    if (moved) this.ahead = goesOn ? Math.min(this.ahead + 1, MOST_AHEAD) : FEWEST_AHEAD;
    const [above, below] = isDown ? [FEWEST_AHEAD, this.ahead] : [this.ahead, FEWEST_AHEAD];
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
    scrollElement: this.scroller(),
    count: this.shown().length,
    getItemKey: this.keyAt(),
    estimateSize: () => this.rowHeight || this.place()?.rowHeight || ROW_HEIGHT,
    scrollMargin: this.margin(),
    measureElement: heightOf,
    // rows that come or go above the view don't move it, except at the top, where new ones are to be seen
    anchorTo: this.scroller().scrollTop > 0 ? 'end' : 'start',
    // … and a user at the end isn't taken along to a new end
    scrollEndThreshold: -1,
    rangeExtractor: this.rowsAround,
    useAnimationFrameWithResizeObserver: true,
  }));
  protected readonly drawn = this.window.getVirtualItems;
  protected readonly above = computed(
    () => (this.drawn()[0]?.start ?? this.margin()) - this.margin(),
  );

  /** The end at which more was asked for: once, until the rows change or the user has been away from it. */
  private askedAt = '';
  private count = 0;
  private remembered?: object;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      const owner = this.rememberBy();
      const offset = this.window.scrollOffset() ?? 0;
      const { rowHeight } = this;
      if (owner) places.set(owner, { offset, rows: this.window.takeSnapshot(), rowHeight });
    });
    afterRenderEffect(() => {
      const rows = this.drawnRows();
      this.drawn();
      this.online();
      untracked(() => {
        this.measureMargin();
        this.rowHeight ||= rows.length ? heightOf(rows[0].nativeElement) : 0;
        rows.forEach((row) => this.window.measureElement(row.nativeElement));
      });
    });
    afterRenderEffect(() => {
      const range = this.window.range();
      if (range) untracked(() => this.seen.emit([range.startIndex, range.endIndex]));
    });
    afterRenderEffect(() => {
      this.returnToTop(this.rememberBy(), this.items().length);
      // the end may come into view by scrolling, by a larger window, or with rows that don't fill it
      this.window.scrollOffset();
      this.window.scrollRect();
      this.window.getTotalSize();
      this.askForMore();
    });
    if (isNative) afterNextRender(() => this.hideKeyboardOnScroll());
  }

  scrollToElement(index: number, align: 'start' | 'center' = 'center'): void {
    this.window.scrollToIndex(index, { align });
  }

  /** Only as far as it takes, and without a jump where the row has been drawn. */
  showElement(index: number): void {
    const rows = this.drawnRows().map(({ nativeElement }) => nativeElement);
    const row = rows.find(({ dataset }) => dataset['index'] === String(index));
    if (row) row.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    else this.window.scrollToIndex(index, { align: 'auto' });
  }

  private measureMargin(): void {
    const scroller = this.scroller();
    const top = (element: Element) => element.getBoundingClientRect().top;
    this.margin.set(
      Math.round(top(this.rows().nativeElement) - top(scroller) + scroller.scrollTop),
    );
  }

  /** For another list. One that isn't remembered is another when a first page takes the place of many. */
  private returnToTop(list: object | undefined, count: number): void {
    const isOther = list
      ? this.remembered && list !== this.remembered
      : count < this.count && count <= this.limit();
    if (isOther) this.box().nativeElement.scrollTop = 0;
    [this.remembered, this.count] = [list, count];
  }

  private askForMore(): void {
    const { length } = this.shown();
    const { scrollHeight, scrollTop, clientHeight } = this.box().nativeElement;
    const isNear = scrollHeight - scrollTop - clientHeight <= (this.page() === 'lead' ? 500 : 100);
    const end = `${length} ${this.keyAt()(length - 1)}`;
    if (!isNear || this.askedAt !== end) this.askedAt = '';
    if (this.loading() || this.failed() || this.noWrapper() || length < this.limit()) return;
    // a hidden list has no height, and is always at its end
    if (!isNear || !clientHeight || this.askedAt) return;
    this.askedAt = end;
    untracked(() => this.load.emit(true));
  }

  /** Only for a finger: the list also scrolls by itself while a search is typed. */
  private hideKeyboardOnScroll(): void {
    const leaveField = () =>
      document.querySelector<HTMLElement>(':is(input, textarea):focus')?.blur();
    this.box().nativeElement.addEventListener('touchmove', leaveField, { passive: true });
  }
}
