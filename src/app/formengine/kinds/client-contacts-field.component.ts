import { Component, computed, effect } from '@angular/core';
import {
  ClientContactPickerComponent,
  ContactEntry,
} from '../controls/contacts/client-contact-picker.component';
import { FaultComponent } from '../fault.component';
import { ControlKind } from './control-kind';

/** Edits the contacts of a new client, who is given by the setting `client`. */
@Component({
  selector: 'form-client-contacts',
  imports: [ClientContactPickerComponent, FaultComponent],
  template: `
    <app-client-contact-picker
      #control
      [id]="'formClientContactPicker_' + key()"
      [clientName]="clientName()"
      [contacts]="contacts()"
      [disabled]="isDisabled()"
      (contactsChange)="write($event)"
    />
    <app-fault [text]="faultText()" />
  `,
})
export class ClientContactsField extends ControlKind {
  protected readonly contacts = computed(() => this.stored<ContactEntry[]>() ?? []);

  constructor() {
    super();
    // the editor puts its first contact into that list
    effect(() => this.stored() || this.write(this.contacts()));
  }

  protected clientName(): string | undefined {
    return this.setting<{ name?: string }>('client')?.name;
  }
}
