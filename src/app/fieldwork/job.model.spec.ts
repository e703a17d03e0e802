/*
 * Pins down how an agenda entry becomes a job record and how the server's entry is merged with the
 * work kept on this device. The tests build sparse entries, pass them to `pretify` or `withKnown`
 * and compare the states and times that come out. In `withKnown` the server's entry comes first
 * and the device's second, and the order matters, as the two sides win under different conditions.
 */
import type { AgendaEntry, JobReport } from '../../../server/fieldwork/records';
import { pretify, withKnown } from './job.model';

const entryOf = (fields: Partial<AgendaEntry>) =>
  ({ id: 5, event_state: 0, ...fields }) as AgendaEntry;
/**
 * Empty times stand for steps not taken: the merge drops them through `filled`, so they can't
 * overwrite a real time of the other side.
 */
const reportOf = (fields: Partial<JobReport>) =>
  ({ ev_start_travel: '', ev_start_work: '', ev_end_work: '', ...fields }) as JobReport;

it('makes a record of an entry that lacks parts', () => {
  const job = pretify(entryOf({ formatted_event_start: '2026-05-04 08:00:00' }));
  expect(job).toMatchObject({ id: 5, date: '2026-05-04', phone: '', services: [], files: [] });
});

it('stays as it is while the copy on the device changes in place', () => {
  // Both objects must exist here. If they were missing, `pretify` would put in new ones and the
  // test would pass without any copying.
  const entry = entryOf({ pdfs: {}, forms: {} });
  const job = pretify(entry);
  entry.pdfs.report = 'http://oak.example/report';
  entry.forms.safety = { form_id: 'a', submission_id: 'b' };
  expect([job.pdfs, job.forms]).toEqual([{}, {}]);
});

it('keeps a later state and the times of a start without network until the server has its own', () => {
  const known = entryOf({ event_state: 2, event_report: reportOf({ ev_start_work: '08:10' }) });
  const sent = entryOf({ event_state: 1, event_report: reportOf({ ev_start_travel: '07:50' }) });
  const merged = withKnown(sent, known);
  expect(merged).toMatchObject({
    event_state: 2,
    event_report: { ev_start_travel: '07:50', ev_start_work: '08:10' },
  });
  // State 3 is ahead of the merged 2 and no end was tapped here, so `isOutdated` holds and the
  // server's 08:12 replaces 08:10.
  const later = entryOf({ event_state: 3, event_report: reportOf({ ev_start_work: '08:12' }) });
  expect(withKnown(later, merged)).toMatchObject({
    event_state: 3,
    event_report: { ev_start_work: '08:12' },
  });
});

it('takes the earlier start where two phones have started the job', () => {
  const at = (time: string) => reportOf({ ev_start_work: `2026-05-04 ${time}:00` });
  const startOf = (sent: string) =>
    withKnown(
      entryOf({ event_state: 2, event_report: at(sent) }),
      entryOf({ event_state: 2, event_report: at('08:05') }),
    ).event_report.ev_start_work.slice(11, 16);
  // Both sides are in state 2, so `firstTimes` picks by plain string order: 08:00 beats 08:05, and
  // 08:05 beats 08:10.
  expect([startOf('08:00'), startOf('08:10')]).toEqual(['08:00', '08:05']);
});

it('keeps the ride of this phone where the other one has started the work without it', () => {
  const report = (travel: string, work: string) =>
    reportOf({ ev_start_travel: travel, ev_start_work: work });
  // the user has left the safety form here at 08:20
  const known = entryOf({ event_state: 1, event_report: report('07:40', '08:20') });
  // State 2 against 1 makes the device's report outdated, so 08:30 counts for the work. Only the
  // ride is compared again, and 07:40 is the earlier one.
  const sent = entryOf({ event_state: 2, event_report: report('08:30', '08:30') });
  expect(withKnown(sent, known).event_report).toMatchObject(report('07:40', '08:30'));
});

it('takes the ride of this morning, not the one that was called off on the day before', () => {
  const riding = (day: string, time: string) =>
    entryOf({
      event_state: 1,
      event_report: reportOf({ ev_start_travel: `2026-05-${day} ${time}:00` }),
    });
  const rideOf = (sent: AgendaEntry, known: AgendaEntry) =>
    withKnown(sent, known).event_report.ev_start_travel.slice(8, 16);
  // From 15:00 to 07:30 are 16.5 hours, more than `LONGEST_RIDE`, so the later ride counts.
  expect(rideOf(riding('04', '15:00'), riding('05', '07:30'))).toBe('05 07:30');
  // The day changes here too, but 20 minutes can be one ride, so the earlier time stays.
  expect(rideOf(riding('04', '23:50'), riding('05', '00:10'))).toBe('04 23:50');
});

it("a start that waited gets a later time on the server: the crew's own stays until its summary is there", () => {
  const own = reportOf({ ev_start_work: '2026-05-04 08:10:00' });
  const late = reportOf({ ev_start_work: '2026-05-04 12:00:00' });
  const known = entryOf({ event_state: 3, event_report: own });
  const startOf = (pdfs: AgendaEntry['pdfs']) =>
    withKnown(entryOf({ event_state: 3, event_report: late, pdfs }), known).event_report
      .ev_start_work;
  expect([startOf({}), startOf({ report: 'http://oak.example/report' })]).toEqual([
    own.ev_start_work,
    late.ev_start_work,
  ]);
});

it('keeps the time of the tap on "Finish work" when the server has the finish form before the app notes it', () => {
  const endOf = (own: string) => {
    const known = entryOf({ event_state: 2, event_report: reportOf({ ev_end_work: own }) });
    const sent = entryOf({ event_state: 3, event_report: reportOf({ ev_end_work: '08:45' }) });
    return withKnown(sent, known).event_report.ev_end_work;
  };
  // An own end of 07:54 keeps the report from being outdated although the server is ahead; without
  // one, 08:45 is taken.
  expect([endOf('07:54'), endOf('')]).toEqual(['07:54', '08:45']);
});

it('keeps the classifications that the crew has chosen until the start has told the server', () => {
  const members = [{ user_id: 4, pw_work_classification_id: 1 }];
  const known = { ...entryOf({ members }), chosen: { 4: 2 } };
  const of = (event_state: 0 | 2) =>
    withKnown(entryOf({ event_state, members }), known).members[0].pw_work_classification_id;
  // User 4 has class 2 on the device and 1 on the server. From state 2 on, `withKnown` ignores
  // `chosen`.
  expect([of(0), of(2)]).toEqual([2, 1]);
});
