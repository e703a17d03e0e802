import { TestBed } from '@angular/core/testing';
import { DataStoreService } from '../../core/data-store.service';
import { ClearCacheService } from './clear-cache.service';

it('work that waits for the network stays, and stays its owner’s', async () => {
  localStorage.clear();
  const store = TestBed.inject(DataStoreService);
  const queue = '{"gmt":"+0200","requests":[{"id":1}]}';
  await store.set('requests', queue);
  await store.set('requests_owners', '{"1":"oak 7"}');
  await store.set('authorization', 'token');
  await store.set('mode', 'dark');
  localStorage.setItem('mode', 'dark');

  await TestBed.inject(ClearCacheService).clear();
  expect(await store.get('requests')).toBe(queue);
  expect(await store.get('requests_owners')).toBe('{"1":"oak 7"}');
  expect(await store.get('authorization')).toBeNull();
  expect([await store.get('mode'), localStorage.getItem('mode')]).toEqual(['dark', 'dark']);
});
