import { inject, Service } from '@angular/core';
import type { Client } from '../../../../server/clients/records';
import type { Reply } from '../../core/http.service';
import { isRecord } from '../../core/records';
import { digest } from '../digest';
import { photosIn, withPhotoPaths } from '../files/held-file';
import { HeldFilesService } from '../files/held-files.service';
import { ImageUploadSyncService } from '../files/image-upload-sync.service';
import { FormSenderService } from '../forms/form-sender.service';
import { HeldCallsService } from '../held-calls.service';
import { MergeService } from '../merge/merge.service';
import { gmt, isLibraryCopy, isProjectSave, OfflineRequest, Payload } from '../offline-request';
import { withoutLocalFiles } from '../save-body';
import { SyncEndpoints } from '../sync-endpoints';
import {
  contactNames,
  isTemporaryName,
  madeBy,
  seenWithServerIds,
  withServerIds,
} from '../temporary-ids';
import { Entry, isUsersWork, Note, ServerIds } from '../waiting-work';
import { WaitingWorkService } from '../waiting-work.service';
import { CourierService } from './courier.service';
import { clientChange, contactChanges, leadChange } from './later-changes';
import { ConfirmedLead, LocalCopiesService } from './local-copies.service';
import type { Step } from './order';
import { MARK, refusalMessage, Refused, Unanswered } from './outcome';
import type { Round } from './round';
import { ServerIdsService } from './server-ids.service';

type Request = Entry<'requests'>;

/** What is noted of the entries that weren't taken. */
export type Refusals = Map<Entry, Pick<Note, 'refusal' | 'isClash' | 'unanswered'>>;

const isOfContact = (path: string) => path.startsWith('/contacts/');

/** Refused are the requests whose ids are the names of `not_accepted`. */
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
  private readonly copies = inject(LocalCopiesService);
  private readonly uploads = inject(ImageUploadSyncService);
  private readonly files = inject(HeldFilesService);
  private readonly forms = inject(FormSenderService);

  /** Fails as `Refused` or `Unanswered`. */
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
      case 'post_requests': {
        const { doc: held = {} } = entry.item;
        const doc = Array.isArray(held) && entry.note.seen ? body.list : held;
        if (isLibraryCopy(path)) await this.sendLibraryCopy(entry, path);
        else if (isOfContact(path)) await this.sendContact(entry, path, { [MARK]: mark, ...body });
        else {
          const report = withPhotoPaths({ path, body }, files);
          const sent = isRecord(doc) ? { ...report, [MARK]: mark } : doc;
          const { warnings } = await this.courier.post<{ warnings?: string[] }>(owner, path, sent);
          // the server says yes, but the crew has not been copied
          if (path === SyncEndpoints.schedule.copyTeam && warnings?.length)
            throw new Refused(warnings.join(' '));
        }
        await this.letGo([entry], owner);
        return this.files.drop(photosIn(entry), owner);
      }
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

  /** Plain requests, oldest first, in one call. Gives the refused ones with their reasons. */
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

  /** What waits may be changed or taken back until its note says that it has left. False when that has just happened. */
  private async mayLeave(entry: Entry<'post_requests'>): Promise<boolean> {
    const { owner, mark, isTried } = entry.note;
    if (!isTried) await this.work.addNote(entry, { isTried: true }, 'mark');
    const waiting = await this.work.read('post_requests', owner);
    return waiting.some(({ note }) => note.mark === mark);
  }

  /** The answer to a new one brings the id by which others may name the contact. */
  private async sendContact(entry: Entry<'post_requests'>, path: string, body: Payload) {
    const { owner, isTried } = entry.note;
    if (!(await this.mayLeave(entry))) return;
    const answer = this.courier.post<Reply<Payload>>(owner, path, body);
    const { data } = await answer.catch(async (failure) => {
      // refused at its only try, it can be changed and taken back again
      if (failure instanceof Refused && !isTried)
        await this.work.addNote(entry, { isTried: false }, 'mark');
      throw failure;
    });
    const names = madeBy(entry).filter(isTemporaryName);
    if (names.length) await this.serverIds.learn(owner, names, data ?? {});
  }

  private async sendLibraryCopy(entry: Entry<'post_requests'>, path: string): Promise<void> {
    const { owner, mark } = entry.note;
    if (!(await this.mayLeave(entry))) return;
    const reply = await this.courier.post(owner, path, { [MARK]: mark });
    if (this.courier.canSend(owner)) this.calls.copied$.next({ mark, reply });
  }

  private async handleSingleSyncRequest(entry: Request, files: Step['files'], round: Round) {
    const { ids } = round;
    const { owner } = entry.note;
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

    // a try that arrives late must not undo a later save; a creation is known by its temporary id
    const sent = isCreation ? body : { ...body, [MARK]: entry.note.mark };
    const made = (await this.courier.post<Reply<Payload | undefined>>(owner, path, sent)).data;
    if (!made && (names.length || files.length)) throw new Refused();
    await this.serverIds.learn(owner, names, made ?? {});
    if (isChanged) await this.sendLaterChanges(owner, path, body, made!);
    if (path === SyncEndpoints.clients.create) await this.learnContacts(owner, body, made!, round);
    await this.uploads.redirect(files, save, made ?? {});
    await this.letGo([entry], owner);
  }

  private async sendLaterChanges(owner: string, path: string, body: Payload, made: Payload) {
    const calls = [leadChange(body, Number(made.lead_id))];
    if (path === SyncEndpoints.clients.create) {
      const id = Number(made.client_id);
      const { data } = await this.courier.get<Reply<Client>>(owner, `/clients/details/${id}`);
      calls.push(clientChange(body, id), ...contactChanges(body, id, data?.contacts ?? []));
    }
    for (const call of calls) await this.courier.post(owner, call.path, call.body);
  }

  /** The answer to a client's creation doesn't tell the ids of the contacts. They have the order of its rows. */
  private async learnContacts(owner: string, body: Payload, made: Payload, round: Round) {
    const names = contactNames(body);
    if (!names.some(isTemporaryName)) return;
    const path = `/clients/details/${made.client_id}`;
    const { data } = await this.courier.get<Reply<Client>>(owner, path).catch((failure) => {
      const isNeeded = names.some((name) => round.hasNamed(name));
      if (isNeeded || !(failure instanceof Refused)) throw failure;
      return { data: undefined };
    });
    const ids = (data?.contacts ?? []).map(({ cc_id }) => cc_id).sort((a, b) => a - b);
    for (const [row, name] of names.entries())
      await this.serverIds.learn(owner, [name], { contact_id: ids[row] });
  }

  private async syncStatus(entry: Entry<'wo_update_status_payload_holds'>, body: Payload) {
    const { lead_id: _, ...change } = body;
    // without its record it has been sent, and only the list still names it
    if (change.estimate_id) {
      const { owner } = entry.note;
      const { lead } = await this.courier.post<{ lead?: ConfirmedLead }>(owner, entry.path, change);
      await this.copies.afterStatus(entry, lead);
    }
    await this.work.removeSent(entry);
  }

  /** With what colleagues have made of the record since the user saw it. */
  private async merged(
    entry: Entry,
    path: string,
    body: Payload,
    ids: ServerIds,
  ): Promise<Payload> {
    const seen = seenWithServerIds(entry, ids);
    if (!seen.length) return body;
    const { owner } = entry.note;
    return this.merge.bodyAfterWait({ path, body }, seen, (asked, about) =>
      about ? this.courier.post(owner, asked, about) : this.courier.get(owner, asked),
    );
  }

  private letGo(entries: Entry[], owner: string): Promise<void> {
    const receipts = entries.map(({ list, note: { mark } }) => ({ list, mark }));
    return this.work.addReceipts(receipts, owner);
  }
}
