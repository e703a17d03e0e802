import { afterRenderEffect, Component, computed, ElementRef, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { FocusDirective } from '../focus.directive';
import { cutToLimit, serverLength } from './text-limit';
import { TypedKind } from './typed-kind';

/** Lines to type into; it grows with them. */
@Component({
  selector: 'form-text-area',
  imports: [FocusDirective, TranslatePipe],
  template: `
    <label class="form-label" [class.is-req]="label() && component().required">
      @if (label()) {
        <span>{{ label() }}</span>
      }
      @if (limit()) {
        <span class="help">
          {{ 's.maximum' | translate }} {{ limit() }} {{ 's.characters' | translate }} ({{
            remaining()
          }}
          {{ 's.remaining' | translate }})
        </span>
      }
      <textarea
        class="input _growing"
        rows="1"
        [class._error]="fault()"
        [focus]="context()"
        [id]="'formTextarea_' + (component().key ?? '')"
        [name]="label() || 'name'"
        [placeholder]="text('Placeholder')"
        [attr.aria-label]="label() || text('Placeholder')"
        [attr.aria-required]="component().required"
        [attr.aria-invalid]="!!fault()"
        [value]="value()"
        (input)="type(box)"
        (focus)="enter()"
        (blur)="leave()"
        #box
      ></textarea>
      @if (fault()) {
        <span class="fault" role="alert">{{ fault() }}</span>
      }
    </label>
  `,
})
export class TextAreaField extends TypedKind {
  private readonly box = viewChild.required<ElementRef<HTMLTextAreaElement>>('box');

  protected readonly limit = computed(() => Number(this.text('MaxLength')));
  protected readonly remaining = computed(() => this.limit() - serverLength(this.value()));

  constructor() {
    super();
    afterRenderEffect(() => {
      const box = this.box().nativeElement;
      box.style.height = '';
      if (!this.value()) return;
      box.style.height = `${box.scrollHeight + box.offsetHeight - box.clientHeight}px`;
    });
  }

  protected type(box: HTMLTextAreaElement): void {
    const text = this.limit() ? cutToLimit(box.value, this.limit()) : box.value;
    if (text !== box.value) box.value = text;
    this.edit(text);
  }
}
