import {
  afterNextRender,
  Component,
  ElementRef,
  inject,
  Injector,
  input,
  OnChanges,
  output,
  signal,
  SimpleChanges,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { isEmail } from '../../../core/value-checks';
import { FaultComponent } from '../../fault.component';
import { WInputComponent } from '../input/winput.component';
import { SelectPhoneComponent } from '../phone/select-phone.component';

/** A contact of a client who is being created. */
export interface ContactEntry {
  title?: string;
  name?: string;
  phone?: string;
  email?: string;
  isPrimary?: boolean;
  phoneFormat?: 'regional' | 'international';
}

/** Of a double tap; it would add or delete one more. */
const isSecondTap = ({ detail }: MouseEvent) => detail > 1;

/** Edits the contacts of a new client. It marks what is missing or wrong; the form around it decides what follows. */
@Component({
  selector: 'app-client-contact-picker',
  imports: [FaultComponent, IconComponent, SelectPhoneComponent, TranslatePipe, WInputComponent],
  host: { class: 'contact-editor' },
  templateUrl: './client-contact-picker.component.html',
  styleUrl: './client-contact-picker.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientContactPickerComponent implements OnChanges {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly translate = inject(TranslateService);

  /** Changed in place, its entries too. An empty one gets its first contact. */
  readonly contacts = input<ContactEntry[] | null | undefined>([]);
  /** The first contact is called so, until the user names it. */
  readonly clientName = input<string | null>();
  readonly disabled = input(false);
  readonly contactsChange = output<ContactEntry[]>();

  protected readonly entries = signal<ContactEntry[]>([], { equal: () => false });
  /** Its address is still being typed: too early to say what is wrong with it. */
  protected readonly typing = signal<ContactEntry | undefined>(undefined);
  private readonly named = new WeakSet<ContactEntry>();

  ngOnChanges(changes: SimpleChanges<ClientContactPickerComponent>): void {
    const entries = changes.contacts ? (this.contacts() ?? []) : this.entries();
    if (!entries.length) entries.push({ ...this.newEntry(1), isPrimary: true });
    const [first] = entries;
    const follows = !first.name || first.name === changes.clientName?.previousValue;
    if (follows && !this.named.has(first)) first.name = this.clientName() ?? '';
    this.entries.set(entries);
  }

  /** To the first thing that is wrong or missing. */
  focus(): void {
    const boxes = [...this.host.querySelectorAll('input')];
    const open = boxes.find(
      (box) => box.ariaInvalid === 'true' || (box.ariaRequired === 'true' && !box.value),
    );
    (open ?? boxes[0]).focus();
  }

  protected edit(entry: ContactEntry, change: ContactEntry): void {
    if ('name' in change) this.named.add(entry);
    Object.assign(entry, change);
    this.report();
  }

  protected makePrimary(entry: ContactEntry): void {
    if (entry.isPrimary) return;
    for (const other of this.entries()) other.isPrimary = other === entry;
    this.report();
  }

  protected add(event: MouseEvent): void {
    if (isSecondTap(event)) return;
    const entries = this.entries();
    entries.push(this.newEntry(entries.length + 1));
    this.report();
    // its title is there already
    this.focusLater('fieldset:last-of-type input[name=contactName]');
  }

  protected remove(entry: ContactEntry, event: MouseEvent): void {
    if (isSecondTap(event)) return;
    this.entries().splice(this.entries().indexOf(entry), 1);
    this.report();
    this.focusLater(':scope > .btn');
  }

  protected hasWrongEmail({ email }: ContactEntry): boolean {
    return !!email && !isEmail(email);
  }

  private newEntry(position: number): ContactEntry {
    return { title: this.translate.instant('x.contactNumber') + position, phoneFormat: 'regional' };
  }

  private report(): void {
    this.entries.set(this.entries());
    this.contactsChange.emit(this.entries());
    // as from any input: a form around it keeps its stored copy by this
    this.host.dispatchEvent(new Event('change', { bubbles: true }));
  }

  private focusLater(selector: string): void {
    afterNextRender(() => this.host.querySelector<HTMLElement>(selector)?.focus(), {
      injector: this.injector,
    });
  }
}
