/*
 * Renders a button for each entry of `buttons`, and on a click has `mark` put that entry's marker
 * around the selection of the given text area. The result is written straight into the element and
 * then emitted, because a value set from code fires no input event that the owner could listen to.
 */
import { Component, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { mark, Marker } from './markup';

/** Buttons for bold, italic and underline in a text area. A press keeps the text area's focus and selection. */
@Component({
  selector: 'fontbar',
  imports: [IconComponent, TranslatePipe],
  host: { class: 'editor-bar', '(mousedown)': '$event.preventDefault()' },
  template: `
    @for (button of buttons; track button.id) {
      <button
        type="button"
        class="ibtn"
        [id]="button.id"
        [disabled]="disabled()"
        [attr.aria-label]="'x.' + button.name | translate"
        (click)="$event.stopPropagation(); apply(button.marker)"
      >
        <app-icon [name]="button.name" />
      </button>
    }
  `,
})
export class FontbarComponent {
  readonly element = input.required<HTMLTextAreaElement>();
  readonly disabled = input(false);

  /** Emits the whole changed text. */
  readonly trigger = output<string>();

  protected readonly buttons = [
    { id: 'fontEditBold', name: 'bold', marker: '*' },
    { id: 'fontEditItalic', name: 'italic', marker: '~' },
    { id: 'fontEditUnderline', name: 'underline', marker: '_' },
  ] as const;

  protected apply(marker: Marker): void {
    const box = this.element();
    const { text, caret } = mark(box.value, box.selectionStart, box.selectionEnd, marker);
    box.value = text;
    // Setting the value moves the caret, so it is placed afterwards. With "old" selected, bold
    // gives "*old*" and caret 4, before the closing marker.
    box.setSelectionRange(caret, caret);
    box.focus();
    this.trigger.emit(text);
  }
}
