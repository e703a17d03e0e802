/*
 * Checks how the schedule service keeps the day on screen in step with the server, with the queue
 * of waiting work and with what the user has just typed. A test calls the service first and then
 * plays the server: `app.answer` replies to one request and hands back its body. The order of
 * these answers is part of what is tested, as the service asks for the day, saves changes and
 * fetches statistics in a fixed sequence. Signals such as `teams()` and `loading()` are read
 * between the answers to see what the user would see meanwhile. Two tests at the end need no
 * service and check payloads and figures computed from plain objects.
 */
import { TestBed } from '@angular/core/testing';
import { firstValueFrom, Subject } from 'rxjs';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { CoreService } from '../../core/core.service';
import { JobDocumentsStore } from '../../offline/cache/document-stores';
import { settled, startLists } from '../../offline/lists/lists.testing';
import { MergeService } from '../../offline/merge/merge.service';
import { SHARED_RECORDS } from '../../offline/merge/shared-record';
import type { Entry, Waiting } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import type { TeamModel } from '../../company/models/schedule.model';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { sharedRecords } from '../../shell/shared-records';
import { eventPayload } from './event-changes';
import { teamPayload } from './schedule-payload';
import { ScheduleService } from './schedule.service';
import { calculateTeamStatistics, calculateTotalStatistics } from './team-statistics';

const DAY = '2026-03-05';
const NEXT_DAY = '2026-03-06';

/**
 * A server reply for a day with one crew and one job from 08:00 to 09:00. What is passed in is
 * spread last, so it replaces whole fields: `{ events: [] }` leaves no job at all. The job's times
 * stay on `DAY` even when the reply is used for `NEXT_DAY`, and its id is the same there.
 */
const dayWith = (team: object = {}) => ({
  status: true,
  ...{ free_members: [], free_items: [], free_tools: [] },
  teams: [
    {
      ...{ team_id: 7, team_closed: '0', team_man_hours: 8, team_amount: 300 },
      events: [
        {
          ...{ id: 1796567460000, event_team_id: 7, event_wo_id: 60001, event_services: [40001] },
          ...{ event_date_time: `${DAY} 08:00:00`, event_end_date_time: `${DAY} 09:00:00` },
        },
      ],
      ...team,
    },
  ],
});

describe('the schedule', () => {
  // Not constant, because some tests start the app a second time and must then use the new
  // instance along with a newly injected service.
  let app: ReturnType<typeof startLists>;
  let schedule: ScheduleService;
  // A function, as the service may put new team objects in place of the old ones. A team held in a
  // variable would keep showing an earlier state.
  const team = () => schedule.teams()[0];
  // Calls `loadTeams` before answering, since there is no request to answer until then. The
  // statistics that are fetched for the day stay open; a test that needs the later requests in
  // order answers them with `figures`.
  const load = async (date: string, reply: object = dayWith()) => {
    const isThere = schedule.loadTeams(date);
    await app.answer(`/schedule/teams/get/${date}`, reply);
    return isThere;
  };
  // Answers the request for statistics. Its `teams` are keyed by team id; an empty object leaves
  // the teams without new figures.
  const figures = (data: object) => app.answer('/schedule/statistics', { status: true, data });
  const refusal = { status: false, message: 'This crew is locked' };

  // Clears the storage first, because unsaved input is kept there and would be sent by the next
  // test's app. Each test then starts with `DAY` loaded, but with its statistics still unanswered.
  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    localStorage.clear();
    app = startLists();
    schedule = TestBed.inject(ScheduleService);
    expect(await load(DAY)).toBe(true);
  });
  afterEach(() => vi.restoreAllMocks());

  it('shows teams under their own day only, whatever comes late', async () => {
    await figures({ teams: { 7: { team_amount: 300, team_estimated_amount: 600 } } });
    expect(team().estimatedAmount).toBe(600);
    // The request for `NEXT_DAY` stays open while the user goes back. The old teams vanish at
    // once, and those of `DAY` return before any answer, from what was loaded earlier.
    const left = schedule.loadTeams(NEXT_DAY);
    expect(schedule.teams()).toEqual([]);
    const back = schedule.loadTeams(DAY);
    expect(schedule.teams()).toHaveLength(1);
    // The late reply has team 8, so team 7 on screen proves that it was not shown. Its own call
    // gives false, and `loading` stays true because the request for `DAY` is still open.
    await app.answer(`/schedule/teams/get/${NEXT_DAY}`, dayWith({ team_id: 8 }));
    expect([await left, schedule.loading(), team()._id]).toEqual([false, true, 7]);
    // A failed reload gives false and tells the user why, yet leaves the teams known from before
    // on screen.
    await app.answer(`/schedule/teams/get/${DAY}`, refusal, 500);
    expect([await back, schedule.loading(), team()._id]).toEqual([false, false, 7]);
    expect(app.told).toEqual([refusal.message]);

    // Without network a day counts as loaded if it was shown before. `NEXT_DAY` wasn't, as its
    // only reply came after the user had left it, so it is empty.
    app.online.set(false);
    expect(await schedule.loadTeams(DAY)).toBe(true);
    expect(await schedule.loadTeams(NEXT_DAY)).toBe(false);
    expect(schedule.teams()).toEqual([]);
  });

  it('shows a day before the queue is read again, and then what has joined that meanwhile', async () => {
    const work = TestBed.inject(WaitingWorkService);
    const before = await work.readToShow();
    const [{ _id: id }] = team().events;
    // Deletes the job by its id. The reply for `NEXT_DAY` contains that same id, so the entry
    // applies there too.
    const deletion = { path: '/schedule/event/delete', body: { id }, note: {} } as unknown as Entry;
    const again = new Subject<Waiting>();
    // The first reading of the queue succeeds at once, and the second hangs until `again` emits.
    // This holds the service between the two, so that the test can see the day already shown with
    // its job before the deletion is known.
    const read = vi.spyOn(work, 'readToShow').mockResolvedValueOnce(before);
    read.mockReturnValueOnce(firstValueFrom(again));
    const isThere = load(NEXT_DAY);
    await vi.waitFor(() => expect(team()?.events).toHaveLength(1));
    again.next({ ...before, entries: [deletion] });
    expect([await isThere, team().events]).toEqual([true, []]);
  });

  // A booking made offline has no id from the server. It is shown after the server's own jobs,
  // marked as waiting, until a reply has a job with the same team, work order, services and times;
  // then only the server's copy is left. If both were shown, the slot would seem to be booked
  // twice.
  it('keeps the slot of a booking taken for as long as the server lacks that', async () => {
    await figures({ teams: {} });
    app.online.set(false);
    const [startDate, endDate] = [`${DAY} 10:00`, `${DAY} 11:00`];
    const workorder = { _id: 60002 } as WorkorderModel;
    const event = { teamId: 7, startDate, endDate, servicesId: [40002], workorder };
    expect((await schedule.createEvent(event)).outcome).toBe('waiting');
    app.online.set(true);
    await load(DAY);
    expect(team().events).toMatchObject([{}, { startDate, isWaiting: true }]);
    const has = {
      id: 1796567460001,
      event_team_id: 7,
      event_wo_id: 60002,
      event_services: [40002],
    };
    const at = { event_date_time: `${startDate}:00`, event_end_date_time: `${endDate}:00` };
    await load(DAY, dayWith({ events: [{ ...has, ...at }] }));
    expect(team().events.map(({ _id }) => _id)).toEqual([has.id]);
  });

  // The move is answered before the network goes, so the queue's first entry is the new booking.
  // Its note must list the existing job as already planned, although `schedules` of the work order
  // is empty. Otherwise the job could later pass for one that a colleague has added.
  it('takes an event that the user has moved for known, though an old copy of its work order lacks it', async () => {
    const [event] = team().events;
    const times = { startDate: `${DAY} 10:00`, endDate: `${DAY} 11:00` };
    const moved = schedule.updateEvents([{ ...event, ...times }]);
    await app.answer('/schedule/event/update', { status: true });
    await moved;
    app.online.set(false);
    const workorder = { _id: 60001, schedules: [] as object[] } as WorkorderModel;
    await schedule.createEvent({ ...times, teamId: 7, servicesId: [40001], workorder });
    const { entries } = await TestBed.inject(WaitingWorkService).readAll();
    expect(entries[0].note.seen).toMatchObject([{ planned: [event._id] }]);
  });

  it('takes back what the server refuses, and asks how the day really is', async () => {
    await figures({ teams: {} });
    const event = { ...team().events[0], startDate: `${DAY} 10:00`, endDate: `${DAY} 11:00` };
    const moved = schedule.updateEvents([event]);
    // The move shows before the server has answered. After the refusal the job is back at 08:00,
    // without waiting for the day to be read again.
    expect(team().events[0].startDate).toBe(`${DAY} 10:00`);
    const body = await app.answer('/schedule/event/update', refusal, 409);
    // the server keeps its work
    const times = { start_date: `${DAY} 10:00`, end_date: `${DAY} 11:00` };
    // Compared in full with `toEqual`, so a further field with a value in the payload would fail
    // the test.
    expect(body).toEqual([{ id: event._id, date: DAY, team_id: 7, ...times }]);
    expect(team().events[0].startDate).toBe(`${DAY} 08:00`);
    // After a refusal the day is fetched again, as the reason may be something that the device
    // doesn't know yet. Here the crew turns out to be locked, and '1' from the server becomes the
    // number 1.
    await app.answer(`/schedule/teams/get/${DAY}`, dayWith({ team_closed: '1' }));
    await figures({ teams: {} });
    expect([await moved, team().team_closed]).toEqual(['failed', 1]);
    expect(app.told).toEqual([refusal.message]);
  });

  it('asks about a job that a colleague has moved back to where it was before a refused drag', async () => {
    // With the shared records provided, a drag first reads the day and compares it with what the
    // user saw; only then is the update sent. That is why the day is answered before the update in
    // this test, unlike in the one above.
    app = startLists({}, [
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    const question = vi.spyOn(TestBed.inject(MergeService), 'whatCounts');
    question.mockResolvedValue(undefined);
    schedule = TestBed.inject(ScheduleService);
    // Only the start varies; the end stays at 09:00.
    const dayAt = (start: string) => {
      const [event] = dayWith().teams[0].events;
      return dayWith({ events: [{ ...event, event_date_time: `${DAY} ${start}:00` }] });
    };
    const answerDay = (start: string) => app.answer(`/schedule/teams/get/${DAY}`, dayAt(start));
    const drag = (start: string) =>
      schedule.updateEvents([{ ...team().events[0], startDate: `${DAY} ${start}` }]);
    await load(DAY, dayAt('08:00'));
    await figures({ teams: {} });
    // The first drag finds the job at 08:00 as expected, is refused, and then the day shows 08:15.
    // So 08:15 is what the user sees before the second drag.
    const refused = drag('08:30');
    await answerDay('08:00');
    await app.answer('/schedule/event/update', refusal, 409);
    await answerDay('08:15');
    await figures({ teams: {} });
    expect(await refused).toBe('failed');

    // The server now says 08:00, which differs from the 08:15 on screen and must lead to a
    // question. Had the service still compared with the 08:00 from before the refused drag, it
    // would have noticed nothing. The drag isn't awaited, because the test answers nothing after
    // the question.
    void drag('08:45');
    await answerDay('08:00');
    expect(question).toHaveBeenCalled();
  });

  it('asks only once about a job that a colleague has planned again', async () => {
    app = startLists({}, [
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    // An empty object as the answer lets the change go on, whereas `undefined` in the neighbouring
    // tests ends it as failed.
    const question = vi.spyOn(TestBed.inject(MergeService), 'whatCounts').mockResolvedValue({});
    schedule = TestBed.inject(ScheduleService);
    await load(DAY);
    await figures({ teams: {} });
    const { teams, ...day } = dayWith();
    // The same work order and times under another id and with team 8, as if the job had been
    // booked a second time.
    const again = { ...teams[0].events[0], id: 2, event_team_id: 8 };
    const now = { ...day, teams: [...teams, { ...teams[0], team_id: 8, events: [again] }] };
    const readDay = () => app.answer(`/schedule/teams/get/${DAY}`, now);
    const drag = (start: string) =>
      schedule.updateEvents([{ ...team().events[0], startDate: `${DAY} ${start}` }]);
    // The first drag reads the day three times: to compare, again after the question, and to show
    // the result. The second compares once and sends its update without a question, as the user
    // already knows of the other booking.
    const first = drag('08:15');
    await readDay();
    await readDay(); // after the question
    await app.answer('/schedule/event/update', { status: true });
    await readDay(); // to show it
    await figures({ teams: {} });
    await first;
    const second = drag('08:30');
    await readDay();
    await app.answer('/schedule/event/update', { status: true });
    await second;
    expect(question).toHaveBeenCalledOnce();
  });

  it('asks about a job that has come to the crew while the user was dragging another into its time', async () => {
    app = startLists({}, [
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    const question = vi.spyOn(TestBed.inject(MergeService), 'whatCounts');
    question.mockResolvedValue(undefined);
    schedule = TestBed.inject(ScheduleService);
    await load(DAY);
    await figures({ teams: {} });
    // The jobs as they were when the drag began. They are passed to `updateEvents` later, because
    // by the time of the drop the screen already contains the new job, and a comparison with the
    // screen would find no difference.
    const seen = team().events;
    const [event] = dayWith().teams[0].events;
    const times = { event_date_time: `${DAY} 10:00:00`, event_end_date_time: `${DAY} 11:00:00` };
    const booked = { ...event, ...times, id: 2, event_wo_id: 60002, event_services: [40002] };
    const now = dayWith({ events: [event, booked] });
    await load(DAY, now);
    await figures({ teams: {} });
    const [startDate, endDate] = [`${DAY} 10:00`, `${DAY} 11:00`];
    // Dropped at 10:00 to 11:00, exactly where the second job has appeared. As the question gets
    // no answer, no update is sent; the day is only read once more.
    const dropped = schedule.updateEvents([{ ...seen[0], startDate, endDate }], seen);
    await app.answer(`/schedule/teams/get/${DAY}`, now);
    await vi.waitFor(() => expect(question).toHaveBeenCalledOnce());
    await app.answer(`/schedule/teams/get/${DAY}`, now);
    await figures({ teams: {} });
    expect(await dropped).toBe('failed');
  });

  it("moves the user's own job on the device too, without network", async () => {
    const jobs = TestBed.inject(JobDocumentsStore);
    const [event] = team().events;
    // The job must be in the store beforehand, as this is the copy whose start is expected to
    // change.
    await jobs.mutate({ id: event._id, formatted_event_start: `${DAY} 08:00:00` } as AgendaEntry);
    app.online.set(false);
    await schedule.updateEvents([{ ...event, startDate: `${DAY} 07:00` }], [event]);
    // Polled, because the store may be written only after `updateEvents` has resolved. The stored
    // time has seconds, unlike the times of the schedule.
    const start = async () => (await jobs.get(event._id!))?.formatted_event_start;
    await expect.poll(start).toBe(`${DAY} 07:00:00`);
  });

  it('saves what is typed once the user pauses, with its own day, and keeps it meanwhile', async () => {
    await figures({ teams: {} });
    // Collects the delayed saves instead of running them by a timer, so the test decides when the
    // user pauses.
    const afterWhile: (() => void)[] = [];
    vi.spyOn(TestBed.inject(CoreService), 'afterWhile').mockImplementation(
      ((_: string, save: () => void) => void afterWhile.push(save)) as never,
    );
    // Hours below zero are raised to 0, and the value that was really taken is returned for the
    // field.
    expect(schedule.changeTeamHours(team(), -3)).toBe(0);
    schedule.changeTeamHours(team(), 6);
    const [event] = team().events;
    schedule.updateEventsSoon([{ ...event, endDate: `${DAY} 09:30` }], [event]);
    // The reply still has 8 hours and an end at 09:00. What was typed is laid over it, or the
    // reload would wipe out the input.
    await load(DAY);
    expect([team().manHours, team().events[0].endDate]).toEqual([6, `${DAY} 09:30`]);

    // the team works on both days
    await load(NEXT_DAY);
    // The same team gets 7 hours on the other day. Its save is the last one collected, so `pop`
    // sets it apart from those of `DAY`.
    schedule.changeTeamHours(team(), 7);
    const saveNextDay = afterWhile.pop()!;
    // These run while `NEXT_DAY` is on screen. They must still send 6 hours and the date of `DAY`;
    // reading the values from the screen would send 7.
    afterWhile.forEach((save) => save());
    const hours = app.answer('/schedule/change_team_man_hours', refusal, 409);
    const events = app.answer('/schedule/event/update', { status: true });
    expect(await hours).toMatchObject({ team_id: 7, team_man_hours: 6 });
    expect(await events).toMatchObject([{ date: DAY, end_date: `${DAY} 09:30` }]);
    saveNextDay();
    const next = await app.answer('/schedule/change_team_man_hours', { status: true });
    expect(next).toMatchObject({ team_man_hours: 7 });
    // the refused hours aren't shown again
    await load(DAY);
    expect(team().manHours).toBe(8);
  });

  it('sends what was typed right before the app ended when the schedule opens again', async () => {
    await figures({ teams: {} });
    schedule.changeTeamHours(team(), 6);
    const [event] = team().events;
    schedule.updateEventsSoon([{ ...event, endDate: `${DAY} 09:30` }], [event]);

    // Input that isn't saved yet is kept in the storage under such a key. The storage isn't
    // cleared before the second start, so the new app finds it.
    const isKept = () => Object.keys(localStorage).some((key) => key.includes('form_schedule'));
    expect(isKept()).toBe(true);
    app = startLists({});
    schedule = TestBed.inject(ScheduleService);
    await load(DAY);
    // from the queue they are sent even if the schedule stays closed, and only once
    await vi.waitFor(() => expect(isKept()).toBe(false));
    // Both are awaited together, as neither request has to wait for the other's answer.
    const [hours, events] = await Promise.all([
      app.answer('/schedule/change_team_man_hours', { status: true }),
      app.answer('/schedule/event/update', { status: true }),
    ]);
    expect(hours).toMatchObject({ team_id: 7, team_man_hours: 6 });
    expect(events).toMatchObject([{ id: event._id, end_date: `${DAY} 09:30` }]);
  });

  it('leaves a refused note in its field, and sends it again when its day is opened', async () => {
    await figures({ teams: {} });
    const isTyped = () => team().note === 'Gate code 4711';
    const open = async (team = {}) => {
      await load(DAY, dayWith(team));
      await figures({ teams: {} });
    };
    // One refused attempt: the save fails, the day is read again without the note, and the text
    // still stands in its field. `isSettled` is true all the same, so a refused note doesn't count
    // as work in progress.
    const refuse = async () => {
      const body = await app.answer('/schedule/save_team_note', refusal, 500);
      expect(body).toMatchObject({ team_id: 7, team_note: 'Gate code 4711' });
      await app.answer(`/schedule/teams/get/${DAY}`, dayWith());
      await figures({ teams: {} });
      expect([isTyped(), schedule.isSettled()]).toEqual([true, true]);
    };
    // The notes as they were before the user typed, given along with the new ones.
    const seen = { note: '', hiddenNote: '' };
    schedule.changeTeamNotes(team(), { ...seen, note: 'Gate code 4711' }, seen);
    await refuse();

    app = startLists({});
    schedule = TestBed.inject(ScheduleService);
    await open();
    await refuse();
    // nobody can change the notes of a locked team
    await open({ team_closed: '1' });
    expect(isTyped()).toBe(false);
    // Once the crew is open again the kept note is sent by itself. After the server has taken it,
    // the next reply has no note and the field is empty, which shows that the kept text was
    // dropped and no longer covers the server's.
    await open();
    await app.answer('/schedule/save_team_note', { status: true });
    await open();
    expect(isTyped()).toBe(false);
  });

  it("shows a colleague's change without a word, and draws nothing else anew", async () => {
    await figures({ teams: {} });
    const other = { event_team_id: 7, event_date_time: `${DAY} 10:00:00` };
    const events = [...dayWith().teams[0].events, { id: 1796567460001, ...other }];
    // A renewal in the background: `loading` stays false, and a failure is neither told nor does
    // it remove what is shown.
    const renew = async (reply: object, status?: number) => {
      const renewed = schedule.refresh();
      expect(schedule.loading()).toBe(false);
      await app.answer(`/schedule/teams/get/${DAY}`, reply, status);
      await figures({ teams: {} });
      return renewed;
    };
    // Identity matters here, not just equal content. An unchanged team remains the same object,
    // and when a job is added, the one that was there before does too, so the screen needn't draw
    // them again.
    const [before] = schedule.teams();
    await renew(dayWith());
    expect(team()).toBe(before);
    await renew(dayWith({ events }));
    expect(team().events.map((event) => event === before.events[0])).toEqual([true, false]);
    await renew(refusal, 500);
    expect([team().events.length, app.told]).toEqual([2, []]);
  });

  it('asks again when a change was answered while the day was on its way', async () => {
    await figures({ teams: {} });
    // The day is requested before the move and answered after it, so the reply still has the job
    // at 08:00. Showing it would make the job jump back. The service discards it and asks again,
    // and only the second reply, with no jobs, counts.
    const renewed = schedule.refresh();
    const [event] = team().events;
    const moved = { ...event, startDate: `${DAY} 07:00` };
    const saved = schedule.updateEvents([moved], [event]);
    await app.answer('/schedule/event/update', { status: true });
    await saved;
    await figures({ teams: {} });
    await app.answer(`/schedule/teams/get/${DAY}`, dayWith());
    expect(team().events[0].startDate).toBe(`${DAY} 07:00`);
    await app.answer(`/schedule/teams/get/${DAY}`, dayWith({ events: [] }));
    await renewed;
    expect(team().events).toEqual([]);
  });

  it('sends what was just typed before it copies or locks a team', async () => {
    await figures({ teams: {} });
    const seen = { note: '', hiddenNote: '' };
    schedule.changeTeamNotes(team(), { ...seen, note: 'Gate code 4711' }, seen);
    // The copy has to wait for the note, or the server would copy the team without it.
    // `expectNone` proves the order: no copy is requested until the note has been answered.
    const copied = schedule.copyTeam(7, [NEXT_DAY]);
    await settled();
    app.server.expectNone((request) => request.url.endsWith('/copy_team'));
    await app.answer('/schedule/save_team_note', { status: true });
    await app.answer('/schedule/copy_team', { status: true, warnings: [] });
    expect(await copied).toBe(true);

    schedule.changeTeamHours(team(), 6);
    // The same order applies to locking: the hours go out first, as a locked team could refuse
    // them.
    const locked = schedule.lock(team(), true);
    await app.answer('/schedule/change_team_man_hours', { status: true });
    await app.answer('/schedule/close_team', { status: true });
    expect(await locked).toBe('taken');
  });

  it('sends an earlier stretch of a job, but not the new order of the day that the user cancels', async () => {
    await figures({ teams: {} });
    const [event] = team().events;
    schedule.updateEventsSoon([{ ...event, endDate: `${DAY} 09:30` }], [event]);
    // Read after the stretch, so it already ends at 09:30. The new order therefore moves a job of
    // 90 minutes, from 10:00 to 11:30.
    const { events } = team();
    const [startDate, endDate] = [`${DAY} 10:00`, `${DAY} 11:30`];
    // The last argument decides whether the change may go ahead; false calls it off. The stretch
    // made before is a change of its own and is sent nevertheless, with its old start at 08:00.
    const order = schedule.updateEvents(
      [{ ...event, startDate, endDate }],
      events,
      DAY,
      () => false,
    );
    const body = await app.answer('/schedule/event/update', { status: true });
    expect(body).toMatchObject([{ start_date: `${DAY} 08:00`, end_date: `${DAY} 09:30` }]);
    await settled();
    app.server.expectNone((request) => request.url.endsWith('/schedule/event/update'));
    await app.answer(`/schedule/teams/get/${DAY}`, dayWith());
    await app.answer(`/schedule/teams/get/${DAY}`, dayWith()); // to show it
    await figures({ teams: {} });
    expect([await order, app.told]).toEqual(['failed', [expect.stringContaining('x.notSaved')]]);
  });

  it("shows a note of a team that works for several days on the next day too, though it wasn't saved yet", async () => {
    await figures({ teams: {} });
    const seen = { note: '', hiddenNote: '' };
    schedule.changeTeamNotes(team(), { ...seen, note: 'Gate code 4711' }, seen);
    await load(NEXT_DAY);
    await figures({ teams: {} });
    // Sends the waiting note at once instead of after a pause. The day on screen is by now
    // `NEXT_DAY`, so that is the one read again afterwards.
    void schedule.settle();
    await app.answer('/schedule/save_team_note', { status: true });
    await app.answer(`/schedule/teams/get/${NEXT_DAY}`, dayWith({ team_note: 'Gate code 4711' }));
    await figures({ teams: {} });
    expect(team().note).toBe('Gate code 4711');
  });

  it('tells why a team was not copied', async () => {
    const copied = schedule.copyTeam(7, [DAY, NEXT_DAY]);
    // A reply with warnings means false, even though its status is true. Only the first warning is
    // told. The dates go out as one string, joined by "|".
    const reply = { status: true, warnings: ['Diego is in another crew', 'So is Nia'] };
    const body = await app.answer('/schedule/copy_team', reply);
    expect(body).toMatchObject({ crew_id: 7, date: `${DAY}|${NEXT_DAY}` });
    expect([await copied, app.told]).toEqual([false, ['Diego is in another crew']]);
    await settled();
  });
});

// The weight is the place in the common list: user 5 has 0, machine 9 has 1 and user 7 has 2.
// People and machines are sent in separate lists, so numbering each list on its own would lose how
// they were mixed.
it('a team goes out with its people and machines in one order', () => {
  const team = {
    ...{ crewId: 3, color: '#2f9bd6' },
    items: [
      { _id: 5, type: 'user' as const },
      { _id: 9, type: 'equipment' as const, driverId: 5 },
      { _id: 7, type: 'user' as const },
    ],
  };
  expect(teamPayload(team, DAY)).toMatchObject({
    ...{ team_id: undefined, team_date: DAY, team_date_start: DAY, team_date_end: DAY },
    ...{ team_members: [5, 7], team_items: [9], team_tools: [] },
    team_members_assoc: [
      { user_id: 5, weight: 0 },
      { user_id: 7, weight: 2 },
    ],
    team_items_assoc: [{ equipment_id: 9, equipment_driver_id: 5, weight: 1 }],
  });
  // A saved team keeps its own first and last day, whichever day is given. Only a new one takes
  // the given day for all its dates.
  const saved = { ...team, _id: 4, dateStart: DAY, dateEnd: NEXT_DAY };
  expect(teamPayload(saved, NEXT_DAY)).toMatchObject({
    ...{ team_id: 4, team_date: undefined, team_date_start: DAY, team_date_end: NEXT_DAY },
  });
  // its work order was deleted
  expect(eventPayload({ _id: 1 } as never, DAY)).toMatchObject({ services: [], wo_id: undefined });
});

// Without an estimate the percentage is 0 instead of a division by zero, and 250 over 10 hours
// gives 25. With one, 250 of 960 is rounded to 26, and 960 over 20 hours gives 48.
it('figures that lack their other half are 0', () => {
  const team = { amount: 250, manHours: 10, estimatedAmount: 0, estimatedHours: 0 };
  expect(calculateTeamStatistics(team)).toEqual({ perc: 0, manHourly: 25 });
  const estimated = { ...team, estimatedAmount: 960, estimatedHours: 20 };
  expect(calculateTeamStatistics(estimated)).toMatchObject({ perc: 26, estimateManHourly: 48 });
  // The third team has an amount of 0, so its 5 hours are left out: 10 + 8.29 = 18.29, not 23.29.
  const teams = [team, { amount: 0.1, manHours: 8.29 }, { amount: 0, manHours: 5 }] as TeamModel[];
  expect(calculateTotalStatistics(teams)).toEqual({ totalHours: 18.29, totalAmount: 250.1 });
});
