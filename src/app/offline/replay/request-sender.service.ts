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
import { Clashing, MergeService } from '../merge/merge.service';
import type { Read } from '../merge/shared-record';
import { ProposalsService } from '../queue/proposals.service';
import { isLibraryCopy, rowOf } from '../calls';
import {
  gmt,
  isKnownByMark,
  isProjectSave,
  OfflineRequest,
  Payload,
} from '../queue/offline-request';
import { listIn, withoutLocalFiles } from '../queue/save-body';
import { SyncEndpoints } from '../queue/sync-endpoints';
import {
  type Call,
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

/** Whether a call makes, changes or deletes a contact or a tree. */
const isOfPart = (path: string) => rowOf(path).replaces === 'joined';

/**
 * Passes a failure on. If the server had an error of its own while it read a record, it hasn't refused the entry: this
 * counts as no answer, and the entry is sent again.
 */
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
    if (entry.list === 'requests') return this.handleSingleSyncRequest(entry, files, round);
    const { path, body: unmerged } = withServerIds(entry, ids);
    if (entry.list === 'uploadRequests') {
      const isDrawnOn = await this.bodyToSend(entry, path, unmerged, ids).then(
        () => false,
        (failure) => {
          if (entry.note.record && failure instanceof Clashing) return true;
          throw failure;
        },
      );
      return isDrawnOn ? this.uploads.addBeside(entry, ids) : this.uploads.send(entry, ids);
    }
    const body = await this.bodyToSend(entry, path, unmerged, ids);
    switch (entry.list) {
      case 'post_requests':
        // the photos of a tree that the user has just changed go with its new version
        if (!(await this.sendPost(entry, path, withPhotoPaths({ path, body }, files), round)))
          return;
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
          read: (path) => this.courier.get(owner, path),
        });
    }
    await this.letGo([entry], owner);
  }

  /** Sends plain requests, oldest first, in one call. Resolves to the refused ones with their reasons. */
  async sendRequests(planned: Request[], ids: ServerIds): Promise<Refusals> {
    const { owner } = planned[0].note;
    const entries = await this.noteTries(planned, owner);
    if (!entries.length) return new Map();
    const requests = entries.map((entry): OfflineRequest => {
      const { path, body } = withServerIds(entry, ids);
      // Without a mark, a change that restores an earlier one within the minute would pass for a repeat. A request that
      // was tried before it was queued keeps the mark of that try.
      const obj = { [MARK]: entry.note.mark, ...withoutLocalFiles(body) };
      return { ...entry.item, url: entry.item.url.slice(0, -entry.path.length) + path, obj };
    });
    const queue = { gmt: gmt(), requests: requests.reverse() };
    const reply = await this.courier
      .post<SyncReply>(owner, '/sync', queue)
      .catch(async (failure) => {
        // the server may have taken an earlier try
        const triedOnce = entries.filter(({ note }) => !note.isTried);
        if (hasRefused(failure)) await this.forgetTries(triedOnce, owner);
        throw failure;
      });
    const refusals = reply.data?.not_accepted;
    if (!refusals) throw new Unanswered();

    const isRefused = ({ item }: Request) => !Array.isArray(refusals) && item.id in refusals;
    await this.forgetTries(entries.filter(isRefused), owner);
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

  /**
   * Notes that new tasks and clock-ins leave the device. Until then the user may change or delete them; later, another
   * version would become a second one. Returns the entries without those that the user has changed or deleted just now.
   */
  private async noteTries(entries: Request[], owner: string): Promise<Request[]> {
    const untried = entries.filter((entry) => isKnownByMark(entry.item) && !entry.note.isTried);
    if (!untried.length) return entries;
    const receipts = untried.map(({ list, note }) => ({ list, tried: note.mark, isTried: true }));
    await this.work.addReceipts(receipts, owner);
    const marks = (await this.work.read('requests', owner)).map(({ note }) => note.mark);
    return entries.filter(({ note }) => marks.includes(note.mark));
  }

  /** Notes that the server has refused new tasks or clock-ins, so that the user can change them again. */
  private forgetTries(refused: Request[], owner: string): Promise<void> {
    const receipts = refused
      .filter(({ item }) => isKnownByMark(item))
      .map(({ list, note }) => ({ list, tried: note.mark, isTried: false }));
    return this.work.addReceipts(receipts, owner);
  }

  /** Sends a post. Resolves to false when the user has replaced it or taken it back in the meantime. */
  private async sendPost(
    entry: Entry<'post_requests'>,
    path: string,
    body: Payload,
    round: Round,
  ): Promise<boolean> {
    const { owner, mark, isTried, followsSave } = entry.note;
    // The user may replace these calls or take them back as long as the server can't have them. So it is noted when one
    // leaves. An e-mail about an estimate must not take its own earlier try for a colleague's.
    const isTryNoted =
      isReplaceable(entry.item) ||
      isLibraryCopy(path) ||
      path === SyncEndpoints.schedule.book ||
      !!followsSave;
    if (isTryNoted && !(await this.mayLeave(entry, round))) return false;
    const reply = await this.post(entry, path, body).catch((failure) =>
      isTryNoted && !isTried ? this.forgetTry(entry, failure) : Promise.reject(failure),
    );
    // With a warning the server says yes, but hasn't copied the crew.
    if (path === SyncEndpoints.schedule.copyTeam && reply.warnings?.length)
      throw new Refused(reply.warnings.join(' '));
    const names = madeBy(entry).filter(isTemporaryName);
    if (names.length) await this.serverIds.learn(owner, names, reply.data ?? {});
    if (isLibraryCopy(path) && this.courier.canSend(owner))
      this.calls.copied$.next({ mark, reply });
    return true;
  }

  /** Posts a call under its mark, with its photos if these go along. */
  private async post(
    { item: { doc = {} }, note }: Entry<'post_requests'>,
    path: string,
    body: Payload,
  ): Promise<PostReply> {
    const { owner, mark, isTried, seen } = note;
    // A bare list has no place for a mark.
    if (!isRecord(doc)) return this.courier.post<PostReply>(owner, path, seen ? body.list : doc);
    const postOnce = async (marked: Payload): Promise<PostReply> => {
      const whole = await this.files.bodyOf({ path, body: marked });
      return this.courier.post<PostReply>(owner, path, whole).catch(async (failure) => {
        // A colleague may have used the number that the app has proposed for a new tree.
        const call = { path, body: marked, isTried };
        const renewed =
          hasRefused(failure) &&
          (await this.proposals.renew(call, mark, owner, this.readFor(owner)));
        if (renewed) return postOnce(renewed);
        throw failure;
      });
    };
    const sent = path === SyncEndpoints.estimates.addWork ? withoutLocalFiles(body) : body;
    // The body of a new contact or tree may have a mark already, which all versions of that share.
    return postOnce(isOfPart(path) ? { [MARK]: mark, ...sent } : { ...sent, [MARK]: mark });
  }

  /** The body of a queued call with what the user has changed in it while it was sent, under the same mark. */
  private async bodyNow({ path, body, note }: Entry, ids: ServerIds): Promise<Payload> {
    const queued = await this.work.read('post_requests', note.owner);
    const now = queued.find((call) => call.note.mark === note.mark);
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
   * Notes that an entry leaves the device. Until then the user may change, replace or take it back: resolves to false when
   * that has just happened.
   */
  private async mayLeave(entry: Entry<'post_requests'>, round: Round): Promise<boolean> {
    const { list, path, note } = entry;
    const { owner, mark, isTried } = note;
    if (!isTried) await this.work.addReceipts([{ list, tried: mark, isTried: true }], owner);
    // An edit by another tab reaches this one a little later, so a contact, tree or copied file is looked for in the list.
    if (!isOfPart(path) && !isLibraryCopy(path) && !round.isOutdated()) return true;
    return this.isWaiting(entry);
  }

  /**
   * Passes a failure on. An entry that was refused at its only try isn't on the server: the user can change it and take
   * it back again.
   */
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

  /** Sends a request whose answer is needed, as it makes records, has files or is merged. */
  private async handleSingleSyncRequest(entry: Request, files: Step['files'], round: Round) {
    const { ids } = round;
    const { owner } = entry.note;
    const names = madeBy(entry);
    const { path, body: save } = withServerIds(entry, ids);
    // The files of some lines go before their estimate, whose save then names them.
    const withPaths = withoutLocalFiles(await this.uploads.syncPreUpload(save, files, ids));
    const body = await this.bodyToSend(entry, path, withPaths, ids);
    const isCreation = !!names.length && !isProjectSave(path);
    const hasOtherVersion = isCreation && (await this.noteVersion(owner, names[0], body, round));

    // The server knows a creation by its temporary id. A save needs a mark: a try that arrives late would undo a later save.
    const sent = isCreation ? body : { ...body, [MARK]: entry.note.mark };
    const reply = await this.postRequest(entry, path, sent);
    if (!reply) return;
    const made = reply.data ?? {};
    if (!reply.data && (names.length || files.length)) throw new Refused();
    await this.serverIds.learn(owner, names, made);
    if (isCreation)
      await this.completeCreation(entry, { path, body }, made, round, hasOtherVersion);
    await this.uploads.redirect(files, save, made);
    await this.letGo([entry], owner);
    const seen = seenWithServerIds(entry, ids);
    if (seen.length) void this.merge.tellAfterWait({ path, body }, made, seen).catch(console.error);
  }

  /**
   * Notes which version of a creation is about to be sent. Resolves to whether the server may have got another one
   * before: it ignores what is new in this one.
   */
  private async noteVersion(
    owner: string,
    name: string,
    body: Payload,
    round: Round,
  ): Promise<boolean> {
    const version = digest(JSON.stringify(body));
    const sentBefore = round.sentAs(name);
    if (sentBefore !== version) await this.serverIds.noteSending(owner, name, version);
    return sentBefore !== undefined && sentBefore !== version;
  }

  /** Posts a request. Resolves to nothing when the user has replaced it in the meantime. */
  private async postRequest(
    entry: Request,
    path: string,
    body: Payload,
  ): Promise<Reply<Payload | undefined> | undefined> {
    const { owner, mark, seen, isTried } = entry.note;
    // The user's next save of the project has to know that the server may have this one, or it would pass for a colleague's.
    const isTryNoted = (!!seen || isProjectSave(path)) && !isTried;
    if (isTryNoted) {
      await this.work.addReceipts([{ list: entry.list, tried: mark, isTried: true }], owner);
      if (!(await this.isWaiting(entry))) return undefined;
    }
    return this.courier
      .post<Reply<Payload | undefined>>(owner, path, body)
      .catch((failure) => (isTryNoted ? this.forgetTry(entry, failure) : Promise.reject(failure)));
  }

  /**
   * Learns the ids of a new client's contacts. Queues what the user has changed in the creation since another version of it
   * was sent.
   */
  private async completeCreation(
    entry: Request,
    call: Call,
    made: Payload,
    round: Round,
    hasOtherVersion: boolean,
  ): Promise<void> {
    const { owner } = entry.note;
    const earlier = hasOtherVersion ? seenWithServerIds(entry, round.ids) : [];
    const isClient = call.path === SyncEndpoints.clients.create;
    const contacts = isClient
      ? await this.contactsOf(owner, call.body, made, round, hasOtherVersion)
      : [];
    if (hasOtherVersion) await this.holdChanges(entry, laterChanges(call, earlier, made, contacts));
    const rows = contactNames(carriedOut([...earlier, call.body], contacts));
    for (const [row, contact_id] of contactIds(contacts).entries())
      await this.serverIds.learn(owner, rows.slice(row, row + 1), { contact_id });
  }

  /** Queues what was changed in a creation since its first try, right behind it: before all that the user has done later. */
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
    // If the app was killed right after this step, the changes stand there already.
    const isRepeated = ({ note }: Noted<HeldCall>) => note.at > at && note.at < at + 1;
    const withDrafts = (queued: Noted<HeldCall>[]) => [
      ...queued.filter((call) => !isRepeated(call)),
      ...drafts,
    ];
    await this.work.edit('post_requests', withDrafts, owner);
  }

  /**
   * Loads the contacts of a new client, as the answer to the creation doesn't tell their ids. If the server refuses to
   * give them, the list is empty. But if something depends on them, this fails.
   */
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
    // The list has storage keys, whose values are removed once the server has the confirmation. If the app was killed right
    // after that, nothing is left to send.
    if (change.estimate_id) {
      const { owner } = entry.note;
      const { lead } = await this.courier.post<{ lead?: ConfirmedLead }>(owner, entry.path, change);
      await this.localRecords.afterStatus(entry, lead);
    }
    await this.work.removeSent(entry);
  }

  /** Merges the body of an entry with what colleagues have made of the record since the user saw it. */
  private async bodyToSend(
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
