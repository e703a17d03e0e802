import { Component, input, linkedSignal, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { ContactModel } from '../../../company/models/contact.model';
import { Picker } from '../select/picker.directive';
import { WSelectComponent } from '../select/wselect.component';

type Contacts = readonly Partial<ContactModel>[];

/** Picks one of a client's contacts. */
@Component({
  selector: 'select-contact',
  imports: [TranslatePipe, WSelectComponent],
  template: `<wselect
    value="_id"
    returnType="object"
    templateDom="contact"
    [label]="'cl.leadContact' | translate"
    [items]="offered()"
    [set]="selected()"
    [requiredIcon]="required()"
    [disabled]="disabled()"
    [fault]="fault()"
    (modelChange)="selectedChange.emit($event)"
  />`,
})
export class SelectContactComponent extends Picker {
  readonly contacts = input<Contacts | null>();
  /** The chosen contact, or its `_id`. */
  readonly selected = input<unknown>(0);
  readonly required = input(false);
  readonly selectedChange = output<ContactModel | null>();

  /** The contacts to choose from. The previous ones stay while the screen provides no list. */
  protected readonly offered = linkedSignal<unknown, Contacts>({
    source: this.contacts,
    computation: (contacts, before) => (Array.isArray(contacts) ? contacts : (before?.value ?? [])),
  });
}
