/*
 * Offers two text areas that differ in how they handle a change. The first passes each edit
 * through `type`, which shortens what was inserted if the text gets too long, and then through the
 * `edit` of its base, which stores and reports it. The second stores the text as it is and calls
 * `onChange`, without telling the form through `wChange`.
 */
import { Component, computed } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WTextareaComponent } from '../controls/textarea/wtextarea.component';
import { FaultComponent } from '../fault.component';
import { FocusDirective } from '../focus.directive';
import { ControlKind } from './control-kind';
import { fitEdit, serverLength } from './text-limit';
import { TypedKind } from './typed-kind';

/** A text area, limited by the setting `MaxLength`. */
@Component({
  selector: 'form-text-area',
  imports: [FaultComponent, FocusDirective, TranslatePipe, WTextareaComponent],
  template: `
    <wtextarea
      [focus]="context()"
      [id]="'formTextarea_' + (component().key ?? '')"
      [label]="label()"
      [name]="label() || 'name'"
      [placeholder]="text('Placeholder')"
      [requiredIcon]="!!component().required"
      [disabled]="isDisabled()"
      [wClass]="isAtFault() ? '_error' : ''"
      [set]="value()"
      (wChangeTextarea)="type($event, box)"
      (focusin)="enter()"
      (wBlur)="leave()"
      #box
    >
      @if (limit()) {
        <span class="help">
          {{ 's.maximum' | translate }} {{ limit() }} {{ 's.characters' | translate }} ({{
            remaining()
          }}
          {{ 's.remaining' | translate }})
        </span>
      }
      <app-fault [text]="fault()" />
    </wtextarea>
  `,
})
export class TextAreaField extends TypedKind {
  /**
   * An empty setting gives 0 and a text that isn't a number gives NaN. Both count as no limit, so
   * the help line is hidden too.
   */
  protected readonly limit = computed(() => Number(this.text('MaxLength')));
  /**
   * Negative if the record came with a longer text: with a limit of 4, "abcdef" gives -2.
   */
  protected readonly remaining = computed(() => this.limit() - serverLength(this.value()));

  protected type(typed: string, box: WTextareaComponent): void {
    if (!this.limit()) return this.edit(typed);
    // `value` still holds the text before this edit, which is why `edit` has to come last.
    const { text, caret } = fitEdit(
      this.value(),
      { text: typed, caret: box.caret() },
      this.limit(),
    );
    // If the cut text equals the stored one, the `[set]` binding sees no change, so the box must
    // be rewritten here. With a limit of 4, an X typed after the "a" of "abcd" is dropped, and the
    // caret returns to 1.
    if (text !== typed) box.rewrite(text, caret);
    this.edit(text);
  }
}

/** A text area whose changes are only reported to the setting `onChange`. */
@Component({
  selector: 'form-wtext',
  imports: [FaultComponent, WTextareaComponent],
  template: `
    <wtextarea
      #control
      [id]="'formWTextarea_' + key()"
      [label]="label()"
      [placeholder]="text('Placeholder')"
      [requiredIcon]="isRequired()"
      [disabled]="isDisabled()"
      [wClass]="isAtFault() ? '_error' : ''"
      [set]="stored()"
      (wChangeTextarea)="write($event); call('onChange', $event)"
    >
      <app-fault [text]="faultText()" />
    </wtextarea>
  `,
})
export class WTextField extends ControlKind {}
