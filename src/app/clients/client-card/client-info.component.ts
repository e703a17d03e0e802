import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  resource,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import type { Coordinate } from '../../core/directions.service';
import { areIdsEqual } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { PhoneComponent } from '../../formengine/controls/phone/phone.component';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { LeadService } from '../../leads/lead.service';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import { ClientService } from '../client.service';
import { ClientTypeComponent } from './client-type.component';
import { Contact, shownContact } from './shown-contact';

type Place = Partial<
  Record<'address' | 'city' | 'state' | 'zip' | 'additionalInfo', string | null>
> &
  Partial<Record<'latitude' | 'longitude', Coordinate>>;

/**
 * A card with the client of a project, and the contact for it. It folds, except for what the screen puts into it. A
 * contact that the user chooses here is saved on the lead.
 */
@Component({
  selector: 'client-info',
  imports: [
    ClientTypeComponent,
    IconComponent,
    NgTemplateOutlet,
    PhoneComponent,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
    WSelectComponent,
  ],
  templateUrl: './client-info.component.html',
  styleUrl: './client-info.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientInfoComponent {
  private readonly clients = inject(ClientService);
  private readonly leads = inject(LeadService);
  protected readonly config = inject(ConfigService);

  readonly client = input<ClientModel | null>();
  readonly isShowAllContacts = input(false);
  readonly isShowContactInfo = input(true);
  readonly isShowAddress = input(true);
  readonly projectContactId = input<number | null>();
  /** The project's contact, if the screen has it: otherwise it is looked up among the client's contacts. */
  readonly projectContact = input<Contact | null>();
  /** Id of the lead on which a chosen contact is saved. */
  readonly leadId = input<number | null>();
  /** The project's address, shown in place of the client's own. */
  readonly leadAddress = input<Place | null>();
  readonly showLink = input(true);
  readonly disableContactChanging = input(false);

  /** Called with the new contact once the change is saved or queued, even if the card has gone by then. */
  readonly projectContactChanged = input<(id: number, contact: Contact) => void>();

  protected readonly isClientExpanded = signal(false);
  protected readonly address = computed((): Place => {
    const { name: _, ...own } = this.client() ?? {};
    return this.leadAddress() ?? own;
  });

  // ── the project's contact ──

  private readonly given = computed(() =>
    [this.leadId(), this.client()?._id, this.projectContactId(), this.projectContact()?._id].join(),
  );
  /** The contact that the user has chosen, until the screen gives another one. */
  private readonly choice = linkedSignal<string, Contact | undefined>({
    source: this.given,
    computation: () => undefined,
  });
  protected readonly isSaving = signal(false);
  protected readonly primaryContact = computed(
    () =>
      this.choice() ?? shownContact(this.client(), this.projectContact(), this.projectContactId()),
  );
  protected readonly contactId = computed(
    () =>
      this.choice()?._id ||
      this.projectContactId() ||
      (this.config.online() ? undefined : this.primaryContact()?._id),
  );
  protected readonly canChoose = computed(
    () =>
      !this.disableContactChanging() &&
      !!this.leadId() &&
      !!this.contactId() &&
      (this.client()?.contacts?.length ?? 0) > 1,
  );

  // ── the way to the client's profile ──

  private readonly path = computed(() => {
    const id = this.client()?._id;
    return id && this.showLink() ? `/estimator/client/profile/${id}` : undefined;
  });
  /** The cached client, without which their profile can't be opened offline. */
  private readonly copy = resource({
    params: () => (this.path() && !this.config.online() ? this.client()?._id : undefined),
    loader: ({ params }) => this.clients.fetch(params),
  });
  protected readonly profile = computed(() => {
    const isThere = this.config.online() || (this.copy.hasValue() && this.copy.value()?.contacts);
    return isThere ? this.path() : undefined;
  });

  protected toggle(): void {
    this.isClientExpanded.update((isExpanded) => !isExpanded);
    this.expandStateChanged.emit(this.isClientExpanded());
  }

  protected async changeContact(contact: Contact | null): Promise<void> {
    const [leadId, id] = [this.leadId(), contact?._id];
    if (!contact || !id || !leadId || areIdsEqual(id, this.contactId())) return;
    const report = this.projectContactChanged();
    const [before, formerId] = [this.choice(), this.contactId()];
    const seen = before || this.projectContactId() ? this.primaryContact() : undefined;
    this.choice.set(contact);
    this.isSaving.set(true);
    const taken = await this.leads.changeContact(leadId, contact, seen);
    // after "Cancel" too, the card shows whom a colleague has chosen meanwhile
    const now = taken ?? (await this.leads.fetch(leadId, false))?.projectContact;
    this.isSaving.set(false);
    // an editor that hears of a contact replaces the recipients, also those that the user has typed
    if (now?._id && !areIdsEqual(now._id, formerId)) report?.(now._id, now);
    if (this.choice() === contact) this.choice.set(now?._id ? now : before);
  }

  protected isPrimary({ _id }: Contact): boolean {
    return !!_id && areIdsEqual(_id, this.client()?.primaryContactId);
  }

  protected showAddress(): void {
    const { address, city, state, zip, latitude, longitude } = this.address();
    this.config.contactAddress(address, city, state, zip, latitude, longitude);
  }

  // Part of the component's interface, not used by the app's screens.

  readonly expandStateChanged = output<boolean>();
}
