/*
 * Turns the groups, search text and loading state of a `wselect` into the lines of its popup. The
 * search text and the choice stay in the `wselect`; only the groups opened or closed by hand are
 * remembered here.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { FrameService } from '../../../core/frame.service';
import { linesOf, type SelectLine } from './select-items';
import { SelectRowComponent } from './select-row.component';
import { SelectSheetComponent } from './select-sheet.component';
import { SelectViewComponent } from './select-view.component';
import type { WSelectComponent } from './wselect.component';

/** The popup of a `wselect`, in which the user chooses. */
@Component({
  selector: 'select-popup',
  imports: [
    IconComponent,
    NgTemplateOutlet,
    SelectRowComponent,
    SelectSheetComponent,
    SelectViewComponent,
    TranslatePipe,
  ],
  templateUrl: './select-popup.component.html',
})
export class SelectPopupComponent {
  readonly select = input.required<WSelectComponent>();

  protected readonly isLoadingMore = inject(FrameService).selectLoadMore;

  private readonly text = computed(() => this.select()._search().trim());
  /**
   * Empty if the `wselect` turns filtering off, so that its items are listed unfiltered. Grouped
   * items are filtered here even then.
   */
  protected readonly filter = computed(() =>
    this.select().disableSearchPipe() && !this.select().grouped() ? '' : this.text(),
  );
  protected readonly isLoading = computed(
    () => this.select().loading() && !this.select().grouped(),
  );
  /** Groups that the user has opened or closed, by index, since the search text last changed. */
  private readonly toggled = linkedSignal({
    source: this.filter,
    // A new map drops the user's toggles, so a new search opens each group with a match.
    computation: () => new Map<number, boolean>(),
  });
  protected readonly lines = computed(() =>
    this.isLoading() ? [] : this.linesWith(this.toggled()),
  );

  protected selectAll(): void {
    // also in groups that are closed
    const lines = this.filter() ? this.linesWith(new Map()) : undefined;
    // The empty map makes `linesOf` open all groups with matches. Headers become empty arrays,
    // which `flatMap` drops; the test is for undefined because the first group has index 0.
    this.select().selectAll(lines?.flatMap((line) => (line.group === undefined ? line.item : [])));
  }

  private linesWith(toggled: ReadonlyMap<number, boolean>): SelectLine[] {
    const select = this.select();
    return linesOf(select.groups(), this.filter(), select.searchBy() ?? [select.name()], toggled);
  }

  protected toggle(group: number, expanded: boolean): void {
    // The map is copied, as the signal wouldn't notice a change inside the same one. `expanded` is
    // the state before the tap: an open group 2 is stored as 2 → false.
    this.toggled.update((toggled) => new Map(toggled).set(group, !expanded));
  }
}
