import { inject, Service } from '@angular/core';
import type { ClientModel } from '../../company/models/client.model';
import type { Coordinate } from '../../core/directions.service';
import { FrameService } from '../../core/frame.service';
import { areIdsEqual } from '../../core/records';
import { presentAddresses } from '../../messaging/present-recipients';
import { ClientService } from '../client.service';

/** The client whom a contact sheet is about, and their project if it is the project's contact or address. */
interface Whose {
  clientId?: number | null;
  leadId?: number | null;
}

type Place = Partial<Record<'address' | 'city' | 'state' | 'zip', string | null>> &
  Partial<Record<'latitude' | 'longitude', Coordinate>>;

/**
 * Opens the contact sheet to call a client, to write to them or to drive there. The caller's list may be hours old: the
 * sheet opens at once with what the list has, and takes what a colleague has corrected since as soon as it is known.
 */
@Service()
export class ClientSheetService {
  private readonly clients = inject(ClientService);
  private readonly frame = inject(FrameService);

  call(phone: string, whose: Whose): void {
    const present = recipient('phones', phone, whose);
    void this.open(whose, (client) => this.frame.contactPhone(present(client)));
  }

  write(email: string, whose: Whose): void {
    const present = recipient('emails', email, whose);
    void this.open(whose, (client) => this.frame.contactEmail(present(client)));
  }

  ride(place: Place, whose: Whose): void {
    void this.open(whose, (client) => {
      const lead = client?.leads?.find(({ _id }) => areIdsEqual(_id, whose.leadId));
      const present = (whose.leadId ? lead : client) ?? place;
      const { address, city, state, zip, latitude, longitude } = present;
      this.frame.contactAddress(address, city, state, zip, latitude, longitude);
    });
  }

  private async open({ clientId }: Whose, show: (client?: ClientModel) => void): Promise<void> {
    show();
    if (!clientId) return;
    const { name, value } = this.frame.contact();
    this.clients.forgetDetails();
    const client = await this.clients.fetch(clientId);
    // the device's copy of the client may be older than the list
    if (!client || !this.clients.isFromServer(client)) return;
    const shown = this.frame.contact();
    if (!this.frame.showContact.value || shown.name !== name || shown.value !== value) return;
    show(client);
    const { isCopied } = shown;
    this.frame.contact.update((now) => (now.value === value ? { ...now, isCopied } : now));
  }
}

function recipient(kind: 'phones' | 'emails', given: string, { leadId }: Whose) {
  const about = leadId ? { leadId } : ({ entityType: 'client' } as const);
  return (client?: ClientModel) =>
    client ? presentAddresses(client, about, kind, [given])[0] : given;
}
