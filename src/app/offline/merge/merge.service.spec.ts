/*
 * Runs changes of one record through the app's services against a simulated `Device` with its own
 * server, storage and queue, to pin down how they merge with what a colleague saves meanwhile.
 * Small record services stand in for the real ones, covering calls that name changed members,
 * calls that carry the whole record, and decisions. The tests steer by shared variables: `now` is
 * what the server returns when a record is read, `answer` is what the user chooses, and `asked`
 * collects the rows of the questions. They must be set before the call or before
 * `device.online(true)`, which lets waiting work leave and read the record. `beforeEach` resets
 * them.
 */
import { Service, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { ModalService } from '../../core/modal/modal.service';
import { kindOfKey } from '../../core/stored-keys';
import type { ComparedPath } from '../calls';
import { ChangesService } from '../changes.service';
import { CreationsService } from '../creations.service';
import type { Payload } from '../queue/offline-request';
import { Device, limitStorage, stored } from '../offline.testing';
import { RecentChanges } from '../queue/recent-changes.service';
import type { Call } from '../queue/temporary-ids';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { Read, SHARED_RECORDS, SharedRecord } from './shared-record';
import { type Choices, type Clash, mergeThree } from './three-way';

/** Records that stand under their call's path. */
abstract class Tree implements SharedRecord {
  abstract readonly kind: SharedRecord['kind'];
  /**
   * `fixed` members say which record is meant and don't count as changes. `signed` is among them
   * so that a new signature alone raises no clash and is left to `doubts`. A text is merged line
   * by line and a set entry by entry, while other members, such as `price`, count as one value.
   */
  readonly shape = { fixed: ['id', 'signed'], texts: ['note'], sets: ['tags'] };
  /**
   * The path of the read is derived from that of the call, so one rule in the server's `answer` (a
   * path ending in `/now`) serves these records, and reads never mix with what `sent` returns for
   * the call itself.
   */
  async read({ path }: Call, read: Read): Promise<Payload> {
    return (await read<{ data: Payload }>(`${path}/now`)).data;
  }
  describe({ members, mine, theirs }: Clash) {
    // One name is enough, as the clashes in these tests concern a single member. `String` turns
    // the numbers into the texts that a row shows, so price 6 becomes '6'.
    const [name] = members;
    return { name, mine: String(mine?.[name]), theirs: String(theirs?.[name]) };
  }
}
/**
 * `MergeService` reduces such a call to the members that differ from the server's record, plus the
 * fixed ones. Members that the call doesn't name are left out of the comparison.
 */
@Service()
class Changed extends Tree {
  readonly kind = 'changes';
}
/**
 * Such a call leaves with its full body, so a colleague's values have to be merged into it, or
 * they would be overwritten with what the user's screen showed.
 */
@Service()
class Whole extends Tree {
  readonly kind = 'whole';
  /** The client signs a price. */
  doubts(merged: Payload, theirs: Payload, seen: Payload[]) {
    // A signature counts as news if none of the seen versions has it. Once the user has confirmed,
    // the merge runs again with the server's record as the seen one, so the same signature raises
    // no second doubt.
    const isNews = !!theirs.signed && !seen.some(({ signed }) => signed === theirs.signed);
    const name = `signed ${theirs.price} → ${merged.price}`;
    // With a signature that is news, price 6 against the server's 5 gives the row 'signed 5 → 6',
    // while equal prices give none, however the other members differ. As `mine` and `theirs` are
    // empty, a refusal's message shows the name alone.
    return isNews && merged.price !== theirs.price ? [{ name, mine: '', theirs: '' }] : [];
  }
}
/**
 * For this kind, nothing is merged into the body. Any difference between the server's record and
 * what the user saw becomes a question whether the decision still holds.
 */
@Service()
class Decision extends Tree {
  readonly kind = 'decision';
}
@Service()
class Booking extends Decision {
  /**
   * Makes `settle` report `isUndone` once the user has been asked, so that the decision leaves as
   * a new request and not as a repeat of the earlier one.
   */
  readonly knowsOwnTry = true;
}

describe('a change of a record that a colleague changes too', () => {
  const [CHANGED, WHOLE] = ['/leads/update_lead', '/estimates/save'] as const;
  const DECISION = '/estimates/update_status';
  const BOOKING = '/schedule/event/create';
  const seen = { name: 'Elm', price: 5, note: 'Mind the dog' };
  let device: Device;
  // The server's record. Tests replace the object and don't change it in place, as it starts out
  // as `seen` itself.
  let now: Payload;
  /** How the user answers the question what counts. */
  let answer: Choices | undefined;
  const asked: unknown[] = [];
  /** What happens while the user thinks. */
  let meanwhile: () => void;
  let isCodeThere: boolean;
  /** Resolves when a slow line has brought the code. */
  let codeComes: Promise<unknown>;
  // The body is the full record as a form would send it, the user's change laid over what they
  // saw. What is really changed has to be found by comparing it with `seen`.
  const update = (
    path: ComparedPath,
    change: Payload,
    onTaken?: (reply: unknown, saved?: Payload) => void,
  ) =>
    TestBed.inject(ChangesService).update(path, {
      body: { id: 1, ...seen, ...change },
      seen,
      onTaken,
    });
  // The mark differs from request to request, so it is taken off before bodies are compared. The
  // test about waiting decisions reads the marks directly.
  const sent = (path: string) =>
    device.server.bodiesOf(path).map(({ request_mark: _, ...body }) => body);

  beforeEach(() => {
    // `MergeService.send` logs failures that are neither refusals nor missing answers, such as
    // code that can't be loaded. The spy keeps those expected errors out of the test output.
    vi.spyOn(console, 'error').mockReturnValue();
    // Both variables are read when the loader is called, so a test can still take the code away or
    // slow it down after this setup.
    const load = (record: Type<SharedRecord>) => () =>
      isCodeThere ? codeComes.then(() => record) : Promise.reject(new Error('No network'));
    const records = {
      [CHANGED]: load(Changed),
      [WHOLE]: load(Whole),
      [DECISION]: load(Decision),
      [BOOKING]: load(Booking),
    };
    isCodeThere = true;
    codeComes = Promise.resolve();
    // Plays the dialog that `whatCounts` opens. The order matters: `meanwhile` runs before the
    // answer, so the next read already meets the colleague's newer record. `onClose` follows in
    // any case. After `decide` it has no effect, as a promise settles once, and without an
    // `answer` it means that the user gives up.
    const show = (dialog: {
      rows: unknown[];
      decide: (it: Choices) => void;
      onClose: () => void;
    }) => {
      asked.push(...dialog.rows);
      meanwhile();
      if (answer) dialog.decide(answer);
      dialog.onClose();
    };
    device = new Device([
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(records) },
      { provide: ModalService, useValue: { show } },
    ]);
    now = seen;
    answer = undefined;
    meanwhile = () => undefined;
    // Emptied in place, because `show` and the tests share this one array.
    asked.length = 0;
    // `now` is looked up at the time of the request, so assigning it later changes what the next
    // read returns.
    device.server.answer = (path) =>
      path.endsWith('/now') ? { status: true, data: now } : { status: true, data: { lead_id: 3 } };
  });
  afterEach(() => vi.restoreAllMocks());

  it('names only what the user has changed, and keeps the words of both', async () => {
    now = { ...seen, price: 7, note: 'Mind the dog\nand the cat' };
    const saved = vi.fn();
    const change = { name: 'Oak', note: 'Mind the dog\nLong ladder' };
    expect(await update(CHANGED, change, saved)).toBe('taken');
    const note = 'Mind the dog\nand the cat\nLong ladder';
    // The price is missing because the user hasn't touched it: naming the 5 they saw would undo
    // the colleague's 7. In the note, both have added a line to 'Mind the dog', and the
    // colleague's comes first.
    expect(sent(CHANGED)).toEqual([{ id: 1, name: 'Oak', note }]);
    // for the screen
    expect(saved.mock.calls[0][1]).toMatchObject({ name: 'Oak', note, price: 7 });
  });

  it('sends a whole record with what the colleague has made of it', async () => {
    now = { ...seen, price: 7 };
    expect(await update(WHOLE, { name: 'Oak' })).toBe('taken');
    expect(sent(WHOLE)).toEqual([{ ...now, id: 1, name: 'Oak' }]);
  });

  it('asks nobody, and sends nothing, when the user has changed nothing', async () => {
    expect(await update(CHANGED, {})).toBe('taken');
    // The empty log shows that not even the record is read: `changeIn` finds no changed member and
    // returns undefined before anything leaves.
    expect(device.server.log).toEqual([]);
  });

  it('lets the user decide where both have changed the same', async () => {
    now = { ...seen, price: 7 };
    // Seen 5, the user's 6 and the server's 7 are three different values, so neither side can win
    // unasked. No answer is set, so the user gives up: nothing is sent or queued, and no message
    // follows, as they know it themselves.
    expect(await update(CHANGED, { price: 6 })).toBe('failed');
    expect([sent(CHANGED), device.told, stored('post_requests')]).toEqual([[], [], null]);
    expect(asked).toEqual([{ key: 'price', name: 'price', mine: '6', theirs: '7' }]);
    answer = { price: 'theirs' };
    await update(WHOLE, { price: 6, name: 'Oak' });
    // A clash without an entry in the choices goes to the user. Hence the empty answer sends 6,
    // where 'theirs' has sent 7.
    answer = {};
    await update(WHOLE, { price: 6, name: 'Oak' });
    expect(sent(WHOLE).map(({ price }) => price)).toEqual([7, 6]);
  });

  it('asks again about what the colleague changes while the user thinks', async () => {
    now = { ...seen, price: 7 };
    answer = {};
    // The first question is about 6 against 7. After the answer, the record is read again and
    // compared with the one just asked about: 8 instead of 7 clashes anew, while the name Ash is
    // taken over silently, as the user hasn't changed it. The third read brings nothing new, so
    // the call leaves.
    meanwhile = () => (now = { ...seen, price: 8, name: 'Ash' });
    await update(WHOLE, { price: 6 });
    expect(asked).toMatchObject([{ theirs: '7' }, { theirs: '8' }]);
    expect(sent(WHOLE)).toMatchObject([{ price: 6, name: 'Ash' }]);
  });

  it.each<[string, (body: Payload) => Promise<unknown>]>([
    ['a change', (body) => update(WHOLE, body)],
    [
      'a save',
      (body) =>
        TestBed.inject(CreationsService).create(WHOLE, { ...seen, ...body }, { seen: [seen] }),
    ],
  ])('asks nobody again about a decision whose answer is lost, for %s', async (_, save) => {
    now = { ...seen, price: 7 };
    answer = { price: 'theirs' };
    const others = device.server.answer;
    // 0 stands for an answer that never arrives. The request is already in the log when this runs,
    // so a length of 1 means the first try, and the repeat gets a normal answer.
    device.server.answer = (path, body) =>
      path === WHOLE && sent(WHOLE).length === 1 ? 0 : others(path, body);
    expect(await save({ id: 1, price: 6, name: 'Oak' })).toBe('waiting');
    await device.replay.sync();
    expect([asked.length, device.replay.refused(), device.replay.waiting()]).toEqual([1, [], []]);
    // Both tries carry the decided price 7. Had the queue kept the user's original 6, the repeat
    // would have clashed and asked a second time.
    expect(sent(WHOLE)).toEqual(Array(2).fill({ ...now, id: 1, name: 'Oak' }));
  });

  it('asks once whether a change still holds if what it rests on has changed, also after it has waited', async () => {
    now = { ...seen, signed: 'by noon' };
    // The signature is new, but the price stays 5 on both sides, so this change of the note raises
    // no doubt.
    await update(WHOLE, { note: 'Mind the cat' });
    expect([asked, sent(WHOLE).length]).toEqual([[], 1]);
    expect(await update(WHOLE, { price: 6 })).toBe('failed');
    expect(asked).toEqual([{ key: 'doubt 0', name: 'signed 5 → 6', ...{ mine: '', theirs: '' } }]);
    // what both have changed is asked about first, and what would be saved then counts
    now = { ...now, price: 7 };
    answer = {};
    // Two questions in one pass: the clash of 6 with 7 is settled first, and the doubt is then
    // worked out from the merged price, hence 'signed 7 → 6'.
    await update(WHOLE, { price: 6 });
    expect(asked.slice(1)).toMatchObject([{ name: 'price' }, { name: 'signed 7 → 6' }]);
    answer = { price: 'theirs' };
    // With 'theirs' the merged price is 7, the same as the server's, so the doubt vanishes. That
    // makes one question more, 4 in all, and the third body sent.
    await update(WHOLE, { price: 6, name: 'Oak' });
    expect([asked.length, sent(WHOLE).length]).toEqual([4, 3]);

    // `about` is taken off the record before it is compared. It names the record in the question
    // or refusal and never ends up in a body.
    now = { ...seen, signed: 'at one', about: 'Ann' };
    await device.online(false);
    await update(WHOLE, { price: 8 });
    await device.online(true);
    const [entry] = device.replay.refused();
    expect(entry.note.refusal).toBe('x.changedSinceSeen Ann · signed 5 → 8');
    // `answer` is still the choice from above. For a doubt, any answer means yes and its content
    // isn't used, so price 8 leaves as entered.
    await device.replay.settleClash(entry);
    expect(sent(WHOLE).at(-1)).toEqual({ ...seen, id: 1, price: 8 });
  });

  it('that has waited is merged when it is sent', async () => {
    await device.online(false);
    expect(await update(CHANGED, { name: 'Oak' })).toBe('waiting');
    expect(await update(CHANGED, { price: 6 })).toBe('waiting');
    // The changed note is no obstacle: neither waiting call names it, so it is neither compared
    // nor sent.
    now = { ...seen, note: 'Gone' };
    await device.online(true);
    expect(sent(CHANGED)).toEqual([
      { id: 1, name: 'Oak' },
      { id: 1, price: 6 },
    ]);
  });

  it('that has waited too long is refused, until the user says what counts', async () => {
    await device.online(false);
    await update(CHANGED, { price: 6, name: 'Oak' });
    now = { ...seen, price: 7 };
    await device.online(true);
    const [entry] = device.replay.refused();
    expect([sent(CHANGED), entry.note.isClash]).toEqual([[], true]);
    expect(entry.note.refusal).toContain('price: x.yours 6, x.savedMeanwhile 7');
    // With no `answer` set, `settle` returns nothing, and the entry has to stay among the refused
    // ones for a later decision.
    await device.replay.settleClash(entry); // the user closes the question
    expect(device.replay.refused()).toHaveLength(1);
    answer = {};
    await device.replay.settleClash(entry);
    expect(sent(CHANGED)).toEqual([{ id: 1, price: 6, name: 'Oak' }]);
  });

  it.each([
    ['at once', true, 0],
    ['after it has waited', false, 0],
    ['whose repeat is refused', true, { status: false }],
  ])(
    "knows its own try, %s, from a colleague's change when its answer is lost",
    async (_, isOnline, repeated) => {
      const save = (change: Payload) =>
        TestBed.inject(CreationsService).create(
          WHOLE,
          { client_id: 1, lead_id: 3, ...seen, ...change },
          { seen: [seen] },
        );
      // This is the server's answering function and hides the user's `answer` of the outer scope.
      const { answer } = device.server;
      let tries = 0;
      // `tries++` is 0 at the first try alone, whose answer is lost. Later tries get `repeated`,
      // until the usual answers are put back.
      device.server.answer = (path, body) =>
        path === WHOLE ? (tries++ ? repeated : 0) : answer(path, body);
      await device.online(isOnline);
      expect(await save({ price: 6 })).toBe('waiting');
      // The lost try did reach the server. The next save still claims to have seen 5, so without a
      // memory of the user's own 6, the change to 8 would look like a clash. Only the name Oak is
      // a colleague's, and it is merged in.
      now = { ...seen, price: 6 };
      await device.online(true);
      await device.online(false);
      expect(await save({ price: 8 })).toBe('waiting');
      now = { ...seen, price: 6, name: 'Oak' };
      device.server.answer = answer;
      await device.online(true);
      expect(device.replay.refused()).toEqual([]);
      expect(sent(WHOLE).at(-1)).toMatchObject({ price: 8, name: 'Oak' });
    },
  );

  it.each([
    ['there', { status: true, data: { ...seen, price: 7 } }],
    ['given up', 0],
  ])(
    'is neither asked about, sent nor queued if the user cancels it before the record is %s',
    async (_, reply) => {
      let isWanted = true;
      const { answer } = device.server;
      // The user cancels while the record is being read. The price 7 would otherwise raise a
      // question, and the missing reply would otherwise put the change into the queue.
      device.server.answer = () => {
        isWanted = false;
        return reply;
      };
      const change = { body: { id: 1, ...seen, price: 6 }, seen, isWanted: () => isWanted };
      expect(await TestBed.inject(ChangesService).update(CHANGED, change)).toBe('failed');
      device.server.answer = answer;
      // Back with a normal server, anything that had been queued after all would leave now and
      // show up in `sent`.
      await device.online(true);
      expect([asked, device.replay.waiting(), sent(CHANGED)]).toEqual([[], [], []]);
      expect(device.told).toEqual([expect.stringContaining('x.notSaved')]);
    },
  );

  it('that never waits gets the answer, however it is sent', async () => {
    const send = vi.fn(async () => ({ data: 3 }));
    const updateNow = (change: Payload) =>
      TestBed.inject(ChangesService).updateNow(WHOLE, { ...seen, ...change }, [seen], send);
    expect(await updateNow({})).toEqual({});
    now = { ...seen, price: 7 };
    expect(await updateNow({ name: 'Oak' })).toMatchObject({ data: 3 });
    // The one call of `send` gets the merged body with the colleague's price 7. The other three
    // attempts end before it: nothing changed, the user gave up, and the record couldn't be read.
    expect(send.mock.calls).toEqual([[{ ...now, name: 'Oak' }]]);
    expect(await updateNow({ price: 6 })).toMatchObject({ failure: 'left' });
    await device.online(false);
    expect(await updateNow({ name: 'Oak' })).toMatchObject({ failure: 'silence' });
    expect([send.mock.calls.length, stored('post_requests')]).toEqual([1, null]);
  });

  it("takes no earlier change of the user's for a colleague's, although the screen lacks it after a restart", async () => {
    await device.online(false);
    // The earlier change takes another path than the later ones. What ties them together is the
    // lead, so the price 6 has to be recognised across calls.
    await TestBed.inject(ChangesService).send('/leads/assign_lead', { lead_id: 1, price: 6 });
    await device.online(true);
    // a browser's start moves caches and drafts out of the storage in which this is read
    expect(kindOfKey('quorvin_recent_changes')).toBe('session');
    device.start();
    await device.online(true);
    const changes = TestBed.inject(ChangesService);
    now = { ...seen, price: 6 };
    const change = (price: number) => ({ lead_id: 1, ...seen, price });
    // The screen still shows 5 and the server has 6. As 6 is the user's own, 8 replaces it
    // unasked. With 7 below, the same call clashes.
    expect(await changes.update(CHANGED, { body: change(8), seen: change(5) })).toBe('taken');
    // a colleague's is
    now = { ...seen, price: 7 };
    expect(await changes.update(CHANGED, { body: change(8), seen: change(5) })).toBe('failed');
  });

  // The columns are the title, the first save as a pair of what was seen and what was changed, the
  // server's record after it, the second save as such a pair, and the expected outcome. In the
  // first row the body carried price 7, but the user merely let it stand. In the second they
  // entered 6 before they saw 7, so a 6 on the server now is somebody else's.
  it.each([
    [
      'although the user has let it stand while they changed something else',
      [{ price: 7 }, { name: 'Oak' }],
      { price: 7, name: 'Oak' },
      [{ price: 5 }, { price: 8 }],
      { asked: 1 },
    ],
    [
      'although the user had entered the same before',
      [{ price: 5 }, { price: 6 }],
      { price: 6 },
      [{ price: 7 }, { price: 8 }],
      { asked: 1 },
    ],
    [
      'although the user had written the same words before',
      [{ note: 'Mind the dog' }, { note: 'Two dogs' }],
      { note: 'No dog\nTwo dogs' },
      [{ note: 'No dog' }, { note: 'No dogs' }],
      { note: 'No dogs\nTwo dogs' },
    ],
  ])(
    "doesn't take a colleague's value for the user's, %s",
    async (_, first, then, later, expected) => {
      const save = ([before, after]: Payload[]) =>
        TestBed.inject(ChangesService).update(CHANGED, {
          body: { lead_id: 1, ...seen, ...before, ...after },
          seen: { ...seen, ...before },
        });
      now = { ...seen, ...first[0] };
      await save(first);
      now = { ...seen, ...then };
      await save(later);
      // Where the user is asked, the second save is given up, so there is no second body and its
      // note is undefined. `expected` names just the value that counts in its row.
      expect({ asked: asked.length, note: sent(CHANGED)[1]?.note }).toMatchObject(expected);
    },
  );

  it('knows its own changes from two tabs that never show those of the other', async () => {
    const save = (before: number, price: number) =>
      TestBed.inject(ChangesService).update(CHANGED, {
        body: { lead_id: 1, ...seen, price },
        seen: { ...seen, price: before },
      });
    // Pairs of the price a tab shows and the one it saves. The second save meets 6 while its tab
    // shows 5, and the third meets 7 while its tab shows 6. Both are the user's own from the other
    // tab, so neither is a clash.
    for (const [before, price] of [
      [5, 6],
      [5, 7],
      [6, 8],
    ]) {
      expect(await save(before, price)).toBe('taken');
      now = { ...seen, price };
    }
  });

  it('remembers on a full device what it has stored before', () => {
    const add = (price: number) =>
      TestBed.inject(RecentChanges).add('/leads/assign_lead', { lead_id: 1, price });
    const prices = () =>
      TestBed.inject(RecentChanges)
        .all()
        .map(({ body }) => body.price);
    add(6);
    limitStorage();
    // The storage takes nothing more, so 7 lives in memory until the restart. What was stored
    // before, the 6, must survive the failed write.
    add(7);
    expect(prices()).toEqual([6, 7]);
    device.start();
    expect(prices()).toEqual([6]);
  });

  it('knows its own earlier change also when the network has kept the code for merging from coming', async () => {
    await device.online(false);
    isCodeThere = false;
    const changes = TestBed.inject(ChangesService);
    await changes.send('/leads/assign_lead', { lead_id: 1, price: 6 });
    const change = (price: number) => ({ lead_id: 1, price });
    // Without the record's service nothing can be compared, so the change is queued with its whole
    // body, and `versionsOf` treats each member as one value. That is enough to recognise the 6 as
    // the user's own later.
    expect(await changes.update(CHANGED, { body: change(8), seen: change(5) })).toBe('waiting');
    isCodeThere = true;
    now = { ...seen, price: 6 };
    await device.online(true);
    expect(sent(CHANGED)).toMatchObject([{ price: 8 }]);
  });

  it('is in the queue before a slow line has brought the code for merging, as the app may end', async () => {
    // The promise's function runs at once, so the variable is set before its use. TypeScript can't
    // see that, hence the `!`.
    let bringCode!: (code?: unknown) => void;
    codeComes = new Promise((resolve) => (bringCode = resolve));
    const outcome = update(CHANGED, { price: 6 });
    // The entry appears only after the services have stopped waiting for the slow code, so this
    // allows up to 3000 ms. Nothing may have been sent by then, as merging needs that code.
    await vi.waitFor(() => expect(stored('post_requests')).not.toBeNull(), 3000);
    expect(sent(CHANGED)).toEqual([]);
    now = { ...seen, name: 'Oak' };
    bringCode();
    expect(await outcome).toBe('taken');
    // The queue held the whole body with the name Elm. Merging afterwards reduces it to the price,
    // so the colleague's Oak stays.
    expect(sent(CHANGED)).toEqual([{ id: 1, price: 6 }]);
  });

  it('waits for slow code where nothing would be lost, and sends nothing if nothing has changed', async () => {
    // This call is never queued, so it may wait the 1200 ms. The loaded code is needed to tell
    // that `body` and the seen version are the same.
    codeComes = new Promise((resolve) => setTimeout(resolve, 1200));
    const body = { id: 1, ...seen };
    expect(await TestBed.inject(ChangesService).updateNow(CHANGED, body, [seen])).toEqual({});
    expect(sent(CHANGED)).toEqual([]);
  });

  it("keeps a colleague's words and tags where the user goes on with what they see", async () => {
    const save = (body: Payload, before: Payload) =>
      TestBed.inject(ChangesService).update(WHOLE, { body: { lead_id: 1, ...body }, seen: before });
    now = { ...seen, note: 'Mind the dog\nCode 4711', tags: ['Storm'] };
    await save({ note: 'Mind the dog\nLong', tags: ['Oak'] }, { note: 'Mind the dog', tags: [] });
    // The merged body becomes the server's record, while the user's screen goes on showing their
    // own version without 'Code 4711' and 'Storm'. Their absence from the next body must not count
    // as a deletion.
    [now] = sent(WHOLE);
    await save(
      { note: 'Mind the dog\nLong ladder', tags: ['Oak', 'Wires'] },
      { note: 'Mind the dog\nLong', tags: ['Oak'] },
    );
    const [, { note, tags }] = sent(WHOLE);
    expect([note, tags]).toEqual([
      'Mind the dog\nCode 4711\nLong ladder',
      ['Storm', 'Oak', 'Wires'],
    ]);
  });

  // The columns are the note on the screen, the two texts written one after the other on top of
  // it, and the result. Rewriting the same line replaces the earlier rewrite, so 'No dog' takes
  // the place of 'Two dogs'. Added lines add up, so 'Long ladder' and 'Rope' both stay.
  it.each([
    ['Mind the dog', 'Two dogs', 'No dog', 'No dog\nCode 4711'],
    [
      'Mind the dog',
      'Mind the dog\nLong ladder',
      'Mind the dog\nRope',
      'Mind the dog\nCode 4711\nLong ladder\nRope',
    ],
    ['Dog\nCat', 'Two dogs\nCat', 'No dog\nCat', 'No dog\nCat\nCode 4711'],
    ['', 'Long ladder', 'Rope', 'Code 4711\nLong ladder\nRope'],
  ])(
    'joins what the user writes on a screen that still shows %j after %j',
    async (before, first, second, joined) => {
      const save = (note: string) =>
        TestBed.inject(ChangesService).update(WHOLE, {
          body: { lead_id: 1, note },
          seen: { note: before },
        });
      now = { note: `${before}\nCode 4711` };
      await save(first);
      [now] = sent(WHOLE);
      await save(second);
      expect(sent(WHOLE)[1].note).toBe(joined);
    },
  );

  it('replaces a text also while the server has refused the earlier change of it', async () => {
    await device.online(false);
    const texts = ['Mind the dog', 'Two dogs', 'No dog', 'A cat', 'Two cats', 'No cat', 'No pets'];
    // Walks through neighbouring pairs: place 0 turns 'Mind the dog' into 'Two dogs', and place 5
    // turns 'No cat' into 'No pets'. That makes six changes, none of which can leave yet.
    for (const place of texts.slice(1).keys()) {
      const [before, note] = texts.slice(place);
      await TestBed.inject(ChangesService).update(WHOLE, {
        body: { lead_id: 1, note },
        seen: { note: before },
      });
    }
    // This `note` is what the queue keeps beside the last request, not the text. Its `seen` holds
    // six versions, one for each text replaced so far, because the server may still have any of
    // them if it refuses the changes in between.
    const [{ note }] = (await TestBed.inject(WaitingWorkService).readAll()).entries.slice(-1);
    const shape = { texts: ['note'] };
    const shown = mergeThree(note.seen!, { note: 'No pets' }, { note: 'Mind the dog' }, shape);
    expect([shown.merged.note, note.seen!.length]).toEqual(['No pets', 6]);
  });

  it('holds a decision back when the record is not what the user saw', async () => {
    // A decision is sent even though no member differs, as the call itself is the point. Here the
    // server's record equals the seen one, so nobody is asked.
    expect(await update(DECISION, {})).toBe('taken');
    now = { ...seen, price: 7 };
    expect(await update(DECISION, {})).toBe('failed');
    // For a decision, `mine` is what the user saw, 5, and not a value they entered.
    expect(asked).toEqual([{ key: 'price', name: 'price', mine: '5', theirs: '7' }]);
    answer = {};
    expect(await update(DECISION, {})).toBe('taken');
    expect(sent(DECISION)).toHaveLength(2);
  });

  it.each([
    ['as it was, should the server have it already', DECISION, true],
    ['as a new one, if it can see that the server lacks it', BOOKING, false],
  ] as const)('sends a decision that has waited %s', async (_, path, isSame) => {
    await device.online(false);
    await update(path, {});
    now = { ...seen, price: 7 };
    await device.online(true);
    const [entry] = device.replay.refused();
    answer = {};
    await device.replay.settleClash(entry);
    const marks = device.server.bodiesOf(path).map(({ request_mark }) => request_mark);
    // Comparing the whole list also proves that the decision has left exactly once. The old mark
    // lets the server recognise a repeat, while a booking that was decided anew needs a different
    // one.
    expect(marks.map((mark) => mark === entry.note.mark)).toEqual([isSame]);
  });

  it('sends a waiting decision also when the record can no longer be read, as an earlier try may have removed it', async () => {
    await device.online(false);
    await update(DECISION, {});
    // The read gets 404 and the decision itself is accepted. A refused read means that the record
    // is gone, and the call then leaves with its body unmerged, so that the server has the last
    // word.
    device.server.answer = (path) => (path === DECISION ? { status: true } : 404);
    await device.online(true);
    expect([sent(DECISION).length, device.replay.waiting()]).toEqual([1, []]);
  });
});
