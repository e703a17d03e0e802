/*
 * Checks the shared services of `CoreService`: signals, latches, locks, delayed calls, linked ids,
 * device detection and small helpers for records. Signals reach only those who listen at that
 * moment, while latches also answer those who ask later. Promises are given one turn of the
 * microtask queue before the tests compare what was heard, and delayed calls run on a fake clock.
 * The last test is about `hostOf` alone.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from './core.service';
import { hostOf } from './host';

describe('CoreService', () => {
  let core: CoreService;
  beforeEach(() => (core = TestBed.inject(CoreService)));
  // Takes the spies off again, or the storage that throws would stay in place for the next tests.
  afterEach(() => vi.restoreAllMocks());

  it('keeps its identifier, and starts when the storage refuses it', () => {
    // The form of a random UUID: version digit 4, then a variant digit of 8, 9, a or b.
    expect(core.deviceID).toMatch(
      /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/,
    );
    vi.spyOn(console, 'error').mockReturnValue();
    // Set on the prototype, because a function assigned to `localStorage` itself would be stored
    // as an item.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('full');
    });
    // Without the reset, `inject` would give back the same instance. The new one can't write, so
    // an equal identifier must have been read from the storage.
    TestBed.resetTestingModule();
    expect(TestBed.inject(CoreService).deviceID).toBe(core.deviceID);
  });

  it('carries a signal to those who listen now', () => {
    const heard: string[] = [];
    // Nobody listens yet, so this value must not turn up in `heard` later.
    core.emit('online', false);
    core.on('online').subscribe({
      next: (value) => heard.push(`first ${value}`),
      complete: () => heard.push('first ended'),
    });
    core.on('online').subscribe((value) => heard.push(`second ${value}`));
    core.emit('online', true);
    // Ends the present subscriptions, but not the name: the third listener subscribes afterwards
    // and still gets its value.
    core.off('online');
    core.on('online').subscribe((value) => heard.push(`third ${value}`));
    core.emit('online', false);
    expect(heard).toEqual(['first true', 'second true', 'first ended', 'third false']);
  });

  it('lets latches wait until completed, and again after clearing or a falsy value', async () => {
    const heard: unknown[] = [];
    const wait = () => void core.onComplete('config').then((value) => heard.push(value));
    wait();
    // Releases the first waiter with 0, but a falsy value doesn't keep the latch closed behind it:
    // the second waiter goes on waiting.
    core.complete('config', 0);
    wait();
    await Promise.resolve();
    expect(heard).toEqual([0]);
    core.complete('config');
    wait();
    core.clearCompleted('config');
    wait();
    await Promise.resolve();
    // The second and third waiters got `true`, the value when none is given. The fourth came after
    // the clearing and still waits.
    expect(heard).toEqual([0, true, true]);
  });

  it('holds those who wait for a lock until it is clear', async () => {
    const heard = vi.fn();
    // A key that was never locked must resolve at once, or the test would hang here.
    await core.onUnlock('a');
    core.lock('a');
    void core.onUnlock('a').then(heard);
    await Promise.resolve();
    expect([core.locked('a'), heard.mock.calls.length]).toEqual([true, 0]);
    core.unlock('a');
    await Promise.resolve();
    expect([core.locked('a'), heard.mock.calls.length]).toEqual([false, 1]);
  });

  it('runs the last of a burst, by text or by object', () => {
    vi.useFakeTimers();
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    const ran: string[] = [];
    const [one, two] = [new Date(), { screen: 2 }];
    // The rounds start at 0, 300 and 600 ms, and each call replaces the waiting one with the same
    // key. A call without a key shares one common timer.
    for (const call of ['1', '2', '3']) {
      core.afterWhile('key', () => ran.push(`key ${call}`));
      core.afterWhile(one, () => ran.push(`one ${call}`), 1200);
      core.afterWhile(two, () => ran.push(`two ${call}`), 1200);
      core.afterWhile(() => ran.push(`common ${call}`));
      vi.advanceTimersByTime(300);
    }
    // Now at 1599 ms. Had the calls of the first round not been replaced, they would have run by
    // now.
    vi.advanceTimersByTime(699);
    expect(ran).toEqual([]);
    vi.advanceTimersByTime(1000);
    // The default wait is shorter than 1200 ms, so `key` and `common` come before the two objects,
    // whose waits end at 1800 ms.
    expect(ran).toEqual(['key 3', 'common 3', 'one 3', 'two 3']);
    core.afterWhile(5 as never, () => ran.push('never'));
    // Once in all: the number is refused as a key, and the texts and objects above passed without
    // a warning.
    expect(warn).toHaveBeenCalledOnce();
    // `restoreAllMocks` doesn't bring back the real clock.
    vi.useRealTimers();
  });

  it('links the live ids of a collection', async () => {
    const ids = [1, 2];
    core.addLink('Crews', () => ids, 'teams');
    core.emit('crews_changed'); // before the first load: nothing
    expect(core.linkIds).toEqual({});
    core.complete('crews_loaded');
    await Promise.resolve();
    // Taken before the third id is added: whoever already holds the array must see the change. The
    // events use the name in lower case, the link keeps "Crews".
    const held = core.linkIds['Crews'];
    ids.push(3);
    core.emit('crews_changed');
    expect(held).toEqual([1, 2, 3]);
    expect(core.linkRealCollectionName).toEqual({ Crews: 'teams' });
  });

  // The order of the checks matters: the first agent also contains "Android", and the second also
  // "iPhone".
  it.each([
    ['Mozilla/5.0 (Windows Phone 10; Android 6)', 'Windows Phone'],
    ['Mozilla/5.0 (Linux; Android 15) like iPhone', 'Android'],
    ['Mozilla/5.0 (iPad; CPU OS 18)', 'iOS'],
    ['', 'Web'],
  ])('knows the device by "%s"', (agent, device) => {
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(agent);
    // Called again because the service was created in `beforeEach`, before the agent was replaced.
    core.detectDevice();
    expect([core.device, core.isMobile(), core.isTablet()]).toEqual([
      device,
      device !== 'Web',
      agent.includes('iPad'),
    ]);
  });

  it('joins the two versions', () => {
    core.setAppVersion('2.0.11');
    expect(core.version).toBe('2.0.11');
    core.setDateVersion('0312');
    expect(core.version).toBe('2.0.11 0312');
  });

  it('turns records and lists into one another', () => {
    const record = { a: 0, b: '', c: false, d: null, e: 'x' };
    // Empty text and null are left out, but 0 and false count as values. With `true` the result
    // holds the keys instead.
    expect(core.ota(record)).toEqual([0, false, 'x']);
    expect(core.ota(record, true)).toEqual(['a', 'c', 'e']);
    expect(core.splice([{ _id: 1 }], [{ _id: 1 }, { _id: 2 }])).toEqual([{ _id: 2 }]);
    // Sorted as numbers; as texts, "30" would come before "4".
    expect(core.ids2id(30, 4)).toBe('4,30');
    const target = { a: [5], c: 2 };
    core.copy({ a: { b: 1 } }, target);
    // The source comes first in `copy`. Its `a` replaces the whole list instead of being merged
    // into it, and `c` stays.
    expect(target).toEqual({ a: { b: 1 }, c: 2 });
  });

  it('has a host that does nothing outside a browser', () => {
    // An object without any browser members: writing to the storage must not throw, and reading
    // finds nothing.
    const { ssr, storage, document, navigator } = hostOf({});
    storage.setItem('a', '1');
    expect([
      ssr,
      storage.getItem('a'),
      document.querySelector('body'),
      navigator.userAgent,
    ]).toEqual([true, null, null, '']);
  });
});
