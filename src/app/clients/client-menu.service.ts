/*
 * Builds the entries of a client's menu and has the configuration service open them under the
 * client's name. The entries hold what they need from the client at that moment, so a click works
 * without looking the client up again. The e-mail entry can also be had alone, for use outside
 * this menu.
 */
import { inject, Service } from '@angular/core';
import { ModalService } from '../core/modal/modal.service';
import { isTemporaryId } from '../core/records';
import { MenuEntry, MenuOptions, withOptions } from '../core/ui/menu-options';
import { ConfigService } from '../company/config.service';
import type { ClientModel } from '../company/models/client.model';
import { ClientSheetService } from './client-card/client-sheet.service';
import { ClientDetailsService } from './client-details.service';

type Entry = 'clientProfile' | 'call' | 'ride' | 'sendEmail';

/** The menu of a client in a list. */
@Service()
export class ClientMenuService {
  private readonly config = inject(ConfigService);
  private readonly details = inject(ClientDetailsService);
  private readonly modal = inject(ModalService);
  private readonly sheet = inject(ClientSheetService);

  clientMenu(client: ClientModel, options: MenuOptions<Entry> = {}): void {
    this.config.openMenu(withOptions(this.entries(client), options), client.name);
  }

  private entries(client: ClientModel): MenuEntry<Entry>[] {
    const { _id } = client;
    const { phone } = contactOf(client);
    const whose = { clientId: _id };
    // The same number decides whether the call entry is hidden and what it dials, so its click
    // relies on a hidden entry not being used.
    return [
      { name: 'clientProfile', click: () => this.details.navigateToProfile(_id) },
      { name: 'call', hidden: !phone, click: () => this.sheet.call(phone!, whose) },
      { name: 'ride', click: () => this.sheet.ride(client, whose) },
      this.sendEmail(client),
    ];
  }

  sendEmail(client: ClientModel): MenuEntry<'sendEmail'> {
    const { _id } = client;
    const { email, phone } = contactOf(client);
    return {
      name: 'sendEmail',
      // the server writes the templates' texts, for a client that it knows
      hidden: !this.config.online() || isTemporaryId(_id),
      // The template ids are read at the click, but the address and number when the entry was
      // built. A missing one gives an empty list, not a list with undefined in it.
      click: () =>
        this.modal.open({
          component: 'email',
          templates: { ids: this.ownTemplates() },
          mail: {
            entityType: 'client',
            entityId: _id,
            clientId: _id,
            emails: email ? [email] : [],
            phones: phone ? [phone] : [],
          },
        }),
    };
  }

  /** Ids of the e-mail templates that the company has written itself, for no event of the system. */
  private ownTemplates(): number[] {
    const own = this.config.emailTemplates().filter(({ systemLabel }) => !systemLabel);
    return own.map(({ _id }) => _id);
  }
}

/**
 * Phone and e-mail are looked up separately and may belong to two people: a primary contact with
 * only an e-mail takes the number of the first contact.
 */
function contactOf({ contacts, primaryContact }: ClientModel) {
  const [first] = contacts ?? [];
  return {
    phone: primaryContact?.phone || first?.phone,
    email: primaryContact?.email || first?.email,
  };
}
