import {
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertOptions, AlertService } from '../../core/alert/alert.service';
import { injectIsWanted } from '../../core/modal/open-dialog';
import { areIdsEqual, isRecord } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { isEmail } from '../../core/value-checks';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { plainPhone } from '../../formengine/controls/phone/phone-entry';
import { PhoneFormatService } from '../../formengine/controls/phone/phone-format.service';
import { SelectPhoneComponent } from '../../formengine/controls/phone/select-phone.component';
import { FaultComponent } from '../../formengine/fault.component';
import { IncompleteDirective } from '../../formengine/incomplete.directive';
import type { ClientModel } from '../../company/models/client.model';
import type { ContactModel } from '../../company/models/contact.model';
import { ClientContactsService } from './client-contacts.service';
import { keepInput } from '../../formengine/kept-input.effect';

/** Milliseconds that the server's messages stay: there may be several at once. */
const FAULT_TIME = 15_000;
/** Position of the messages: at the foot they would cover the dialog's buttons, or lie under the keyboard. */
const position = 'topCenter';

/** The dialog for a new contact of a client, or for one to change. The client's profile is updated by itself. */
@Component({
  selector: 'app-client-contact',
  imports: [
    FaultComponent,
    IconComponent,
    IncompleteDirective,
    SelectPhoneComponent,
    TranslatePipe,
    WInputComponent,
  ],
  templateUrl: './client-contact.dialog.html',
  styleUrl: './client-contact.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientContactModalComponent {
  private readonly alert = inject(AlertService);
  private readonly contacts = inject(ClientContactsService);
  private readonly isWanted = injectIsWanted();
  private readonly phones = inject(PhoneFormatService);
  private readonly translate = inject(TranslateService);

  readonly client = input.required<ClientModel>();
  /** The contact to change; undefined for a new one. */
  readonly contact = input<Partial<ContactModel>>();
  readonly close = input.required<() => void>();

  protected readonly isPrimary = computed(() =>
    areIdsEqual(this.contact()?._id, this.client().primaryContactId),
  );
  /** The contact as the form shows and sends it. */
  protected readonly entry = linkedSignal({
    source: this.contact,
    // nothing else may begin it anew: the user has typed into it
    computation: (contact): Partial<ContactModel> =>
      untracked(() => ({ ...contact, title: contact?.title || this.numbered() })),
  });
  protected readonly isSubmitting = signal(false);
  /** The kind of a restored phone number. It may be half typed, and then the number itself doesn't tell. */
  protected readonly phoneFormat = signal<string | undefined>(undefined);
  private readonly kept = keepInput({
    name: () => `contact ${this.contact()?._id ?? `of ${this.client()._id}`}`,
    values: () => ({ ...this.entry() }),
    restore: (contact) => this.restore(contact),
    seen: () => this.client().contacts?.find(({ _id }) => areIdsEqual(_id, this.contact()?._id)),
    isSending: this.isSubmitting,
  });
  /** The messages about wrong input, which are closed at the next try. */
  private readonly faults: AlertOptions[] = [];
  /** Whether the e-mail address is still being typed, so that it's too early to call it wrong. */
  protected readonly isTypingEmail = signal(false);

  protected readonly hasWrongEmail = computed(() => {
    const { email } = this.entry();
    return !!email && !isEmail(email);
  });
  protected readonly isSubmitButtonDisabled = computed(() => {
    const { title, name, email, phone } = this.entry();
    return !title?.trim() || !name?.trim() || !(email || phone);
  });

  protected setValueToContact(change: Partial<ContactModel>): void {
    this.entry.update((entry) => ({ ...entry, ...change }));
  }

  private restore(contact: Partial<ContactModel>): void {
    const { phone } = contact;
    if (phone && phone !== this.contact()?.phone)
      this.phoneFormat.set(phone.startsWith('+') ? 'international' : 'regional');
    this.setValueToContact(contact);
  }

  protected async submit(): Promise<void> {
    if (this.isSubmitting() || this.isSubmitButtonDisabled()) return;
    this.alert.destroy();
    for (const fault of this.faults.splice(0)) fault.close?.();
    const wrong = this.hasWrongEmail()
      ? 'a.enterValidEmail'
      : this.hasWrongPhone() && 'a.pleaseFillLeadPhoneField';
    if (wrong) {
      const text = this.translate.instant(wrong);
      return this.alert.warning(this.noted({ text, position }));
    }
    this.isSubmitting.set(true);
    const tellFaults = (reply: unknown) => this.tellFaults(reply);
    const { title, phone } = this.entry();
    const contact = {
      ...this.entry(),
      // the number stands in for a title only here
      title: this.contact()?._id && title === this.numbered() ? this.contact()?.title : title,
      phone: plainPhone(phone ?? ''),
    };
    const seen = this.kept.seen<ContactModel | undefined>();
    const client = {
      ...this.client(),
      contacts: this.client().contacts?.map((one) =>
        areIdsEqual(one._id, seen?._id) ? seen! : one,
      ),
    };
    const contacts = await this.contacts.save(client, contact, tellFaults, this.isWanted);
    this.isSubmitting.set(false);
    if (contacts) this.close()();
  }

  /** Whether the phone number is wrong. One that the server has given isn't checked. */
  private hasWrongPhone(): boolean {
    const { phone } = this.entry();
    if (!phone || phone === this.contact()?.phone) return false;
    return !this.phones.isValid(phone, phone.startsWith('+') ? 'international' : 'regional');
  }

  /** Shows what the server calls wrong in each field. False when its reply names nothing. */
  private tellFaults(reply: unknown): boolean {
    const faults = isRecord(reply) && isRecord(reply.data) ? Object.values(reply.data).flat() : [];
    const texts = faults.filter((fault) => typeof fault === 'string');
    for (const text of texts) {
      this.alert.error(this.noted({ text, position, timeout: FAULT_TIME }));
    }
    return texts.length > 0;
  }

  private noted(fault: AlertOptions): AlertOptions {
    this.faults.push(fault);
    return fault;
  }

  /** The default title, with the contact's number as in the list of contacts: from 1. */
  private numbered(): string {
    const { contacts = [] } = this.client();
    const place = contacts.findIndex(({ _id }) => areIdsEqual(_id, this.contact()?._id));
    const number = (place < 0 ? contacts.length : place) + 1;
    return this.translate.instant('x.contactNumber') + number;
  }
}
