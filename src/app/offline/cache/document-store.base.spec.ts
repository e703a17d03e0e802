/*
 * Checks that a `DocumentStore` keeps its records across restarts and apart from other users. A
 * new TestBed stands in for a restart: services and memory are fresh, while localStorage keeps
 * what was written. So the tests write, call `start` and read again to see what has reached the
 * device. The stores aren't told of a sign-in, but compare the current owner with their own at the
 * next call.
 */
import { provideHttpClient } from '@angular/common/http';
import { Service } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { goesAtSignOut } from '../../core/stored-keys';
import { HttpService } from '../../core/http.service';
import { newUser } from '../../signin/user.model';
import { DocumentStore } from './document-store.base';
import { UserDocumentsStore } from './document-stores';

/**
 * Its records are stored under `estimateDraftDocuments`, a key that `goesAtSignOut` is expected to
 * spare.
 */
@Service()
class DraftsStore extends DocumentStore<{ id: number }> {
  constructor() {
    super('estimateDraft');
  }
}

describe('DocumentStore', () => {
  let store: UserDocumentsStore;

  const start = () => {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [provideHttpClient()] });
    store = TestBed.inject(UserDocumentsStore);
  };
  const signIn = (id: string, company = 'oak') => {
    const http = TestBed.inject(HttpService);
    http.setUrl(`https://${company}.example/app`);
    http.set('authorization', 'token');
    localStorage.setItem('quorv_user_id', id);
  };
  const user = (id: number, name = '') => ({ ...newUser(), id, name });
  const ids = async () => (await store.getAll()).map(({ id }) => id);

  // The storage is cleared first, as the store begins to read in its constructor. The sign-in
  // comes last because it needs the new TestBed's `HttpService`.
  beforeEach(() => {
    localStorage.clear();
    start();
    signIn('7');
  });

  it('adds and merges records, and has them after a restart', async () => {
    await store.mutateMany([user(1, 'Ann'), user(2), user(3)]);
    // With only an id and a phone given, `put` finds record 1 and copies the phone into it, so the
    // name has to survive.
    await store.mutate({ id: 1, phone: '5' } as ReturnType<typeof user>);
    expect(await store.delete(2)).toBe(true);
    expect(await store.delete(2)).toBe(false);
    start();
    expect(await ids()).toEqual([1, 3]);
    expect(await store.get(1)).toMatchObject({ name: 'Ann', phone: '5' });
    await store.replaceAll([user(3), user(4)]);
    start();
    expect(await ids()).toEqual([3, 4]);
  });

  it('gives copies of the first records, and the records themselves one by one', async () => {
    await store.mutateMany([user(1), user(2), user(3)]);
    const copies = await store.getAll(2);
    copies[0].name = 'changed';
    expect(copies).toHaveLength(2);
    expect(await store.getBy(({ name }) => name === 'changed')).toBeUndefined();
    // `toBe` compares identity: a lookup by id and one by another member must lead to the same
    // object, not to equal copies.
    expect(await store.get(1)).toBe(await store.get('', 'name'));
  });

  it('gives a record at once when it has been read, and only to its user', async () => {
    await store.mutate(user(1));
    start();
    expect(store.getNow(1)).toBeUndefined();
    await store.waitForDocumentsLoading();
    expect(store.getNow(1)).toMatchObject({ id: 1 });
    // Nothing has reloaded the store since, so it still holds user 7's record. Only the owner
    // check in `getNow` keeps that back.
    signIn('9');
    expect(store.getNow(1)).toBeUndefined();
  });

  it('keeps records from other users, with and without a restart between them', async () => {
    await store.mutate(user(1));
    localStorage.removeItem('quorv_user_id');
    TestBed.inject(CoreService).emit('logout');
    signIn('9');
    expect(await ids()).toEqual([]);
    signIn('7', 'elm'); // the same number at another company
    expect(await ids()).toEqual([]);
    start();
    signIn('7');
    expect(await ids()).toEqual([1]);

    // This time there is no logout event, so the change of owner alone must make the store read
    // again. User 9's write has to leave user 7's list on the device.
    signIn('9');
    await store.mutate(user(2));
    expect(await ids()).toEqual([2]);
    signIn('7');
    expect(await ids()).toEqual([1]);
  });

  it('leaves the device at a sign-out, but for drafts', async () => {
    const drafts = TestBed.inject(DraftsStore);
    await Promise.all([store.mutate(user(1)), drafts.mutate({ id: 5 })]);
    await TestBed.inject(DataStoreService).removeWhere(goesAtSignOut);
    expect(JSON.stringify(localStorage)).not.toContain('userDocuments');
    // The removal touched only the device. Without a restart the store would still answer from
    // memory.
    start();
    signIn('7');
    expect(await ids()).toEqual([]);
    signIn('9');
    await TestBed.inject(DraftsStore).mutate({ id: 6 });
    expect(await TestBed.inject(DraftsStore).getAll()).toEqual([{ id: 6 }]);
    start();
    signIn('7');
    expect(await TestBed.inject(DraftsStore).getAll()).toEqual([{ id: 5 }]);
  });

  it('takes in what another tab of the browser has written', async () => {
    await store.mutate(user(1));
    localStorage.setItem('quorvin_userDocuments', JSON.stringify([user(1), user(2)]));
    // Browsers send this event only to other tabs, so the test dispatches it. The store then drops
    // its list and reads again, and `mutate` waits for that before it adds 3. Otherwise it would
    // write 1 and 3 over the other tab's 1 and 2.
    dispatchEvent(new StorageEvent('storage', { key: 'quorvin_userDocuments' }));
    await store.mutate(user(3));
    start();
    expect(await ids()).toEqual([1, 2, 3]);
  });

  it('says when the device has not kept a record', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    expect(await store.mutate(user(1))).toBe(false);
    vi.restoreAllMocks();
    // The failed call had already put the record in memory. This one merges into it and writes the
    // whole list again.
    expect(await store.mutate(user(1))).toBe(true);
  });
});
