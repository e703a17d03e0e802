/*
 * Sets the e-mail, phone and client contact controls side by side with fixed starting values and
 * writes what they emit to the report list at the bottom of the page. A report carries the name of
 * its control, so outputs can be told apart. Only the single mobile number is fed back: its change
 * goes into a signal that is bound to the control again, while the other inputs stay as they were
 * set here.
 */
import { Component, signal } from '@angular/core';
import { ClientContactPickerComponent } from '../app/formengine/controls/contacts/client-contact-picker.component';
import { SelectEmailComponent } from '../app/formengine/controls/email/select-email.component';
import { PhoneComponent } from '../app/formengine/controls/phone/phone.component';
import { SelectPhoneComponent } from '../app/formengine/controls/phone/select-phone.component';
import { ReportsComponent } from './reports.component';

@Component({
  selector: 'bench-contacts',
  imports: [
    ClientContactPickerComponent,
    PhoneComponent,
    ReportsComponent,
    SelectEmailComponent,
    SelectPhoneComponent,
  ],
  template: `<div class="scroll-box">
    <div class="pad">
      <select-email
        [required]="true"
        [emails]="emails"
        [list]="knownEmails"
        (wChange)="reports.add('emails', $event)"
      />
      <select-phone
        label="SMS to"
        [global]="true"
        [phones]="phones"
        [list]="knownPhones"
        (wChange)="reports.add('phones', $event)"
      />
      <select-phone
        label="Mobile"
        [multiple]="false"
        [global]="true"
        [phone]="mobile()"
        (wChange)="mobile.set($event); reports.add('mobile', $event)"
      />
      <phone phone="14165550142#7" (wChange)="reports.add('phone', $event)" />
      <app-client-contact-picker
        clientName="Ostrander"
        (contactsChange)="reports.add('contacts', $event)"
      />
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class ContactsScreen {
  protected readonly emails = ['marianne@example.com'];
  protected readonly knownEmails = ['marianne@example.com', 'p.ostrander@example.com'];
  protected readonly phones = ['7055550100'];
  /**
   * The first number is the one in `phones` with a leading 1, so the two differ as strings
   * although their last ten digits agree.
   */
  protected readonly knownPhones = ['17055550100', '7055550177'];
  protected readonly mobile = signal('7055550100');
}
