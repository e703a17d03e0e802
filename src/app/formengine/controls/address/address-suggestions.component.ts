import {
  afterRenderEffect,
  Component,
  ElementRef,
  inject,
  input,
  output,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import type { Suggestion } from './suggestions';

/** Lists suggestions below an address that is being typed. The text field keeps the focus and handles the keys. */
@Component({
  selector: 'address-suggestions',
  imports: [IconComponent, TranslatePipe],
  template: `
    @if (suggestions().length) {
      <div
        class="suggestions"
        role="listbox"
        tabindex="-1"
        [id]="listId()"
        [attr.aria-label]="'x.suggestedAddresses' | translate"
        (mousedown)="$event.preventDefault()"
      >
        @for (suggestion of suggestions(); track suggestion.description + suggestion.place_id) {
          <button
            type="button"
            class="row"
            role="option"
            tabindex="-1"
            [id]="listId() + '_' + $index"
            [class._active]="$index === active()"
            [attr.aria-selected]="$index === active()"
            [attr.aria-label]="suggestion.description"
            (click)="suggestionSelected.emit(suggestion)"
          >
            <app-icon [name]="suggestion.result ? 'check-circle' : 'pin'" />
            <span class="row-text" id="selectSuggestion">
              <span
                ><bdi>{{ suggestion.structured_formatting.main_text }}</bdi></span
              >
              <span
                ><bdi>{{ suggestion.structured_formatting.secondary_text }}</bdi></span
              >
            </span>
          </button>
        }
      </div>
    }
  `,
  styleUrl: './address-suggestions.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class AddressSuggestionsComponent {
  readonly suggestions = input<readonly Suggestion[]>([]);
  /** Id of the list. The rows' ids are this, "_" and their index. */
  readonly listId = input.required<string>();
  /** Index of the row that was chosen with the arrow keys; -1 for none. */
  readonly active = input(-1);

  readonly suggestionSelected = output<Suggestion>();

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // the phone's keyboard may cover the list
    afterRenderEffect(() => {
      if (!this.suggestions().length) return;
      const list = host.firstElementChild;
      (list?.children[this.active()] ?? list)?.scrollIntoView?.({ block: 'nearest' });
    });
  }
}
