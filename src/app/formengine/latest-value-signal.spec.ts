/*
 * Leads one setting through a list, a stream and two promises, and checks that only its current
 * source decides the signal's value.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { MaybeAsync, latestValueSignal } from './latest-value-signal';

it('follows a list, a stream or a promise, and nothing that it has left', async () => {
  const stream = new Subject<number[]>();
  const setting = signal<MaybeAsync<number[]>>([1]);
  const list = TestBed.runInInjectionContext(() => latestValueSignal(setting));
  const give = (value: MaybeAsync<number[]>) => {
    setting.set(value);
    TestBed.tick();
    return list();
  };
  expect([list(), give(stream)]).toEqual([[1], undefined]);
  stream.next([2]);
  expect(list()).toEqual([2]);

  let late!: (list: number[]) => void;
  // The tick in `give` runs the effect's cleanup, which unsubscribes from the stream.
  expect([give(new Promise((resolve) => (late = resolve))), stream.observed]).toEqual([
    undefined,
    false,
  ]);
  give(Promise.resolve([4]));
  await Promise.resolve();
  // The older promise resolves last, but its subscription has ended, so [3] is dropped.
  late([3]);
  await Promise.resolve();
  expect(list()).toEqual([4]);
});
