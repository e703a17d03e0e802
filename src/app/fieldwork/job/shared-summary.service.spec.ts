/*
 * Checks how the amounts that a crew has used are merged with those that the server holds by then.
 * The first two tables call `read` with a faked answer of the server and hand its result to
 * `complete`, the second one to `doubts` as well. The last table goes through the offline queue on
 * a fake device, so it also covers which seen version is kept and how many requests are sent. The
 * sums depend on finding the version that the server's amounts already include.
 */
import { TestBed } from '@angular/core/testing';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { ChangesService } from '../../offline/changes.service';
import { startLists } from '../../offline/lists/lists.testing';
import { type Read, SHARED_RECORDS } from '../../offline/merge/shared-record';
import { Device } from '../../offline/offline.testing';
import { sharedRecords } from '../../shell/shared-records';
import { type JobRecord, pretify } from '../job.model';
import { SharedSummary } from './shared-summary.service';
import { knownSummary } from './stop-summary';

const day = '2026-03-05';
const reportTo = (end: string) => ({
  ...{ ev_start_travel: `${day} 07:00`, ev_start_work: `${day} 07:30` },
  ...{ ev_end_work: `${day} ${end}`, work_done: 'yes' },
});
const addons = (used: number) => [{ id: 1, used }];
const begun = { addons: addons(0) };
const saved = { ...reportTo('09:00'), addons: addons(1) };

// After the title come: whether the call was tried before, the version seen, the amount entered,
// the server's state, and the amount to send. A crew's own use is what it entered less the amount
// in the base version. While the first try is lost that is 3 + (1 - 0) = 4; once it has arrived,
// the tried body is the base, and 4 + (1 - 1) = 4.
it.each([
  ['another crew has used some too', false, begun, 1, { used: 3 }, 4],
  ['its first try was lost', true, begun, 1, { used: 3 }, 4],
  ['its first try has arrived', true, begun, 1, { used: 4, end: '09:00' }, 4],
  ['its correction was lost', true, saved, 2, { used: 1, end: '09:00' }, 2],
  ['its correction has arrived', true, saved, 2, { used: 2, end: '09:00' }, 2],
  [
    "the leader's other phone has written one",
    false,
    begun,
    1,
    { used: 3, end: '10:00' },
    undefined,
  ],
])('what a crew has used counts once when %s', async (_, isTried, seen, used, now, expected) => {
  startLists();
  const { end } = now as { end?: string };
  const job = {
    ...{ id: 7, event_report: end ? reportTo(end) : {}, pdfs: end ? { report: 'a.pdf' } : {} },
    estimate_services: [{ id: 5, addons: [{ id: 1, used: now.used }] }],
  } as unknown as AgendaEntry;
  const read = (async () => ({ data: job })) as Read;
  const record = TestBed.inject(SharedSummary);
  const body = { ...reportTo('09:00'), ev_date: day, addons: addons(used) };
  const call = { path: '/jobs/stop_summary/7', body, isTried };
  // For a correction both versions have the report that the server has, so the amounts decide. A
  // server at 1 matches `saved` and gives 1 + (2 - 1) = 2; one at 2 matches the tried body and
  // gives 2 + (2 - 2) = 2.
  const theirs = (await record.read(call, read, [seen]))!;
  const { addons: sent } = record.complete(body, theirs);
  expect(sent).toEqual(addons(expected ?? used));
  // the user is asked whose amounts count
  expect(theirs.addons).toMatchObject(addons(expected === undefined ? now.used : used));
});

it.each([
  ['has taken the first one off', [2, 3], [0, 0], [1, 2], ' 3'],
  ['has added one before them', [4, 1, 2, 3], [5, 0, 0, 0], [5, 3, 1, 2], ''],
])('amounts of the same add-on stay with their lines when the office %s', async (...row) => {
  // The three lines share add-on 8, so only the line's id tells their amounts apart. `complete`
  // sends no line ids, which is why the result has to follow the server's order of lines.
  const [, lines, before, expected, lost] = row;
  startLists();
  const use = (used: number[], ids = [1, 2, 3]) =>
    used.map((amount, place) => ({ id: 8, used: amount, line: ids[place] }));
  const estimate_services = lines.map((id, place) => ({
    ...{ id, service_name: 'Hauling' },
    addons: [{ id: 8, name: 'Brush', used: before[place] }],
  }));
  const job = { id: 7, event_report: {}, estimate_services } as unknown as AgendaEntry;
  const record = TestBed.inject(SharedSummary);
  const body = { ...reportTo('09:00'), ev_date: day, addons: use([3, 1, 2]) };
  // A line that is gone from the job has no title there any more. The one for the doubt can only
  // come from the seen version, under line id and add-on id.
  const seen = { addons: use([0, 0, 0]), titles: { '1 8': 'Hauling: Brush' } };
  const read = (async () => ({ data: job })) as Read;
  const theirs = (await record.read({ path: '/jobs/stop_summary/7', body }, read, [seen]))!;
  expect(record.complete(body, theirs).addons).toEqual(expected.map((used) => ({ id: 8, used })));
  const told = record.doubts(body, theirs).map(({ name }) => name);
  expect(told).toEqual(lost ? [expect.stringContaining(`Hauling: Brush${lost}`)] : []);
});

it.each([
  [3, 7],
  // as many as the leader's first entry, which was never sent
  [2, 6],
])(
  'a summary that is corrected without network adds its amounts to the %s that another crew has used',
  async (others, all) => {
    const device = new Device([
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    const path = '/jobs/stop_summary/7';
    const jobWith = (used: number) =>
      ({ id: 7, event_report: {}, estimate_services: [{ id: 5, addons: addons(used) }] }) as never;
    device.server.answer = (asked) =>
      asked.startsWith('/jobs/fetch/7/')
        ? { status: true, data: jobWith(others) }
        : { status: true };

    await device.online(false);
    const seen = (used: number) => ({ ...knownSummary(pretify(jobWith(used)) as JobRecord) });
    const save = (used: number, before: number) => {
      const body = { ...reportTo('09:00'), ev_date: day, addons: addons(used) };
      return TestBed.inject(ChangesService).update(path, { body, seen: seen(before) });
    };
    // Both saves end in one request, which must count from the 0 seen before the first: 3 + (4 -
    // 0) = 7. Counted from the unsent 2 it would be 5.
    await save(2, 0);
    await save(4, 2);
    await device.online(true);
    expect(device.replay.refused()).toEqual([]);
    expect(device.server.bodiesOf(path)).toMatchObject([{ addons: addons(all) }]);
  },
);
