import { inject, Service } from '@angular/core';
import type { ClientAddress } from '../../../company/models/client.model';
import { ChangesService } from '../../../offline/changes.service';
import { Autosave } from '../../../offline/input/autosave.store';
import type { Payload } from '../../../offline/queue/offline-request';
import { ClientProfileService } from '../client-profile.service';

interface TypedName {
  id: number;
  name: string;
  /** The address as the user saw it before. */
  seen: Payload;
}

/**
 * Sends the names of a client's addresses while they are typed. The profile's addresses get a name only once the server
 * has it, or once it is queued.
 */
@Service()
export class AddressNamesService {
  private readonly changes = inject(ChangesService);
  private readonly profile = inject(ClientProfileService);

  readonly autosave = new Autosave<TypedName>({
    name: 'local_form_addressNames',
    pause: 500,
    keyOf: ({ id }) => String(id),
    join: ({ seen }, later) => ({ ...later, seen }),
    save: (typed, { queued }) => this.send(typed, queued),
  });

  /** The address's name as the user has typed it, or else the known one. */
  nameOf({ _id, name }: ClientAddress): string {
    const typed = this.autosave.unsaved().filter(({ value }) => value.id === _id);
    return typed.at(-1)?.value.name ?? name ?? '';
  }

  rename({ _id, name: before, clientId }: ClientAddress, name: string): void {
    const id = _id!;
    this.autosave.change({ id, name, seen: { id, name: before ?? '', client_id: clientId } });
  }

  private async send({ id, name, seen }: TypedName, onStored: () => void): Promise<void> {
    let saved = name;
    const outcome = await this.changes.update('/leads/addresses/update', {
      body: { id, name },
      seen,
      onStored,
      onTaken: (_, merged) => (saved = (merged?.name ?? name) as string),
    });
    if (outcome === 'failed') return;
    this.profile.updateAddresses((all) =>
      all.map((address) => (address._id === id ? { ...address, name: saved } : address)),
    );
  }
}
