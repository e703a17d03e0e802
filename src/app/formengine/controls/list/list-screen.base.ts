import {
  computed,
  Directive,
  effect,
  inject,
  resource,
  Signal,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../../core/core.service';
import { injectSteppedBack } from '../../../core/stepped-back';
import { FrameService } from '../../../core/frame.service';
import type { Listed } from '../../../offline/lists/pager';
import { refreshOnReturn } from '../../../offline/lists/refresh-on-return.effect';
import { ConfigService } from '../../../company/config.service';
import type { ShownRecords } from './list.component';

/** The members of a `RecordListService` that a list's screen needs. */
interface ScreenRecords<T extends Listed> extends ShownRecords<T> {
  readonly sought: Signal<string>;
  readonly isOutdated: Signal<boolean>;
  refresh(): unknown;
  refreshQuietly(): Promise<unknown>;
  storedList(): Promise<T[]>;
  offlineFilter(records: T[]): T[];
  holds(record: T, search: string): boolean;
}

/**
 * Base of the screens with a list of records. It loads the first page, and shows cached records until the server has
 * answered. A user who steps back finds the list as they left it, refreshed; it is also refreshed when they return to the
 * app, when the network changes, and after queued changes were sent.
 */
@Directive()
export abstract class ListScreenBase<T extends Listed> {
  protected readonly config = inject(ConfigService);

  protected readonly isShowTags = signal(false);

  private service!: ScreenRecords<T>;
  private readonly cached = resource({
    params: () => !this.service.list.shownFor() || undefined,
    loader: () => this.service.storedList(),
  });
  /**
   * The server's records, or the cached ones until it has answered, so that a slow network doesn't block the user. While
   * a search is under way, only those that its text finds are shown: a tap must not open the first of all clients.
   */
  protected readonly records = computed(() => {
    const { list, isOutdated, sought } = this.service;
    const isCached = this.cached.hasValue();
    const records = isCached ? this.service.offlineFilter(this.cached.value()) : list.rows();
    // without network there is no search box
    const isSearching = isCached ? this.config.online() : isOutdated();
    return isSearching ? records.filter((one) => this.service.holds(one, sought())) : records;
  });

  /**
   * Connects the screen to its list; call it in the constructor. `title` is the translation key of the screen's name.
   */
  protected show(service: ScreenRecords<T>, title: string): void {
    this.service = service;
    inject(FrameService).pageTitle.set(inject(TranslateService).instant(title));
    let isKnown = injectSteppedBack();
    effect(() => {
      this.config.online();
      untracked(() => void (isKnown ? service.refresh() : service.load(true)));
      isKnown = true;
    });
    inject(CoreService)
      .on('sync')
      .pipe(takeUntilDestroyed())
      .subscribe(() => void service.refresh());
    refreshOnReturn(() => service.refreshQuietly(), { whileOpen: true });
  }

  /** Reloads the list after one of its records was changed. */
  refresh(): void {
    this.cached.reload();
    void this.service.refresh();
  }
}
