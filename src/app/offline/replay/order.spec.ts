/*
 * Checks in what order `plan` puts waiting entries, which of them leave when some are refused, and
 * how `withServerIds` replaces temporary ids. Short tuples describe a queue; `entries` makes
 * entries of them, and `replay` takes these through a `Round` without any network, noting each
 * call by the places of its entries. Tests that need a refusal from before the plan write it into
 * the notes and read `waitsFor` from `plan` directly.
 */
import type { Payload, SyncStep } from '../queue/offline-request';
import { namesMadeBy, payloadOf, withServerIds } from '../queue/temporary-ids';
import type { Entry, ServerIds } from '../queue/waiting-work';
import { plan } from './order';
import { Round } from './round';

/**
 * Ids as a device makes them. A record's name contains its kind too, so C can be a client, a lead
 * and a contact in these tests without being taken for one record.
 */
const [C, L, E] = [1709629200001, 1709629200002, 1709629200003];

/**
 * `holds` are the storage keys that a request clears, and a lead among them counts as made by that
 * request. `seen` is what the user had on the screen when making the entry.
 */
type Made = [list: Entry['list'], path: string, body: Payload, holds?: string[], seen?: Payload];
const queued = (path: string, body: Payload, holds?: string[]): Made => [
  'requests',
  path,
  body,
  holds,
];
const held = (path: string, body: Payload = {}): Made => ['post_requests', path, body];
/**
 * A file is sorted at the place of the save that it was picked for: one at 0 whose save is at 1
 * counts as 1, and leaves behind that save.
 */
const file = (path: string, body: Payload): Made => ['uploadRequests', path, body];

/**
 * The place in the list becomes both the mark and `at`, by which `plan` sorts. Item ids begin at
 * 1, so the entry at place 2 has id 3.
 */
function entries(made: Made[]): Entry[] {
  return made.map(([list, path, body, holds, seen], at) => {
    const nextToSync = holds && ({ clearOptions: { holds } } as SyncStep);
    const files = [{ fileName: 'a.pdf', uuid: 'a' }];
    const item = {
      id: at + 1,
      url: `https://oak.example/app${path}`,
      obj: body,
      nextToSync,
      files,
    };
    return {
      list,
      path,
      body: payloadOf(body),
      item,
      note: { at, mark: String(at), seen: seen && [seen] },
    } as unknown as Entry;
  });
}

/** The calls of a replay, each with the places of its entries; the `refused` ones stay. */
function replay(made: Made[], refused: number[] = [], ids: ServerIds = {}): number[][] {
  // The plan is made before anything is refused. So the places in `refused` are refusals in the
  // middle of a replay, unlike a `note.refusal`, which `plan` already sees.
  const round = new Round(plan({ entries: entries(made), ids }), { ids });
  const calls: number[][] = [];
  for (let next; (next = round.next(() => true)).length;) {
    calls.push(next.map(({ entry }) => entry.note.at));
    for (const { list, item, note } of next.map(({ entry }) => entry)) {
      // A refused entry isn't handed to `take`, so what waits for it never comes up. After a
      // refused change of lead 5, a second one stays while a change of lead 6 leaves.
      if (refused.includes(note.at)) continue;
      const names = list === 'requests' ? namesMadeBy(item) : [];
      // A record that `ids` doesn't know gets 90000 plus the place of its entry: a client created
      // at place 3 becomes 90003.
      const known = names.map((name) => ({ name, id: ids[name] ?? 90000 + note.at }));
      round.take([...known.map((it) => ({ owner: '', time: 0, known: it })), { list, ...note }]);
    }
  }
  return calls;
}

/**
 * The next four hang together: the lead names client C, the save names lead L, and the status
 * names estimate E. Queued backwards, they still have to leave as client, lead, save, status.
 */
const client = queued('/clients/create', { client_id: C });
const lead = queued('/leads/create_lead', { client_id: C, tmp_lead_id: L });
const save = queued('/estimates/save', {
  client_id: C,
  lead_id: false,
  tmp_lead_id: L,
  tmpEstId: E,
});
const status = held('/estimates/update_status', { estimate_id: E });
const ownWords = (about: Payload): Made =>
  queued('/templates/sendEmail', { app_data: { mail: about } });
/**
 * Only `seen` sets this apart from `ownWords`. With it, the e-mail goes behind later corrections
 * of the records that it names; without it, the e-mail waits for none of them.
 */
const mail = (about: Payload): Made => {
  const [list, path, body] = ownWords(about);
  return [list, path, body, undefined, { text: 'At 9:00' }];
};
/**
 * The body of a text message names no record. What it is about is found in `seen` alone, where
 * `correctionsAfterMessages` looks as well.
 */
const sms = (about: Payload): Made => {
  const seen = { sms: 'At 9:00', letter: { mail: about } };
  return ['post_requests', '/templates/sendSms', { message: 'At 9:00' }, undefined, seen];
};
const task = queued('/tasks/create_task', {});
const change = (lead_id: number) => queued('/leads/update_lead', { lead_id });
const lineStatus = (id: number) =>
  held('/estimatesservices/update_status', { estimates_services_id: `${id}` });
const rename = (id: number) => held('/leads/addresses/update', { id });
/**
 * Contacts 5 and 7 are two records, but both calls choose the primary contact of client 1, so they
 * share a subject that starts with `primary_`. An update without `cc_primary` doesn't have it.
 */
const primary = (id: number) => held(`/contacts/update/${id}`, { cc_client_id: 1, cc_primary: 1 });
const expenses = (user_id: number) =>
  held('/jobs/save_expenses/-1', { team_id: 3, user_id, date: '2026-12-01' });
const timer = queued('/tracker/timer', {});
const clock = (kind: string) => queued('/tracker/timer', { [kind]: '2026-12-01T07:00:00' });
const event = { id: 1796567460000, team_id: 7, wo_id: 60001 };
const planned = (body: Payload[]) => held('/schedule/event/update', body as never);
/**
 * All of these name work order 60001. Its status still must not count as a correction, so
 * `isCorrection` leaves that path out and the e-mail goes first.
 */
const visitMail = (jobId: number) =>
  mail({ entityType: 'workorder', entityId: jobId, jobId, workorderId: 60001 });
const workorderStatus = held('/workorders/update_status', { workorder_id: 60001 });

describe('the order of a replay', () => {
  // A row has a title, the queue, the refused places and the expected calls. Each inner list is
  // one call, and a place that is missing was held back. Changes of leads 5, 5 and 6 give [[0],
  // [1, 2]]: place 0 goes alone because 1 waits for it, then 1 and 2 share a call.
  it.each<[string, Made[], number[], number[][]]>([
    [
      'plain requests go together, up to another kind',
      [task, task, held('/a'), task],
      [],
      [[0, 1], [2], [3]],
    ],
    [
      'a chain of any length goes from its head',
      [status, save, lead, client],
      [],
      [[3], [2], [1], [0]],
    ],
    [
      'a refused creation holds back only what names its record',
      [client, lead, task, held(`/clients/update/${C}`)],
      [0],
      [[0], [2]],
    ],
    ['a refused lead is not made by its estimate', [save, lead], [1], [[1]]],
    [
      "a client's first lead may be named only by the storage keys that the creation clears",
      [queued('/clients/create', { client_id: C }, [`lead_${C}`]), change(C)],
      [0],
      [[0]],
    ],
    ['a client and a lead with one id are two', [client, change(C)], [0], [[0], [1]]],
    [
      'changes of one record go one after another',
      [change(5), change(5), change(6)],
      [],
      [[0], [1, 2]],
    ],
    [
      'a change never goes past a refused one of its record',
      [change(5), held('/leads/assign_lead', { lead_id: 5 }), change(6)],
      [0],
      [[0], [2]],
    ],
    [
      'a change of an estimate never goes past its refused save',
      [
        queued('/estimates/save', { lead_id: 5, estimate_id: 7 }),
        held('/estimates/hide_photo', { estimate_id: 7 }),
      ],
      [0],
      [[0]],
    ],
    [
      'a status of a line never goes past a refused one of this line',
      [lineStatus(1), lineStatus(1), lineStatus(2)],
      [0],
      [[0], [2]],
    ],
    [
      'a name of an address never goes past a refused one; a lead with the same id is another record',
      [rename(5), rename(5), change(5)],
      [0],
      [[0], [2]],
    ],
    [
      "an invoice's dates never go past refused ones",
      [held('/invoices/saveDate', { id: 5 }), held('/invoices/saveDate', { id: 5 })],
      [0],
      [[0]],
    ],
    ['a clock-out stays behind its clock-in', [timer, timer], [0], [[0]]],
    [
      "a member's hours or expenses of a day never go past refused ones of that day",
      [
        held('/payroll/setTeamMemberTime', { member: 7, date: '2026-12-01', data: {} }),
        held('/payroll/delTeamMemberTime', { member: 7, date: '2026-12-01', login_id: 1 }),
        held('/payroll/setTeamMemberTime', { member: 7, date: '2026-12-02', data: {} }),
        expenses(7),
        expenses(7),
        expenses(8),
        held('/schedule/save_team_note', { team_id: 3 }),
      ],
      [0, 3],
      [[0], [2], [3], [5], [6]],
    ],
    [
      'the choice of a primary contact never goes past a refused earlier one',
      [primary(5), held('/contacts/update/6', { cc_client_id: 1 }), primary(7)],
      [0],
      [[0], [1]],
    ],
    [
      'a lead waits for its new contact',
      [
        queued('/leads/create_lead', { tmp_lead_id: L, lead_contact_id: C }),
        held('/contacts/create', { cc_client_id: 1, tmp_contact_id: C }),
      ],
      [1],
      [[1]],
    ],
    [
      'a refused file holds nothing back',
      [file('/leads/upload', { lead_id: 5 }), change(5)],
      [0],
      [[0], [1]],
    ],
    [
      'a file follows the save that it was picked for',
      [file('/estimates/preupload', { lead_id: L }), save],
      [],
      [[1], [0]],
    ],
    [
      'a file takes no later save past an earlier one',
      [
        file('/estimates/preupload', { lead_id: L }),
        save,
        queued('/workorder/create_force', save[2]),
      ],
      [],
      [[1], [2], [0]],
    ],
    [
      'an e-mail waits for the record that it is about',
      [mail({ entityType: 'estimate', entityId: E }), save],
      [],
      [[1], [0]],
    ],
    [
      'an e-mail leaves after what was changed since it was written, and other work goes past it',
      [
        mail({ entityType: 'estimate', entityId: 7, leadId: 5, clientId: 1 }),
        mail({ entityType: 'task', taskId: 8, clientId: 1 }),
        held('/estimatesservices/update_status', { estimates_services_id: 3 }),
        queued('/estimates/save', { lead_id: 5, estimate_id: 7, client_id: 1 }),
        held('/leads/update_task', { task_id: 8, client_id: 1 }),
        change(6),
      ],
      [4],
      [[2], [3], [0], [4], [5]],
    ],
    [
      'so does a text message, but not an e-mail in the words of the user, who may cancel the visit in it',
      [sms({ taskId: 8 }), ownWords({ taskId: 8 }), held('/tasks/delete_task', { id: 8 })],
      [],
      [[1], [2], [0]],
    ],
    [
      'an e-mail about a job leaves after that was moved, but not after a status of the work order, which it would undo',
      [visitMail(event.id), visitMail(8), planned([{ id: event.id }]), workorderStatus],
      [],
      [[1], [2], [0], [3]],
    ],
    [
      'what is done with a crew goes past nothing that was done with it before',
      [
        held('/schedule/team/update', { team_id: 7 }),
        planned([{ ...event, team_id: 8 }, event]),
        held('/schedule/event/create', { team_id: 7, wo_id: 60002 }),
        held('/schedule/save_team_note', { team_id: 7 }),
        held('/schedule/close_team', { team_id: 7 }),
        held('/schedule/copy_team', { crew_id: 7 }),
        held('/schedule/team/delete/7'),
        held('/schedule/close_team', { team_id: 9 }),
        held('/workorders/update_status', { workorder_id: 60001 }),
      ],
      [0],
      [[0], [7], [8]],
    ],
    [
      'a change of a crew or an event never goes past a refused one, also if the event has a long id',
      [
        held('/schedule/copy_team', { crew_id: 7 }),
        held('/schedule/team/update', { team_id: 7 }),
        planned([{ ...event, team_id: 8 }]),
        held('/schedule/event/delete', { id: event.id }),
        held('/schedule/event/delete', { id: event.id + 1 }),
      ],
      [0, 2],
      [[0], [2], [4]],
    ],
    [
      "a contact's deletion waits for those who may take their place",
      [
        held('/contacts/create', { cc_client_id: 1, tmp_contact_id: C }),
        primary(15001),
        held('/contacts/delete/15002', { cc_client_id: 1 }),
        held('/contacts/delete/15009', { cc_client_id: 2 }),
      ],
      [0],
      [[0], [1], [3]],
    ],
    [
      "a contact's deletion waits for their new project, and the next primary contact for the deletion",
      [
        queued('/leads/create_lead', { tmp_lead_id: L, lead_contact_id: 15002 }),
        held('/contacts/delete/15002', { cc_client_id: 1 }),
        primary(15001),
      ],
      [0],
      [[0]],
    ],
    [
      "a job's long id is no temporary one",
      [queued(`/jobs/stop_summary/${C}`, {}), client],
      [],
      [[0], [1]],
    ],
  ])('%s', (_, made, refused, calls) => {
    expect(replay(made, refused)).toEqual(calls);
  });

  it('goes on with a crew whose job or note was refused, but not with that job or note', () => {
    const [job, note] = [planned([event]), held('/schedule/save_team_note', { team_id: 7 })];
    const booking = held('/schedule/event/create', { team_id: 7, wo_id: 60002 });
    const other = planned([{ ...event, id: event.id + 1 }]);
    // Places 0 to 2 are the job, booking and note that get refused. Place 3 is another job of crew
    // 7, and 4 and 5 repeat the first job and the note.
    const waiting = entries([job, booking, note, other, job, note]);
    for (const refused of waiting.slice(0, 3)) refused.note.refusal = '';
    const waitsFor = plan({ entries: waiting, ids: {} }).map((step) =>
      step.waitsFor.map((entry) => entry.note.at),
    );
    // Place 3 is free, as the refusals release the crew's day. Place 4 waits for its own event at
    // 0 and for the day's last change at 3. Place 5 waits for the day at 4 and, through `crew_7`,
    // for the note at 2. The booking at 1 holds nothing back.
    expect(waitsFor.slice(3)).toEqual([[], [0, 3], [4, 2]]);
  });

  // `heldBackBy` releases expenses once they are refused. It releases the clock only if the
  // refused entry has a `logout` and no `login`, so a clock-out still waits for its clock-in.
  it.each([
    ['the right expenses follow refused ones', expenses(7), expenses(7), true],
    ['a clock-in follow a refused clock-out', clock('logout'), clock('login'), true],
    ['no clock-out follow its refused clock-in', clock('login'), clock('logout'), false],
  ])('lets %s', (_, first, next, isFree) => {
    const [refused, later] = entries([first, next]);
    refused.note.refusal = '';
    expect(!plan({ entries: [refused, later], ids: {} })[1].waitsFor.length).toBe(isFree);
  });

  it('lets an estimate be saved after its signature was refused, but not while that waits', () => {
    const saved = queued('/estimates/save', { lead_id: 5, estimate_id: 7 });
    const signed: Made = ['estimatesConfirmed', '/estimates/confirm', { lead_id: 5, id: 7 }];
    const waiting = entries([signed, saved]);
    // Plans anew on each call, because the note changes in between. Both entries are about the
    // same project, but a refused signature no longer holds back the save.
    const isHeld = () => !!plan({ entries: waiting, ids: {} })[1].waitsFor.length;
    expect(isHeld()).toBe(true);
    waiting[0].note.refusal = '';
    expect(isHeld()).toBe(false);
  });

  it("lets a job's other lines and its summary go past a line whose status the user still has to decide", () => {
    const line = (id: number) =>
      held('/estimatesservices/update_status', { estimates_services_id: id, job_id: 7 });
    const waiting = entries([line(1), line(2), held('/jobs/stop_summary/7'), line(1)]);
    const waitsFor = () =>
      plan({ entries: waiting, ids: {} }).map((step) => step.waitsFor.map(({ note }) => note.at));
    expect(waitsFor()).toEqual([[], [0], [1], [0, 2]]);
    waiting[0].note.refusal = '';
    // The refusal releases the job but not the line: place 1 is free now, while place 3 still
    // waits for place 0.
    expect(waitsFor()).toEqual([[], [], [1], [0, 2]]);
  });

  it('keeps the order of an estimate and the statuses of its lines, unless a status was refused', () => {
    const saved = queued('/estimates/save', { lead_id: 5, estimate_id: E });
    const all = entries([saved, lineStatus(1), saved]);
    // The status itself names only its line, so the estimate comes from `seen`. Its id 7 meets the
    // temporary E of the saves through `ids`, where both become `estimate_7`.
    all[1].note.seen = [{ estimate_id: 7 }];
    const waitsFor = () =>
      plan({ entries: all, ids: { [`estimate_${E}`]: 7 } }).map((step) => step.waitsFor);
    expect(waitsFor()).toEqual([[], [all[0]], [all[0], all[1]]]);
    all[1].note.refusal = 'Invoiced';
    expect(waitsFor()[2]).not.toContain(all[1]);
  });

  it('lets the deletion of a contact wait until their project has another contact', () => {
    const update = held('/leads/update_lead', { lead_id: 20001, lead_contact_id: 15003 });
    // The first entry gives the project to contact 15003, and only its `seen` shows that 15002 had
    // it before. The change of lead 20002 names no contact, so the deletion doesn't wait for it.
    const all = entries([update, change(20002), held('/contacts/delete/15002')]);
    all[0].note.seen = [{ lead_contact_id: 15002 }];
    expect(plan({ entries: all, ids: {} }).at(-1)!.waitsFor).toEqual([all[0]]);
  });

  it('adds one contact before the refused deletion of the last one that the server had', () => {
    const added = held('/contacts/create', { cc_client_id: 1, tmp_contact_id: C, cc_primary: 1 });
    const all = entries([held('/contacts/delete/15002', { cc_client_id: 1 }), added, added]);
    const order = () => plan({ entries: all, ids: {} }).map(({ entry }) => entry.note.at);
    expect(order()).toEqual([0, 1, 2]);
    all[0].note.refusal = 'The last contact cannot be deleted';
    // A refused deletion needs the first contact that was added after it, so place 1 moves ahead.
    // The second addition isn't needed for that and stays behind.
    expect(order()).toEqual([1, 0, 2]);
  });

  it("doesn't take a change for the first request of a chain because it has the same id", () => {
    const all = entries([save, change(5), change(5)]);
    // The items have the ids 1, 2 and 3, so `prevId` hits the last change. `requestsInChains`
    // leaves it out because its path isn't chainable; otherwise it would be pulled ahead of the
    // save.
    Object.assign(all[0].item, { nextToSync: { prevId: 3 } });
    expect(plan({ entries: all, ids: {} }).map(({ entry }) => entry)).toEqual(all);
  });

  it('knows a record by its temporary id and by the real one', () => {
    expect(replay([change(L), change(20001)], [0], { [`lead_${L}`]: 20001 })).toEqual([[0]]);
  });
});

describe("the server's ids", () => {
  // C is both a client and a lead, and E is an estimate, an invoice and a work order. Each kind
  // has a different real id, so one looked up under the wrong kind shows in the result.
  const ids = {
    ...{ [`client_${C}`]: 10001, [`lead_${C}`]: 20001, [`lead_${L}`]: 20002 },
    ...{ [`estimate_${E}`]: 30001, [`invoice_${E}`]: 50001, [`workorder_${E}`]: 60001 },
  };

  // What a bare `id` means depends on the call: E becomes 30001 in an e-mail about an estimate and
  // 50001 in one about an invoice, while `/jobs/upload` keeps its `id`. `tmp_lead_id` keeps the
  // temporary id, and the `lead_id` of false beside it becomes 20002. Ids given as text come out
  // as numbers.
  it.each<[string, Payload, string, Payload]>([
    [`/clients/update/${C}`, { client_id: `${C}` }, '/clients/update/10001', { client_id: 10001 }],
    [`/files/7/copyDraft/${C}/${C}`, {}, '/files/7/copyDraft/10001/20001', {}],
    [`/files/7/copy/lead/${L}`, {}, '/files/7/copy/lead/20002', {}],
    ['/leads/delete', { id: L }, '/leads/delete', { id: 20002 }],
    ['/jobs/upload', { id: L }, '/jobs/upload', { id: L }],
    ['/clients/create', { id: C, client_id: C }, '/clients/create', { id: C, client_id: C }],
    [
      '/templates/sendEmail',
      {
        id: E,
        app_data: {
          id: E,
          mail: { entityType: 'estimate', entityId: E, leadId: `${L}`, teamId: C },
        },
      },
      '/templates/sendEmail',
      {
        id: 30001,
        app_data: {
          id: 30001,
          mail: { entityType: 'estimate', entityId: 30001, leadId: 20002, teamId: C },
        },
      },
    ],
    [
      '/templates/sendEmail',
      { id: E, app_data: { id: E, mail: { entityType: 'invoice', entityId: E, invoiceId: E } } },
      '/templates/sendEmail',
      {
        id: 50001,
        app_data: {
          id: 50001,
          mail: { entityType: 'invoice', entityId: 30001, invoiceId: 50001 },
        },
      },
    ],
    [
      '/templates/sendEmail',
      {
        estimate: E,
        callback_args: { wo_id: E },
        app_data: { mail: { entityType: 'job', entityId: E } },
      },
      '/templates/sendEmail',
      {
        estimate: 30001,
        callback_args: { wo_id: 60001 },
        app_data: { mail: { entityType: 'job', entityId: 30001 } },
      },
    ],
    [
      '/estimates/save',
      { lead_id: false, tmp_lead_id: L, estimates_service: [{ client_id: C, tempId: C }] },
      '/estimates/save',
      { lead_id: 20002, tmp_lead_id: L, estimates_service: [{ client_id: 10001, tempId: C }] },
    ],
  ])('are written into %s', (path, body, sentPath, sentBody) => {
    expect(withServerIds({ path, body }, ids)).toEqual({ path: sentPath, body: sentBody });
  });
});

it("a change of a client's first lead or contact waits until their creation has left, also when its ids are known", () => {
  // the creation's later edits follow it as changes, of the lead and the contacts too
  const creation = queued('/clients/create', { client_id: C }, [`lead_${L}`]);
  // With both ids known, the creation no longer counts as the maker of these records. The leads'
  // changes wait for it as an earlier change of lead 20001, and the contact's update through
  // `creationsOfClients`, where C is found as client 10001.
  const ids = { [`client_${C}`]: 10001, [`lead_${L}`]: 20001 };
  const rename = held('/contacts/update/15076', { cc_client_id: 10001 });
  expect(replay([creation, change(L), change(20001), rename], [0], ids)).toEqual([[0]]);
});
