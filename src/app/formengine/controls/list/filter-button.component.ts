/*
 * Draws a button with a filter icon and an optional number; it opens nothing itself but passes
 * each click on through `tapped`, so the parent decides what follows.
 */
import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';

/** Opens the filters of a screen, and shows how many are set. */
@Component({
  selector: 'filter-button',
  imports: [IconComponent, TranslatePipe],
  template: `
    <button
      type="button"
      class="ibtn"
      aria-haspopup="dialog"
      [id]="buttonId()"
      (click)="tapped.emit()"
    >
      <app-icon name="filter" /><span class="said">{{ 'c.filters' | translate }}&ngsp;</span>
      @if (count()) {
        <b class="count">{{ count() }}</b>
      }
    </button>
  `,
})
export class FilterButtonComponent {
  readonly buttonId = input.required<string>();
  /**
   * With 0, null or undefined the template leaves the number out.
   */
  readonly count = input<number | null>();
  readonly tapped = output();
}
