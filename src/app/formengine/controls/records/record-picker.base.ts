import { computed, DestroyRef, Directive, effect, inject, input, untracked } from '@angular/core';
import type { Listed, Pager } from '../../../offline/lists/pager';
import { ConfigService } from '../../../signin/config.service';
import { Picker } from '../select/picker.directive';

/** Base of the pickers whose records come from the server. Each has a search and pages of its own. */
@Directive({ host: { '[attr.title]': 'null' } })
export abstract class RecordPicker<T extends Listed> extends Picker {
  private readonly config = inject(ConfigService);

  /** By default the name of the kind of record. */
  readonly title = input<string>();
  readonly placeholder = input<string>();
  readonly requiredIcon = input(false);
  readonly clearable = input(false);

  protected abstract readonly records: { holds(record: T, search: string): boolean };
  protected abstract readonly pager: Pager<T, string>;

  private readonly isOpen = computed(() => !!this.select()?.selectShow());
  /** What stands in the search box of the open popup. */
  protected readonly typed = computed(() => (this.isOpen() ? this.select()!._search().trim() : ''));
  protected readonly isAnswered = computed(() => this.pager.shownFor() === this.typed());
  /** Each letter narrows the rows that are there at once; the server's answer then takes their place. */
  protected readonly rows = computed(() =>
    this.isAnswered()
      ? this.pager.rows()
      : this.pager.rows().filter((row) => this.records.holds(row, this.typed())),
  );
  /** It is too early to say that nothing was found. */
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
    // a search ends with its popup; what has failed is tried again with the next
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

  /** False while the screen gives the records itself. */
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
