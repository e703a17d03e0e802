import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { briefly } from '../../core/briefly';
import { prefetch } from '../../core/idle';
import { ModalService } from '../../core/modal/modal.service';
import { Answer, answerAfter, AskService, isUnanswered } from '../ask.service';
import { ConfigService } from '../../company/config.service';
import { anyPath, type ComparedKey, deedOf, keyOf, rowOf } from '../calls';
import type { Payload } from '../queue/offline-request';
import type { OwnChange } from '../queue/recent-changes.service';
import { Fault, hasRefused, Refused, Unanswered } from '../replay/outcome';
import type { Call } from '../queue/temporary-ids';
import {
  ClashRow,
  ClashText,
  MergedCall,
  Read,
  SHARED_RECORDS,
  SharedRecord,
  SharedRecordLoaders,
} from './shared-record';
import { ownVersions } from './own-versions';
import { changedMembers, Choices, Clash, Merge, mergeThree, Versions } from './three-way';

/** Refusal of a change because a colleague has changed the same, and the user has to say what counts. */
export class Clashing extends Refused {}

/**
 * Decides whose value counts where both have changed the same, or whether a change still holds (`isDecision`). `about` names
 * the record. Undefined when the user gives the change up.
 */
type Decide = (
  rows: ClashRow[],
  isDecision: boolean,
  about?: string,
) => Promise<Choices | undefined>;

export interface MergedAnswer<T = unknown> extends Answer<T> {
  /** Whether the user has given the change up when asked what counts. They needn't be told. */
  isGivenUp?: boolean;
  /** The record with the change and those of colleagues, in the form of its call's body, when it was merged. */
  saved?: Payload;
}

/** Merges the user's change of a record with what colleagues have made of it meanwhile. */
@Service()
export class MergeService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);
  private readonly recordOf = injectSharedRecords();

  constructor() {
    // loaded ahead, as a change that is made without network needs these services too
    const sharedRecords = inject(SHARED_RECORDS);
    void prefetch(async () =>
      Promise.all(Object.values(await sharedRecords()).map((load) => load())),
    );
  }

  /** What the user has changed, in the form in which it is kept and sent. Undefined when they have changed nothing. */
  async changeIn(
    { path, body }: Call,
    seen: Payload,
    recordOf = this.recordOf,
  ): Promise<Payload | undefined> {
    const record = await recordOf(path);
    if (!record || record.kind === 'decision') return body;
    const open = opened(record);
    const changed = changedMembers(open(seen), open(body), record.shape);
    if (!changed.length) return undefined;
    return record.kind === 'changes' ? only(body, changed, record) : body;
  }

  /**
   * Like `changeIn`, for a change that isn't in the queue yet, and is lost if the app ends. Gives the whole body if the code that
   * compares is missing without network, or comes slowly.
   */
  soonChangeIn(call: Call, seen: Payload): Promise<Payload | undefined> {
    return this.changeIn(call, seen, this.soonRecordOf).catch(() => call.body);
  }

  /** See `ownVersions`. */
  async versionsOf(
    { path, body }: Call,
    shown: Payload,
    earlier: OwnChange[],
    replaced: Payload[],
  ): Promise<Payload[]> {
    // the record's service may not have been loaded before the network went: then each member counts as one value
    const record = await this.soonRecordOf(path).catch((): Partial<SharedRecord> => ({}));
    if (!record || record.open || record.kind === 'decision') return [shown];
    return ownVersions(record, body, shown, earlier, replaced);
  }

  /** Like `recordOf`, but fails if a slow line doesn't bring the record's service soon. */
  private readonly soonRecordOf: typeof this.recordOf = async (path) => {
    const found = await briefly(this.recordOf(path).then((record) => ({ record })));
    if (!found) throw new Error('The code for merging comes slowly');
    return found.record;
  };

  /**
   * Sends a call, merged with what the server has now. The user is asked about clashes; `onDecided` is awaited before
   * their decision leaves, and gets the record on which it is based. `isWanted`: see `TryOptions`; it is asked once the
   * record has been read. Always ends.
   */
  async send<T>(
    call: Call,
    seen: Payload[],
    post = (merged: Payload): Promise<Answer<T>> => this.ask.post(anyPath(call.path), merged),
    onDecided?: (merged: Payload, record: Payload) => Promise<unknown>,
    isWanted = () => true,
  ): Promise<MergedAnswer<T>> {
    const records: Payload[] = [];
    const givenUp = { failure: 'left', isGivenUp: true } as const;
    try {
      const onRead = (record: Payload) => records.push(record);
      const body = await this.mergedByUser(call, seen, onRead, isWanted);
      if (!body || !isWanted()) return givenUp;
      const before = records.at(-1) ?? {};
      // the record is read anew after each decision
      if (records.length > 1) await onDecided?.(body, before);
      return { ...(await post(body)), saved: { ...before, ...body } };
    } catch (failure) {
      if (!(failure instanceof Refused || failure instanceof Unanswered)) console.error(failure);
      return isWanted() ? answerAfter(failure) : givenUp;
    }
  }

  /**
   * The body of a call that has waited, merged with what the server has now. A clash fails as `Clashing`, with its values in
   * the message.
   */
  async bodyAfterWait(call: MergedCall, seen: Payload[], read: Read): Promise<Payload> {
    const body = await this.merged(call, seen, read, async (rows, isDecision, about) => {
      const texts = rows.map((row) => this.textOf(row, isDecision));
      const what = this.text(isDecision ? 'x.changedSinceSeen' : 'x.changedMeanwhile');
      throw new Clashing([what, about && `${about} ·`, ...texts].filter(Boolean).join(' '));
    });
    return body!;
  }

  /** Whether the user would be asked about this call now; undefined when the server doesn't say what it has. */
  hasClash(call: Call, seen: Payload[]): Promise<boolean | undefined> {
    return this.bodyAfterWait(call, seen, this.readNow).then(
      () => false,
      (failure) => failure instanceof Clashing || undefined,
    );
  }

  /**
   * The body with which a call may leave now. Undefined if the user would be asked about it, or the server doesn't say what
   * it has.
   */
  bodyNow(call: Call, seen: Payload[]): Promise<Payload | undefined> {
    return this.bodyAfterWait(call, seen, this.readNow).catch(() => undefined);
  }

  /** See `SharedRecord.tellAfterWait`. */
  async tellAfterWait(call: Call, made: Payload, seen: Payload[]): Promise<void> {
    const record = await this.recordOf(call.path);
    await record?.tellAfterWait?.(call, made, seen);
  }

  /** See `SharedRecord.taken`. */
  async taken(call: MergedCall, read: Read = this.readNow): Promise<string[] | undefined> {
    const record = await this.recordOf(call.path);
    return record?.taken?.(call, read);
  }

  /**
   * Lets the user decide the clashes of a call that waits. Gives the call's new body, and the server's record with
   * which it was merged. Nothing when the user gives up, or the record can't be read; they have been told of that. `action`: what
   * they are about to do, where the screen doesn't say it. `isUndone`: see `SharedRecord.knowsOwnTry`.
   */
  async settle(
    call: MergedCall,
    seen: Payload[],
    action?: string,
  ): Promise<{ body: Payload; seen: Payload[]; isUndone?: boolean } | undefined> {
    let known = seen;
    let isAsked = false;
    try {
      const onRead = (record: Payload) => void (known = [record]);
      const ask = this.askUser(call, action);
      const decide: Decide = (...asked) => {
        isAsked = true;
        return ask(...asked);
      };
      const body = await this.merged(call, seen, this.readNow, decide, onRead);
      const isUndone = isAsked && !!(await this.recordOf(call.path))?.knowsOwnTry;
      return body && { body, seen: known, isUndone };
    } catch (failure) {
      this.ask.tell(answerAfter(failure));
      return undefined;
    }
  }

  /** Returns the question about a call. A deletion is named: what has changed looks the same when the user has changed it too. */
  private askUser(call: Call, action?: string): Decide {
    const label = deedOf(call) === 'deletes' ? rowOf(call.path).label : undefined;
    const deed = action ?? (label && this.text(label[0]));
    return (rows, isDecision, about) =>
      this.whatCounts(rows, isDecision, [deed, about].filter(Boolean).join(' · '));
  }

  /**
   * Merges a call, asking the user about clashes. Undefined when they give it up. `onRead` gets the server's record.
   */
  private mergedByUser(
    call: Call,
    seen: Payload[],
    onRead: (record: Payload) => void,
    isWanted: () => boolean,
  ): Promise<Payload | undefined> {
    const ask = this.askUser(call);
    const decide: Decide = async (...asked) => (isWanted() ? ask(...asked) : undefined);
    return this.merged(call, seen, this.readNow, decide, onRead);
  }

  private async merged(
    call: MergedCall,
    seen: Payload[],
    read: Read,
    decide: Decide,
    onRead?: (record: Payload) => void,
  ): Promise<Payload | undefined> {
    const record = seen.length ? await this.recordOf(call.path) : undefined;
    const found = await record?.read(call, orGone(read), seen).catch(undefinedIfGone);
    // the server itself refuses a change of a record that is gone, and says why
    if (!record || !found) return call.body;
    const { about, ...now } = found as Payload & { about?: string };
    onRead?.(now);

    const versions = comparedVersions(record, { seen, mine: call.body, theirs: now });
    const joined = join(record, versions);
    const rows = joined.clashes.map((clash): ClashRow => {
      const { key, isClosed } = clash;
      return { key, isClosed, ...record.describe(clash, call) };
    });
    const choices = rows.length ? await decide(rows, record.kind === 'decision', about) : {};
    if (!choices) return undefined;
    const { merged } = rows.length ? join(record, versions, choices) : joined;
    const whole = completed(record, merged, versions);
    const body = record.kind === 'changes' ? changesIn(record, whole, merged, versions) : whole;

    const doubts = record.doubts?.({ ...now, ...whole }, now, seen, call) ?? [];
    const doubtRows = doubts.map((doubt, place): ClashRow => ({ key: `doubt ${place}`, ...doubt }));
    if (doubts.length && !(await decide(doubtRows, true, about))) return undefined;

    if (!rows.length && !doubts.length) return body;
    // somebody may have changed the record again while the user was thinking
    return this.merged({ ...call, body }, [now], read, decide, onRead);
  }

  private readonly readNow: Read = async <T>(path: string, body?: Payload) => {
    const answer = await (body ? this.ask.post(anyPath(path), body) : this.ask.get(path));
    if (isUnanswered(answer) || answer.failure === 'left') throw new Unanswered();
    const Refusal = answer.isFault ? Fault : Refused;
    if (answer.failure) throw new Refusal(answer.message, answer.reply);
    return answer.reply as T;
  };

  /** Asks the user whose value counts. Undefined when they don't say. */
  whatCounts(rows: ClashRow[], isDecision = false, about = ''): Promise<Choices | undefined> {
    // the loading alert and the spinner would cover the question
    this.alert.destroyLoading();
    const { modalSpinner } = this.config;
    const isSpinning = modalSpinner();
    modalSpinner.set(false);
    const decided = new Promise<Choices | undefined>((resolve) => {
      this.modal.show({
        component: 'clashes',
        rows,
        isDecision,
        about,
        decide: resolve,
        onClose: () => resolve(undefined),
      });
    });
    return decided.finally(() => modalSpinner.set(isSpinning));
  }

  private textOf({ name, mine, theirs }: ClashText, isDecision: boolean): string {
    if (!mine && !theirs) return name;
    const keys = isDecision ? ['x.youSaw', 'x.now'] : ['x.yours', 'x.savedMeanwhile'];
    const [yours, saved] = keys.map((key) => this.text(key));
    return `${name}: ${yours} ${mine || '–'}, ${saved} ${theirs || '–'}.`;
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/**
 * Failure because the server refuses to read a record, which is gone. If a `SharedRecord` itself refuses, the user is
 * told.
 */
class Gone extends Refused {}

/** Reads like `read`, but fails as `Gone` where the server refuses. */
const orGone =
  (read: Read): Read =>
  (path, body) =>
    read(path, body).catch((failure) => {
      throw hasRefused(failure) ? new Gone(failure.message, failure.reply) : failure;
    }) as never;

function undefinedIfGone(failure: unknown): undefined {
  if (!(failure instanceof Gone)) throw failure;
}

/**
 * The versions as they are compared. A call of the kind "changes" names only some members, and the server keeps the
 * others: so only the named ones count.
 */
function comparedVersions(record: SharedRecord, { seen, mine, theirs }: Versions): Versions {
  if (record.kind !== 'changes') return { seen, mine, theirs };
  const named = (version: Payload) => only(version, Object.keys(mine), record);
  return { seen: seen.map(named), mine, theirs: named(theirs) };
}

function join(record: SharedRecord, versions: Versions, choices?: Choices): Merge {
  const { seen, mine, theirs } = versions;
  if (record.kind === 'decision')
    return { merged: mine, clashes: differences(seen, theirs, record) };
  const open = opened(record, versions);
  return mergeThree(seen.map(open), open(mine), open(theirs), record.shape, choices);
}

const opened = (record: SharedRecord, versions?: Versions) => (body: Payload) =>
  record.open?.(body, versions) ?? body;

/** A merged record in the form of the call's body, with all that follows from its values. */
const completed = (record: SharedRecord, merged: Payload, versions: Versions): Payload =>
  record.complete?.(merged, opened(record, versions)(versions.theirs), versions.seen) ?? merged;

/** What the server doesn't have yet of a merged record. `whole`: the same record after `completed`. */
const changesIn = (record: SharedRecord, whole: Payload, merged: Payload, { theirs }: Versions) =>
  only(whole, changedMembers(theirs, merged, record.shape), record);

/** The given members of a body, and those that say which record is meant. */
function only(body: Payload, members: string[], { shape }: SharedRecord): Payload {
  const kept = new Set([...members, ...(shape.fixed ?? [])]);
  return Object.fromEntries(Object.entries(body).filter(([name]) => kept.has(name)));
}

/** What has changed in a record since the user saw it and decided. */
function differences(seen: Payload[], theirs: Payload, { shape }: SharedRecord): Clash[] {
  // `added` has what the user's own calls bring along, such as new photos, and nothing that the server's record has
  const fixed = [...(shape.fixed ?? []), ...(shape.added ?? [])];
  const changed = seen.map((version) => changedMembers(theirs, version, { ...shape, fixed }));
  if (changed.some((members) => !members.length)) return [];
  return changed.at(-1)!.map((name) => ({ key: name, members: [name], mine: seen.at(-1), theirs }));
}

/** Gives the function that loads the `SharedRecord` of a path; undefined for a call that needs no merge. */
function injectSharedRecords(): (path: string) => Promise<SharedRecord | undefined> {
  const sharedRecords = inject(SHARED_RECORDS);
  const injector = inject(Injector);
  return async (path) => {
    const loaders: Record<string, SharedRecordLoaders[ComparedKey] | undefined> =
      await sharedRecords();
    const load = loaders[keyOf(path) ?? ''];
    return load && injector.get(await load());
  };
}
