import { inject, Service } from '@angular/core';
import type { Client, Contact } from '../../../../server/clients/records';
import type { Reply } from '../../core/http.service';
import { isRecord } from '../../core/records';
import { digest } from '../../core/digest';
import { photosIn, withPhotoPaths } from '../files/held-file';
import { HeldFilesService } from '../files/held-files.service';
import { ImageUploadSyncService } from '../files/image-upload-sync.service';
import { FormSenderService } from '../forms/form-sender.service';
import { HeldCallsService } from '../queue/held-calls.service';
import { isReplaceable } from '../queue/held-changes';
import { MergeService } from '../merge/merge.service';
import type { Read } from '../merge/shared-record';
import { ProposalsService } from '../queue/proposals.service';
import { isLibraryCopy, rowOf } from '../calls';
import { gmt, isProjectSave, OfflineRequest, Payload } from '../queue/offline-request';
import { listIn, withoutLocalFiles } from '../queue/save-body';
import { SyncEndpoints } from '../queue/sync-endpoints';
import {
  contactNames,
  isTemporaryName,
  madeBy,
  payloadOf,
  seenWithServerIds,
  withServerIds,
} from '../queue/temporary-ids';
import { Draft, Entry, HeldCall, isUsersWork, Note, Noted, ServerIds } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { completeAddedLines } from './added-work';
import { CourierService } from './courier.service';
import { carriedOut, contactIds, LaterChange, laterChanges } from './later-changes';
import { ConfirmedLead, LocalRecordsService } from './local-records.service';
import type { Step } from './order';
import { Fault, hasRefused, MARK, refusalMessage, Refused, Unanswered } from './outcome';
import type { Round } from './round';
import { ServerIdsService } from './server-ids.service';

type Request = Entry<'requests'>;

/** Entries that weren't taken, and what is noted of them. */
export type Refusals = Map<Entry, Pick<Note, 'refusal' | 'status' | 'isClash' | 'unanswered'>>;

/** Whether a call is about a contact or a tree. For one made on the device, the answer to its making brings the id. */
const isOfPart = (path: string) => rowOf(path).replaces === 'joined';

/** Fails, but without a refusal when the server has only failed to read a record: the entry is sent again then. */
function asSilence(failure: unknown): never {
  throw failure instanceof Fault ? new Unanswered(failure.message) : failure;
}

type PostReply = Reply<Payload | undefined> & { warnings?: string[] };

/** Reply of `/sync`. The names in `not_accepted` are the ids of the refused requests. */
type SyncReply = Reply<{ not_accepted?: Record<number, unknown> }>;

/**
 * Sends the entries of a step. Each is noted as sent as the very last thing: whatever ends the app before that, the step
 * is done again, and nothing in it happens twice.
 */
@Service()
export class RequestSenderService {
  private readonly courier = inject(CourierService);
  private readonly work = inject(WaitingWorkService);
  private readonly calls = inject(HeldCallsService);
  private readonly merge = inject(MergeService);
  private readonly serverIds = inject(ServerIdsService);
  private readonly localRecords = inject(LocalRecordsService);
  private readonly proposals = inject(ProposalsService);
  private readonly uploads = inject(ImageUploadSyncService);
  private readonly files = inject(HeldFilesService);
  private readonly forms = inject(FormSenderService);

  /** Sends the entry of a step. Fails as `Refused` or `Unanswered`. */
  async send({ entry, files }: Step, round: Round): Promise<void> {
    const { ids } = round;
    const { owner, mark } = entry.note;
    const { path, body: said } = withServerIds(entry, ids);
    // a project's save is merged with the paths of its files
    const body = entry.list === 'requests' ? said : await this.merged(entry, path, said, ids);
    switch (entry.list) {
      case 'uploadRequests':
        return this.uploads.send(entry, ids);
      case 'requests':
        return this.handleSingleSyncRequest(entry, files, round);
      case 'post_requests':
        await this.sendPost(entry, path, withPhotoPaths({ path, body }, files), round);
        if (path === SyncEndpoints.estimates.addWork) {
          await this.followWork(files, body);
          await completeAddedLines(this.courier, entry, await this.bodyNow(entry, ids));
        }
        await this.letGo([entry], owner);
        return this.files.drop(photosIn(entry), owner);
      case 'get_requests':
        await this.courier.get(owner, path).catch((failure) => {
          if (failure instanceof Unanswered || isUsersWork(entry)) throw failure;
        });
        break;
      case 'estimatesConfirmed':
        await this.courier.post(owner, path, { ...body, [MARK]: mark });
        break;
      case 'wo_update_status_payload_holds':
        return this.syncStatus(entry, { ...body, [MARK]: mark });
      case 'formSubmitted':
        await this.forms.send(entry, {
          ids,
          isReplay: true,
          keep: (more) => this.work.addNote(entry, more),
          post: (path, report) => this.courier.post(owner, path, report),
        });
    }
    await this.letGo([entry], owner);
  }

  /** Sends plain requests, oldest first, in one call. Resolves to the refused ones with their reasons. */
  async sendRequests(entries: Request[], ids: ServerIds): Promise<Refusals> {
    const { owner } = entries[0].note;
    const requests = entries.map((entry): OfflineRequest => {
      const { path, body } = withServerIds(entry, ids);
      // Without a mark, a change that restores an earlier one within the minute would pass for a repeat. A request that
      // was tried before it was queued keeps the mark of that try.
      const obj = { [MARK]: entry.note.mark, ...withoutLocalFiles(body) };
      return { ...entry.item, url: entry.item.url.slice(0, -entry.path.length) + path, obj };
    });
    const queue = { gmt: gmt(), requests: requests.reverse() };
    const refusals = (await this.courier.post<SyncReply>(owner, '/sync', queue)).data?.not_accepted;
    if (!refusals) throw new Unanswered();

    const isRefused = ({ item }: Request) => !Array.isArray(refusals) && item.id in refusals;
    await this.letGo(
      entries.filter((entry) => !isRefused(entry)),
      owner,
    );
    return new Map(
      entries
        .filter(isRefused)
        .map((entry) => [entry, { refusal: refusalMessage({ error: refusals[entry.item.id] }) }]),
    );
  }

  private async sendPost(
    entry: Entry<'post_requests'>,
    path: string,
    body: Payload,
    round: Round,
  ): Promise<void> {
    const { owner, mark, isTried, seen } = entry.note;
    const { doc = {} } = entry.item;
    // what happens to these next depends on whether the server may have them
    const isNoted =
      isReplaceable(entry.item) || isLibraryCopy(path) || path === SyncEndpoints.schedule.book;
    if (isNoted && !(await this.mayLeave(entry, round))) return;
    const list = seen ? body.list : doc;
    const whole = path === SyncEndpoints.estimates.addWork ? withoutLocalFiles(body) : body;
    // all versions of a new contact or tree bear the same mark
    const sent = isOfPart(path) ? { [MARK]: mark, ...whole } : { ...whole, [MARK]: mark };
    const post = async (body: Payload): Promise<PostReply> => {
      const whole = isRecord(doc) ? await this.files.bodyOf({ path, body }) : list;
      return this.courier.post<PostReply>(owner, path, whole).catch(async (failure) => {
        const renewed =
          hasRefused(failure) &&
          (await this.proposals.renew({ path, body, isTried }, mark, owner, this.readFor(owner)));
        if (renewed) return post(renewed);
        throw failure;
      });
    };
    const reply = await post(sent).catch((failure) =>
      isNoted && !isTried ? this.forgetTry(entry, failure) : Promise.reject(failure),
    );
    // the server says yes, but the crew has not been copied
    if (path === SyncEndpoints.schedule.copyTeam && reply.warnings?.length)
      throw new Refused(reply.warnings.join(' '));
    // others may name the record by the id that comes with the answer
    const names = madeBy(entry).filter(isTemporaryName);
    if (names.length) await this.serverIds.learn(owner, names, reply.data ?? {});
    if (isLibraryCopy(path) && this.courier.canSend(owner))
      this.calls.copied$.next({ mark, reply });
  }

  /** The body of a held post as the user has changed it while it was sent, under the same mark. */
  private async bodyNow({ path, body, note }: Entry, ids: ServerIds): Promise<Payload> {
    const own = await this.work.read('post_requests', note.owner);
    const now = own.find((held) => held.note.mark === note.mark);
    return withServerIds({ path, body: now ? payloadOf(now.item.doc) : body }, ids).body;
  }

  /** Directs the held photos of lines that a crew has added to these lines on the server. */
  private followWork(files: Step['files'], body: Payload): Promise<void> {
    const [{ client_id, lead_id }] = listIn(body.estimates_service);
    return this.uploads.redirect(files, body, {
      client_id,
      lead_id,
      estimate_id: body.estimate_id,
    });
  }

  /**
   * Notes that an entry leaves the device: until then it may be changed, replaced or taken back. Resolves to false when
   * that has just happened.
   */
  private async mayLeave(entry: Entry<'post_requests'>, round: Round): Promise<boolean> {
    const { list, path, note } = entry;
    const { owner, mark, isTried } = note;
    if (!isTried) await this.work.addReceipts([{ list, tried: mark, isTried: true }], owner);
    // what another tab has just done isn't known here yet
    if (!isOfPart(path) && !isLibraryCopy(path) && !round.isOutdated()) return true;
    return this.isWaiting(entry);
  }

  /** Fails. An entry that was refused at its only try has left nothing on the server: it can be changed and taken back. */
  private async forgetTry(
    { list, note: { mark, owner } }: Entry,
    failure: unknown,
  ): Promise<never> {
    if (hasRefused(failure))
      await this.work.addReceipts([{ list, tried: mark, isTried: false }], owner);
    throw failure;
  }

  /** Whether an entry still stands in its list as it is: the user may have replaced it or taken it back. */
  private async isWaiting({ list, note }: Entry): Promise<boolean> {
    const waiting: Noted<unknown>[] = await this.work.read(list, note.owner);
    return waiting.some((other) => other.note.mark === note.mark);
  }

  private async handleSingleSyncRequest(entry: Request, files: Step['files'], round: Round) {
    const { ids } = round;
    const { owner, mark, seen, isTried } = entry.note;
    const names = madeBy(entry);
    const { path, body: save } = withServerIds(entry, ids);
    const whole = withoutLocalFiles(await this.uploads.syncPreUpload(save, files, ids));
    const body = await this.merged(entry, path, whole, ids);
    const isCreation = !!names.length && !isProjectSave(path);
    const version = digest(JSON.stringify(body));
    const sentAs = round.sentAs(names[0]);
    const isChanged = isCreation && (sentAs ?? version) !== version;
    if (isCreation && sentAs !== version)
      await this.serverIds.noteSending(owner, names[0], version);
    // the next save of the project must not take this one for a colleague's
    const isFirst = (!!seen || isProjectSave(path)) && !isTried;
    if (isFirst) {
      await this.work.addReceipts([{ list: entry.list, tried: mark, isTried: true }], owner);
      // a save that has taken its place since then knows nothing of this one
      if (!(await this.isWaiting(entry))) return;
    }

    // a try that arrives late must not undo a later save; a creation is known by its temporary id
    const sent = isCreation ? body : { ...body, [MARK]: mark };
    const { data: made } = await this.courier
      .post<Reply<Payload | undefined>>(owner, path, sent)
      .catch((failure) => (isFirst ? this.forgetTry(entry, failure) : Promise.reject(failure)));
    if (!made && (names.length || files.length)) throw new Refused();
    await this.serverIds.learn(owner, names, made ?? {});
    const earlier = isChanged ? seenWithServerIds(entry, ids) : [];
    const isClient = path === SyncEndpoints.clients.create;
    const contacts = isClient ? await this.contactsOf(owner, body, made!, round, isChanged) : [];
    if (isChanged)
      await this.holdChanges(entry, laterChanges({ path, body }, earlier, made!, contacts));
    const rows = contactNames(carriedOut([...earlier, body], contacts));
    for (const [row, contact_id] of contactIds(contacts).entries())
      await this.serverIds.learn(owner, rows.slice(row, row + 1), { contact_id });
    await this.uploads.redirect(files, save, made ?? {});
    await this.letGo([entry], owner);
  }

  /** Queues what was changed in a creation since its first try, before all that the user has done after that. */
  private async holdChanges({ note }: Request, changes: LaterChange[]): Promise<void> {
    const { owner, at, made } = note;
    const drafts: Draft<HeldCall>[] = [];
    for (const { path, body, seen } of changes) {
      const news = seen?.map((version) => this.merge.changeIn({ path, body }, version));
      const doc = news ? Object.assign({}, ...(await Promise.all(news))) : body;
      const place = at + (drafts.length + 1) / 1000;
      if (Object.keys(doc).length)
        drafts.push({ item: { url: path, doc }, note: { at: place, made, seen } });
    }
    if (!drafts.length) return;
    // the app may have been killed right after this step
    const isFormer = (held: Noted<HeldCall>) => held.note.at > at && held.note.at < at + 1;
    const withDrafts = (own: Noted<HeldCall>[]) => [
      ...own.filter((held) => !isFormer(held)),
      ...drafts,
    ];
    await this.work.edit('post_requests', withDrafts, owner);
  }

  /** Loads the contacts of a new client: the answer to the creation doesn't tell their ids. */
  private async contactsOf(
    owner: string,
    body: Payload,
    { client_id }: Payload,
    round: Round,
    isNeeded: boolean,
  ): Promise<Contact[]> {
    const names = contactNames(body).filter(isTemporaryName);
    if (!names.length && !isNeeded) return [];
    const answer = this.courier.get<Reply<Client>>(owner, `/clients/details/${client_id}`);
    const { data } = await answer.catch((failure) => {
      const isNamed = names.some((name) => round.hasNamed(name));
      if (isNeeded || isNamed || !(failure instanceof Refused)) return asSilence(failure);
      return { data: undefined };
    });
    return data?.contacts ?? [];
  }

  private async syncStatus(entry: Entry<'wo_update_status_payload_holds'>, body: Payload) {
    const { lead_id: _, ...change } = body;
    // without its record it has been sent, and only the list still names it
    if (change.estimate_id) {
      const { owner } = entry.note;
      const { lead } = await this.courier.post<{ lead?: ConfirmedLead }>(owner, entry.path, change);
      await this.localRecords.afterStatus(entry, lead);
    }
    await this.work.removeSent(entry);
  }

  /** Merges the body of an entry with what colleagues have made of the record since the user saw it. */
  private async merged(
    entry: Entry,
    path: string,
    body: Payload,
    ids: ServerIds,
  ): Promise<Payload> {
    const seen = seenWithServerIds(entry, ids);
    if (!seen.length) return body;
    const { owner, isTried } = entry.note;
    const read = this.readFor(owner);
    return this.merge.bodyAfterWait({ path, body, isTried }, seen, (asked, about) => {
      const reply = read<never>(asked, about);
      return entry.list === 'requests' ? reply.catch(asSilence) : reply;
    });
  }

  private readFor(owner: string): Read {
    return (path, body) =>
      body ? this.courier.post(owner, path, body) : this.courier.get(owner, path);
  }

  private letGo(entries: Entry[], owner: string): Promise<void> {
    const receipts = entries.map(({ list, note: { mark } }) => ({ list, mark }));
    return this.work.addReceipts(receipts, owner);
  }
}
