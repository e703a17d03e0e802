/*
 * Runs StoreService on the test environment's localStorage and on a back end from the
 * configuration, then does a round trip through LocalStorageService. The StoreService tests build
 * their own store with the configuration they need, and localStorage is emptied before each test,
 * so no stored key carries over.
 */
import { TestBed } from '@angular/core/testing';
import { CoreConfig, CoreModule } from './core-config';
import { LocalStorageService } from './local-storage.service';
import { StoreService } from './store.service';

const storeWith = (store: CoreConfig['store']) => {
  TestBed.configureTestingModule({ providers: [CoreModule.forRoot({ store })] });
  return TestBed.inject(StoreService);
};

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

describe('StoreService', () => {
  it('answers within the call, under both prefixes', () => {
    const store = storeWith({ prefix: 'quorv_' });
    const heard: unknown[] = [];
    store.setPrefix('x');
    store.setJson('user', { id: 7 });
    // The prefix set at run time comes before the configured one: x + quorv_ + user.
    expect(localStorage.getItem('xquorv_user')).toBe('{"id":7}');
    store.getJson('user', (value) => heard.push(value));
    store.get('absent', (text) => heard.push(text));
    store.getJson('absent', (value) => heard.push(value));
    // Nothing is awaited before this check, so a callback that came later would leave the list
    // short.
    expect(heard).toEqual([{ id: 7 }, '', null]);
  });

  it('gives null for a text that is not JSON', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const store = storeWith({});
    await store.setAsync('a', 'plain');
    expect([
      await store.getAsync('a'),
      await store.getJsonAsync('a'),
      await store.has('b'),
    ]).toEqual(['plain', null, false]);
  });

  it('tells when the storage refuses', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const store = storeWith({});
    // `setItem` is replaced on the prototype, where the call finds it whichever Storage object the
    // store holds.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('full');
    });
    const [done, failed] = [vi.fn(), vi.fn()];
    store.set('a', '1', done, failed);
    expect([done.mock.calls.length, failed.mock.calls.length]).toEqual([0, 1]);
    // Without a failure callback the back end throws, and `setAsync` turns that into false.
    expect(await store.setAsync('a', '1')).toBe(false);
  });

  it('hands the operations that the configuration gives to its back end', async () => {
    const texts = new Map<string, string>();
    const store = storeWith({
      prefix: 'p_',
      set: async (key, text) => void texts.set(key, text),
      get: async (key) => texts.get(key),
    });
    await store.setJsonAsync('a', [1]);
    expect(await store.getJsonAsync('a')).toEqual([1]);
    expect(await store.remove('a')).toBe(true); // on the web view's storage, as before
    // The text is still in the map: no `remove` was configured, so the web view's version ran, and
    // deleting an absent key succeeds there.
    expect([...texts.keys(), localStorage.length]).toEqual(['p_a', 1]);
  });
});

describe('LocalStorageService', () => {
  // Each row is the value, the text stored for it and what is read back; undefined comes back as
  // the empty text.
  it.each([
    [{ top: 28 }, '{"top":28}', { top: 28 }],
    ['text', 'text', 'text'],
    [5, '5', 5],
    [undefined, '', ''],
  ])('keeps %o', (value, text, back) => {
    const storage = TestBed.inject(LocalStorageService);
    storage.set('app_insets', value);
    expect(localStorage.getItem('quorv_app_insets')).toBe(text);
    expect(storage.get('app_insets')).toEqual(back);
    expect(storage.getUnprefixed('app_insets')).toBeNull();
  });
});
