import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { PhoneInput } from './phone-text';
import { PhoneViewService } from './phone-view.service';

/** A phone number as the company writes it. It never dials: what a tap does is up to whoever shows it. */
@Component({
  selector: 'phone',
  imports: [TranslatePipe],
  template: `@if (!phone()) {
      <span class="muted cut">{{ 'c.notAdded' | translate }}</span>
    } @else if (type() === 'text-button') {
      <button
        type="button"
        class="link-btn num"
        dir="ltr"
        [id]="'phoneTextBtn' + shown().text"
        [class.cl-red]="isMarked()"
        (click)="onClick.emit()"
      >
        {{ shown().text }}
      </button>
    } @else if (viewAsIs()) {
      <bdi class="num" dir="ltr" [id]="'phoneText' + phone()">{{ phone() }}</bdi>
    } @else {
      <bdi class="num" dir="ltr" [id]="'phoneView' + shown().text" [class.cl-red]="isMarked()">{{
        shown().text
      }}</bdi>
    }`,
})
export class PhoneComponent {
  private readonly phones = inject(PhoneViewService);

  readonly phone = input<PhoneInput>('');
  readonly type = input.required<'text' | 'text-button'>();
  /** As a text it stands as it came. */
  readonly viewAsIs = input(false);
  /** A number that can't be right is red. */
  readonly showValidity = input(true);
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- "click" is the element's own event
  readonly onClick = output<void>();

  protected readonly shown = computed(() => this.phones.show(this.phone()));
  protected readonly isMarked = computed(() => this.showValidity() && this.shown().isWrong);
}
