import { computed, Directive, effect, inject, resource, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../../../core/core.service';
import { injectSteppedBack } from '../../../core/stepped-back';
import { UiService } from '../../../core/ui/ui.service';
import { refreshOnReturn } from '../../../offline/refresh-on-return.effect';
import { ConfigService } from '../../../signin/config.service';

/** What the screen asks of a `RecordListService`. */
interface ShownList {
  load(reset: boolean): unknown;
  refresh(): unknown;
  refreshQuietly(): Promise<unknown>;
}

/**
 * The screen of a list of records. It loads the first page. Who steps back to it finds the list as they left it, with what
 * has changed; so does who comes back to the app, or is there when the network comes or goes, or when waiting work was sent.
 */
@Directive()
export abstract class ListScreenBase {
  protected readonly config = inject(ConfigService);

  protected readonly isShowTags = signal(false);
  protected readonly idOf = ({ _id }: { _id: number }) => _id;

  /** Call it in the constructor. `title`: the key of the screen's name. */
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

/** The screen of a list that shows the device's copies until the server has answered. */
@Directive()
export abstract class StoredListScreenBase<T> extends ListScreenBase {
  private service!: StoredList<T>;
  private readonly copies = resource({ loader: () => this.service.storedList() });
  /** A slow network must not keep the user from what the device has. */
  protected readonly records = computed(() => {
    const isAnswered = this.service.list.shownFor() || !this.copies.hasValue();
    return isAnswered ? this.service.list.rows() : this.copies.value()!;
  });

  protected override show(service: StoredList<T>, title: string): void {
    this.service = service;
    super.show(service, title);
  }

  /** After a change to one of them. */
  refresh(): void {
    this.copies.reload();
    void this.service.refresh();
  }
}
