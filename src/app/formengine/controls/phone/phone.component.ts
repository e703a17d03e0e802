import { Component, computed, inject, input, linkedSignal, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ConfigService } from '../../../company/config.service';
import { InputMaskDirective } from '../input/input-mask.directive';
import { entryOf, globalMask, localMask } from './phone-entry';
import { PhoneKeysDirective } from './phone-keys.directive';
import { PhoneInput } from './phone-text';
import { PhoneViewService } from './phone-view.service';

/** Shows a phone number in the company's format, as text, button or input. The caller decides what a tap does. */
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
  /** Whether an invalid number is shown in red. */
  readonly showValidity = input(true);
  // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- "click" is the element's own event
  readonly onClick = output<void>();

  protected readonly shown = computed(() => this.phones.show(this.phone()));
  protected readonly isMarked = computed(() => this.showValidity() && this.shown().isWrong);

  /** Whether the user has edited the number. The input then stays, even if it is empty. */
  protected readonly isEdited = signal(false);
  /** Text of the input. The user's own input isn't reformatted when it is bound back. */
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
  /** The mask of the input. Foreign numbers get a general one, as the company's masks would cut them off. */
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

  // Part of the component's interface, not used by the app's screens.

  /** Id of the element around the input. */
  readonly id = input(String(Date.now()));

  readonly class_phone = input('');

  /** Whether the number is shown as given, without formatting. */
  readonly viewAsIs = input(false);

  readonly wChange = output<string>();
}
