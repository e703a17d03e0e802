/*
 * Lists earlier searches as buttons and passes the user's choice back through functions that it
 * receives as inputs. It doesn't touch the history itself: `search` and `clear` each call the
 * function they were given and then close the dialog. The counts in a row follow the order of
 * `KINDS`, and those of 0 are left out.
 */
import { Component, input, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { HistoryEntry, KINDS } from './search-results';

/** Lists the user's previous searches, with the numbers of results. */
@Component({
  selector: 'search-history',
  imports: [IconComponent, TranslatePipe],
  styleUrl: './search-history.dialog.css',
  encapsulation: ViewEncapsulation.None,
  template: `
    <h2 class="modal-head">{{ 'md.searchHistory' | translate }} ({{ items().length }})</h2>
    <div class="modal-scroll">
      @for (entry of items(); track entry.query) {
        <button type="button" class="row" (click)="search(entry.query)">
          <app-icon name="search" />
          <span class="row-text">
            <span class="cut"
              ><bdi>{{ entry.query }}</bdi></span
            >
            <span class="search-counts">
              @for (one of kinds; track one.kind) {
                @if (entry[one.kind]; as count) {
                  <span class="num" [attr.aria-label]="(one.label | translate) + ' ' + count">
                    <app-icon [name]="one.icon" />{{ count }}
                  </span>
                }
              }
              @if (!hasFound(entry)) {
                <span class="cl-red">{{ 'c.notFound' | translate }}</span>
              }
            </span>
          </span>
        </button>
      }
    </div>
    <div class="modal-footer">
      <button type="button" id="searchHistoryClear" class="btn _light" (click)="clear()">
        {{ 'c.clear' | translate }}
      </button>
      <button type="button" id="closeBtn" class="btn _light" (click)="close()()">
        {{ 'c.close' | translate }}
      </button>
    </div>
  `,
})
export class SearchHistoryModalComponent {
  /** The previous searches, newest first. */
  readonly items = input.required<HistoryEntry[]>();
  /**
   * The input is a signal that holds a function, hence the double call `doSearch()(query)`: the
   * first reads the signal, the second runs the function.
   */
  readonly doSearch = input.required<(query: string) => void>();
  readonly clearHistory = input.required<() => void>();
  /**
   * `openHistory` doesn't pass this one, so it has to come from whatever displays the dialog.
   */
  readonly close = input.required<() => void>();

  protected readonly kinds = KINDS;
  /**
   * A count of 0 is falsy: 3 leads and nothing else counts as found, five zeros don't.
   */
  protected readonly hasFound = (entry: HistoryEntry) => KINDS.some(({ kind }) => entry[kind]);

  protected search(query: string): void {
    this.doSearch()(query);
    this.close()();
  }

  protected clear(): void {
    this.clearHistory()();
    // `items` is a copy made on opening, so a dialog left open would still list the cleared
    // searches.
    this.close()();
  }
}
