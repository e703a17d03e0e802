/*
 * Works out what a client's data tab shows from the open profile's client and addresses. Deleting
 * a contact or an address first puts its key in `leaving`, which hides it while the request runs;
 * then the profile's data is brought into line. Payment cards come from a service of their own: an
 * effect asks for them as soon as `cardOwner` gives an id, and `refresh` asks again. Names typed
 * for addresses go through the autosave of the names service, which is resumed on opening and told
 * to save when the component is destroyed.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { listWhile } from '../../../core/list-while';
import { ModalService } from '../../../core/modal/modal.service';
import { areIdsEqual, isTemporaryId } from '../../../core/records';
import { questionAbout } from '../../../core/text';
import { IconComponent } from '../../../core/ui/icon.component';
import { ViewAddressComponent } from '../../../formengine/controls/address/view-address.component';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { PhoneComponent } from '../../../formengine/controls/phone/phone.component';
import { ChangesService } from '../../../offline/changes.service';
import { ConfigService } from '../../../company/config.service';
import { ClientAddress, ClientModel, tagsOfClient } from '../../../company/models/client.model';
import type { ContactModel } from '../../../company/models/contact.model';
import { cardPicture } from '../../cards/card-picture';
import { CreditCardService } from '../../cards/credit-card.service';
import { ClientTypeComponent } from '../../client-card/client-type.component';
import { ClientContactsService } from '../../contacts/client-contacts.service';
import { ProfileMenuService } from '../profile-menu.service';
import { ClientProfileService } from '../client-profile.service';
import { FoldHeadComponent } from '../fold-head.component';
import { AddressNamesService } from './address-names.service';

/** Number of an address's projects that are listed until the user asks for all. */
const SHOWN_LEADS = 8;

/** The profile's tab with the client's data, contacts, project addresses and payment cards. */
@Component({
  selector: 'client-profile-info',
  imports: [
    ClientTypeComponent,
    FoldHeadComponent,
    IconComponent,
    PhoneComponent,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './client-profile-info.component.html',
  styleUrl: './client-profile-info.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProfileInfoComponent {
  private readonly alert = inject(AlertService);
  private readonly changes = inject(ChangesService);
  private readonly clientContacts = inject(ClientContactsService);
  private readonly creditCards = inject(CreditCardService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);
  protected readonly config = inject(ConfigService);
  protected readonly menus = inject(ProfileMenuService);
  protected readonly names = inject(AddressNamesService);
  protected readonly profile = inject(ClientProfileService);

  protected readonly isShowContacts = signal(true);
  protected readonly isShowProjectAddress = signal(false);
  protected readonly isShowCreditCards = signal(false);
  /** Ids of the addresses that list all their projects. */
  protected readonly unfolded = signal<readonly unknown[]>([]);
  /** Contacts and addresses that are being deleted, such as "contact 15001": they come back if that fails. */
  private readonly leaving = signal<readonly string[]>([]);

  protected readonly client = this.profile.client;
  /**
   * The key holds the kind as well as the id, because contacts and addresses share `leaving`:
   * "contact 5" hides contact 5 but leaves address 5 in its list.
   */
  protected readonly contacts = computed(() =>
    (this.client()?.contacts ?? []).filter(({ _id }) => !this.leaving().includes(`contact ${_id}`)),
  );
  protected readonly addresses = computed(() =>
    this.profile.addresses().filter(({ _id }) => !this.leaving().includes(`address ${_id}`)),
  );
  /** The client's payment cards; undefined until they were loaded once. */
  protected readonly cards = computed(() => this.creditCards.cards()[this.client()?._id ?? 0]);
  /** The client's id while the server can be asked for their cards; otherwise 0. */
  private readonly cardOwner = computed(() => {
    const id = this.client()?._id;
    const mayAsk = this.config.creditCardProcessing() && this.config.online();
    // A missing or temporary id, no card processing, or no connection gives 0, which the effect
    // and `loadCards` both take as nothing to ask for.
    return mayAsk && id && !isTemporaryId(id) ? id : 0;
  });
  /**
   * Without a connection, the section stays if the cards were loaded before. A loaded but empty
   * list counts too, since only undefined means that nothing was loaded.
   */
  protected readonly takesCards = computed(
    () => this.config.creditCardProcessing() && (this.config.online() || !!this.cards()),
  );

  /** Name of the client's brand; empty in a company that has only one. */
  protected readonly brand = computed(() => {
    const id = this.client()?.brandId;
    // A client without a brand gives an empty name too, so the brand is looked up only with a real
    // id.
    return id && this.config.brands().length > 1 ? this.config.brand(id).name : '';
  });
  /** The client's address, without the client's name, which would be shown as that of the place. */
  protected readonly place = computed(() => ({ ...this.client(), name: '' }));
  /**
   * With `||`, an empty title falls back to the default tax just like a missing one.
   */
  protected readonly tax = computed(
    () => this.client()?.tax?.title || this.config.defaultTax()?.title,
  );
  protected readonly tags = computed(() => tagsOfClient(this.client()));

  constructor() {
    void this.names.autosave.resume();
    // The autosave waits for a pause in typing, so the last name may still be unsent when the user
    // leaves the tab.
    inject(DestroyRef).onDestroy(() => this.names.autosave.saveTyped());
    // The effect should depend on `cardOwner` alone, so the loading is untracked: signals read on
    // the way would otherwise start it again. When the connection returns, `cardOwner` goes from 0
    // to, say, 7, and the cards are loaded.
    effect(() => {
      if (this.cardOwner()) untracked(() => this.loadCards());
    });
  }

  /**
   * The two requests run side by side, and neither waits for the other or is awaited here.
   */
  protected refresh(): void {
    void this.profile.load();
    this.loadCards();
  }

  // ── contacts ──

  protected isPrimary({ _id }: Partial<ContactModel>): boolean {
    return areIdsEqual(_id, this.client()?.primaryContactId);
  }

  /** Opens the dialog for a contact; without `contact`, for a new one. */
  protected updateContact(contact?: Partial<ContactModel>): void {
    this.modal.show({ component: 'clientContact', client: this.client(), contact });
  }

  protected async deleteContact(contact: Partial<ContactModel>): Promise<void> {
    // Taken before the question is asked, so that the deletion concerns the client who was open
    // then, even if the profile changes while the user decides.
    const client = this.client()!;
    if (!(await this.isSure('a.deleteContact', contact.name))) return;
    // After a refused deletion the reload is awaited in here too, so the contact stays hidden
    // until fresh data is there.
    await listWhile(this.leaving, `contact ${contact._id}`, async () => {
      // a colleague may have changed them
      if (!(await this.clientContacts.delete(client, contact))) await this.profile.load();
    });
  }

  // ── addresses ──

  protected shownLeads({ _id, leads }: ClientAddress): ClientAddress['leads'] {
    // With 11 projects the first 8 are listed, and all 11 once the address's id is in `unfolded`.
    return this.unfolded().includes(_id) ? leads : leads.slice(0, SHOWN_LEADS);
  }

  protected hasMoreLeads({ leads }: ClientAddress): boolean {
    return leads.length > SHOWN_LEADS;
  }

  protected toggleLeads({ _id }: ClientAddress): void {
    // Makes a new array each time, because a signal doesn't notify its readers when the same array
    // is changed in place.
    this.unfolded.update((ids) =>
      ids.includes(_id) ? ids.filter((id) => id !== _id) : [...ids, _id],
    );
  }

  protected async deleteProjectAddress(address: ClientAddress): Promise<void> {
    if (!(await this.isSure('a.confirmDeletionLocation', address.street))) return;
    const id = address._id;
    // The address is taken out of the profile before its key leaves `leaving`. The other way
    // round, it would show again for a moment.
    await listWhile(this.leaving, `address ${id}`, async () => {
      const outcome = await this.changes.send('/leads/addresses/delete', { id });
      // After a failure the profile's addresses are left alone, so the address comes back when its
      // key goes. Any other outcome counts as deleted.
      if (outcome === 'failed') return;
      this.profile.updateAddresses((all) => all.filter(({ _id }) => _id !== id));
    });
  }

  protected openAddress(place: ClientModel | ClientAddress): void {
    const { city, state, zip, latitude, longitude } = place;
    // A client keeps the street in `address` and a project address keeps it in `street`. The check
    // is for the key itself, so a `street` that is present but empty is still the one used.
    const street = 'street' in place ? place.street : (place as ClientModel).address;
    this.config.contactAddress(street, city, state, zip, latitude, longitude);
  }

  // ── cards ──

  protected readonly pictureOf = cardPicture;

  private loadCards(): void {
    const id = this.cardOwner();
    if (id) void this.creditCards.load(id);
  }

  protected addCard(): void {
    this.modal.show({ component: 'addCreditCard', clientId: this.client()!._id });
  }

  protected deleteCard(cardId: number): void {
    void this.creditCards.delete(this.client()!._id, cardId);
  }

  /**
   * Gives true if the user agrees. The delete methods ask before they touch `leaving`, so a
   * refusal changes nothing on screen.
   */
  private isSure(question: string, name?: string | null): Promise<boolean> {
    this.alert.destroy();
    const text = questionAbout(this.translate.instant(question), name);
    return this.alert.confirm(text, { class: '_danger' });
  }
}
