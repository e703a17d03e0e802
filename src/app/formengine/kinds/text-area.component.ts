/*
 * Offers two text areas, one with a length limit and one without. In the first, `type` shortens
 * the text, puts it back into the box and hands it to `edit`, which stores and reports it. The
 * second stores what is typed and calls only `onChange`, and it lets the component's `focus` reach
 * its box.
 */
import { Component, computed, OnInit, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WTextareaComponent } from '../controls/textarea/textarea.component';
import { FocusDirective } from '../focus.directive';
import { ControlKind } from './control-kind';
import { cutToLimit, serverLength } from './text-limit';
import { TypedKind } from './typed-kind';

/** Lines to type into, up to `MaxLength`. */
@Component({
  selector: 'form-text-area',
  imports: [FocusDirective, TranslatePipe, WTextareaComponent],
  template: `
    <wtextarea
      [focus]="context()"
      [id]="'formTextarea_' + (component().key ?? '')"
      [label]="label()"
      [name]="label() || 'name'"
      [placeholder]="text('Placeholder')"
      [requiredIcon]="!!component().required"
      [wClass]="fault() && '_error'"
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
      @if (fault()) {
        <span class="fault" role="alert">{{ fault() }}</span>
      }
    </wtextarea>
  `,
})
export class TextAreaField extends TypedKind {
  /**
   * Zero, from an empty setting, and NaN, from a text that isn't a number, both switch the limit
   * and its help line off.
   */
  protected readonly limit = computed(() => Number(this.text('MaxLength')));
  /**
   * Counted as the server does, so with a limit of 10 the text "ab", a line break and "cd" leaves
   * 4.
   */
  protected readonly remaining = computed(() => this.limit() - serverLength(this.value()));

  protected type(typed: string, box: WTextareaComponent): void {
    // Keeps the beginning of the text and drops what goes past the limit: with a limit of 4,
    // "abcde" becomes "abcd".
    const text = this.limit() ? cutToLimit(typed, this.limit()) : typed;
    // Set on the box directly, because a cut text may equal the stored one, and then the `[set]`
    // binding has no change to pass on.
    box.set.set(text);
    this.edit(text);
  }
}

/** Lines to type into, of which only `onChange` hears. */
@Component({
  selector: 'form-wtext',
  imports: [WTextareaComponent],
  template: `
    <wtextarea
      [id]="'formWTextarea_' + key()"
      [label]="label()"
      [placeholder]="text('Placeholder')"
      [requiredIcon]="isRequired()"
      [wClass]="isAtFault() ? '_error' : ''"
      [set]="stored()"
      (wChangeTextarea)="write($event); call('onChange', $event)"
    >
      @if (faultText()) {
        <span class="fault" role="alert">{{ faultText() }}</span>
      }
    </wtextarea>
  `,
})
export class WTextField extends ControlKind implements OnInit {
  private readonly box = viewChild.required(WTextareaComponent);

  ngOnInit(): void {
    // Looks the box up at the time of the call, since the required query has no result before the
    // view is created.
    this.component().focus = () => this.box().focus();
  }
}
