import { inject, Service } from '@angular/core';
import type { Payload } from '../queue/offline-request';
import { kindOf, namesIn } from '../queue/temporary-ids';
import { IDS_LIST } from '../queue/waiting-lists';
import { isRefused, type KnownId, type Noted } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';

/** Keeps the one map from temporary ids to the server's. Screens go on using the temporary ones for long. */
@Service()
export class ServerIdsService {
  private readonly work = inject(WaitingWorkService);

  /** Stores the server's ids of records, from the reply to the request that makes them. */
  learn(owner: string, names: string[], made: Payload): Promise<void> {
    return this.add(owner, idsIn(names, made));
  }

  /** Notes that this version of a creation is about to be sent. */
  noteSending(owner: string, name: string, version: string): Promise<void> {
    return this.add(owner, [{ name, sent: version }]);
  }

  /** Notes that the first try sends this version of a creation. From then on the server may have it. */
  async noteTry(owner: string, names: string[], sent: string): Promise<void> {
    const change = (known: Noted<KnownId>[]) => {
      const isKnown = (name: string) => known.some(({ item }) => item.name === name);
      const tried = names
        .filter((name) => !isKnown(name))
        .map((name) => ({ item: { name, sent } }));
      return tried.length ? [...known, ...tried] : known;
    };
    await this.work.edit(IDS_LIST, change, owner).catch(console.error);
  }

  /**
   * Notes how a creation's first try has ended. `made`: the server's reply. After a refusal, ids that were known stay
   * so.
   */
  async endTry(owner: string, names: string[], sent: string, made: Payload): Promise<void> {
    const learned = idsIn(names, made).map((item) => ({ item: { ...item, sent } }));
    const isLearned = (name: string) => learned.some(({ item }) => item.name === name);
    const change = (known: Noted<KnownId>[]) => [
      ...known.filter(
        ({ item: { name, id } }) => !names.includes(name) || (id && !isLearned(name)),
      ),
      ...learned,
    ];
    await this.work.edit(IDS_LIST, change, owner).catch(console.error);
  }

  /** Whether the server may have got another version of the creation that makes these records. */
  async isTriedOtherwise(owner: string, names: string[], version: string): Promise<boolean> {
    const known = await this.work.read(IDS_LIST, owner).catch(() => []);
    return known.some(({ item }) => names.includes(item.name) && item.sent !== version);
  }

  /** Notes that the user has given up the creation of these records, so that they leave the caches. */
  async giveUp(owner: string, names: string[]): Promise<void> {
    const change = (known: Noted<KnownId>[]) => [
      ...known.filter(({ item }) => !names.includes(item.name)),
      ...names.map((name) => {
        const former = known.find(({ item }) => item.name === name)?.item;
        return { item: { ...former, name, isGivenUp: true } };
      }),
    ];
    if (names.length) await this.work.edit(IDS_LIST, change, owner);
  }

  /**
   * Directs all queued work on a record to another record, such as the job that was planned in place of a deleted one. Work
   * that the server has refused is sent again by itself.
   */
  async redirect(name: string, id: number): Promise<void> {
    await this.work.edit(IDS_LIST, (known) => [
      ...known.filter(({ item }) => item.name !== name),
      { item: { name, id } },
    ]);
    const { entries } = await this.work.readAll();
    for (const entry of entries) {
      if (isRefused(entry.note) && namesIn(entry).includes(name))
        await this.work.addNote(entry, { refusal: undefined, status: undefined, isClash: false });
    }
  }

  /** Forgets these records' temporary ids. Call it only when nothing on the device names them. */
  async forget(owner: string, names: string[]): Promise<void> {
    await this.work.remove(IDS_LIST, ({ item }) => names.includes(item.name), owner);
  }

  private add(owner: string, known: KnownId[]): Promise<void> {
    const receipts = known.map((id) => ({ owner, time: Date.now(), known: id }));
    return this.work.addReceipts(receipts, owner);
  }
}

/** Reads the ids of records from a reply with `client_id`, `lead_id` … A tree's is `ti_id`. */
const idsIn = (names: string[], made: Payload): KnownId[] =>
  names
    .map((name) => {
      const kind = kindOf(name);
      const lead = kind === 'estimate' && { lead: Number(made['lead_id']) };
      return { name, id: Number(made[kind === 'tree' ? 'ti_id' : `${kind}_id`]), ...lead };
    })
    .filter(({ id }) => id);
