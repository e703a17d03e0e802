/*
 * Checks that a record cache's queue goes on after a failed job, be it a change or the clean-up at
 * sign-out, with the records still there.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { startLists } from '../lists/lists.testing';
import { ClientDetailsCache } from './client-details-cache.service';

it('a change that fails keeps nobody from the cached records', async () => {
  startLists();
  const cache = TestBed.inject(ClientDetailsCache);
  await cache.put([{ _id: 1, name: 'Elm Co', type: 1, brandId: 1 }], ({ _id }) => _id);
  // Throws before anything is stored; the caller gets the rejection, while the next turn waits on
  // a promise that has caught it.
  const failing = () => {
    throw new Error('A record that nobody can read');
  };
  await expect(cache.change(1, failing)).rejects.toThrow('nobody can read');
  expect(await cache.get(1)).toMatchObject({ name: 'Elm Co' });
});

it("reads the cached records after a sign-out that wasn't finished", async () => {
  startLists();
  const cache = TestBed.inject(ClientDetailsCache);
  await cache.put([{ _id: 1, name: 'Elm Co', type: 1, brandId: 1 }], ({ _id }) => _id);
  // Only the clean-up's first read, that of the owner, fails: nothing is removed, and the next
  // turn finds the same owner.
  vi.spyOn(TestBed.inject(DataStoreService), 'get').mockRejectedValueOnce(new Error('No storage'));
  const error = vi.spyOn(console, 'error').mockReturnValue();
  TestBed.inject(CoreService).emit('logout');
  expect(await cache.get(1)).toMatchObject({ name: 'Elm Co' });
  error.mockRestore();
});
