import { computed, DestroyRef, Directive, effect, inject, input, untracked } from '@angular/core';
import type { Listed, Pager } from '../../../offline/lists/pager';
import { ConfigService } from '../../../company/config.service';
import { Picker } from '../select/picker.directive';

/** Base of the pickers for records from the server. Each has its own search and paging. */
@Directive({ host: { '[attr.title]': 'null' } })
export abstract class RecordPicker<T extends Listed> extends Picker {
  private readonly config = inject(ConfigService);

  /** Label of the picker; by default the name of the type of record. */
  readonly title = input<string>();
  readonly placeholder = input<string>();
  readonly requiredIcon = input(false);
  readonly clearable = input(false);

  protected abstract readonly records: { holds(record: T, search: string): boolean };
  protected abstract readonly pager: Pager<T, string>;

  private readonly isOpen = computed(() => !!this.select()?.selectShow());
  /** The text in the search box of the open popup. */
  protected readonly typed = computed(() => (this.isOpen() ? this.select()!._search().trim() : ''));
  protected readonly isAnswered = computed(() => this.pager.shownFor() === this.typed());
  /** The rows to show. Until the server answers a search, the loaded rows are filtered. */
  protected readonly rows = computed(() =>
    this.isAnswered()
      ? this.pager.rows()
      : this.pager.rows().filter((row) => this.records.holds(row, this.typed())),
  );
  /** Whether the server's answer is needed to know that nothing was found. */
  protected readonly isWaiting = computed(
    () => this.isPaged() && !this.rows().length && (!this.isAnswered() || this.pager.loading()),
  );

  constructor() {
    super();
    inject(DestroyRef).onDestroy(() => this.pager.clear());

    // the first page is there before the popup opens
    effect(() => {
      this.config.online();
      if (this.disabled() || !this.isPaged()) this.pager.clear();
      else untracked(() => void this.pager.start(this.typed()));
    });
    // a search ends when its popup closes; failed requests are repeated when it opens again
    effect(() => {
      const isOpen = this.isOpen();
      untracked(
        () => (isOpen ? this.pager.failed() : this.pager.query) && this.search(this.typed()),
      );
    });
    effect((onCleanup) => {
      if (!this.isOpen() || !this.pager.loading() || this.isWaiting()) return;
      this.config.selectLoadMore.set(true);
      onCleanup(() => this.config.selectLoadMore.set(false));
    });
  }

  /** Whether the records are loaded page by page; false if the screen provides them. */
  protected isPaged(): boolean {
    return true;
  }

  protected search(text: string): void {
    const { pager } = this;
    if (!this.isPaged()) return;
    if (text.trim() !== pager.query) void pager.start(text.trim());
    else if (pager.failed()) void pager.more();
  }
}
