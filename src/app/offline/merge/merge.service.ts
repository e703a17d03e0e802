import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { prefetch } from '../../core/idle';
import { ModalService } from '../../core/modal/modal.service';
import { deepEqual } from '../../core/records';
import { Answer, answerAfter, AskService, isUnanswered } from '../ask.service';
import { ConfigService } from '../../company/config.service';
import { anyPath, type ComparedKey, keyOf } from '../calls';
import type { Payload } from '../queue/offline-request';
import type { OwnChange } from '../queue/recent-changes.service';
import { Fault, hasRefused, Refused, Unanswered } from '../replay/outcome';
import type { Call } from '../queue/temporary-ids';
import { briefVersions } from '../queue/waiting-work';
import {
  ClashRow,
  ClashText,
  MergedCall,
  Read,
  SHARED_RECORDS,
  SharedRecord,
  SharedRecordLoaders,
} from './shared-record';
import { rewritten } from './join-texts';
import {
  changedMembers,
  Choices,
  Clash,
  isText,
  mergeThree,
  saysSame,
  Versions,
} from './three-way';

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

/** The name by which a body has a member, which may be another than the record's. */
type NameIn = (name: string, body: Payload) => string | undefined;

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
    // a change that is made without network needs them too
    const sharedRecords = inject(SHARED_RECORDS);
    void prefetch(async () =>
      Promise.all(Object.values(await sharedRecords()).map((load) => load())),
    );
  }

  /** What the user has changed, in the form in which it is kept and sent. Undefined when they have changed nothing. */
  async changeIn({ path, body }: Call, seen: Payload): Promise<Payload | undefined> {
    const record = await this.recordOf(path);
    if (!record || record.kind === 'decision') return body;
    const open = opened(record);
    const changed = changedMembers(open(seen), open(body), record.shape);
    if (!changed.length) return undefined;
    return record.kind === 'changes' ? only(body, changed, record) : body;
  }

  /**
   * The record as the user saw it, and as it is after their `own` latest changes that the screen may not have shown yet: the
   * server may have either without a colleague's doing. `own`: their changes of the same record, the oldest first.
   * `before`: what the user had seen before those that are still queued.
   */
  async versionsOf(
    { path, body }: Call,
    seen: Payload,
    own: OwnChange[],
    before: Payload[],
  ): Promise<Payload[]> {
    // without its code, which the network has kept from coming, each member stands for itself
    const record = await this.recordOf(path).catch((): Partial<SharedRecord> => ({}));
    if (!record || record.open || record.kind === 'decision') return [seen];
    const { aliases = {}, shape = {} } = record;
    // into the latest of what is joined a colleague may have put something
    const isJoined = (name: string) =>
      isText(name, shape) || [shape.sets, shape.added].some((all) => all?.includes(name));
    const all = changedMembers(seen, body, shape);
    const changed = all.filter((name) => !isJoined(name));
    const nameOf: NameIn = (name, body) => [name, aliases[name]].find((it) => it && it in body);
    // an earlier value of theirs may be a colleague's by now
    const newestFirst = [...own].reverse();
    const latest = changed.flatMap((name): [string, unknown][] => {
      // what one has left alone may be a colleague's
      const changes = newestFirst.filter(
        ({ body, former = body }) => nameOf(name, body) && nameOf(name, former),
      );
      const isShown = (version: Payload) => saysSame(version[nameOf(name, version)!], seen[name]);
      if (!isOlder(changes, isShown)) return [];
      const [{ body: last }] = changes;
      const value = last[nameOf(name, last)!];
      return saysSame(value, seen[name]) ? [] : [[name, value]];
    });
    const texts = all.filter((name) => isText(name, shape));
    latest.push(...texts.flatMap((name) => rewrittenText(name, seen, own, nameOf)));
    // the server has a text that a queued change replaces until it takes that; it may refuse it at first
    const replaced = before.flatMap((version) => {
      const older = texts.flatMap((name): [string, unknown][] => {
        const known = nameOf(name, version);
        return known && !saysSame(version[known], seen[name]) ? [[name, version[known]]] : [];
      });
      return older.length ? [{ ...seen, ...Object.fromEntries(older) }] : [];
    });
    const now = { ...seen, ...Object.fromEntries(latest) };
    // queued changes have mostly the same versions
    const older = replaced.filter(
      (version, place) => replaced.findIndex((one) => deepEqual(one, version)) === place,
    );
    if (older.length) return [seen, ...briefVersions(older), now];
    return latest.length ? [seen, now] : [seen];
  }

  /**
   * Sends a call, merged with what the server has now. The user is asked about clashes; `onDecided` is awaited before
   * their decision leaves, and gets the record on which it is based. Always ends.
   */
  async send<T>(
    call: Call,
    seen: Payload[],
    post = (merged: Payload): Promise<Answer<T>> => this.ask.post(anyPath(call.path), merged),
    onDecided?: (merged: Payload, record: Payload) => Promise<unknown>,
  ): Promise<MergedAnswer<T>> {
    const records: Payload[] = [];
    try {
      const body = await this.mergedByUser(call, seen, (record) => records.push(record));
      if (!body) return { failure: 'left', isGivenUp: true };
      const before = records.at(-1) ?? {};
      // the record is read anew after each decision
      if (records.length > 1) await onDecided?.(body, before);
      return { ...(await post(body)), saved: { ...before, ...body } };
    } catch (failure) {
      if (!(failure instanceof Refused || failure instanceof Unanswered)) console.error(failure);
      return answerAfter(failure);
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

  /** See `SharedRecord.taken`. */
  async taken(call: MergedCall, read: Read = this.readNow): Promise<string[] | undefined> {
    const record = await this.recordOf(call.path);
    return record?.taken?.(call, read);
  }

  /**
   * Lets the user decide the clashes of a call that waits. Gives the call's new body, and the record that this has taken
   * into account. Nothing when the user gives up, or the record can't be read; they have been told of that.
   */
  async settle(
    call: Call,
    seen: Payload[],
  ): Promise<{ body: Payload; seen: Payload[] } | undefined> {
    let known = seen;
    try {
      const body = await this.mergedByUser(call, seen, (record) => (known = [record]));
      return body && { body, seen: known };
    } catch (failure) {
      this.ask.tell(answerAfter(failure));
      return undefined;
    }
  }

  /**
   * Merges a call, asking the user about clashes. Undefined when they give it up. `onRead` gets the record as it was.
   */
  private mergedByUser(
    call: Call,
    seen: Payload[],
    onRead: (record: Payload) => void,
  ): Promise<Payload | undefined> {
    return this.merged(call, seen, this.readNow, (...asked) => this.whatCounts(...asked), onRead);
  }

  private async merged(
    call: MergedCall,
    seen: Payload[],
    read: Read,
    decide: Decide,
    onRead?: (record: Payload) => void,
  ): Promise<Payload | undefined> {
    const { body } = call;
    const record = seen.length ? await this.recordOf(call.path) : undefined;
    const found = await record?.read(call, unlessGone(read), seen).catch(ifGone);
    // of a record that is gone the server says so itself, or that the user has deleted it
    if (!record || !found) return body;
    const { about, ...now } = found as Payload & { about?: string };
    onRead?.(now);
    const { shape, kind } = record;
    // what such a body doesn't name stays as it is
    const theirs = kind === 'changes' ? only(now, Object.keys(body), record) : now;
    const isDecision = kind === 'decision';
    const versions =
      kind === 'changes' ? seen.map((it) => only(it, Object.keys(body), record)) : seen;
    const open = opened(record, { seen: versions, mine: body, theirs });
    const join = (choices?: Choices) =>
      isDecision
        ? { merged: body, clashes: differences(seen, theirs, record) }
        : mergeThree(versions.map(open), open(body), open(theirs), shape, choices);

    const joined = join();
    const rows = joined.clashes.map((clash): ClashRow => {
      const { key, isClosed } = clash;
      return { key, isClosed, ...record.describe(clash, call) };
    });
    const choices = rows.length ? await decide(rows, isDecision, about) : {};
    if (!choices) return undefined;
    const { merged } = rows.length ? join(choices) : joined;
    const whole = record.complete?.(merged, open(theirs), versions) ?? merged;
    const settled =
      kind === 'changes' ? only(whole, changedMembers(theirs, merged, shape), record) : whole;
    const doubts = record.doubts?.({ ...now, ...whole }, now, seen, call) ?? [];
    const asked = doubts.map((doubt, place): ClashRow => ({ key: `doubt ${place}`, ...doubt }));
    if (asked.length && !(await decide(asked, true, about))) return undefined;
    if (!rows.length && !asked.length) return settled;
    // somebody may have changed it again while the user was thinking
    return this.merged({ ...call, body: settled }, [now], read, decide, onRead);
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
    // these would cover the question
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

/** The server doesn't have the record that was asked for. */
class Gone extends Refused {}

const unlessGone =
  (read: Read): Read =>
  (path, body) =>
    read(path, body).catch((failure) => {
      throw hasRefused(failure) ? new Gone(failure.message, failure.reply) : failure;
    }) as never;

function ifGone(failure: unknown): undefined {
  if (!(failure instanceof Gone)) throw failure;
}

const opened = (record: SharedRecord, versions?: Versions) => (body: Payload) =>
  record.open?.(body, versions) ?? body;

/** A text that the user has rewritten since the screen has shown it, as far as it shows what they have replaced. */
function rewrittenText(
  name: string,
  seen: Payload,
  own: OwnChange[],
  nameOf: NameIn,
): [string, unknown][] {
  const changes = own.flatMap(({ body, former = {}, typed = {} }): [unknown, unknown][] => {
    const [known, before] = [nameOf(name, typed), nameOf(name, former)];
    return known && before && nameOf(name, body) ? [[former[before], typed[known]]] : [];
  });
  const text = rewritten(seen[name], changes);
  return saysSame(text, seen[name]) ? [] : [[name, text]];
}

/**
 * Whether the screen is older than the latest of the user's changes, as it shows what one of them has replaced or made.
 * Anything else has come from a colleague since, who may even have brought back what the user had made of it.
 */
const isOlder = (own: OwnChange[], isShown: (version: Payload) => boolean) =>
  own.some(({ former, body }) => !former || isShown(former) || isShown(body));

/** The given members of a body, and those that say which record is meant. */
function only(body: Payload, members: string[], { shape }: SharedRecord): Payload {
  const kept = new Set([...members, ...(shape.fixed ?? [])]);
  return Object.fromEntries(Object.entries(body).filter(([name]) => kept.has(name)));
}

/** What has changed in a record since the user saw it and decided. */
function differences(seen: Payload[], theirs: Payload, { shape }: SharedRecord): Clash[] {
  // what an earlier change of the user's has brought along is no part of the record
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
