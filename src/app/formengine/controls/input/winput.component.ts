import { NgTemplateOutlet } from '@angular/common';
import {
  afterRenderEffect,
  Component,
  computed,
  effect,
  ElementRef,
  input,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ClickOutsideDirective } from '../../../core/ui/click-outside.directive';
import { IconComponent } from '../../../core/ui/icon.component';
import { removeSpace } from '../../../core/value-checks';
import { RadioInputComponent } from '../radio/radio-input.component';
import { DecimalCommaDirective } from './decimal-comma.directive';
import { InputMaskDirective } from './input-mask.directive';
import { capNumber, findItem, itemName, WInputType } from './input-rules';
import type { MaskOptions } from './mask-library';
import { TypedControl } from './typed-control';

/**
 * A text field, a group of radio buttons or a check box, depending on `type`. Projected content, such as a `fault`,
 * stands below it; an `ibtn` or an `end` stands inside the field.
 */
@Component({
  selector: 'winput',
  imports: [
    DecimalCommaDirective,
    IconComponent,
    InputMaskDirective,
    NgTemplateOutlet,
    RadioInputComponent,
    TranslatePipe,
  ],
  hostDirectives: [{ directive: ClickOutsideDirective, outputs: ['clickOutside'] }],
  templateUrl: './winput.component.html',
})
export class WInputComponent extends TypedControl {
  readonly type = input<WInputType>('text');
  /** The radio buttons, or the items that a typed text is matched against: texts, or records with the field `name`. */
  readonly items = input<readonly unknown[]>([]);
  /** Texts of the radio buttons, by their names. */
  readonly labels = input<Readonly<Record<string, string>>>({});
  readonly isCapitalize = input(false);
  /** With "id", an item is reported by its name. */
  readonly returnType = input<string>();
  /** Names of disabled radio buttons, in lower case. */
  readonly disabledItems = input<readonly unknown[]>([]);
  readonly readonly = input(false);
  readonly min = input<number | string | null>();
  readonly max = input<number | string | null>();
  readonly clearable = input(false);
  /** Id of the input, instead of the one derived from `name`. */
  readonly inputId = input('');
  /** Name of an icon before the text. */
  readonly icon = input('');
  readonly onBlur = input<() => void>();

  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- a text, a flag or an item: the caller knows which
  readonly wChangeInput = output<any>();
  readonly wSubmit = output<string>();
  readonly isFocused = output<boolean>();

  private readonly line = viewChild(InputMaskDirective);
  private readonly tick = viewChild<ElementRef<HTMLInputElement>>('tick');

  protected readonly idName = computed(() => removeSpace(this.name()));
  protected readonly text = computed(() => itemName(this.set(), this.name()));
  protected readonly options = computed(() =>
    this.items().map((item) => {
      const value = itemName(item, this.name());
      const name = this.isCapitalize() ? value.charAt(0).toUpperCase() + value.slice(1) : value;
      return { value, name: this.labels()[value] ?? name };
    }),
  );
  protected readonly chosen = computed(() =>
    itemName(findItem(this.items(), this.name(), this.text()), this.name()),
  );
  protected readonly disabledOptions = computed(() =>
    this.options()
      .map(({ value }) => value)
      .filter((name) => this.disabledItems().includes(name.toLowerCase())),
  );

  constructor() {
    super();
    effect(() => {
      const data = this.data();
      if (data) data.focus = () => this.focus();
    });
    // a binding wouldn't notice a value that was put back at once: a refused tick, a number beyond the cap
    afterRenderEffect(() => {
      const [tick, value] = [this.tick(), this.set()];
      if (tick) tick.nativeElement.checked = !!value;
      untracked(() => this.line()?.show(this.text()));
    });
    effect((onCleanup) => {
      const control = this.formControl();
      if (!control || !this.line()?.isIncomplete()) return;
      const incomplete = () => (this.line()?.isIncomplete() ? { inputMask: true } : null);
      untracked(() => {
        control.addValidators(incomplete);
        control.updateValueAndValidity({ emitEvent: false });
      });
      onCleanup(() => {
        control.removeValidators(incomplete);
        control.updateValueAndValidity({ emitEvent: false });
      });
    });
  }

  clearInput(): void {
    // Empty the box now: a key that arrives before the next render would be typed into the old text.
    this.line()?.show('');
    this.enter('');
  }

  protected typed(text: string): void {
    const isCapped = this.type() === 'number' && !this.formControl();
    this.set.set(text);
    this.enter(isCapped ? capNumber(text, this.max()) : text);
  }

  protected enter(value: unknown): void {
    this.take(value);
    this.onChange()?.(this.trimmed(value) as never);
    this.wChangeInput.emit(this.getReturnedItem(value));
  }

  protected pressEnter(event: Event): void {
    // this Enter only ends the composition of a word
    if (!(event as KeyboardEvent).isComposing) this.wSubmit.emit(this.text());
    // if a dialog has closed, the key would press the button that opened it, which has the focus again
    if (!this.host.isConnected) event.preventDefault();
  }

  protected markFocused(isFocused: boolean): void {
    this.isFocused.emit(isFocused);
    (isFocused ? this.onFocus() : this.onBlur())?.();
  }

  private getReturnedItem(value: unknown): unknown {
    const item = findItem(this.items(), this.name(), String(value));
    if (item === undefined) return value;
    return this.trimmed(this.returnType() === 'id' ? itemName(item, this.name()) : item);
  }

  private trimmed(value: unknown): unknown {
    return this.trim() && typeof value === 'string' ? value.trim() : value;
  }

  // Part of the component's interface, not used by the app's screens.

  readonly trim = input(false);
  readonly inputMask = input<MaskOptions | null>();

  /** An object that gets a function `focus`, with which the caller can focus the input. */
  readonly data = input<{ focus?: () => void }>();

  readonly onFocus = input<() => void>();
  readonly onChange = input<(value: never) => void>();
}
