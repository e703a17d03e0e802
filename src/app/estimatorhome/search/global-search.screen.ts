import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  Injector,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { SearchResult } from '../../../../server/estimatorhome/records';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { overRestart } from '../../core/over-restart';
import { injectSteppedBack } from '../../core/stepped-back';
import { hasAllWords } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { listPlace } from '../../formengine/controls/list/list-place';
import { ListComponent } from '../../formengine/controls/list/list.component';
import {
  ListSearchComponent,
  SearchedList,
} from '../../formengine/controls/list/list-search.component';
import { PhonePipe } from '../../formengine/controls/phone/phone.pipe';
import { AskService } from '../../offline/ask.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import {
  countText,
  HistoryEntry,
  Kind,
  KINDS,
  pathOf,
  Results,
  resultsOf,
  textsOf,
  withSearch,
} from './search-results';

const HISTORY = 'global_search';
const LAST_QUERY = 'global_search_query';
/** Minimum length of a search text, as the server finds nothing for a single character. */
const SHORTEST = 2;
/** Milliseconds without typing before the search starts. */
const PAUSE = 1000;

/** A row in the results: the heading of a type of record, or one of its results. */
interface Row {
  key: string;
  head?: { icon: string; label: string; count: string };
  result?: SearchResult;
}

/** Searches clients, leads, estimates, work orders and invoices at once. The server does the matching. */
@Component({
  selector: 'app-global-search',
  imports: [
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
    ListSearchComponent,
    PhonePipe,
    RouterLink,
    TranslatePipe,
  ],
  templateUrl: './global-search.screen.html',
  styleUrl: './global-search.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class GlobalSearchComponent {
  private readonly ask = inject(AskService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly modal = inject(ModalService);
  private readonly store = inject(DataStoreService);
  private readonly field = viewChild.required(ListSearchComponent);
  /** Whether the user comes back to what they have found, which the keyboard of a phone would cover. */
  private readonly isBack = injectSteppedBack();

  readonly query = signal('');
  private readonly queryBefore = overRestart('search', () => this.query());
  protected readonly kinds = KINDS;
  protected readonly isTooShort = computed(() => this.query().trim().length < SHORTEST);
  protected readonly hidden = signal<ReadonlySet<Kind>>(new Set());
  protected readonly isLoading = signal(false);
  protected readonly hasFailed = signal(false);
  protected readonly history = signal<HistoryEntry[]>([]);
  /** Results of the last answered search; undefined while the field is empty. */
  private readonly results = signal<Results | undefined>(undefined);
  /** The text that they answer. */
  private readonly answered = signal('');
  protected readonly hasSearched = computed(() => !!this.results());

  protected readonly rows = computed<Row[]>(() =>
    KINDS.filter(({ kind }) => !this.hidden().has(kind)).flatMap(({ kind, label, icon }) => {
      const all = this.results()?.[kind] ?? [];
      const isAnswered = this.answered() === this.query();
      const found = isAnswered ? all : all.filter((one) => hasAllWords(textsOf(one), this.query()));
      if (!found.length) return [];
      const head = { icon, label, count: countText(found.length) };
      return [
        { key: kind, head },
        ...found.map((result) => ({ key: `${kind} ${result.item_id}`, result })),
      ];
    }),
  );
  protected readonly place = computed(() => listPlace('search', this.query(), ...this.hidden()));

  protected readonly box: SearchedList = {
    list: { total: signal(0) },
    isOutdated: computed(() => this.hasSearched() && this.isLoading()),
    searchAfterWhile: (text, pause = PAUSE) => this.type(text, pause),
  };
  /** Number of results on a page; unlimited, as the server sends all at once. */
  protected readonly limit = Infinity;
  protected readonly keyOf = ({ key }: Row) => key;
  protected readonly pathOf = pathOf;

  constructor() {
    inject(FrameService).pageTitle.set(inject(TranslateService).instant('s.globalSearch'));
    this.focus();
    void this.restore();
    this.store.writtenElsewhere$.pipe(takeUntilDestroyed()).subscribe((key) => {
      if (key === HISTORY) void this.loadHistory();
    });
    // a search that had no network runs once it is there
    const { isOnline } = inject(NetworkService);
    effect(() => {
      if (isOnline()) untracked(() => this.hasFailed() && void this.load(this.query()));
    });
    this.destroyRef.onDestroy(() => {
      this.core.afterWhile(this, () => undefined, 0);
      if (this.query()) void this.store.set(LAST_QUERY, this.query());
    });
  }

  /** Repeats the search with which the user left the screen. */
  private async restore(): Promise<void> {
    const [left] = await Promise.all([this.store.get(LAST_QUERY), this.loadHistory()]);
    const query = this.queryBefore || left;
    if (!query) return;
    void this.store.remove(LAST_QUERY);
    if (this.query() || this.destroyRef.destroyed) return;
    this.type(query, 0);
    this.focus();
  }

  private focus(): void {
    if (!this.isBack) afterNextRender(() => this.field().focus(), { injector: this.injector });
  }

  private async loadHistory(): Promise<void> {
    this.history.set((await this.store.getJsonAsync<HistoryEntry[]>(HISTORY)) ?? []);
  }

  private type(text: string, pause: number): void {
    this.query.set(text);
    if (this.isTooShort()) this.results.set(undefined);
    this.isLoading.set(!this.isTooShort());
    this.hasFailed.set(false);
    this.core.afterWhile(this, () => void this.load(text), pause);
  }

  /** Searches for a text. An answer counts only if the text hasn't changed meanwhile. */
  protected async load(text: string): Promise<void> {
    if (this.isTooShort()) return;
    this.isLoading.set(true);
    this.hasFailed.set(false);
    const answer = await this.ask.post<SearchResult[]>('/search', { query: text });
    if (this.query() !== text) return;
    this.isLoading.set(false);
    if (!answer.data) {
      this.hasFailed.set(true);
      const isHere = answer.failure !== 'left' && !this.destroyRef.destroyed;
      return isHere ? this.ask.tell(answer) : undefined;
    }
    const results = resultsOf(answer.data);
    this.results.set(results);
    this.answered.set(text);
    await this.loadHistory(); // another tab may have searched too
    const history = withSearch(this.history(), text, results);
    if (history === this.history()) return;
    this.history.set(history);
    void this.store.setJson(HISTORY, history);
  }

  protected toggle(kind: Kind): void {
    this.hidden.update((hidden) => {
      const next = new Set(hidden);
      if (!next.delete(kind)) next.add(kind);
      return next;
    });
  }

  protected openHistory(): void {
    this.modal.show({
      component: 'searchHistory',
      items: [...this.history()].reverse(),
      doSearch: (query: string) => this.type(query, 0),
      clearHistory: () => {
        this.history.set([]);
        void this.store.setJson(HISTORY, []); // other tabs are notified of a write, but not of a removal
      },
    });
  }
}
