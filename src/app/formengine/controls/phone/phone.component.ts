import { Component, computed, inject, input, linkedSignal, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ConfigService } from '../../../signin/config.service';
import { InputMaskDirective } from '../input/input-mask.directive';
import { entryOf, globalMask, localMask } from './phone-entry';
import { PhoneKeysDirective } from './phone-keys.directive';
import { PhoneInput } from './phone-text';
import { PhoneViewService } from './phone-view.service';

/** A phone number as the company writes it, to read, to tap or to change. It never dials: what a tap does is up to whoever shows it. */
@Component({
  selector: 'phone',
  imports: [InputMaskDirective, PhoneKeysDirective, TranslatePipe],
  host: { '[attr.id]': 'null' },
  template: `@if (!phone() && !isEdited()) {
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
    } @else if (type() === 'input') {
      <span class="input" [class]="class_phone()" [id]="id()">
        <input
          id="phoneDefault"
          class="no-input"
          type="tel"
          [attr.aria-label]="'s.phoneNumber' | translate"
          [appMask]="mask()"
          [text]="text()"
          [isLocal]="!isAbroad()"
          (textChange)="edit($event)"
          (phonesPasted)="paste($event[0])"
        />
      </span>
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
  protected readonly settings = inject(ConfigService).phone;

  readonly phone = input<PhoneInput>('');
  readonly type = input<'input' | 'text' | 'text-button'>('input');
  /** Of the box around the input. */
  readonly id = input(String(Date.now()));
  readonly class_phone = input('');
  /** As a text it stands as it came. */
  readonly viewAsIs = input(false);
  /** A number that can't be right is red. */
  readonly showValidity = input(true);
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- "click" is the element's own event
  readonly onClick = output<void>();
  readonly wChange = output<string>();

  protected readonly shown = computed(() => this.phones.show(this.phone()));
  protected readonly isMarked = computed(() => this.showValidity() && this.shown().isWrong);

  /** An input that the user has emptied stays. */
  protected readonly isEdited = signal(false);
  /** What comes back of the user's own typing stays as it is. */
  protected readonly text = linkedSignal<PhoneInput, string>({
    source: this.phone,
    computation: (phone, previous) =>
      phone === previous?.value
        ? previous!.value
        : entryOf(String(phone ?? ''), true, this.settings()).text,
  });
  protected readonly isAbroad = computed(
    () => this.text().startsWith('+') && !this.text().startsWith(this.settings().prefix || '+'),
  );
  /** The company's masks would cut a foreign number short. */
  protected readonly mask = computed(() =>
    this.isAbroad() ? globalMask() : localMask(this.settings()),
  );

  protected paste(phone: string): void {
    this.edit(entryOf(phone, true, this.settings()).text);
  }

  protected edit(text: string): void {
    this.isEdited.set(true);
    this.text.set(text);
    this.wChange.emit(text);
  }
}
