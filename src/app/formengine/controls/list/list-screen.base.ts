import { computed, Directive, effect, inject, resource, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../../core/core.service';
import { injectSteppedBack } from '../../../core/stepped-back';
import { UiService } from '../../../core/ui/ui.service';
import { refreshOnReturn } from '../../../offline/refresh-on-return.effect';
import { ConfigService } from '../../../signin/config.service';

/** The methods of a `RecordListService` that a list's screen needs. */
interface ShownList {
  load(reset: boolean): unknown;
  refresh(): unknown;
  refreshQuietly(): Promise<unknown>;
}

/**
 * Base of the screens with a list of records. It loads the first page. A user who steps back finds the list as they
 * left it, refreshed; it is also refreshed when they return to the app, when the network changes, and after queued
 * changes were sent.
 */
@Directive()
export abstract class ListScreenBase {
  protected readonly config = inject(ConfigService);

  protected readonly isShowTags = signal(false);
  protected readonly idOf = ({ _id }: { _id: number }) => _id;

  /**
   * Connects the screen to its list; call it in the constructor. `title` is the translation key of the screen's name.
   */
  protected show(records: ShownList, title: string): void {
    inject(UiService).pageTitle.set(inject(TranslateService).instant(title));
    let isKnown = injectSteppedBack();
    effect(() => {
      this.config.online();
      untracked(() => void (isKnown ? records.refresh() : records.load(true)));
      isKnown = true;
    });
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void records.refresh());
    refreshOnReturn(() => records.refreshQuietly());
  }
}

interface StoredList<T> extends ShownList {
  readonly list: { shownFor(): unknown; rows(): T[] };
  storedList(): Promise<T[]>;
}

/** Base of list screens that show cached records until the server has answered. */
@Directive()
export abstract class StoredListScreenBase<T> extends ListScreenBase {
  private service!: StoredList<T>;
  private readonly copies = resource({ loader: () => this.service.storedList() });
  /**
   * The records to show: the cached ones until the server has answered, so that a slow network doesn't block the user.
   */
  protected readonly records = computed(() => {
    const isAnswered = this.service.list.shownFor() || !this.copies.hasValue();
    return isAnswered ? this.service.list.rows() : this.copies.value()!;
  });

  protected override show(service: StoredList<T>, title: string): void {
    this.service = service;
    super.show(service, title);
  }

  /** Reloads the list after one of its records was changed. */
  refresh(): void {
    this.copies.reload();
    void this.service.refresh();
  }
}
