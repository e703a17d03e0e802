import { inject, Service } from '@angular/core';
import type { Payload } from '../offline-request';
import { kindOf } from '../temporary-ids';
import { IDS_LIST } from '../waiting-lists';
import { KEEP_TIME, KnownId, madeAt } from '../waiting-work';
import { WaitingWorkService } from '../waiting-work.service';

/** Keeps the one map from temporary ids to the server's. Screens go on using the former long after the latter are there. */
@Service()
export class ServerIdsService {
  private readonly work = inject(WaitingWorkService);

  /** From a reply with `client_id`, `lead_id` … */
  async learn(owner: string, names: string[], made: Payload): Promise<void> {
    for (const name of names) {
      const id = Number(made[`${kindOf(name)}_id`]);
      if (id) await this.change(owner, name, () => ({ id }));
    }
  }

  /** Notes that this version of a creation is about to be sent, and says whether another one ever was. */
  async isSentOtherwise(owner: string, name: string, version: string): Promise<boolean> {
    let isFirst = true;
    await this.change(owner, name, ({ sent = version }) => {
      isFirst = sent === version;
      return { sent: isFirst ? version : '' };
    });
    return !isFirst;
  }

  /** For a moment in which nothing waits that could name them. */
  async forgetOld(owner: string): Promise<void> {
    await this.work.remove(IDS_LIST, ({ note }) => madeAt(note) < Date.now() - KEEP_TIME, owner);
  }

  private change(owner: string, name: string, change: (known: KnownId) => Partial<KnownId>) {
    return this.work.edit(
      IDS_LIST,
      (own) => {
        const known = own.find(({ item }) => item.name === name)?.item ?? { name };
        const others = own.filter(({ item }) => item !== known);
        return [...others, { item: { ...known, ...change(known) } }];
      },
      owner,
    );
  }
}
