/*
 * Shows two buttons that write one shared flag, `onlyChosen`. Nothing is filtered here: the parent
 * that binds the flag has to choose the items to list.
 */
import { Component, input, model } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** Switches a popup between all items and the chosen ones. */
@Component({
  selector: 'chosen-tabs',
  imports: [TranslatePipe],
  host: { class: 'pick select-tabs' },
  template: `
    <button
      type="button"
      [class._active]="!onlyChosen()"
      [attr.aria-pressed]="!onlyChosen()"
      (click)="onlyChosen.set(false)"
    >
      {{ allLabel() }}
    </button>
    <button
      type="button"
      [class._active]="onlyChosen()"
      [attr.aria-pressed]="onlyChosen()"
      (click)="onlyChosen.set(true)"
    >
      {{ 'c.selected' | translate }} {{ count() }}
    </button>
  `,
})
export class ChosenTabsComponent {
  readonly allLabel = input.required<string>();
  readonly count = input.required<number>();
  /**
   * Tapping the tab that is already active sets an equal value, so the parent gets no change.
   */
  readonly onlyChosen = model.required<boolean>();
}
