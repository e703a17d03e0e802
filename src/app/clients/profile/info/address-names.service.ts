import { inject, Service, signal } from '@angular/core';
import { CoreService } from '../../../core/core.service';
import { ChangesService } from '../../../offline/changes.service';
import type { ClientAddress } from '../../../company/models/client.model';
import { ClientProfileService } from '../client-profile.service';

/** Debounce time in milliseconds, after the last key. */
const PAUSE = 500;

interface TypedName {
  name: string;
  timer?: ReturnType<typeof setTimeout>;
}

/**
 * Sends the names of a client's addresses while they are typed. The profile's addresses get a name only once the server
 * has it, or once it is queued.
 */
@Service()
export class AddressNamesService {
  private readonly changes = inject(ChangesService);
  private readonly profile = inject(ClientProfileService);

  /** The last name typed for each address, by the address's id, until the server has answered. */
  private readonly typed = signal<ReadonlyMap<number, TypedName>>(new Map());

  constructor() {
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        for (const { timer } of this.typed().values()) clearTimeout(timer);
        this.typed.set(new Map());
      });
  }

  /** The address's name as the user has typed it, or else the known one. */
  nameOf({ _id, name }: ClientAddress): string {
    return this.typed().get(_id!)?.name ?? name ?? '';
  }

  rename(id: number, name: string): void {
    clearTimeout(this.typed().get(id)?.timer);
    const typed: TypedName = { name };
    typed.timer = setTimeout(() => void this.send(id, typed), PAUSE);
    this.typed.update((all) => new Map(all).set(id, typed));
  }

  /** Sends typed names without waiting for the pause, because the user is leaving. */
  sendNow(): void {
    for (const [id, typed] of this.typed()) if (typed.timer) void this.send(id, typed);
  }

  private async send(id: number, typed: TypedName): Promise<void> {
    clearTimeout(typed.timer);
    typed.timer = undefined;
    let { name } = typed;
    const address = this.profile.addresses().find(({ _id }) => _id === id);
    const outcome = await this.changes.update('/leads/addresses/update', {
      body: { id, name },
      seen: { id, name: address?.name ?? '', client_id: address?.clientId },
      onTaken: (_, saved) => (name = (saved?.name ?? name) as string),
    });
    if (outcome !== 'failed') {
      this.profile.updateAddresses((all) =>
        all.map((address) => (address._id === id ? { ...address, name } : address)),
      );
    }
    // what has been typed since has its own answer
    if (this.typed().get(id) !== typed) return;
    this.typed.update((all) => new Map([...all].filter(([other]) => other !== id)));
  }
}
