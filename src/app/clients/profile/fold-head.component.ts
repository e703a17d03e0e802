import { Component, input, model, ViewEncapsulation } from '@angular/core';
import { IconComponent } from '../../core/ui/icon.component';

/** The head of a card that unfolds. Content inside it, such as a button that adds something, doesn't fold the card. */
@Component({
  selector: 'fold-head',
  imports: [IconComponent],
  template: `
    <div class="row fold-head">
      <button
        type="button"
        [id]="buttonId()"
        [attr.aria-expanded]="isOpen()"
        (click)="isOpen.set(!isOpen())"
      >
        <app-icon [name]="icon()" />
        <span class="row-text">
          <span>{{ text() }}</span>
        </span>
        <app-icon [name]="isOpen() ? 'chevron-up' : 'chevron-down'" />
      </button>
      <ng-content />
    </div>
  `,
  styleUrl: './fold-head.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class FoldHeadComponent {
  readonly icon = input.required<string>();
  readonly text = input.required<string>();
  readonly buttonId = input.required<string>();
  readonly isOpen = model.required<boolean>();
}
