/*
 * Checks which keys `browserDatabase` leaves in localStorage and which it moves to IndexedDB,
 * using a fake IndexedDB. Before each test localStorage is filled with both sorts of keys. A
 * further database made over the same storage plays the app's next start or a second tab.
 */
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { firstValueFrom } from 'rxjs';
import { browserDatabase } from './browser-database';

describe('browserDatabase', () => {
  const small = { quorvin_requests: '{}', quorvin_user: '{}', quorvin_lang: 'fr', deviceID: 'a' };
  const bulky = { quorvin_client_details7: '{"_id":7}', quorvin_estimateDraftDocuments: '[1]' };

  beforeEach(() => {
    localStorage.clear();
    // A new factory holds no databases, so nothing stored by one test reaches the next.
    vi.stubGlobal('indexedDB', new IDBFactory());
    for (const [key, text] of Object.entries({ ...small, ...bulky })) localStorage[key] = text;
  });
  afterEach(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  it('moves the copies and drafts of an earlier version out of the web view’s storage', async () => {
    const database = browserDatabase();
    // The first access moves the old copies before it writes, so the old '{"_id":7}' can't replace
    // 'newer'.
    await database.set('quorvin_client_details7', 'newer');
    expect({ ...localStorage }).toEqual(small);

    const restarted = browserDatabase();
    expect(await restarted.get('quorvin_client_details7')).toBe('newer');
    expect(await restarted.get('quorvin_estimateDraftDocuments')).toBe('[1]');
    expect(await restarted.keys('quorvin_requests')).toEqual(Object.keys(small));
    await restarted.remove(await restarted.keys());
    expect(await restarted.keys()).toEqual([]);
  });

  it('drops old copies and keeps all else when IndexedDB does not open', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(indexedDB, 'open').mockImplementation(() => {
      throw new DOMException('denied', 'SecurityError');
    });
    const database = browserDatabase();
    // The failed move is caught, but reading a bulky key still needs the database and so rejects.
    await expect(database.get('quorvin_client_details7')).rejects.toThrow();
    expect(await database.get('quorvin_requests')).toBe('{}');
    expect({ ...localStorage }).toEqual({ ...small, quorvin_estimateDraftDocuments: '[1]' });
  });

  it('keeps a draft that is still being written when the page is left, but not a removed one', async () => {
    const [draft, sent] = ['quorvin_chat_4_data x 1', 'quorvin_chat_5_data x 1'];
    const database = browserDatabase();
    await database.set(draft, 'Half');
    // neither of them is finished in a page that is left
    void database.set(draft, 'Half a sentence');
    void database.set(sent, 'On my way');
    // These calls change the list of unwritten drafts before their first await, so at `pagehide`
    // only the first draft is left in it.
    void database.remove([sent]);
    dispatchEvent(new Event('pagehide'));
    expect(localStorage[draft]).toBe('Half a sentence');
    expect(localStorage).not.toHaveProperty([sent]);
    expect(await browserDatabase().get(draft)).toBe('Half a sentence');
  });

  it('tells the other tabs of a copy that it has written', async () => {
    // A channel doesn't hear its own messages, hence two databases. The subscription comes first,
    // as a message isn't kept for later listeners.
    const heard = firstValueFrom(browserDatabase().writtenElsewhere$);
    await browserDatabase().set('quorvin_userDocuments', '[]');
    expect(await heard).toBe('quorvin_userDocuments');
  });
});
