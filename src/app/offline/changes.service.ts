import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { CoreService } from '../core/core.service';
import { isRecord } from '../core/records';
import { Answer, AskService } from './ask.service';
import {
  anyPath,
  type CallPath,
  type ComparedPath,
  rowOf,
  UNKNOWN,
  type WaitingPath,
} from './calls';
import { isForm } from './files/held-file';
import { HeldFilesService } from './files/held-files.service';
import { HeldCallsService, type KeepDecided, type TryOptions } from './queue/held-calls.service';
import { MergedAnswer, MergeService } from './merge/merge.service';
import { Payload, snapshot } from './queue/offline-request';
import { aboutSame } from './replay/order';
import { ProposalsService } from './queue/proposals.service';
import { OwnChange, RecentChanges } from './queue/recent-changes.service';
import { MARK, refusalMessage } from './replay/outcome';
import { Call, payloadOf, withServerIds } from './queue/temporary-ids';
import type { Entry, Note, StatusChangeHold, Waiting } from './queue/waiting-work';
import { WaitingWorkService } from './queue/waiting-work.service';

/** How a change ended: the server has it, it waits in the queue, or it failed and the screen must not show it. */
export type ChangeOutcome = 'taken' | 'waiting' | 'failed';

/** Gets the server's reply. `saved`: see `MergedAnswer.saved`. */
type OnTaken = (reply: unknown, saved?: Payload) => void;
type OnRefused = (reply: unknown) => boolean | void;

interface SharedChange {
  body: Payload | Payload[];
  /** The members of `body` as they were when the user began. */
  seen: Payload | Payload[];
  /**
   * The same members as they were before the user's changes that the server hasn't answered yet, the oldest first. Olivia
   * has changed a price from 100 to 200, and goes on to 250 before there is an answer: `seen` is 200 and `earlier` 100, as
   * the server may have either.
   */
  earlier?: (Payload | Payload[])[];
  /** Called once the change is in the queue. */
  onStored?: () => void;
  onTaken?: OnTaken;
  onRefused?: OnRefused;
  /**
   * Whether the user still wants the change; a dialog passes its `injectIsWanted()`. It is asked after the record was read
   * again, before the change is sent or has to wait. After a no the outcome is "failed", and the user reads that it isn't saved.
   */
  isWanted?: () => boolean;
}

/**
 * Sends changes of records, also without network, and tells the screen how each has ended. The event "serverChanged"
 * follows a change that the server takes at once, as after a creation; "sync" follows changes that have waited.
 */
@Service()
export class ChangesService {
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly core = inject(CoreService);
  private readonly files = inject(HeldFilesService);
  private readonly merge = inject(MergeService);
  private readonly proposals = inject(ProposalsService);
  private readonly recent = inject(RecentChanges);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /**
   * Sends a change and always resolves. Without network or an answer the change waits in the queue. The user is told if it
   * waits or has failed. `onRefused` gets the server's refusal; if it returns true, it has told the user itself. `note`: see
   * `Note.proposed`; `isWanted`: see `TryOptions`.
   */
  async send(
    path: WaitingPath,
    body: unknown,
    onTaken?: OnTaken,
    onRefused?: OnRefused,
    { isWanted, ...note }: Pick<Note, 'proposed'> & Pick<TryOptions, 'isWanted'> = {},
  ): Promise<ChangeOutcome> {
    this.remember(path, body);
    const attempt = async (url: string, doc: unknown): Promise<Answer<unknown> | undefined> => {
      const answer = await this.post(url, doc);
      const isProposalRefused =
        note.proposed !== undefined && answer.failure === 'refused' && !answer.isFault;
      const call = { path: url, body: payloadOf(doc) };
      const renewed =
        isProposalRefused && (await this.proposals.renew(call, String(call.body[MARK])));
      return renewed ? attempt(url, renewed) : heard(answer);
    };
    const answer = await this.calls.tryOrHold({ url: path, doc: body }, attempt, {
      note,
      isWanted,
    });
    this.tellIfCancelled(path, answer, isWanted);
    return this.end(answer, onTaken, onRefused);
  }

  /**
   * Sends a change like `send`, but at once or not at all, for what is right only now, such as a deletion. After a failure
   * the screen has to read the record again: the server may have made the change, and only its answer was lost.
   */
  async sendNow(
    path: CallPath,
    body: Payload,
    onTaken?: OnTaken,
    onRefused?: OnRefused,
  ): Promise<Exclude<ChangeOutcome, 'waiting'>> {
    const call = await this.calls.callForNow(path, body);
    if (!call) {
      this.ask.tell({ message: this.translate.instant('a.earlierWorkFirst') });
      return 'failed';
    }
    const answer = await this.ask.post(anyPath(call.path), {
      ...call.body,
      [MARK]: this.core.UUID(),
    });
    return this.end(answer, onTaken, onRefused) === 'taken' ? 'taken' : 'failed';
  }

  /**
   * Sends a change like `send`, for a record that colleagues may change too: it is merged with theirs (see `mergeThree`). If
   * the user has changed nothing, nothing is sent, and the outcome is "taken".
   */
  async update(
    path: ComparedPath,
    { body, seen, earlier = [], onStored, onTaken, onRefused, isWanted }: SharedChange,
  ): Promise<ChangeOutcome> {
    const whole = snapshot(payloadOf(body));
    const before = snapshot(payloadOf(seen));
    const waiting = this.work.readAll().catch(() => ({ entries: [], ids: {} }));
    const isList = Array.isArray(body);
    const [change, versions] = await Promise.all([
      this.merge.soonChangeIn({ path, body: whole }, before),
      isList
        ? [before]
        : waiting.then((queued) => this.versionsOf({ path, body: whole }, before, queued)),
    ]);
    if (!change) return 'taken';
    const correctRemembered = this.remember(path, body, before);
    const answer = await this.calls.tryOrHold(
      { url: path, doc: isList ? change.list : change },
      (url, doc, noted, keep) => this.merged(url, doc, noted, keep, isWanted),
      { note: { seen: [...snapshot(earlier.map(payloadOf)), ...versions] }, onStored, isWanted },
    );
    // Olivia has entered 200, and then let Marcus's 180 stand: the 200 must not be taken for her change later
    if (typeof answer !== 'string')
      correctRemembered(answer.failure ? {} : (answer.saved ?? whole));
    this.tellIfCancelled(path, answer, isWanted);
    return this.end(answer, onTaken, onRefused);
  }

  /**
   * Sends a change like `update`, but never queues it. Resolves to the server's answer, of which the user hasn't been
   * told: an empty one when they have changed nothing, and "left" when they have given the change up. `seen`: see
   * `mergeThree`. `send` takes the merged body to the server, where that isn't a plain post.
   */
  async updateNow<T>(
    path: CallPath,
    body: Payload,
    seen: Payload[],
    send?: (merged: Payload) => Promise<Answer<T>>,
    isWanted?: () => boolean,
  ): Promise<Answer<T>> {
    // if the code that compares can't be loaded, `merge.send` fails for the same reason
    const change = await this.merge.changeIn({ path, body }, seen.at(-1)!).catch(() => body);
    if (!change) return {};
    const answer = await this.merge.send({ path, body: change }, seen, send, undefined, isWanted);
    this.tellIfCancelled(path, answer, isWanted);
    return answer;
  }

  /**
   * Sends the confirmation of an estimate, which makes its work order. `hold` names the temporary work order that
   * stands in while the confirmation waits. `seen`: the estimate as its `SharedRecord` reads it; if it has changed
   * since, the user is asked.
   */
  async confirm(hold: StatusChangeHold, seen: Payload, onTaken?: OnTaken): Promise<ChangeOutcome> {
    const { leadId: lead_id, updateStatusPayload: body } = hold;
    const path = '/estimates/update_status';
    const answer = await this.calls.tryOrHoldEntry<'wo_update_status_payload_holds', MergedAnswer>({
      list: 'wo_update_status_payload_holds',
      draft: {
        item: `wo_update_status_payload_${body.estimate_id}`,
        note: { hold, seen: [snapshot(seen)] },
      },
      call: { path, body: { ...body, lead_id } },
      // of two confirmations of one estimate the later one counts, as it says what the user has seen last
      join: (queued, added) => [...queued.filter(({ item }) => item !== added.item), added],
      attempt: (ids, { mark, seen = [] }) => {
        const call = withServerIds({ path, body }, ids);
        return this.merged(path, { ...call.body, [MARK]: mark }, seen);
      },
    });
    return this.end(answer, onTaken);
  }

  private remember(path: string, body: unknown, seen?: Payload) {
    return this.recent.add(path, isRecord(body) ? body : {}, seen);
  }

  /** The record as the user saw it, and as their earlier changes may have left it on the server. */
  private versionsOf(call: Call, seen: Payload, { entries, ids }: Waiting): Promise<Payload[]> {
    const queued = entries.filter(({ list }) => list === 'post_requests');
    const changes: (OwnChange & Partial<Entry>)[] = [...queued, ...this.recent.all()];
    const earlier = aboutSame(changes, call, ids);
    const replaced = earlier.flatMap(({ note }) => note?.seen ?? []);
    return this.merge.versionsOf(call, seen, earlier, replaced);
  }

  private tellIfCancelled(
    path: string,
    answer: MergedAnswer | 'waiting' | 'failed',
    isWanted = () => true,
  ): void {
    const isLeft = answer === 'failed' || (answer !== 'waiting' && answer.isGivenUp);
    const [label] = rowOf(path).label ?? UNKNOWN.label;
    if (isLeft && !isWanted()) this.ask.tellCancelled(label);
  }

  private end(
    answer: MergedAnswer | 'waiting' | 'failed',
    onTaken?: OnTaken,
    onRefused?: OnRefused,
  ): ChangeOutcome {
    if (typeof answer === 'string') return answer;

    const { failure, reply, saved, message = refusalMessage(reply) } = answer;
    if (!failure) {
      onTaken?.(reply, saved);
      this.core.emit('serverChanged');
      return 'taken';
    }
    const isTold = failure === 'left' || (failure === 'refused' && onRefused?.(reply));
    if (!isTold) this.ask.tell({ failure, message });
    return 'failed';
  }

  private async merged(
    path: string,
    doc: unknown,
    seen: Payload[],
    keep?: KeepDecided,
    isWanted?: () => boolean,
  ) {
    const answer = await this.merge.send(
      { path, body: payloadOf(doc) },
      seen,
      (body) => this.post(path, Array.isArray(doc) ? body.list : body),
      keep,
      isWanted,
    );
    return answer.isGivenUp ? answer : heard(answer);
  }

  /** Posts a call, with its photos if its path takes them along. */
  private async post(path: string, body: unknown): Promise<Answer<unknown>> {
    const form = isForm(path) ? await this.files.bodyOf({ path, body: payloadOf(body) }) : body;
    return this.ask.post(anyPath(path), form);
  }
}

/** The server's answer, or undefined when it hasn't answered, so that the call waits. */
const heard = <T extends Answer<unknown>>(answer: T): T | undefined =>
  !answer.failure || answer.failure === 'refused' ? answer : undefined;
