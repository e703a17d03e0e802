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
import { injectVirtualizer, VirtualItem } from '@tanstack/angular-virtual';
import { NetworkService } from '../../../core/network.service';
import { isNative } from '../../../core/platform/platform';
import { injectSteppedBack } from '../../../core/stepped-back';
import { IconComponent } from '../../../core/ui/icon.component';
import { ItemDirective } from './item.directive';

/** Pixels: what a row is taken for until it has been drawn. */
const ROW_HEIGHT = 72;

/** How far down the lists were when their screens were left, and the heights of their rows. */
const places = new WeakMap<object, { offset: number; rows: VirtualItem[] }>();

/** A list of any length that draws the rows in view, and asks for more near its end. The caller loads them. */
@Component({
  selector: 'wlist',
  imports: [IconComponent, NgTemplateOutlet, TranslatePipe],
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
  /** What outlives the list, such as its pager. A user who steps back to the screen finds the list where he left it. */
  readonly rememberBy = input<object>();
  // eslint-disable-next-line @angular-eslint/no-output-native -- the load of a picture doesn't bubble
  readonly load = output<true>();

  readonly hideListByLoader = signal(false);

  protected readonly item = contentChild(ItemDirective);
  protected readonly title = contentChild('title', { read: TemplateRef });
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

  protected readonly window = injectVirtualizer<HTMLElement, HTMLElement>(() => ({
    initialOffset: this.place()?.offset ?? 0,
    initialMeasurementsCache: this.place()?.rows ?? [],
    scrollElement: this.scroller(),
    count: this.shown().length,
    getItemKey: this.keyAt(),
    estimateSize: () => ROW_HEIGHT,
    scrollMargin: this.margin(),
    overscan: 8,
    useAnimationFrameWithResizeObserver: true,
  }));
  protected readonly drawn = this.window.getVirtualItems;
  protected readonly above = computed(
    () => (this.drawn()[0]?.start ?? this.margin()) - this.margin(),
  );

  /** The end at which more was asked for: once, until the rows change or the user has been away from it. */
  private askedAt = '';
  private count = 0;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      const owner = this.rememberBy();
      const offset = this.window.scrollOffset() ?? 0;
      if (owner) places.set(owner, { offset, rows: this.window.takeSnapshot() });
    });
    afterRenderEffect(() => {
      const rows = this.drawnRows();
      this.drawn();
      this.online();
      untracked(() => {
        this.measureMargin();
        rows.forEach((row) => this.window.measureElement(row.nativeElement));
      });
    });
    afterRenderEffect(() => {
      this.returnToTopWhenCut(this.items().length);
      // the end may come into view by scrolling, by a larger window, or with rows that don't fill it
      this.window.scrollOffset();
      this.window.scrollRect();
      this.window.getTotalSize();
      this.askForMore();
    });
    if (isNative) afterNextRender(() => this.hideKeyboardOnScroll());
  }

  scrollToElement(index: number): void {
    this.window.scrollToIndex(index, { align: 'center' });
  }

  private measureMargin(): void {
    const scroller = this.scroller();
    const top = (element: Element) => element.getBoundingClientRect().top;
    this.margin.set(
      Math.round(top(this.rows().nativeElement) - top(scroller) + scroller.scrollTop),
    );
  }

  /** A first page in the place of many: the user would find himself at its end. */
  private returnToTopWhenCut(count: number): void {
    if (count < this.count && count <= this.limit()) this.box().nativeElement.scrollTop = 0;
    this.count = count;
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
