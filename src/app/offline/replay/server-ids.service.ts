import { inject, Service } from '@angular/core';
import type { Payload } from '../offline-request';
import { kindOf } from '../temporary-ids';
import { IDS_LIST } from '../waiting-lists';
import { KEEP_TIME, KnownId, madeAt, Noted } from '../waiting-work';
import { WaitingWorkService } from '../waiting-work.service';

/** Keeps the one map from temporary ids to the server's. Screens go on using the former long after the latter are there. */
@Service()
export class ServerIdsService {
  private readonly work = inject(WaitingWorkService);

  /** From the reply to a request that makes these records. */
  learn(owner: string, names: string[], made: Payload): Promise<void> {
    return this.add(owner, idsIn(names, made));
  }

  /** Notes that this version of a creation is about to be sent. */
  noteSending(owner: string, name: string, version: string): Promise<void> {
    return this.add(owner, [{ name, sent: version }]);
  }

  /** Notes that a creation leaves the device outside the replay. Until the server's word is there, it may have come. */
  async noteTry(owner: string, names: string[]): Promise<void> {
    const tried = names.map((name) => ({ item: { name, sent: '' } }));
    await this.work.edit(IDS_LIST, (own) => [...own, ...tried], owner).catch(console.error);
  }

  /** `made` is the server's yes. */
  async endTry(owner: string, names: string[], made: Payload = {}): Promise<void> {
    const known = idsIn(names, made).map((item) => ({ item: { ...item, sent: '' } }));
    const change = (own: Noted<KnownId>[]) => [
      ...own.filter(({ item }) => !names.includes(item.name)),
      ...known,
    ];
    await this.work.edit(IDS_LIST, change, owner).catch(console.error);
  }

  async isTried(owner: string, names: string[]): Promise<boolean> {
    const known = await this.work.read(IDS_LIST, owner).catch(() => []);
    return known.some(({ item }) => names.includes(item.name));
  }

  /** Nothing is going to make these records any more, so their copies leave the lists. */
  async giveUp(owner: string, names: string[]): Promise<void> {
    const change = (own: Noted<KnownId>[]) => [
      ...own.filter(({ item }) => !names.includes(item.name)),
      ...names.map((name) => {
        const known = own.find(({ item }) => item.name === name)?.item;
        return { item: { ...known, name, isGivenUp: true } };
      }),
    ];
    if (names.length) await this.work.edit(IDS_LIST, change, owner);
  }

  /** For a moment in which nothing waits that could name them. */
  async forgetOld(owner: string): Promise<void> {
    await this.work.remove(IDS_LIST, ({ note }) => madeAt(note) < Date.now() - KEEP_TIME, owner);
  }

  private add(owner: string, known: KnownId[]): Promise<void> {
    const receipts = known.map((it) => ({ owner, time: Date.now(), known: it }));
    return this.work.addReceipts(receipts, owner);
  }
}

/** From a reply with `client_id`, `lead_id` … */
const idsIn = (names: string[], made: Payload): KnownId[] =>
  names.map((name) => ({ name, id: Number(made[`${kindOf(name)}_id`]) })).filter(({ id }) => id);
