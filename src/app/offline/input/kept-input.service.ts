import { inject, Service } from '@angular/core';
import { asyncUrlToBlob, readFileAsDataURL } from '../../core/bytes';
import { DataStoreService } from '../../core/data-store.service';
import { newFileKey } from '../../core/files';
import { HttpService } from '../../core/http.service';
import { DEVICE_FILES } from '../../core/platform/device-files';
import { InputPlaces } from './input-places';
import { currentOwner } from '../cache/own-records';
import { idOf } from '../queue/temporary-ids';
import type { ServerIds } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';

/** Matches the address of a photo, a drawing or a recording that only the page has. */
const CONTENT = /^(blob:|data:[^,]*;base64,)/;

/** Prefix of the placeholder that stands for a file's address in stored input. */
const MARK = 'kept-file:';

/** MIME types of the files in a form's input, by their placeholders. */
type Types = Record<string, string>;

interface KeptFile {
  mark: string;
  /** MIME type, once the file is on the device. */
  type?: string;
}

/**
 * Keeps what a user types into a form, a note or a letter on the device, until it is sent or thrown away on purpose.
 * Only the same user gets it back, and another tab only once the one in which it was typed is closed. `form` names the form
 * and, where there are several, the record.
 */
@Service()
export class KeptInputService {
  private readonly device = inject(DEVICE_FILES);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly work = inject(WaitingWorkService);

  private readonly places = new InputPlaces();
  /** The last call that hasn't ended, by the key of its form. */
  private readonly underWay = new Map<string, Promise<unknown>>();
  /** The files in each form's input by their addresses. */
  private readonly files = new Map<string, Map<string, KeptFile>>();
  /** The input that isn't stored yet, by the key of its form: gives its text, unless a file of it isn't stored either. */
  private readonly unwritten = new Map<string, () => string | undefined>();
  /** Whether the page is being left. An ordinary write isn't finished then. */
  private isLeaving = false;

  constructor() {
    // after that of the store, which knows only what it has begun to write
    addEventListener('pagehide', () => {
      this.isLeaving = true;
      for (const key of this.unwritten.keys()) this.storeAtExit(key);
    });
    addEventListener('pageshow', () => (this.isLeaving = false));
  }

  /**
   * Stores what the user has typed into a form, with its photos and drawings: an object URL or data URL is a data URL
   * when it's read. Resolves to false when the device is full, and while nobody is signed in. With `isForLater`, what the
   * form has by now stays, and this input comes back when the form is opened without any.
   */
  keep(form: string, input: unknown, isForLater = false): Promise<boolean> {
    const key = this.keyOf(form);
    if (!key) return Promise.resolve(false);
    const files = (!isForLater && this.files.get(key)) || new Map<string, KeptFile>();
    if (!isForLater) this.files.set(key, files);
    const named = new Map<string, KeptFile>();
    // at once, as the form goes on changing the input
    const text = JSON.stringify(input ?? null, (_, value: unknown) => {
      if (typeof value !== 'string' || !CONTENT.test(value)) return value;
      // the next call may name the same file before it is stored
      const file = files.get(value) ?? { mark: MARK + newFileKey() };
      files.set(value, file);
      named.set(value, file);
      return file.mark;
    });
    const toStore = () => {
      const types = Object.fromEntries([...named.values()].map(({ mark, type }) => [mark, type]));
      return `{"types":${JSON.stringify(types)},"input":${text}}`;
    };
    const atExit = () =>
      [...named.values()].some(({ type }) => type === undefined) ? undefined : toStore();
    if (!isForLater) this.unwritten.set(key, atExit);
    // an estimate keeps its last changes only at this moment
    if (this.isLeaving) this.storeAtExit(key);
    return this.inTurn(key, async () => {
      // no tab has a place of now, so that this one can take the input over like that of a closed tab
      const stored = isForLater ? keyAt(Date.now(), key) : await this.storedKey(key);
      try {
        const added = [...named].filter(([, { type }]) => type === undefined);
        if (added.length)
          await this.announce(
            stored,
            added.map(([, { mark }]) => mark),
          );
        for (const [address, file] of added) {
          const bytes = await asyncUrlToBlob(address);
          await this.store.withRoom(() => this.device.write(pathOf(key, file.mark), bytes));
          file.type = bytes.type;
        }
      } catch (error) {
        console.error('Error while keeping a file: ', error);
        return false;
      }
      if (!(await this.store.set(stored, toStore()))) return false;
      for (const [address, file] of files) {
        if (named.has(address) || file.type === undefined) continue;
        file.type = undefined; // a later call may name the file again
        await this.device.remove(pathOf(key, file.mark)).catch(console.error);
      }
      return true;
    }).finally(() => this.unwritten.get(key) === atExit && this.unwritten.delete(key));
  }

  private storeAtExit(key: string): void {
    const place = this.places.found;
    const kept = place && this.unwritten.get(key)?.();
    if (kept) this.store.setJsonAtExit(keyAt(place, key), JSON.parse(kept));
  }

  /** Reads what is kept for a form, also if its record has got the server's id since. */
  async read<T>(form: string): Promise<T | undefined> {
    const kept = await this.readAs<T>(form);
    if (kept !== undefined) return kept;
    for (const former of await this.formerNames(form)) {
      const left = await this.move<T>(former, form);
      if (left !== undefined) return left;
    }
    return undefined;
  }

  /** Keeps what was typed into a form under its new name. Gives it, unless there is nothing. */
  async move<T>(former: string, form: string): Promise<T | undefined> {
    const left = await this.readAs<T>(former);
    if (left === undefined || !(await this.keep(form, left))) return undefined;
    await this.drop(former);
    return left;
  }

  /** The names that a form may have had while its record waited to be sent. */
  private async formerNames(form: string): Promise<string[]> {
    if (!/\d/.test(form)) return [];
    const { ids } = await this.work.readAll().catch(() => ({ ids: {} as ServerIds }));
    let names = [form];
    for (const [name, id] of Object.entries(ids)) {
      const withFormerId = (one: string) =>
        one.replace(/\d+/g, (number) => (number === String(id) ? idOf(name) : number));
      // that of a note has the ids of the client and of the project
      names = [...new Set([...names, ...names.map(withFormerId)])];
    }
    return names.slice(1);
  }

  private async readAs<T>(form: string): Promise<T | undefined> {
    const key = this.keyOf(form);
    if (!key) return undefined;
    return this.inTurn(key, async () => {
      const stored = await this.storedKey(key);
      await this.takeOver(key, stored);
      const kept = await this.store.getJsonAsync<{ types: Types; input?: T }>(stored);
      if (!kept?.types) return undefined;
      const files = new Map<string, KeptFile>();
      const text = JSON.stringify(kept.input) ?? '';
      for (const [mark, type] of Object.entries(kept.types)) {
        if (!text.includes(mark)) {
          // the app has ended before the input that names this file was stored
          await this.device.remove(pathOf(key, mark)).catch(console.error);
          continue;
        }
        const bytes = await this.device.read(pathOf(key, mark), type).catch(() => null);
        if (bytes) files.set(await readFileAsDataURL(bytes), { mark, type });
      }
      this.files.set(key, files);
      const addresses = new Map([...files].map(([address, { mark }]) => [mark, address]));
      return withAddresses(kept.input, addresses);
    });
  }

  /** Whether anything is kept for a form whose name begins like this, in any tab. */
  async hasAny(begin: string): Promise<boolean> {
    return (await this.store.keys(`typed_${begin}`)).length > 0;
  }

  async drop(form: string): Promise<boolean> {
    const key = this.keyOf(form);
    if (!key) return false;
    // at once, as what is kept next must not count on the removed files
    this.files.delete(key);
    this.unwritten.delete(key);
    return this.inTurn(key, async () => {
      const stored = await this.storedKey(key);
      const kept = await this.store.getJsonAsync<{ types?: Types }>(stored);
      for (const mark of Object.keys(kept?.types ?? {}))
        await this.device.remove(pathOf(key, mark)).catch(console.error);
      return this.store.remove(stored);
    });
  }

  /** Notes files before they are written, so that they can be removed if the app ends before their input is stored. */
  private async announce(stored: string, marks: string[]): Promise<void> {
    const kept = await this.store.getJsonAsync<{ types?: Types }>(stored);
    const types = { ...kept?.types, ...Object.fromEntries(marks.map((mark) => [mark, ''])) };
    await this.store.set(stored, JSON.stringify({ ...kept, types }));
  }

  /** Resolves when all that was given to `keep` so far is stored. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.underWay.values());
  }

  /** Runs the calls for a form one after another, so that a later one never overtakes an earlier one. */
  private inTurn<T>(key: string, work: () => Promise<T>): Promise<T> {
    const before = this.underWay.get(key);
    const end = before ? before.then(work, work) : work();
    this.underWay.set(key, end);
    return end.finally(() => this.underWay.get(key) === end && this.underWay.delete(key));
  }

  /**
   * Moves what a closed tab has left in a form to this tab's key, `stored`, unless this tab has kept something there
   * itself.
   */
  private async takeOver(key: string, stored: string): Promise<void> {
    const places = (await this.store.keys(key)).flatMap((found) => placeIn(found, key) ?? []);
    if (places.some((place) => keyAt(place, key) === stored)) return;
    const latestFirst = places.sort((a, b) => b - a);
    for (const place of latestFirst) {
      const left = keyAt(place, key);
      const isTaken = await this.places.whileFree(place, async () => {
        const text = await this.store.get(left);
        return !!text && (await this.store.set(stored, text)) && this.store.remove(left);
      });
      if (isTaken) return;
    }
  }

  /** Storage key of this tab's input in a form. */
  private async storedKey(key: string): Promise<string> {
    return keyAt(await this.places.own(), key);
  }

  /** Key of the user's input in a form, without its place; empty while nobody is signed in. */
  private keyOf(form: string): string {
    const owner = currentOwner(this.http);
    return owner && `typed_${form} ${owner}`;
  }
}

const keyAt = (place: number, key: string) => (place === 1 ? key : `${key} #${place}`);

/** The place in a storage key; undefined for the key of another form or user. */
function placeIn(stored: string, key: string): number | undefined {
  const found = /^(?: #(\d+))?$/.exec(stored.slice(key.length));
  return found ? Number(found[1] ?? 1) : undefined;
}

/** Path on the device of a file in a form's input. All tabs share the folder, so that one can take over another's. */
const pathOf = (key: string, mark: string) =>
  `quorvin/typed/${encodeURIComponent(key)}/${mark.slice(MARK.length)}`;

function withAddresses<T>(input: T | undefined, addresses: Map<string, string>): T | undefined {
  if (!addresses.size) return input;
  const text = JSON.stringify(input);
  return JSON.parse(text, (_, value) => addresses.get(value as string) ?? value) as T;
}
