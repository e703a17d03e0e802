import { Component, ElementRef, input, linkedSignal, Signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';

/** The members of a `RecordListService` that its search box needs. */
export interface SearchedList {
  readonly list: { readonly total: Signal<number> };
  /** Whether the shown records still belong to the previous search. */
  readonly isOutdated?: Signal<boolean>;
  searchAfterWhile(text: string, quietTime?: number): void;
}

/** The search box of a list's screen, with the number of records. It searches when the user pauses or presses Enter. */
@Component({
  selector: 'list-search',
  imports: [IconComponent, TranslatePipe],
  template: `
    <label class="input _search" [id]="name() + 'Search'">
      <app-icon name="search" />
      <input
        #box
        type="search"
        enterkeyhint="search"
        [attr.aria-label]="'c.search' | translate"
        [placeholder]="'c.search' | translate"
        [value]="text()"
        (input)="type(box.value)"
        (keydown.enter)="searchNow()"
      />
      @let isOutdated = records().isOutdated?.();
      @let total = records().list.total();
      @if (isOutdated || total) {
        <span class="end small num" [id]="name() + 'Total'">
          {{ isOutdated ? ('c.loading' | translate) : total }}
        </span>
      }
    </label>
  `,
})
export class ListSearchComponent {
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');

  /** Prefix of the elements' ids. */
  readonly name = input.required<string>();
  readonly records = input.required<SearchedList>();
  /** The search text in the list's filters. */
  readonly search = input<string>();

  /**
   * The last text that was searched for. When it comes back with the stored filters, it must not replace newer input.
   */
  private searched?: string;
  protected readonly text = linkedSignal<string, string>({
    source: () => this.search() ?? '',
    computation: (stored, typed) => (stored === this.searched && typed ? typed.value : stored),
  });

  /** Puts the cursor into the field, with the text selected: what is typed next takes its place. */
  focus(): void {
    this.box().nativeElement.focus();
    this.box().nativeElement.select();
  }

  protected type(text: string): void {
    this.text.set(text);
    if (text.trim() === (this.searched ?? this.search() ?? '')) return;
    this.searched = text.trim();
    this.records().searchAfterWhile(this.searched);
  }

  protected searchNow(): void {
    this.searched = this.text().trim();
    this.records().searchAfterWhile(this.searched, 0);
    // the keyboard covers what is found
    this.box().nativeElement.blur();
  }
}
