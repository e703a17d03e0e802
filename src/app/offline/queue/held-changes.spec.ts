/*
 * Checks which calls are left when posts are added one after another to a queue that waits for the
 * network. Each test keeps its own queue, hands it to `withHeldPost` with the next call, and
 * compares the bodies, the order or the notes that remain. The notes steer the outcome: `isTried`
 * means that the server may have the call, `seen` is the record as the user saw it, and `at` gives
 * the place. Some tests also merge what is left into a server's record with `mergeThree`, since a
 * well-formed queue is of no use if sending it loses somebody's value.
 */
import { withHeldPost } from './held-changes';
import { mergeThree } from '../merge/three-way';
import type { Payload } from './offline-request';
import type { HeldCall, Noted } from './waiting-work';

/**
 * Temporary id for new contacts and new trees alike. Later calls on such a record carry it where
 * the server's id would be, in the path or as `ti_id`.
 */
const C = 1709629200001;
type Call = [url: string, doc?: Payload, isTried?: boolean];

/**
 * Queues the calls in the given order and returns what is left, as the replay would send it. The
 * notes have no `seen`, so a later change always counts as made with knowledge of the earlier
 * ones; what the user saw has tests of its own below.
 */
function held(calls: Call[]): Call[] {
  let own: Noted<HeldCall>[] = [];
  for (const [place, [url, doc = {}, isTried]] of calls.entries()) {
    const note = { owner: 'ann', at: place, mark: String(place), isTried };
    // The cast holds because each draft here already has the owner, place and mark of a stored
    // entry.
    own = withHeldPost(own, { item: { url, doc }, note }) as Noted<HeldCall>[];
  }
  // as the replay sends them
  const oldestFirst = own.sort((one, other) => one.note.at - other.note.at);
  // Drops the notes, so the expected calls in the table need no `isTried`.
  return oldestFirst.map(({ item }) => [item.url, item.doc as Payload]);
}

const create = (more: Payload, isTried?: boolean): Call => [
  '/contacts/create',
  { tmp_contact_id: C, ...more },
  isTried,
];
/**
 * The path is the same for all expenses, so only the member and the date in the body tell them
 * apart.
 */
const expenses = (user_id: number, day: number, lunch: number): Call => [
  '/jobs/save_expenses/-1',
  { team_id: 3, user_id, date: `2026-12-0${day}`, lunch },
];
const tree = (doc: Payload, isTried?: boolean): Call => ['/treeinventory/save', doc, isTried];
const primary = { cc_primary: 1 };
const summary = (ev_note: string, isTried?: boolean): Call => [
  '/jobs/stop_summary/5',
  { ev_note },
  isTried,
];
/**
 * Another call about job 5. It stands between two summaries to show whether a correction takes the
 * earlier place or goes last.
 */
const line: Call = ['/estimatesservices/line', { job_id: 5 }];
const crew = (team_id: number, ...team_members: string[]): Call => [
  '/schedule/team/update',
  { team_id, team_members },
];
/**
 * Depends on how crew 1 is at that moment. If the change to Diego were dropped in favour of the
 * one to Lea, the copy would be made of a crew that has neither change.
 */
const copied: Call = ['/schedule/copy_team', { crew_id: 1, date: '2026-12-02' }];

// Each row has a name, the calls as the user makes them, and those that remain. In the first
// summary case, "a" has left the device and stays, while "c" replaces "b" and takes over its place
// 1, before the line at 2. In the second, "c" replaces "a" from place 0, but "b" at 1 stays and
// would then come after it, so "c" keeps its own place at the end.
it.each<[string, Call[], Call[]]>([
  [
    'a later edit of a client',
    [
      ['/clients/update/5', { client_id: 5, client_name: 'Oak' }],
      ['/clients/update/5', { client_id: 5, client_name: 'Elm' }],
    ],
    [['/clients/update/5', { client_id: 5, client_name: 'Elm' }]],
  ],
  [
    "a later sum of a member's expenses, of this day only",
    [expenses(7, 1, 12), expenses(7, 1, 15), expenses(7, 2, 9), expenses(8, 1, 8)],
    [expenses(7, 1, 15), expenses(7, 2, 9), expenses(8, 1, 8)],
  ],
  [
    'a new contact who becomes the primary one again after another one',
    [create(primary), ['/contacts/update/7', primary], [`/contacts/update/${C}`, primary]],
    [create(primary), ['/contacts/update/7', primary], [`/contacts/update/${C}`, primary]],
  ],
  [
    'a new contact whom the server may have: the edit follows',
    [create({ cc_name: 'Cy' }, true), [`/contacts/update/${C}`, { cc_name: 'Cyd' }]],
    [create({ cc_name: 'Cyd' }), [`/contacts/update/${C}`, { cc_name: 'Cyd' }]],
  ],
  [
    'a deleted contact whom the server may have: the deletion follows, without the edit',
    [create({}, true), [`/contacts/update/${C}`], [`/contacts/delete/${C}`]],
    [create({}), [`/contacts/delete/${C}`]],
  ],
  [
    'a new tree that the server may have: one change follows, with the photos of all',
    [tree({ tmp_ti_id: C }, true), tree({ ti_id: C, files: [1] }), tree({ ti_id: C, files: [2] })],
    [tree({ tmp_ti_id: C }), tree({ ti_id: C, files: [1, 2] })],
  ],
  [
    'a job with a summary that the server may have: the last correction, in the place of the first',
    [summary('a', true), summary('b'), line, summary('c')],
    [summary('a'), summary('c'), line],
  ],
  [
    'a job with a summary that was sent after the one that is corrected: the correction, after both',
    [summary('a'), summary('b', true), line, summary('c')],
    [summary('b'), line, summary('c')],
  ],
  [
    'two crews that swap a member: first somebody has to leave',
    [crew(1, 'Diego'), crew(2, 'Nia'), crew(1, 'Diego', 'Lea'), crew(1, 'Lea')],
    [crew(1, 'Diego'), crew(2, 'Nia'), crew(1, 'Lea')],
  ],
  [
    'a crew that was copied between two changes: the copy is like the crew at that time',
    [crew(1, 'Diego'), copied, crew(1, 'Lea')],
    [crew(1, 'Diego'), copied, crew(1, 'Lea')],
  ],
])('queues what has to be sent for %s', (_, calls, expected) => {
  expect(held(calls)).toEqual(expected.map(([url, doc = {}]) => [url, doc]));
});

// The first change adds "Gate" to "Oak". The next one may replace it only if the version on the
// user's screen had "Gate" already: merging the first change into "Oak" gives something other than
// "Oak", so the second row keeps both.
it.each([
  ['the user saw what that has changed', 'Oak\nGate', 'Oak\nGate\nDog', ['Oak\nGate\nDog']],
  ['another tab didn’t show it: both are sent', 'Oak', 'Oak\nDog', ['Oak\nGate', 'Oak\nDog']],
])('replaces a change of a lead by the next one, or not: %s', (_, seen, next, expected) => {
  let own: Noted<HeldCall>[] = [];
  for (const [place, [before, lead_body]] of [
    ['Oak', 'Oak\nGate'],
    [seen, next],
  ].entries()) {
    const note = { owner: 'ann', at: place, mark: `${place}`, seen: [{ lead_body: before }] };
    // a screen may give each change a mark of its own
    const doc = { lead_id: 5, lead_body, request_mark: `${place}` };
    const item = { url: '/leads/update_lead', doc };
    own = withHeldPost(own, { item, note }) as Noted<HeldCall>[];
  }
  expect(own.map(({ item }) => (item.doc as Payload)['lead_body'])).toEqual(expected);
});

// Job 1's first move has left the device, so it stays. Its second can't be joined with the fourth
// change, because job 3 moved in between and may have needed the free place. The last move of job
// 2 has nothing foreign after the fourth change, and is joined with it.
it('joins the moves of jobs that are moved again, unless another job may have taken their place, and notes where each was at first', () => {
  const job = (id: number, hour: number) => ({ id, hour });
  const moves: [seen: Payload[], doc: Payload[], isTried?: boolean][] = [
    [[job(1, 7)], [job(1, 8)], true],
    [[job(1, 8)], [job(1, 9)]],
    [[job(3, 7)], [job(3, 8)]],
    [
      [job(1, 9), job(2, 9)],
      [job(1, 10), job(2, 10)],
    ],
    [[job(2, 10)], [job(2, 11)]],
  ];
  let own: Noted<HeldCall>[] = [];
  for (const [at, [seen, doc, isTried]] of moves.entries()) {
    const note = { owner: 'ann', at, mark: String(at), isTried, seen: [{ list: seen, day: at }] };
    own = withHeldPost(own, {
      item: { url: '/schedule/event/update', doc },
      note,
    }) as Noted<HeldCall>[];
  }
  // the day is the one that the user saw last
  expect(own.map(({ note }) => note.seen![0].day)).toEqual([0, 1, 2, 4]);
  // In the joined entry, job 2 went from 9 to 10 to 11, so the body says 11 and the seen version
  // 9. Job 2 comes first in the seen list because the newest versions are put in first, and an
  // older one replaces the value but not the position.
  expect(own.map(({ item, note }) => [item.doc, note.seen![0].list])).toEqual([
    [[job(1, 8)], [job(1, 7)]],
    [[job(1, 9)], [job(1, 8)]],
    [[job(3, 8)], [job(3, 7)]],
    [
      [job(1, 10), job(2, 11)],
      [job(2, 9), job(1, 9)],
    ],
  ]);
});

// The refused change put jobs 1 and 2 from 7 to 8, and job 1 is now moved to 10. If the screen
// shows 9, it has been read again and 9 is the basis. If it shows 8, that is only the refused move
// itself, so the basis stays 7. Job 2 isn't touched, and keeps 7 in both cases.
it.each([
  ['with what the user has seen of it since', 9, 9],
  ['with what they saw before, if they move it on from where they had put it', 8, 7],
])('compares a job whose move was refused %s', (_, shown, expected) => {
  const url = '/schedule/event/update';
  const job = (id: number, hour: number) => ({ id, hour });
  const note = { owner: 'ann', at: 0, mark: 'a', refusal: 'Marcus has moved it', isClash: true };
  const refused: Noted<HeldCall> = {
    item: { url, doc: [job(1, 8), job(2, 8)] },
    note: { ...note, seen: [{ list: [job(1, 7), job(2, 7)] }] },
  };
  const again = { item: { url, doc: [job(1, 10)] }, note: { seen: [{ list: [job(1, shown)] }] } };
  const [next, ...others] = withHeldPost([refused], again);
  expect(others).toEqual([]);
  expect(next.item.doc).toEqual([job(1, 10), job(2, 8)]);
  // The joined change is a new one: neither the refusal nor the clash nor the old mark is carried
  // over.
  expect(next.note).toEqual({ seen: [{ list: [job(1, expected), job(2, 7)] }] });
});

// The second correction replaces the first and keeps its place 0, with both seen versions. The
// fourth is about time 1 again, but the last change of that day is now about time 2, so it is
// added at the end.
it('holds only the last correction of a working time, unless another time was changed in between', () => {
  const corrections: [login_id: number, seen: string, logout: string][] = [
    [1, '11:00', '17:00'],
    [1, '17:00', '12:00'],
    [2, '16:00', '15:00'],
    [1, '12:00', '13:00'],
  ];
  let own: Noted<HeldCall>[] = [];
  for (const [at, [login_id, ...logouts]] of corrections.entries()) {
    // The two logouts of a row become the time as seen and the time as sent.
    const [seen, data] = logouts.map((logout) => ({ login_id, login: '08:00', logout }));
    const item = {
      url: '/payroll/setTeamMemberTime',
      doc: { member: 7, date: '2026-12-01', data },
    };
    const note = { owner: 'ann', at, mark: String(at), seen: [{ data: seen }] };
    own = withHeldPost(own, { item, note }) as Noted<HeldCall>[];
  }
  const logoutOf = ({ data }: Payload) => (data as Payload).logout;
  expect(
    own.map(({ item, note }) => [note.at, note.seen!.map(logoutOf), logoutOf(item.doc as Payload)]),
  ).toEqual([
    [0, ['11:00', '17:00'], '12:00'],
    [2, ['16:00'], '15:00'],
    [3, ['12:00'], '13:00'],
  ]);
});

// Both assertions add the same body, so only `seen` on the later call makes the difference.
it("keeps an unmerged change before a merged one, which would take the server's old value for a colleague's", () => {
  const item = { url: '/clients/update/5', doc: { client_id: 5, client_name: 'Oak' } };
  const first = { item, note: { owner: 'ann', at: 1, mark: '1' } };
  expect(withHeldPost([first], { item, note: { seen: [{ client_name: 'Oak' }] } })).toHaveLength(2);
  expect(withHeldPost([first], { item })).toHaveLength(1);
});

it("keeps a colleague's value where several changes of the user have changed nothing", () => {
  // Taken in pairs, a version seen and the one saved from it. "Boss" appears between the first and
  // the second pair, so the user has seen that title but never set it.
  const saves = [
    ['Ann', '', 0],
    ['Anna', '', 0],
    ['Anna', 'Boss', 0],
    ['Anna', 'Boss', 1],
    ['Anna', 'Boss', 1],
    ['Annie', 'Boss', 1],
  ].map(([cc_name, cc_title, cc_primary]) => ({ cc_name, cc_title, cc_primary }));
  let own: Noted<HeldCall>[] = [];
  for (let at = 0; at < saves.length; at += 2) {
    const [seen, doc] = saves.slice(at);
    const note = { owner: 'ann', at, mark: String(at), seen: [seen] };
    own = withHeldPost(own, {
      item: { url: '/contacts/update/5', doc },
      note,
    }) as Noted<HeldCall>[];
  }
  const [{ item, note }] = own;
  const theirs = { cc_name: 'Ann', cc_title: 'Manager', cc_primary: 0 };
  // "Ann" is a name that the user saw and changed, so "Annie" replaces it. No step changed the
  // title, so "Manager" stays although the body says "Boss".
  expect(mergeThree(note.seen!, item.doc as Payload, theirs, {})).toEqual({
    merged: { cc_name: 'Annie', cc_title: 'Manager', cc_primary: 1 },
    clashes: [],
  });
});

it('keeps a paragraph that the first of several replaced changes has added', () => {
  // Each pair is a version seen and the one saved; what a pair leaves out is filled in with the
  // text "Oak\nMine" and the lead's id.
  const versions = [
    [{ text: 'Oak' }, { text: 'Oak\nMine' }],
    [{ call: 0 }, { call: 1 }],
    [
      { text: 'Oak\nMine', call: 1 },
      { text: 'Oak\nMine\nMore', call: 2 },
    ],
  ].map((pair) => pair.map((version) => ({ text: 'Oak\nMine', ...version, lead_id: 5 })));
  let own: Noted<HeldCall>[] = [];
  for (const [at, [seen, doc]] of versions.entries()) {
    const { text: _, ...call } = doc;
    // The second change sends no text, though the user saw it.
    const item = { url: '/leads/update_lead', doc: at === 1 ? call : doc };
    const note = { owner: 'ann', at, mark: String(at), seen: [seen] };
    own = withHeldPost(own, { item, note }) as Noted<HeldCall>[];
  }
  const [{ item, note }, ...others] = own;
  const theirs = { text: 'Oak\nTheirs', call: 0, lead_id: 5 };
  // "Mine" survives only because the entry still has the version "Oak" from before the first
  // change. Measured against "Oak\nMine" alone, the line would look as if a colleague had deleted
  // it.
  const { merged } = mergeThree(note.seen!, item.doc as Payload, theirs, { texts: ['text'] });
  expect([merged.text, others]).toEqual(['Oak\nTheirs\nMine\nMore', []]);
});

it('remembers each name that the server may have of a contact, however often that is changed', () => {
  const names = ['Ann', 'Anna', 'Annie', 'Nan', 'Nancy', 'Nina', 'Nora'];
  let own: Noted<HeldCall>[] = [];
  for (const [at, cc_name] of names.slice(1).entries()) {
    const item = { url: '/contacts/update/5', doc: { cc_name } };
    // `names.slice(1)` shifts the index by one, so `names[at]` is the name before this change.
    const note = { owner: 'ann', at, mark: String(at), seen: [{ cc_name: names[at] }] };
    own = withHeldPost(own, { item, note }) as Noted<HeldCall>[];
  }
  expect(own.map(({ note }) => note.seen!.map((it) => it.cc_name))).toEqual([names.slice(0, -1)]);
});

it('replaces the refused summary of a job by its correction, and notes what the server may have', () => {
  const [url, seen] = ['/jobs/stop_summary/5', [{}]];
  const note = { owner: 'ann', at: 0, mark: '0', isTried: true, refusal: 'Out of order', seen };
  const refused = { item: { url, doc: { work_done: 'no' } }, note };
  const own = withHeldPost([refused], { item: { url, doc: { work_done: 'yes' } }, note: { seen } });
  // The refused body stands between the two seen versions, since its first try had left the
  // device.
  expect(own.map(({ item, note }) => [item.doc, note?.seen])).toEqual([
    [{ work_done: 'yes' }, [{}, { work_done: 'no' }, {}]],
  ]);
});

it.each([
  ['that the server has', 5, 2],
  ['that is still to be made', C, 1],
])('a tree %s keeps its new price when it is moved on an older screen', (_, ti_id, calls) => {
  const tree = (ti_cost: number, ti_lat = 44): Payload => ({ ti_id, ti_cost, ti_lat });
  // A tree still to be made has no earlier version, so its first call has the temporary id instead
  // of `seen`.
  const first = ti_id === C ? { doc: { ...tree(900), tmp_ti_id: C } } : { seen: [tree(800)] };
  // The last change moves the tree to 45 on a screen that still shows 900. For the server's tree
  // it can't replace the 950 that it doesn't know, so two calls remain. For a new tree, only the
  // latitude is news and goes into the making, which keeps 950.
  const changes: { seen?: Payload[]; doc?: Payload }[] = [
    { doc: tree(900), ...first },
    { doc: tree(950), seen: [tree(900)] },
    { doc: tree(900, 45), seen: [tree(900)] },
  ];
  let own: Noted<HeldCall>[] = [];
  for (const [at, { doc, seen }] of changes.entries()) {
    const item = { url: '/treeinventory/save', doc };
    own = withHeldPost(own, { item, note: { at, mark: String(at), seen } }) as typeof own;
  }
  // Plays the server: each call is merged into what the one before it has left, starting from a
  // price of 800.
  const send = (saved: Payload, { item, note }: Noted<HeldCall>) =>
    mergeThree(note.seen ?? [], item.doc as Payload, saved, {}).merged;
  const saved = own.reduce(send, tree(800));
  expect([own.length, saved]).toMatchObject([calls, { ti_cost: 950, ti_lat: 45 }]);
});
