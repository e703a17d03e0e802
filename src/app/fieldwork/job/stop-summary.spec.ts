/*
 * Pins down how times that are entered as hours and minutes get their dates, and which recorded
 * times are proposed for them. `valuesOf` turns a report into form values and blanks what other
 * taps make doubtful, `summaryOf` turns form values back into dated times, and `timeFault` gives a
 * message key, or undefined, for the same job and values. For a job that was put off or started
 * late, `onItsDay` has to run first, and both of them get its result. The current time is passed
 * in as text.
 */
import type { WorkReport } from '../job.model';
import {
  isDoubtfulNight,
  isPutOff,
  newValues,
  onItsDay,
  summaryOf,
  type SummaryValues,
  timeFault,
  valuesOf,
} from './stop-summary';

const at = (rideTime: string, startWork: string, finishWork: string): SummaryValues => ({
  ...{ rideTime, startWork, finishWork, details: '' },
});

/**
 * The two days lie on either side of the end of a month, so a next day that was made by adding one
 * to the day's number would fail here.
 */
const [day, next] = ['2026-05-31', '2026-06-01'];
/**
 * `end` is only the date of the planned end, which is at 23:00. Passing `next` therefore makes it
 * a job that was planned to last past midnight.
 */
const jobOf = (end = day, report: WorkReport = {}) => ({
  ...{ date: day, end: `${end} 23:00:00`, event_report: report, services: [] },
});
/**
 * Later than the ends of work in the tables that use it, so that the check for an end still to
 * come stays out of their results.
 */
const later = '2026-06-03 08:00:00';
const ended = { ev_start_work: `${day} 20:30`, ev_end_work: `${next} 00:40` };

// The last column holds either the message key of a fault or the date that the end of work gets.
// An end before the start moves to the next day only if the plan or the recorded times point to a
// night: 20:30 to 00:40 does so with a plan or a report that reaches `next`, while 19:30 to 16:00
// after a day's work stays a fault.
it.each([
  ['07:55', '16:00', jobOf(), 'a.startTravelTimeMustLessWorkTime'],
  ['08:30', '08:29', jobOf(), 'a.startWorkTimeMustLessFinishTime'],
  ['08:00', '08:00', jobOf(), day],
  // work at night: as it was planned, and as it came
  ['20:30', '00:40', jobOf(next), next],
  ['20:30', '00:40', jobOf(day, ended), next],
  ['20:30', '23:10', jobOf(next), day],
  // an end that was saved as one before midnight is corrected
  ['20:30', '00:15', jobOf(day, { ...ended, ev_end_work: `${day} 23:58` }), next],
  // a slip of the finger isn't taken for work at night
  [
    '19:30',
    '16:00',
    jobOf(day, { ev_start_work: `${day} 07:00`, ev_end_work: `${day} 16:00` }),
    'a.startWorkTimeMustLessFinishTime',
  ],
  [
    '19:30',
    '16:00',
    jobOf(day, { ev_start_work: `${next} 07:00`, ev_end_work: `${next} 16:00` }),
    'a.startWorkTimeMustLessFinishTime',
  ],
  // one that nobody has finished in time
  [
    '08:30',
    '08:10',
    jobOf(day, { ev_end_work: '2026-06-02 08:10' }),
    'a.startWorkTimeMustLessFinishTime',
  ],
])('a ride at 08:00, work from %s to %s', (start, finish, job, expected) => {
  const values = at('08:00', start, finish);
  const end = summaryOf(job, values).ev_end_work.slice(0, 10);
  // The fault comes first, because `summaryOf` gives an end date even for times that are refused.
  expect(timeFault(job, values, later) ?? end).toBe(expected);
});

// The second column replaces parts of the job. At 16:56 an end at 17:15 passes, being 19 minutes
// ahead, and 23:00 doesn't. 01:00 is refused although it is a smaller number, since the planned
// end puts it on the next day. 17:58 passes because the report already has an end in that minute.
it.each([
  ['23:00', {}, 'a.finishWorkGreaterThanNow'],
  // the leader rounds up
  ['17:15', {}, undefined],
  ['01:00', { end: `${next} 02:00:00` }, 'a.finishWorkGreaterThanNow'],
  ['17:58', { event_report: { ev_end_work: `${day} 17:58:40` } }, undefined],
])('refuses an end of work that is still to come: %s at 16:56', (finish, job, expected) => {
  const fault = timeFault({ ...jobOf(), ...job }, at('08:00', '08:00', finish), `${day} 16:56:10`);
  expect(fault).toBe(expected);
});

// After the title come start, end entered, end recorded, end proposed, and whether to ask. An end
// that equals the proposal needs no question, nor does 00:15 in place of 23:58, which is 17
// minutes later. 04:00 in place of 20:15 would make twenty hours of work. In the last row nothing
// was proposed and the record says 16:00, so even a plausible night is asked about.
it.each([
  ['the proposed end of a night', '15:30', '04:00', `${next} 04:00`, '04:00', false],
  [
    'one that is corrected to a little after midnight',
    '15:30',
    '00:15',
    `${day} 23:58`,
    '23:58',
    false,
  ],
  ['4 AM in place of 4 PM', '08:00', '04:00', `${day} 20:15`, '20:15', true],
  ['an end that only the leader knows', '20:30', '04:00', `${next} 16:00`, '', true],
])('asks about an end on the next day: %s', (_, start, finish, recorded, proposed, isAsked) => {
  const job = jobOf(day, { ev_start_work: `${day} ${start}`, ev_end_work: recorded });
  const values = at(start, start, finish);
  // Such an end is no fault: it can be saved, and the question is a separate step.
  expect(timeFault(job, values, later)).toBeUndefined();
  expect(isDoubtfulNight(summaryOf(job, values), proposed, recorded)).toBe(isAsked);
});

// `ev_date` follows the plan and the times follow the recorded start, so the two may differ by a
// day.
it('takes the day on which the work began, also when the office has moved the job since', () => {
  const job = { ...jobOf(next, { ev_start_work: `${day} 08:00` }), date: next };
  expect(summaryOf(job, at('08:00', '08:00', '09:00'))).toMatchObject({
    ev_start_work: `${day} 08:00`,
    ev_end_work: `${day} 09:00`,
    ev_date: next,
  });
});

// `day` plays the Thursday on which the work was tapped, `next` the Friday to which the job was
// moved. The taps of the start stay on Thursday while the end is recorded on Friday.
describe('a job that was started on Thursday', () => {
  const report = { ev_start_travel: `${day} 08:30:00`, ev_start_work: `${day} 08:58:00` };
  const finishedAt = (ev_end_work: string, start = `${next} 08:00:00`) => ({
    ...jobOf(next, { ...report, ev_end_work }),
    ...{ date: start.slice(0, 10), start },
  });

  // At 11:05 on Friday, an end at 11:00 has just passed, and the times are Friday's. An end at
  // 16:00 would still be almost five hours away there, so those times belong to Thursday.
  it.each([
    ['and put off to Friday has the times of Friday', '08:10', '11:00', next],
    ['and put off by mistake has those of Thursday', '08:58', '16:00', day],
  ])('%s', (_, startWork, finishWork, expected) => {
    const now = `${next} 11:05:00`;
    const job = finishedAt(`${next} 11:00:00`);
    const values = at('08:00', startWork, finishWork);
    const known = { putOffTo: job.start };
    // The recorded ride and start are from before the move and aren't proposed, but the end is.
    // With `isEntered` the report counts as the leader's own entry, and nothing is blanked.
    expect(valuesOf(job.event_report, known)).toMatchObject(at('', '', '11:00'));
    expect(valuesOf(job.event_report, { ...known, isEntered: true })).toMatchObject(
      at('08:30', '08:58', '11:00'),
    );
    const moved = onItsDay(job, values, now);
    expect(timeFault(moved, values, now)).toBeUndefined();
    expect(summaryOf(moved, values)).toMatchObject({
      ev_start_travel: `${expected} 08:00`,
      ev_start_work: `${expected} ${startWork}`,
      ev_end_work: `${expected} ${finishWork}`,
    });
  });

  // An undefined start takes the default of `finishedAt`, Friday at 08:00. So the first row has a
  // later plan but an end before it, and the others are still planned for the day of the taps,
  // even where they end on the next.
  it.each([
    ['was finished before it was put off', `${day} 15:00:00`, undefined],
    ['stays where it is', `${next} 07:00:00`, `${day} 09:00:00`],
    ['was planned for the evening of the same day', `${day} 22:30:00`, `${day} 21:30:00`],
    ['ends at night', `${next} 02:00:00`, `${day} 20:00:00`],
  ])('keeps its times if it %s', (_, end, start) => {
    expect(isPutOff(finishedAt(end, start))).toBe(false);
  });
});

// The plan is 10:30 on `day`, the taps are on `next`, and the crew enters 10:30 to 12:00. With the
// last tap at 07:05, noon is still to come on `next`; with the first tap at 13:00, noon was over
// before it. Both leave only the planned day. Taps at 09:30 and 12:05 enclose the entered times,
// so these stay on `next`.
it.each([
  ['is of the planned day if it would be still to come', '07:01', '12:00', '07:05', day],
  ['is of the planned day if it had ended before the tap', '13:00', '12:00', '13:05', day],
  ['is of the next day if the crew came back then', '09:30', '12:00', '12:05', next],
])(
  'work that is only started on the day after the plan %s',
  (_, tap, finishWork, time, expected) => {
    const report = { ev_start_travel: `${next} ${tap}:00`, ev_start_work: `${next} ${tap}:00` };
    const job = {
      ...jobOf(day, { ...report, ev_end_work: `${next} ${time}:00` }),
      start: `${day} 10:30:00`,
    };
    const values = at('09:30', '10:30', finishWork);
    const now = `${next} ${time}:30`;
    const moved = onItsDay(job, values, now);
    expect(timeFault(moved, values, now)).toBeUndefined();
    expect(summaryOf(moved, values)).toMatchObject({
      ev_start_travel: `${expected} 09:30`,
      ev_start_work: `${expected} 10:30`,
      ev_end_work: `${expected} 12:00`,
    });
  },
);

// The end falls two days after the plan. The start has to stay on the day of its tap, and the end
// is counted from there, not from the planned date.
it('takes work that is done in the night after the plan past midnight', () => {
  const report = { ev_start_travel: `${next} 19:30:00`, ev_start_work: `${next} 20:00:00` };
  const job = {
    ...jobOf(day, { ...report, ev_end_work: '2026-06-02 01:00:00' }),
    start: `${day} 08:00:00`,
  };
  const values = at('19:30', '20:00', '01:00');
  const now = '2026-06-02 01:05:00';
  const moved = onItsDay(job, values, now);
  expect(timeFault(moved, values, now)).toBeUndefined();
  expect(summaryOf(moved, values)).toMatchObject({
    ev_start_work: `${next} 20:00`,
    ev_end_work: '2026-06-02 01:00',
  });
});

// The ride gets a date of its own: 23:45 is near the recorded 23:50 and stays on the evening
// before, although the work lies wholly on the next day.
it('takes a ride that has begun before midnight to work after it', () => {
  const job = jobOf(next, { ev_start_travel: `${day} 23:50`, ev_start_work: `${next} 00:10` });
  const values = at('23:45', '00:10', '01:30');
  expect(timeFault(job, values, later)).toBeUndefined();
  expect(summaryOf(job, values)).toMatchObject({
    ev_start_travel: `${day} 23:45`,
    ev_start_work: `${next} 00:10`,
    ev_end_work: `${next} 01:30`,
  });
});

// A corrected start may cross midnight in either direction. From 00:10 to 23:50 is a step of 20
// minutes back, so it goes to the evening before; from 23:55 to 00:05 it goes to the morning
// after. In the last two rows the recorded end is the guide: 07:40 to 09:20 fits the morning on
// which the end was tapped, but 07:30 to 16:00 would run past that tap at 08:10, and so falls on
// the day before.
it.each([
  // [ride, start, end] as recorded; as corrected; as sent
  [
    'the evening before',
    [`${day} 23:30`, `${next} 00:10`, `${next} 02:00`],
    ['23:30', '23:50', '02:00'],
    [`${day} 23:30`, `${day} 23:50`, `${next} 02:00`],
  ],
  [
    'the morning after',
    [`${day} 23:30`, `${day} 23:55`, `${next} 02:00`],
    ['23:30', '00:05', '02:00'],
    [`${day} 23:30`, `${next} 00:05`, `${next} 02:00`],
  ],
  [
    'the morning after, with an end that is rounded up',
    [`${day} 23:50`, `${day} 23:50`, `${next} 02:00`],
    ['00:05', '00:15', '02:05'],
    [`${next} 00:05`, `${next} 00:15`, `${next} 02:05`],
  ],
  [
    'the morning after, with a ride before midnight that nobody had tapped',
    [`${next} 00:10`, `${next} 00:10`, `${next} 02:00`],
    ['23:45', '00:15', '02:00'],
    [`${day} 23:45`, `${next} 00:15`, `${next} 02:00`],
  ],
  [
    'the morning after, when a storm had sent the crew home',
    [`${day} 15:30`, `${day} 16:00`, `${next} 09:20`],
    ['07:20', '07:40', '09:20'],
    [`${next} 07:20`, `${next} 07:40`, `${next} 09:20`],
  ],
  [
    'the same day, when the end was recorded the morning after',
    [`${day} 20:00`, `${day} 20:30`, `${next} 08:10`],
    ['07:00', '07:30', '16:00'],
    [`${day} 07:00`, `${day} 07:30`, `${day} 16:00`],
  ],
])('a start can be corrected to %s', (_, [ride, start, end], [rideTime, ...work], expected) => {
  const report = { ev_start_travel: ride, ev_start_work: start, ev_end_work: end };
  const job = jobOf(day, report);
  const values = at(rideTime, work[0], work[1]);
  expect(timeFault(job, values, later)).toBeUndefined();
  const { ev_start_travel, ev_start_work, ev_end_work } = summaryOf(job, values);
  expect([ev_start_travel, ev_start_work, ev_end_work]).toEqual(expected);
});

// With the start at 23:50 on `day`, a ride at 00:10 would come either after it or almost a day
// before it, so it is refused. A ride at 23:40 is ten minutes before the start and passes.
it('a start that is corrected to the evening before takes no ride after midnight along', () => {
  const report = {
    ev_start_travel: `${next} 00:10`,
    ev_start_work: `${next} 00:10`,
    ev_end_work: `${next} 02:00`,
  };
  const faultOf = (ride: string) =>
    timeFault(jobOf(day, report), at(ride, '23:50', '02:00'), later);
  expect([faultOf('00:10'), faultOf('23:40')]).toEqual([
    'a.startTravelTimeMustLessWorkTime',
    undefined,
  ]);
});

// The length of the work decides, not the change of date: 18 hours and 10 minutes are still
// proposed, 21 hours and 5 minutes are not. The rows leave open where between them the limit lies.
it.each([
  ['08:00', `${day} 16:00:00`, '16:00'],
  ['08:00', `${next} 02:10:00`, '02:10'],
  ['20:30', `${next} 06:50:00`, '06:50'],
  // the leader had forgotten to finish it
  ['09:45', `${next} 06:50:00`, ''],
  ['08:00', `${next} 09:15:00`, ''],
])(
  'proposes the recorded end of work from %s only if it can be true: %s',
  (start, end, expected) => {
    const report = { ev_start_work: `${day} ${start}:00`, ev_end_work: end };
    expect(valuesOf(report).finishWork).toBe(expected);
    expect(valuesOf(report, { isEntered: true }).finishWork).toBe(end.slice(11, 16));
  },
);

// A start or ride for another job two minutes after this one's taps makes them look like a
// mistake, and then even the end at 15:00 is doubtful. Blank values make the leader enter the
// times.
it.each([
  ['started another one', { otherStarts: [`${day} 08:02:00`] }],
  [
    'set out for another one',
    { otherRides: [`${day} 08:02:00`], otherStarts: [`${day} 08:30:00`] },
  ],
])('leaves out the times of a job if the crew %s two minutes later', (_, others) => {
  const taps = { ev_start_travel: `${day} 08:00:00`, ev_start_work: `${day} 08:00:00` };
  const report = { ...taps, ev_end_work: `${day} 15:00:00` };
  // the second tap may be the mistake: then the crew has left at noon, and finishes the job only now
  expect(valuesOf(report, others)).toMatchObject(at('', '', ''));
  expect(valuesOf(report, { ...others, isEntered: true })).toMatchObject(
    at('08:00', '08:00', '15:00'),
  );
});

// The other job ran from 09:20 to 11:10, and a third began at 16:00. Due at 13:00, this job can't
// have begun with the tap at 08:30, but its end at 15:00 holds. An end at 19:00 comes after the
// third start and is dropped too. An end at 09:10 lies before any other job, so both taps stand.
it.each([
  ['was over before this one was due', '13:00', '15:00', '', '15:00'],
  ['was over then, and the crew has gone on to a third one', '18:00', '19:00', '', ''],
  ['came after this one, which was done early', '13:00', '09:10', '08:30', '09:10'],
  ['came while this one was due, and was never ended', '08:30', '15:00', '08:30', ''],
])('proposes what is sure if another job %s', (_, due, finish, start, end) => {
  const taps = { ev_start_travel: `${day} 08:30:00`, ev_start_work: `${day} 08:30:00` };
  const others = {
    otherStarts: [`${day} 09:20:00`, `${day} 16:00:00`],
    otherEnds: [`${day} 11:10:00`],
  };
  const report = { ...taps, ev_end_work: `${day} ${finish}:00` };
  expect(valuesOf(report, { ...others, plannedStart: `${day} ${due}:00` })).toMatchObject(
    at(start, start, end),
  );
});

// Setting out at 08:07 is two minutes before the end at 08:09. That looks like leaving and then
// tapping the end, not like a mistaken start seven minutes earlier.
it('keeps the times of a short job at whose end the crew sets out for the next one', () => {
  const taps = { ev_start_travel: `${day} 08:00:00`, ev_start_work: `${day} 08:00:00` };
  const report = { ...taps, ev_end_work: `${day} 08:09:00` };
  const others = { otherRides: [`${day} 08:07:00`] };
  expect(valuesOf(report, others)).toMatchObject(at('08:00', '08:00', '08:09'));
});

// Two minutes of work after 2 hours and 20 minutes on the way suggest that the start was tapped
// late, so only the start is blanked. The same two minutes after a ride of 20 minutes are
// believed, and so are 20 minutes of work after an hour's ride.
it.each([
  ['after the work', '07:10', '09:30', '09:32', ''],
  ['on arrival at a job of a few minutes', '09:10', '09:30', '09:32', '09:30'],
  ['on arrival after a long ride', '08:30', '09:30', '09:50', '09:30'],
])('proposes the start only if it was tapped %s', (_, ride, start, end, expected) => {
  const [ev_start_travel, ev_start_work, ev_end_work] = [ride, start, end].map(
    (time) => `${day} ${time}:00`,
  );
  const report = { ev_start_travel, ev_start_work, ev_end_work };
  expect(valuesOf(report)).toMatchObject(at(ride, expected, end));
  expect(valuesOf(report, { isEntered: true })).toMatchObject(at(ride, start, end));
});

// The taps are 07:00 for the ride, 09:00 for the start and 12:00 for the end. Clock-out and
// clock-in work in opposite ways: a clock-out at 10:30 makes the end doubtful and one at 11:45
// fits it, while a clock-in at 10:30 is a break with work after it, and one at 11:45 leaves too
// little work before the end.
it.each([
  [
    'jobs before and after it',
    { otherStarts: [`${day} 06:30:00`, `${day} 13:00:00`] },
    '07:00',
    '12:00',
  ],
  ['a job for which the ride was called off', { otherStarts: [`${day} 07:30:00`] }, '', '12:00'],
  ['the wrong job, started just before it', { otherStarts: [`${day} 08:58:00`] }, '07:00', '12:00'],
  ['a job to which the crew drove on', { otherStarts: [`${day} 10:15:00`] }, '07:00', ''],
  ['a ride to another job', { otherRides: [`${day} 11:30:00`] }, '07:00', ''],
  [
    'a ride to another job that was about to begin',
    { otherRides: [`${day} 11:55:00`] },
    '07:00',
    '12:00',
  ],
  ['a clock-out before it', { clockedOutAt: `${day} 08:30:00` }, '07:00', '12:00'],
  ['a clock-out just before its end', { clockedOutAt: `${day} 11:45:00` }, '07:00', '12:00'],
  ['a clock-out long before its end', { clockedOutAt: `${day} 10:30:00` }, '07:00', ''],
  ['a clock-in before it', { clockedInAt: `${day} 06:45:00` }, '07:00', '12:00'],
  ['a break during the work', { clockedInAt: `${day} 10:30:00` }, '07:00', '12:00'],
  ['a break just before its end', { clockedInAt: `${day} 11:45:00` }, '07:00', ''],
  ['a break after its end', { clockedInAt: `${day} 12:45:00` }, '07:00', '12:00'],
  ['a clock-in on the next day', { clockedInAt: `${next} 07:00:00` }, '07:00', '12:00'],
])('proposes the times of taps beside %s', (_, known, rideTime, finishWork) => {
  const report = {
    ev_start_travel: `${day} 07:00:00`,
    ev_start_work: `${day} 09:00:00`,
    ev_end_work: `${day} 12:00:00`,
  };
  expect(valuesOf(report, known)).toMatchObject({ rideTime, finishWork });
  const entered = valuesOf(report, { ...known, isEntered: true });
  expect(entered).toMatchObject({ rideTime: '07:00', finishWork: '12:00' });
});

// `typed` is what the form holds, `from` the values proposed before, and `now` those after a new
// tap or save. A tap at 12:15 leaves the typed 11:45 alone, one at 15:00 clears it so that the
// leader has to decide, and a summary saved elsewhere replaces it.
it.each([
  ['another tap a little later', '12:15', false, '11:45'],
  ['a tap much later, which may be after more work', '15:00', false, ''],
  ['the summary that another phone has saved', '12:10', true, '12:10'],
])('a corrected end beside %s', (_, finish, isSaved, expected) => {
  const [typed, from, now] = ['11:45', '12:00', finish].map((end) => at('08:00', '08:00', end));
  // `newValues` is laid over the form, so a value it leaves out keeps what was typed.
  const values = { ...typed, ...newValues(typed, from, now, isSaved) };
  expect(values.finishWork).toBe(expected);
  // one that was taken away stays so at the next tap
  const next = at('08:00', '08:00', '15:05');
  expect(newValues({ ...typed, finishWork: '' }, now, next, false).finishWork ?? '').toBe('');
});

// A clock-in at 01:00 is a break with six hours of work after it. One at 06:30, 35 minutes before
// the end, looks like the next working day, so 07:05 may be a late tap.
it('proposes no end of a night on whose next day the leader has clocked in again', () => {
  const report = { ev_start_work: `${day} 19:30:00`, ev_end_work: `${next} 07:05:00` };
  const endIf = (clockedInAt: string) => valuesOf(report, { clockedInAt }).finishWork;
  const ends = ['', `${next} 01:00:00`, `${next} 06:30:00`].map(endIf);
  expect(ends).toEqual(['07:05', '07:05', '']);
});

// Almost 17 hours lie between the recorded ride and the start, so the ride isn't proposed. One
// entered as 07:30 gets the day of the start, not that of the old tap.
it('proposes no ride that was called off on the day before, and takes the one that is entered', () => {
  const report = { ev_start_travel: `${day} 15:00:00`, ev_start_work: `${next} 07:50:00` };
  const job = jobOf(day, report);
  expect(valuesOf(report).rideTime).toBe('');
  expect(summaryOf(job, at('07:30', '07:50', '09:20')).ev_start_travel).toBe(`${next} 07:30`);
  // a slip of the finger doesn't make a ride of a day
  expect(timeFault(job, at('15:00', '07:50', '09:20'), later)).toBeTruthy();
  // Here the recorded start is on the first day as well, and entering 07:50 moves it to the day of
  // the end. The ride at 15:00 must still be refused then, although it matches the record.
  const begun = { ...report, ev_start_work: `${day} 16:00:00`, ev_end_work: `${next} 09:20:00` };
  expect(timeFault(jobOf(day, begun), at('15:00', '07:50', '09:20'), later)).toBeTruthy();
});

it('starts from the report, and sends what an untouched form holds as it was', () => {
  const report = {
    ev_start_travel: '2026-05-04 07:05:30',
    ev_start_work: '',
    ev_description: 'Raked',
  };
  const values = valuesOf(report);
  expect(values).toEqual({ ...at('07:05', '', ''), details: 'Raked', workIsDone: undefined });
  // The form has no dates or seconds, so 07:05:30 comes back as 07:05 on the job's own day. An
  // undefined `workIsDone` is sent as an empty `work_done`, which keeps an open question apart
  // from a "no".
  expect(summaryOf({ ...jobOf(), event_report: report }, values)).toMatchObject({
    ev_start_travel: `${day} 07:05`,
    ev_description: 'Raked',
    work_done: '',
  });
  // a line that was set back to "New" since isn't completed by the next summary
  const done = { ...report, work_done: 'yes' as const };
  expect([true, false].map((hasNewLine) => valuesOf(done, { hasNewLine }).workIsDone)).toEqual([
    false,
    true,
  ]);
});

// Add-on 1 is in two lines, once inside a bundle's items. Its amounts 2 and 5 must neither be
// summed nor change places, as the order shows which line each belongs to.
it("sends the used amounts in the order of the lines, a bundle's own first", () => {
  const addon = (id: number, used: number) => ({ id, used });
  const services = [
    { id: 1, service_status: 0, addons: [addon(1, 2), addon(2, 0)] },
    { id: 2, service_status: 0, items: [{ id: 3, service_status: 0, addons: [addon(1, 5)] }] },
  ];
  const { addons } = summaryOf({ ...jobOf(), services }, at('', '', ''));
  expect(addons).toMatchObject([addon(1, 2), addon(2, 0), addon(1, 5)]);
});
