/*
 * Checks that typed input outlives closed tabs, reloads, sent records and a full device. Each
 * service made by `tab` stands for one open page, with its own maps and place, while the injected
 * stores and device files are shared. Clearing `held` ends the open tabs; where sessionStorage is
 * cleared too, the next page is a new tab and not a reload.
 */
import 'fake-indexeddb/auto';
import { TestBed } from '@angular/core/testing';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { DEVICE_FILES } from '../../core/platform/device-files';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { KeptInputService } from './kept-input.service';

describe('typed input', () => {
  /** Names of the locks that the open tabs hold. */
  const held = new Set<string>();
  const tab = () => TestBed.runInInjectionContext(() => new KeptInputService());

  beforeEach(() => {
    held.clear();
    localStorage.clear();
    sessionStorage.clear();
    localStorage.setItem('quorv_user_id', '7');
    TestBed.inject(HttpService).set('authorization', 'token');
    const request = async (
      name: string,
      { mode }: LockOptions,
      run: (lock: unknown) => unknown,
    ) => {
      // Like a request with `ifAvailable`, this never waits: a taken name gives null at once. A
      // name stays taken until the test clears `held`. Shared requests come from `whileFree` and
      // leave no trace, as their lock ends with the work.
      const isFree = !held.has(name);
      if (mode !== 'shared') held.add(name);
      return run(isFree ? { name } : null);
    };
    Object.defineProperty(navigator, 'locks', { value: { request }, configurable: true });
  });
  afterEach(() => {
    Reflect.deleteProperty(navigator, 'locks');
    vi.restoreAllMocks();
  });

  it('of a tab that the browser has ended for a while is there when the user returns to it', async () => {
    const lead = { text: 'Hedge', photo: 'data:image/png;base64,aGk=' };
    const first = tab();
    await first.keep('lead', lead);
    await first.keep('note', 'Gate');
    const session = { ...sessionStorage };
    held.clear();
    sessionStorage.clear();
    // A place is a time in milliseconds. Within the same one, `other` would get the number of
    // `first`, and `again` couldn't have it back.
    await new Promise((resolve) => setTimeout(resolve, 2));

    // another tab goes on with one form only
    const other = tab();
    expect(await other.read('lead')).toEqual(lead);
    Object.assign(sessionStorage, session);
    const again = tab();
    expect(await again.read('note')).toBe('Gate');
    // `other` has moved this input to its own place and still holds that, so it can't be taken
    // over.
    expect(await again.read('lead')).toBeUndefined();
    expect(await other.read('lead')).toEqual(lead);
  });

  it('into a form is there when its record has got its number since, and only once', async () => {
    const tree = { note: 'Cable it', photo: 'data:image/png;base64,aGk=' };
    const store = tab();
    await store.keep('tree 1798850000000', tree);
    await store.keep('tree 230', 'another tree');
    await store.keep('note_1798850000001_1798850000002', 'They have a dog');
    const ids = { tree_1798850000000: 30, client_1798850000001: 31, lead_1798850000002: 32 };
    const work = TestBed.inject(WaitingWorkService);
    vi.spyOn(work, 'readAll').mockResolvedValue({ entries: [], ids });
    expect(await store.read('tree 30')).toEqual(tree);
    expect(await store.read('tree 1798850000000')).toBeUndefined();
    // Mixed names are tried as well: `note_1798850000001_32`, `note_31_1798850000002`, then the
    // one with both temporary ids, which is found.
    expect(await store.read('note_31_32')).toBe('They have a dog');
    await store.drop('tree 30');
    expect(await store.read('tree 30')).toBeUndefined();
  });

  it('keeps its photos when it is stored again before they are, or right after it was given up', async () => {
    const [oak, elm] = ['b2Fr', 'ZWxt'].map((bytes) => `data:image/png;base64,${bytes}`);
    const store = tab();
    const keep = (...photos: string[]) => store.keep('lead', photos);
    // The calls share one entry per photo. The third removes oak's file and clears its type, so
    // the fourth knows that it must write it again.
    await Promise.all([keep(oak), keep(oak, elm), keep(elm), keep(elm, oak)]);
    expect(await store.read('lead')).toEqual([elm, oak]);
    // `drop` forgets the entries before its turn comes. Otherwise the last call would count oak as
    // stored, and name a file that is then removed.
    await Promise.all([keep(oak), store.drop('lead'), keep(oak)]);
    expect(await store.read('lead')).toEqual([oak]);
  });

  it('leaves no photo on the device when the app ends before the input that names it is stored', async () => {
    const files = new Map<string, Blob>();
    let isEnded = false;
    const device = TestBed.inject(DEVICE_FILES);
    vi.spyOn(device, 'read').mockImplementation(async (path) => files.get(path) ?? null);
    vi.spyOn(device, 'remove').mockImplementation(async (path) => void files.delete(path));
    vi.spyOn(device, 'write').mockImplementation(async (path, bytes) => {
      files.set(path, bytes);
      if (isEnded) await new Promise(() => undefined);
    });
    const [oak, elm] = ['b2Fr', 'ZWxt'].map((it) => `data:image/png;base64,${it}`);
    const start = () => {
      held.clear();
      sessionStorage.clear();
      return tab();
    };
    await start().keep('lead', [oak]);
    isEnded = true;
    const last = start();
    // Takes over the first tab's input and learns that oak is on the device, so that the next call
    // adds only elm.
    await last.read('lead');
    void last.keep('lead', [oak, elm]);
    void last.keep('note', elm);
    await vi.waitFor(() => expect(files.size).toBe(3));

    const next = start();
    // Both elms were announced before they were written, but no stored input names them, so
    // reading removes their files.
    expect([await next.read('lead'), await next.read('note')]).toEqual([[oak], undefined]);
    expect(files.size).toBe(1);
  });

  it('keeps its last words when the page is left before the device has stored them', async () => {
    const store = tab();
    await store.keep('note', 'The gate');
    const never = new Promise<never>(() => undefined);
    const set = vi.spyOn(TestBed.inject(DataStoreService), 'set').mockReturnValue(never);
    // The first write hangs and the second never gets its turn, so only `unwritten` has the last
    // words.
    for (const words of ['The gate is', 'The gate is open']) void store.keep('note', words);
    void store.keep('letter', 'Dear');
    void store.drop('letter');
    await vi.waitFor(() => expect(set).toHaveBeenCalled());
    dispatchEvent(new Event('pagehide'));
    set.mockRestore();
    // With sessionStorage left as it is, `next` is the same tab after a reload and needs its old
    // place free.
    held.clear();
    const next = tab();
    expect(await next.read('note')).toBe('The gate is open');
    expect(await next.read('letter')).toBeUndefined();
  });

  it('can be asked for on a full device', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    // This also hits sessionStorage, where a tab notes its place. The failure is only logged, and
    // the place is used all the same.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError');
    });
    expect(await tab().read('lead')).toBeUndefined();
  });
});
