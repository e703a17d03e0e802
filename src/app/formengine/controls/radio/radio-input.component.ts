import {
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  input,
  output,
  signal,
  viewChildren,
} from '@angular/core';

export interface RadioItem {
  name: string;
  value: unknown;
}

/** Maximum number of letters in radio buttons that stand side by side on a phone. */
const LETTERS_IN_A_ROW = 32;

let groups = 0;

/** A group of radio buttons, side by side if there are two to four short ones, otherwise in a column. */
@Component({
  selector: 'radio-input',
  template: `
    <div
      class="form-label"
      role="radiogroup"
      [class.is-req]="label() && required()"
      [attr.aria-label]="label() || null"
      [attr.aria-required]="required()"
      [attr.aria-invalid]="invalid()"
    >
      @if (label()) {
        <span>{{ label() }}</span>
      }
      <div class="choices" [class.pick]="isShort()" [class._error]="invalid()">
        @for (choice of choices(); track $index) {
          @let isDisabled = disabled() || disabledItems().includes(choice.value);
          <label
            [class.check]="!isShort()"
            [class._active]="choice.value === selected()"
            [class._disabled]="isDisabled"
            [attr.id]="labelIdPrefix() ? labelIdPrefix() + '_' + $index : null"
          >
            <input
              type="radio"
              [attr.id]="idPrefix() ? idPrefix() + '_' + $index : null"
              [name]="group"
              [disabled]="isDisabled"
              (change)="pick(choice)"
              #button
            />
            {{ choice.name }}
          </label>
        }
      </div>
      <ng-content />
    </div>
  `,
})
export class RadioInputComponent {
  /** The radio buttons. A text is both name and value. */
  readonly items = input<readonly (RadioItem | string)[] | null>();
  /** The chosen value. The caller must bind back what `selectedChange` emits. */
  readonly selected = input<unknown>();
  readonly label = input<string | undefined>('');
  readonly required = input(false);
  readonly invalid = input(false);
  readonly disabled = input(false);
  readonly disabledItems = input<readonly unknown[]>([]);
  /** Prefix of the buttons' ids, which end with the position. */
  readonly idPrefix = input('');
  readonly labelIdPrefix = input('');

  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the caller knows its own values
  readonly selectedChange = output<any>();

  private readonly buttons = viewChildren<ElementRef<HTMLInputElement>>('button');
  private readonly picks = signal(0);

  /**
   * Name of the radio group. It isn't derived from the label, as the browser would join two groups of the same name.
   */
  protected readonly group = `radio${++groups}`;
  protected readonly choices = computed(() =>
    (this.items() ?? []).map((item) =>
      typeof item === 'object' ? item : { name: item, value: item },
    ),
  );
  protected readonly isShort = computed(() => {
    const { length } = this.choices();
    const fits = ({ name }: RadioItem) => String(name).length * length <= LETTERS_IN_A_ROW;
    return length >= 2 && length <= 4 && this.choices().every(fits);
  });

  constructor() {
    // also after a choice that the caller didn't accept
    afterRenderEffect(() => {
      this.picks();
      const chosen = this.choices().findIndex(({ value }) => value === this.selected());
      this.buttons().forEach(({ nativeElement }, at) => (nativeElement.checked = at === chosen));
    });
  }

  focus(): void {
    const enabled = this.buttons().flatMap(({ nativeElement: one }) => (one.disabled ? [] : one));
    (enabled.find(({ checked }) => checked) ?? enabled[0])?.focus();
  }

  protected pick({ value }: RadioItem): void {
    this.picks.update((count) => count + 1);
    this.selectedChange.emit(value);
  }
}
