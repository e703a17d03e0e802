import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  input,
  OnChanges,
  output,
  signal,
  SimpleChanges,
  viewChild,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { IconComponent } from '../../../core/ui/icon.component';
import { ConfigService } from '../../../company/config.service';
import { FaultComponent } from '../../fault.component';
import { InputMaskDirective } from '../input/input-mask.directive';
import { RecipientsComponent } from '../recipients/recipients.component';
import {
  entryOf,
  globalMask,
  isExitCode,
  localMask,
  PhoneEntry,
  plainPhone,
  storedEntry,
  switchEntry,
} from './phone-entry';
import { PhoneFormatService } from './phone-format.service';
import { PhoneKeysDirective } from './phone-keys.directive';
import { PhoneComponent } from './phone.component';

/** A field for one phone number or a list of them, in the company's masks or with "+" and a country code. */
@Component({
  selector: 'select-phone',
  imports: [
    FaultComponent,
    IconComponent,
    InputMaskDirective,
    NgTemplateOutlet,
    PhoneComponent,
    PhoneKeysDirective,
    RecipientsComponent,
    TranslatePipe,
  ],
  templateUrl: './select-phone.component.html',
})
export class SelectPhoneComponent implements OnChanges {
  private readonly alert = inject(AlertService);
  private readonly formatter = inject(PhoneFormatService);
  private readonly injector = inject(Injector);
  protected readonly settings = inject(ConfigService).phone;
  private readonly translate = inject(TranslateService);

  readonly multiple = input(true);
  /** The phone number, in a field for a single one. */
  readonly phone = input<string | null | undefined>('');
  /** The phone numbers, in a field for several. The list is changed in place. */
  readonly phones = input<string[]>([]);
  /** The client's numbers, to pick from. */
  readonly list = input<readonly string[]>([]);
  readonly label = input<string>();
  readonly requiredIcon = input(false);
  /** Whether the user may switch between domestic and international numbers. */
  readonly global = input(false);
  /** "regional" for a domestic number, any other text for an international one. Without it, the number decides. */
  readonly format = input<string | null>();
  readonly checkValidity = input(true);

  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the list, or the one text: the caller knows which
  readonly wChange = output<any>();
  /** Emits true when the field switches to domestic numbers, and false for international ones. */
  readonly formatChange = output<boolean>();

  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');
  private readonly line = viewChild.required(InputMaskDirective);
  private readonly recipients = viewChild.required(RecipientsComponent);

  protected readonly text = signal('');
  protected readonly isLocal = signal(true);
  protected readonly isVisited = signal(false);
  protected readonly isLeft = signal(false);
  /** The content before the last switch. Switching back at once restores it with all its digits. */
  private switchedFrom?: PhoneEntry;
  protected isModeChosen = false;

  protected readonly mask = computed(() =>
    this.isLocal() ? localMask(this.settings()) : globalMask(this.maskPrefix()),
  );
  private readonly isValid = computed(() =>
    this.formatter.isValid(this.text(), this.isLocal() ? 'regional' : 'international'),
  );
  protected readonly isWrong = computed(() => {
    const [text, isLocal] = [this.text(), this.isLocal()];
    const isChecked = this.multiple()
      ? !!text
      : this.checkValidity() && (isLocal ? this.isVisited() : !!text);
    return isChecked && !this.isValid();
  });
  /** Whether the form waits for the rest of the number. One that was typed earlier isn't marked as wrong until it is visited. */
  protected readonly isBegun = computed(
    () => !this.multiple() && this.checkValidity() && !!this.text() && !this.isValid(),
  );

  protected readonly identity = (phone: string) => this.formatter.links(plainPhone(phone)).call;
  protected readonly ids = {
    remove: 'phoneRemove',
    toggle: 'phoneToggle',
    known: 'phoneIdata',
    added: 'phoneAdded',
  };

  ngOnChanges(changes: SimpleChanges<SelectPhoneComponent>): void {
    const phone = this.phone() ?? '';
    if (changes.format) this.isLocal.set(this.startsLocal());
    // the user's own input is bound back, too
    if (!changes.phone || phone === this.text()) return;
    if (!plainPhone(phone)) return this.show({ text: '', isLocal: this.isLocal() });
    const written = this.formatter.format({ input: phone, pretifyExt: false });
    this.show(
      this.format() === 'regional'
        ? entryOf(phone, true, this.settings())
        : this.format()
          ? { text: phone, isLocal: false }
          : storedEntry(phone, written, this.settings()),
    );
  }

  focus(): void {
    this.box().nativeElement.focus();
  }

  protected type(text: string): void {
    this.switchedFrom = undefined;
    if (!text) this.comeHome();
    const isAbroad = this.global() && this.isLocal() && isExitCode(text, this.settings());
    if (isAbroad) this.change({ text: '', isLocal: false });
    else this.take(text);
  }

  protected paste(phones: string[]): void {
    const entries = phones.map((phone) => entryOf(phone, this.isLocal(), this.settings()));
    if (this.multiple() && entries.length > 1) this.add(entries.map(({ text }) => text));
    else this.change(entries[0]);
  }

  protected switchMode(): void {
    if (this.multiple()) this.addTyped();
    const entry = { text: this.text(), isLocal: this.isLocal() };
    const back = this.switchedFrom;
    this.change(back ?? switchEntry(entry, this.settings()));
    if (!back) this.switchedFrom = entry;
    if (!this.multiple()) this.focus();
  }

  protected pressEnter($event: Event): void {
    if (!this.multiple()) return this.enter.emit({ $event });
    $event.preventDefault();
    this.addTyped();
  }

  /**
   * Handles a typed character. A comma adds the number to the list; a space doesn't, as people type spaces inside
   * numbers.
   */
  protected typeSign(sign: string): void {
    if (sign === ',' && this.multiple() && !this.isLocal()) this.addTyped();
    if (sign === '+' && this.global() && this.isLocal() && !this.text()) this.switchMode();
  }

  protected leave($event: Event): void {
    this.isLeft.set(true);
    if (this.multiple()) this.addTyped();
    else this.enter.emit({ $event, isBlur: true });
  }

  protected pick(phone: string): void {
    this.add([phone]);
    if (this.list().length < 2) this.recipients().closeKnown();
  }

  private take(text: string): void {
    this.text.set(text);
    if (!this.multiple()) this.wChange.emit(text);
  }

  private addTyped(): void {
    if (!this.add([this.text()])) return;
    this.text.set('');
    this.line().show('');
    this.comeHome();
  }

  /** Adds numbers to the list, even invalid ones, which are shown in red. Returns false if one was there already. */
  private add(phones: string[]): boolean {
    const digits = phones.map((phone) => plainPhone(phone).replace('+', '')).filter(Boolean);
    if (!this.recipients().add(digits).length) return true;
    this.alert.destroy();
    this.alert.warning(this.translate.instant('a.phoneExists'));
    return false;
  }

  /** Changes the field's content, and reports it as formatted by the mask, after the next rendering. */
  private change(entry: PhoneEntry): void {
    const wasLocal = this.isLocal();
    this.show(entry);
    if (entry.isLocal !== wasLocal) this.formatChange.emit(entry.isLocal);
    afterNextRender(
      { read: () => this.take(this.box().nativeElement.value) },
      { injector: this.injector },
    );
  }

  private show({ text, isLocal }: PhoneEntry): void {
    this.switchedFrom = undefined;
    this.text.set(text);
    this.isLocal.set(isLocal);
  }

  /**
   * Returns to the initial kind of number once the field is empty, unless the user has chosen a kind with the switch.
   */
  private comeHome(): void {
    if (this.isModeChosen) return;
    const isLocal = this.global() || this.startsLocal();
    if (isLocal === this.isLocal()) return;
    this.isLocal.set(isLocal);
    this.formatChange.emit(isLocal);
  }

  private startsLocal(): boolean {
    return (this.format() || 'regional') === 'regional';
  }

  // Part of the component's interface, not used by the app's screens.

  readonly hideLabel = input(false);
  readonly placeholder = input<string>();

  /** Prefix of international numbers in the mask. */
  readonly maskPrefix = input<string | null>();

  readonly enter = output<{ $event: Event; isBlur?: true }>();
}
