import { inject, signal } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { APP_LIFE } from '../../core/platform/app-life';
import { currentOwner } from '../cache/own-records';

export interface Unsaved<T> {
  readonly value: T;
  /**
   * - "typed": the value is saved when the user pauses.
   * - "saving": it is being sent.
   * - "queued": it is being sent, or waits, and the queue has it if the app ends.
   * - "refused": it stays in its field, and is sent again with the next change.
   */
  readonly state: 'typed' | 'saving' | 'queued' | 'refused';
}

/** How a save tells what becomes of its value, before it ends. */
interface Progress<T> {
  /** Call it once the value is in the queue, so that it isn't sent twice after a restart. */
  queued: () => void;
  /** Call it with what has to stay in its field after a refusal. Otherwise the old value comes back. */
  refused: (value: T) => void;
}

interface AutosaveOptions<T, R> {
  /** Storage key of the values that aren't in the queue yet. The user's name is added. */
  name: string;
  /** Milliseconds without another change before a value is saved; 1000 by default. */
  pause?: number;
  /**
   * Names what a value is about, such as the team note of a crew's day. A value without a key, such as a deletion, is given to
   * `save` only. It is listed until its save has ended, and never kept on the device here.
   */
  keyOf: (value: T) => string | undefined;
  /** Joins an unsaved value with a later one of the same key. What the user saw before the earlier one still counts. */
  join: (earlier: T, later: T) => T;
  /** Sends a value. It always ends. */
  save: (value: T, progress: Progress<T>) => Promise<R>;
  /** What the device keeps of a value, and the value that it makes of that after a restart. */
  toKept?: (value: T) => unknown;
  fromKept?: (kept: T) => T;
  /** Keeps the value of a key in another place than the list under `name`, or drops it there. */
  keep?: (key: string, value: T | undefined) => unknown;
}

/**
 * Saves what the user changes without a button: when they pause, and at once when the app goes into the background. A
 * screen that they leave calls `saveTyped`. The device keeps each value from its first keystroke until the queue has it.
 *
 * The screen shows `unsaved` over the loaded records, the latest last, so a refusal leaves nothing to undo.
 *
 * The user may type on while a value is being saved: Olivia writes "Gate 4711" into a crew's note, and "Pay day" into its
 * hidden note a moment later. If the server refuses the first change, it is sent again with the second.
 *
 * Create it in a service that lives as long as the app. After a sign-out the device keeps what isn't saved for the same
 * user.
 */
export class Autosave<T, R = unknown> {
  private readonly core = inject(CoreService);
  private readonly device = inject(DataStoreService);
  private readonly session = inject(HttpService);

  private readonly all = signal<readonly Unsaved<T>[]>([]);
  /** The saves that haven't ended. `stored` ends once the queue has the value, or with the save. */
  private readonly saves = new Set<{ ended: Promise<R>; stored: Promise<unknown> }>();
  /** The user whose values from the app's last run are in the list; empty after a sign-out. */
  private resumedFor = '';

  /** The values whose save hasn't ended, and those that were refused. */
  readonly unsaved = this.all.asReadonly();

  constructor(private readonly options: AutosaveOptions<T, R>) {
    this.core.on('logout').subscribe(() => {
      this.resumedFor = '';
      this.all.set([]);
    });
    inject(APP_LIFE).onActive((isActive) => isActive || this.saveTyped());
  }

  /** Takes a value that the user has typed, and saves it when they pause. */
  change(value: T): void {
    const { name, pause, keyOf } = this.options;
    const key = keyOf(value)!;
    this.add(value);
    this.core.afterWhile(`${name} ${key}`, () => this.saveTyped(key), pause);
  }

  /** Saves a value at once, together with what is typed under its key. */
  save(value: T): Promise<R> {
    return this.send(this.add(value));
  }

  /** Saves what was typed or refused under a key. */
  async saveNow(key: string): Promise<R | undefined> {
    const waiting = this.waiting(key);
    return waiting && this.send(waiting);
  }

  /** Saves what is typed, under one key or all. What was refused isn't tried again. */
  saveTyped(only?: string): void {
    const isMeant = ({ value, state }: Unsaved<T>) =>
      state === 'typed' && (only ?? this.options.keyOf(value)) === this.options.keyOf(value);
    for (const typed of this.all().filter(isMeant)) void this.send(typed);
  }

  /** Saves what is typed, and waits until the queue has it, which keeps the order of the calls that follow. */
  async store(): Promise<void> {
    this.saveTyped();
    await Promise.all([...this.saves].map(({ stored }) => stored));
  }

  /** Saves what is typed, and waits for all answers, before something that needs it on the server. */
  settle(): Promise<R[]> {
    this.saveTyped();
    return Promise.all([...this.saves].map(({ ended }) => ended));
  }

  /** What was typed or refused under a key. */
  typed(key: string): T | undefined {
    return this.waiting(key)?.value;
  }

  /** The values under a key that are being sent, the oldest first. */
  sending(key: string): T[] {
    return this.all().flatMap(({ value, state }) =>
      ['saving', 'queued'].includes(state) && this.options.keyOf(value) === key ? [value] : [],
    );
  }

  /**
   * Saves what the app's last run hasn't put into the queue, once after each sign-in. Call it when the screen opens, before
   * the user can type. Resolves to the results of the saves.
   */
  async resume(): Promise<R[]> {
    const owner = currentOwner(this.session);
    if (!owner || owner === this.resumedFor) return [];
    this.resumedFor = owner;
    const { name, fromKept = (value: T) => value } = this.options;
    const kept = await this.device.getJsonAsync<(T & { isRefused?: boolean })[]>(
      `${name} ${owner}`,
    );
    if (!kept?.length || owner !== currentOwner(this.session)) return [];
    const restored = kept.map(({ isRefused, ...value }): Unsaved<T> => {
      return { value: fromKept(value as T), state: isRefused ? 'refused' : 'typed' };
    });
    this.all.update((all) => [...restored, ...all]);
    const typed = restored.filter(({ state }) => state === 'typed');
    return Promise.all(typed.map((one) => this.send(one)));
  }

  /** Lists a value in place of what was typed or refused under its key. */
  private add(value: T): Unsaved<T> {
    const { keyOf, join } = this.options;
    const former = this.waiting(keyOf(value));
    const latest = former ? join(former.value, value) : value;
    const added: Unsaved<T> = { value: latest, state: 'typed' };
    this.all.update((all) => [...all.filter((one) => one !== former), added]);
    this.keep(value);
    return added;
  }

  private send(typed: Unsaved<T>): Promise<R> {
    const { value } = typed;
    let sent = this.replace(typed, { value, state: 'saving' });
    let left: T | undefined;
    let tellStored: () => void;
    const isStored = new Promise<void>((resolve) => (tellStored = resolve));
    const queued = () => {
      sent = this.replace(sent, { value, state: 'queued' });
      this.keep(value);
      tellStored();
    };
    const refused = (value: T) => void (left = value);
    const ended = this.options.save(value, { queued, refused }).finally(() => {
      this.saves.delete(save);
      this.end(sent, left);
    });
    const save = { ended, stored: Promise.race([isStored, ended]) };
    this.saves.add(save);
    return ended;
  }

  /** Takes a value off the list. What is `left` of it after a refusal is joined with what the user has typed since. */
  private end(sent: Unsaved<T>, left?: T): void {
    if (!this.all().includes(sent)) return; // the user has signed out
    const since = left && this.waiting(this.options.keyOf(left));
    this.all.update((all) => all.filter((one) => one !== sent));
    if (since) this.replace(since, { ...since, value: this.options.join(left!, since.value) });
    else if (left) this.all.update((all) => [...all, { value: left, state: 'refused' }]);
    this.keep(sent.value);
  }

  private replace(former: Unsaved<T>, latest: Unsaved<T>): Unsaved<T> {
    this.all.update((all) => all.map((one) => (one === former ? latest : one)));
    return latest;
  }

  private waiting(key: string | undefined): Unsaved<T> | undefined {
    const isWaiting = ({ value, state }: Unsaved<T>) =>
      ['typed', 'refused'].includes(state) && this.options.keyOf(value) === key;
    return key === undefined ? undefined : this.all().find(isWaiting);
  }

  /** Stores what isn't in the queue yet, at once: the page may be closed right after a keystroke. */
  private keep(changed: T): void {
    const { keyOf, join, keep } = this.options;
    const key = keyOf(changed);
    if (key === undefined) return;
    const isUnqueued = ({ value, state }: Unsaved<T>) =>
      state !== 'queued' && keyOf(value) !== undefined;
    const unqueued = this.all().filter(isUnqueued);
    if (!keep) return this.keepList(unqueued);
    const values = unqueued.map(({ value }) => value).filter((value) => keyOf(value) === key);
    keep(key, values.length ? values.reduce(join) : undefined);
  }

  private keepList(unqueued: Unsaved<T>[]): void {
    if (!this.resumedFor) return; // the user has left
    const { name, toKept = (value: T) => value } = this.options;
    const kept = unqueued.map(({ value, state }) => ({
      ...(toKept(value) as object),
      isRefused: state === 'refused' || undefined,
    }));
    const key = `${name} ${this.resumedFor}`;
    void (kept.length ? this.device.setJson(key, kept) : this.device.remove(key));
  }
}
