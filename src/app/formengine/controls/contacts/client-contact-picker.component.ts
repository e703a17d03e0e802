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

/** A contact of a client that is being created. */
export interface ContactEntry {
  title?: string;
  name?: string;
  phone?: string;
  email?: string;
  isPrimary?: boolean;
  phoneFormat?: 'regional' | 'international';
}

/** Whether a click is the second one of a double tap, which would add or delete another contact. */
const isSecondTap = ({ detail }: MouseEvent) => detail > 1;

/** Edits the contacts of a new client. It marks missing and wrong values; validating them is up to the form. */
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

  /** The contacts. The list and its entries are changed in place, and an empty list gets a first contact. */
  readonly contacts = input<ContactEntry[] | null | undefined>([]);
  /** The client's name, which the first contact gets until the user changes it. */
  readonly clientName = input<string | null>();
  readonly disabled = input(false);
  readonly contactsChange = output<ContactEntry[]>();

  protected readonly entries = signal<ContactEntry[]>([], { equal: () => false });
  /** The contact whose e-mail address is being typed, and isn't validated yet. */
  protected readonly typing = signal<ContactEntry | undefined>(undefined);
  private readonly named = new WeakSet<ContactEntry>();

  ngOnChanges(changes: SimpleChanges<ClientContactPickerComponent>): void {
    const entries = changes.contacts ? (this.contacts() ?? []) : this.entries();
    if (!entries.length) entries.push({ ...this.newEntry(1), isPrimary: true });
    const [first] = entries;
    const follows = !first.name || first.name === changes.clientName?.previousValue;
    if (follows && !this.named.has(first)) this.rename(first, entries);
    this.entries.set(entries);
  }

  private rename(first: ContactEntry, entries: ContactEntry[]): void {
    const [before = '', name] = [first.name, this.clientName() ?? ''];
    first.name = name;
    if (name === before) return;
    // the form has stored its values with the former name
    afterNextRender(() => this.contactsChange.emit(entries), { injector: this.injector });
  }

  /** Focuses the first field that is wrong or missing. */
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
    // the surrounding form stores its values on this event, as for any input
    this.host.dispatchEvent(new Event('change', { bubbles: true }));
  }

  private focusLater(selector: string): void {
    afterNextRender(() => this.host.querySelector<HTMLElement>(selector)?.focus(), {
      injector: this.injector,
    });
  }
}
