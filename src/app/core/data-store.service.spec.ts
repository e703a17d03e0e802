/*
 * Tests of the store's promises to its callers: what comes back for texts and JSON, what a refused
 * write reports, what is given up on a full device and when the store counts as open. Most run on
 * the browser's local storage, which is emptied before each test; the test of opening puts a stub
 * in place of the database.
 */
import { TestBed } from '@angular/core/testing';
import { filter, NEVER } from 'rxjs';
import { DataStoreService } from './data-store.service';
import { DATABASE } from './platform/database';

describe('DataStoreService', () => {
  beforeEach(() => localStorage.clear());
  // Puts the real setItem back, without which the tests after the refused write couldn't store
  // anything.
  afterEach(() => vi.restoreAllMocks());

  it('keeps texts and records under its prefix', async () => {
    const store = TestBed.inject(DataStoreService);
    expect(await store.set('token_expire', '17')).toBe(true);
    expect(localStorage.getItem('quorvin_token_expire')).toBe('17');
    await store.setJson('user', { id: 7 });
    expect(await store.getJsonAsync('user')).toEqual({ id: 7 });
    await store.remove('user');
    expect(await store.get('user')).toBeNull();
  });

  it('gives a text that is not JSON as it is', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const store = TestBed.inject(DataStoreService);
    const heard = vi.fn();
    await store.setJson('a', 'abc');
    expect(await store.getJson('a', heard)).toBeNull();
    expect(heard).toHaveBeenCalledExactlyOnceWith('abc');
    expect(await store.getJsonAsync('a')).toBe('abc');
  });

  it('never reports a refused write as kept', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    const [done, failed] = [vi.fn(), vi.fn()];
    // However often withRoom tries the write, settle sees one final failure, so the failure
    // callback runs once.
    expect(await TestBed.inject(DataStoreService).set('a', '1', done, failed)).toBe(false);
    expect(done).not.toHaveBeenCalled();
    expect(failed).toHaveBeenCalledOnce();
  });

  it('removes copies to make room for waiting work, but not for another copy', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const store = TestBed.inject(DataStoreService);
    // One text of this length fits into the storage, two together don't.
    const big = 'x'.repeat(3_000_000);
    await store.set('estimateDraftDocuments', '[1]');
    await store.set('form_rigging', '{}');
    await store.set('workorder_1', big);
    // A work order is itself a cache, so its write doesn't go through withRoom and removes
    // nothing.
    expect(await store.set('workorder_2', big)).toBe(false);
    expect(await store.get('workorder_1')).not.toBeNull();

    // The first try fails, the spare caches go, workorder_1 among them, and the second try
    // succeeds.
    expect(await store.set('requests', big)).toBe(true);
    expect(await store.get('workorder_1')).toBeNull();
    // without network, a job couldn't be started without its form
    expect(await store.get('form_rigging')).toBe('{}');
    // All three tries fail, as requests now fills the space and isn't a cache. Before the last try
    // the form is removed too, so a write that is refused in the end can still cost the caches.
    expect(await store.set('post_requests', big)).toBe(false);
    expect(await store.get('form_rigging')).toBeNull();
    expect(await store.get('requests')).not.toBeNull();
    expect(await store.get('estimateDraftDocuments')).toBe('[1]');
  });

  it('says when it is open, again after a clearing on a phone, and never when it does not open', async () => {
    const database = {
      open: vi.fn(() => Promise.resolve()),
      writtenElsewhere$: NEVER,
      isOpen: async () => true,
      clear: async () => undefined,
    };
    // The stub has to be provided before the store is injected, because the store reads
    // writtenElsewhere$ while it is constructed.
    TestBed.configureTestingModule({ providers: [{ provide: DATABASE, useValue: database }] });
    const store = TestBed.inject(DataStoreService);
    const opened = vi.fn();
    store.dbReady$.pipe(filter(Boolean)).subscribe(opened);

    database.open.mockRejectedValueOnce(new Error('stuck'));
    await expect(store.init()).rejects.toThrow('stuck');
    expect(opened).not.toHaveBeenCalled();
    expect(store.dbReady$.value).toBe(false);

    await store.init();
    await store.clear();
    // One signal comes from the second init and one from the clearing. The subject emits true
    // again although its value was true already, so listeners learn that the database is a new
    // one.
    expect(opened).toHaveBeenCalledTimes(2);
    expect(store.dbReady$.value).toBe(true);
  });

  it('doubles the quotes of a text and of the texts in a record', () => {
    const store = TestBed.inject(DataStoreService);
    expect(store.doubleUpQuotesForSQLite("it's")).toBe("it''s");
    expect(store.doubleUpQuotesForSQLite({ a: ['‘x'] })).toEqual({ a: ["''x"] });
  });
});
