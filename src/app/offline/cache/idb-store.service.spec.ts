/*
 * Checks what `IdbStoreService` gives back after a restart, and how it reports failures, against
 * an IndexedDB that lives in memory. Each `start` makes a new service that opens the database for
 * itself, so two of them can also act as two tabs.
 */
import 'fake-indexeddb/auto';
import { TestBed } from '@angular/core/testing';
import { openDB } from 'idb';
import { IdbStoreService } from './idb-store.service';

describe('IdbStoreService', () => {
  const start = () => TestBed.resetTestingModule().inject(IdbStoreService);

  beforeEach(() => {
    // A new factory has no databases, so no test sees another's values.
    globalThis.indexedDB = new IDBFactory();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
  });
  afterEach(() => vi.restoreAllMocks());

  // A text that parses to a list, object, number or boolean is stored parsed. '"quoted"' parses to
  // a text, so it is stored as it stands and loses its quotes when `get` parses it.
  it.each([
    [{ names: ['a'] }, { names: ['a'] }],
    ['{"names":["a"]}', { names: ['a'] }],
    ['true', true],
    [false, false],
    ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
    ['"quoted"', 'quoted'],
    [undefined, null],
  ])('gives %j back as %j after a restart', async (value, read) => {
    await start().set('key', value);
    expect(await start().get('key')).toEqual(read);
  });

  it('keeps bytes with their type, and refuses those that JSON would drop', async () => {
    const photo = new Blob([new Uint8Array([0, 255, 7])], { type: 'image/png' });
    await start().set('photo', photo);
    const read = (await start().get<Blob>('photo'))!;
    expect([read.type, ...new Uint8Array(await read.arrayBuffer())]).toEqual([
      'image/png',
      0,
      255,
      7,
    ]);
    await expect(start().set('record', { photo })).rejects.toThrow('photo');
  });

  it('fails when a write is undone at its end, and keeps the old value', async () => {
    const store = start();
    await store.set('key', 1);
    // Taken before the spy is set, or the mock would call itself.
    const { put } = IDBObjectStore.prototype;
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
      this: IDBObjectStore,
      ...given
    ) {
      const request = put.apply(this, given);
      // The request itself succeeds and only the transaction fails, so `set` must wait for `done`
      // as well as for `put`.
      request.addEventListener('success', () => this.transaction.abort());
      return request;
    });
    const success = vi.fn();
    await expect(store.set('key', 2, success)).rejects.toBeDefined();
    expect(success).not.toHaveBeenCalled();
    expect(await store.get('key')).toBe(1);
  });

  it('tells a store that cannot be opened from an empty one', async () => {
    // The service asks for version 2, and IndexedDB refuses to open a database at a lower version
    // than the stored one.
    (await openDB('quorvin_c', 3)).close();
    const failure = vi.fn();
    expect(await start().get('key', undefined, failure)).toBeNull();
    expect(failure).toHaveBeenCalledOnce();
  });

  it('can be cleared while another tab has it open, and used again by both', async () => {
    const [one, other] = [start(), start()];
    await one.set('old', 1);
    await other.get('old');
    // A database is deleted only once its open connections have closed, so both services must let
    // go of theirs and open anew.
    expect(await one.clear()).toBe(true);
    await other.set('new', 2);
    expect([await one.get('old'), await one.get('new')]).toEqual([null, 2]);
  });
});
