/*
 * Checks when `Autosave` sends a note, what it sends, and what outlasts a restart. The save given
 * to it sends nothing: it puts an entry into `saves`, through which a test reports the value as
 * queued, or ends the save with or without a refusal. Time is faked, so a pause passes only when a
 * test advances it.
 */
import { TestBed } from '@angular/core/testing';
import { signedIn, startApp } from '../../signin/session.testing';
import { Autosave } from './autosave.store';

interface Note {
  id: string;
  text: string;
  seen: string;
}

describe('Autosave', () => {
  /** The saves that haven't ended, the oldest first. */
  let saves: { text: string; queued: () => void; end: (isRefused?: boolean) => Promise<void> }[];
  let notes: Autosave<Note>;

  const start = (kept: Record<string, string>) => {
    saves = [];
    startApp(kept);
    notes = TestBed.runInInjectionContext(
      () =>
        new Autosave({
          name: 'local_form_notes',
          keyOf: ({ id }) => id,
          // Keeps the oldest `seen`: "4" typed over nothing and then "47" over "4" are sent as " >
          // 47".
          join: ({ seen }, later) => ({ ...later, seen }),
          save: (note, { queued, refused }) =>
            new Promise<void>((resolve) => {
              const end = async (isRefused = false) => {
                // The refusal has to come before the end, which is when `Autosave` looks at what
                // is left of the value.
                if (isRefused) refused(note);
                resolve();
                // Lets the callbacks of the ended save run, so that the list is up to date for the
                // next line.
                await vi.advanceTimersByTimeAsync(0);
              };
              saves.push({ text: `${note.seen} > ${note.text}`, queued, end });
            }),
        }),
    );
    return notes.resume();
  };
  const type = (text: string, seen: string, id = 'gate') => notes.change({ id, text, seen });
  const sent = () => saves.map(({ text }) => text);
  const listed = () => notes.unsaved().map(({ value, state }) => `${value.text}: ${state}`);
  const leaveApp = () => {
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    document.dispatchEvent(new Event('visibilitychange'));
  };

  beforeEach(async () => {
    localStorage.clear();
    vi.useFakeTimers();
    await start(signedIn());
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('sends what the server has refused with what the user has typed since', async () => {
    type('4', '');
    type('47', '4');
    await vi.advanceTimersByTimeAsync(1000);
    type('4711', '47');
    expect(listed()).toEqual(['47: saving', '4711: typed']);
    await saves[0].end(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(sent()).toEqual([' > 47', ' > 4711']);

    await saves[1].end(true);
    expect(listed()).toEqual(['4711: refused']);
    // nobody is told of the same refusal each time they look at another app
    leaveApp();
    expect(sent()).toHaveLength(2);
    type('4712', '4711');
    leaveApp();
    expect(sent().at(-1)).toBe(' > 4712');
    await saves[2].end();
    // The pause that began with 4712 runs out here, and mustn't send it a second time.
    await vi.advanceTimersByTimeAsync(1000);
    expect([listed(), sent().length]).toEqual([[], 3]);
  });

  it('sends after a restart what the queue has never had, and only to the same user', async () => {
    type('queued', '', 'dog');
    type('sent', '', 'gate');
    leaveApp();
    // From here the queue answers for the dog's note, so it is missing after the restart. The
    // gate's first note is still being sent without being queued, so it is sent again.
    saves[0].queued();
    type('typed', 'sent', 'gate');
    type('refused', '', 'yard');
    void notes.saveNow('yard');
    await saves[2].end(true);
    const kept = Object.fromEntries(Object.entries<string>(localStorage));

    localStorage.clear();
    await start({ ...kept, quorv_user_id: '8' });
    expect(listed()).toEqual([]);
    localStorage.clear();
    // Not awaited: `resume` ends only with its saves, which are ended further down.
    void start(kept);
    await vi.advanceTimersByTimeAsync(0);
    expect(sent()).toEqual([' > sent', 'sent > typed']);
    expect(listed()).toEqual(['sent: saving', 'typed: saving', 'refused: refused']);
    for (const { end } of saves) await end();
    // A refused note is sent only on demand or with a new change. Once it is through, the device
    // has nothing left to keep.
    void notes.saveNow('yard');
    await saves[2].end();
    expect(Object.keys(localStorage).filter((key) => key.includes('notes'))).toEqual([]);
  });
});
