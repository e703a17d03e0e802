/*
 * Checks that clearing the cache removes the session but spares waiting work and the colour mode.
 * The first import has to run before the store is used, as it installs an in-memory IndexedDB.
 * Every test begins with the same work and a token in the store; two of them then make
 * `localStorage` fail on writing or removing.
 */
import 'fake-indexeddb/auto';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { DataStoreService } from '../../core/data-store.service';
import { ClearCacheService } from './clear-cache.service';

describe('ClearCacheService', () => {
  // Each list of requests has a companion that says whose they are; without it, the work would
  // lose its owner.
  const waiting = {
    requests: '{"gmt":"+0200","requests":[{"id":1}]}',
    requests_owners: '{"1":"https://oak.example/app 7"}',
    post_requests: '[{"url":"/a"}]',
    post_requests_owners: '{"1":["https://oak.example/app 7"]}',
  };
  let store: DataStoreService;

  beforeEach(async () => {
    localStorage.clear();
    TestBed.configureTestingModule({ providers: [provideTranslateService()] });
    store = TestBed.inject(DataStoreService);
    for (const [key, text] of Object.entries(waiting)) await store.set(key, text);
    await store.set('authorization', 'token');
  });
  afterEach(() => vi.restoreAllMocks());

  it('leaves work that waits for the network, and whose it is', async () => {
    await store.set('mode', 'dark');
    // The colour mode exists twice, with and without the store's prefix, and both must survive.
    localStorage.setItem('mode', 'dark');
    await TestBed.inject(ClearCacheService).clear();
    for (const [key, text] of Object.entries(waiting)) expect(await store.get(key)).toBe(text);
    expect(await store.get('authorization')).toBeNull();
    expect([await store.get('mode'), localStorage.getItem('mode')]).toEqual(['dark', 'dark']);
  });

  it('never takes that work out of the store, so the app may be killed at any moment', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    // Installed after the work was stored. A `clear()` that emptied the store and wrote the work
    // back would lose it here.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('killed');
    });
    await TestBed.inject(ClearCacheService).clear();
    for (const [key, text] of Object.entries(waiting)) expect(await store.get(key)).toBe(text);
  });

  it('fails when nothing could be removed', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(Storage.prototype, 'removeItem').mockImplementation(() => {
      throw new Error('closed');
    });
    await expect(TestBed.inject(ClearCacheService).clear()).rejects.toThrow('not cleared');
  });
});
