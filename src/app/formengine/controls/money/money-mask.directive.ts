import {
  computed,
  Directive,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
} from '@angular/core';
import { Maskito } from '@maskito/core';
import { ConfigService } from '../../../company/config.service';
import { currencySign } from '../../../core/money';
import { MoneyFormat, moneyMask, readAmount, writeAmount } from './money-mask';

/** Makes an input a field for an amount in the company's currency. An empty field is null. */
@Directive({
  selector: 'input[amount]',
  host: {
    class: 'input _money',
    dir: 'ltr',
    inputmode: 'decimal',
    autocomplete: 'off',
    '[placeholder]': 'placeholder() || zero()',
    '(focus)': 'enter()',
    '(mousedown)': 'press($event)',
    '(input)': 'edit()',
    '(blur)': 'isEditing.set(false)',
  },
})
export class MoneyMaskDirective {
  private readonly currency = inject(ConfigService).currency;
  private readonly box = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;

  readonly amount = input.required<number | string | null | undefined>();
  /** Format options that differ from the company's. */
  readonly currencyMask = input<Partial<MoneyFormat>>();
  readonly placeholder = input('');
  readonly amountChange = output<number | null>();

  private readonly format = computed<MoneyFormat>(
    () => {
      const { symbol, suffix, separator } = this.currency();
      const own = this.currencyMask();
      return {
        prefix: own?.prefix ?? `${currencySign(symbol)} `,
        suffix: own?.suffix ?? suffix,
        thousands: own?.thousands ?? separator,
        isQuantity: own?.isQuantity,
        decimals: own?.decimals,
        max: own?.max,
        isSigned: own?.isSigned,
      };
    },
    { equal: (a, b) => JSON.stringify(a) === JSON.stringify(b) },
  );
  private readonly value = linkedSignal(() => {
    const amount = parseFloat(String(this.amount()));
    return Number.isFinite(amount) ? amount : null;
  });
  protected readonly isEditing = signal(false);
  protected readonly zero = computed(() => writeAmount(0, this.format()));

  constructor() {
    effect((onCleanup) => {
      const mask = new Maskito(this.box, moneyMask(this.format()));
      untracked(() => this.show());
      onCleanup(() => mask.destroy());
    });
    effect(() => {
      // the user's own input, bound back, doesn't change the text or the caret
      const isTyped = (this.value() ?? 0) === (readAmount(this.box.value, this.format()) ?? 0);
      if (!this.isEditing() || !isTyped) this.show();
    });
  }

  protected enter(): void {
    this.isEditing.set(true);
    this.show();
    this.box.select();
  }

  /**
   * Focuses the field on mouse down. WebKit would otherwise place the caret after the click, and typed digits would be
   * added to the old amount.
   */
  protected press(event: MouseEvent): void {
    if (document.activeElement === this.box) return;
    event.preventDefault();
    this.box.focus();
  }

  protected edit(): void {
    const amount = readAmount(this.box.value, this.format());
    if (amount === this.value()) return;
    this.value.set(amount);
    this.amountChange.emit(amount);
  }

  /** Writes the amount into the field; while the user edits it, without unnecessary zeros. */
  private show(): void {
    const amount = this.value();
    const isEditing = this.isEditing();
    this.box.value =
      amount === null || (isEditing && !amount)
        ? ''
        : writeAmount(amount, this.format(), isEditing && Number.isInteger(amount) ? 0 : 2);
  }
}
