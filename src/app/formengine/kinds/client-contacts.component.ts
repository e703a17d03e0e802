/*
 * Hands the submission's list of contacts to the contact editor and writes back each list that it
 * reports. A submission without a list is given an empty one, so that editor and submission start
 * from the same array.
 */
import { Component, computed, effect, OnInit, viewChild } from '@angular/core';
import {
  ClientContactPickerComponent,
  ContactEntry,
} from '../controls/contacts/client-contact-picker.component';
import { ControlKind } from './control-kind';

/** The contacts of a new client, who is the setting `client`. */
@Component({
  selector: 'form-client-contacts',
  imports: [ClientContactPickerComponent],
  template: `
    <app-client-contact-picker
      [id]="'formClientContactPicker_' + key()"
      [clientName]="clientName()"
      [contacts]="contacts()"
      (contactsChange)="write($event)"
    />
    @if (faultText(); as fault) {
      <span class="fault" role="alert">{{ fault }}</span>
    }
  `,
})
export class ClientContactsField extends ControlKind implements OnInit {
  private readonly editor = viewChild.required(ClientContactPickerComponent);

  /**
   * Being computed, the empty list is made once and kept, so the array that the editor gets is the
   * one written below.
   */
  protected readonly contacts = computed(() => this.stored<ContactEntry[]>() ?? []);

  constructor() {
    super();
    // the editor puts its first contact into that list
    effect(() => this.stored() || this.write(this.contacts()));
  }

  ngOnInit(): void {
    this.component().focus = () => this.editor().focus();
  }

  /**
   * Undefined while no client is given, or one without a name.
   */
  protected clientName(): string | undefined {
    return this.setting<{ name?: string }>('client')?.name;
  }
}
