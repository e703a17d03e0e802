/*
 * Runs the schedule against a faked server to check how queued changes show up in a loaded day and
 * what is sent afterwards. A day is loaded online before each test, then the app goes offline so
 * that changes wait. The tests go online again and let `serve` answer the requests, while the
 * shared variable `day` decides what a loaded day contains. Changing `day` in between plays the
 * part of a colleague or of the server's own progress.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { settled, startLists } from '../../offline/lists/lists.testing';
import { SHARED_RECORDS } from '../../offline/merge/shared-record';
import type { Payload } from '../../offline/queue/offline-request';
import { ReplayService } from '../../offline/replay/replay.service';
import type { TeamModel } from '../../company/models/schedule.model';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { sharedRecords } from '../../shell/shared-records';
import { ScheduleService } from './schedule.service';

const DAY = '2026-03-05';
const workorder = { _id: 60002 } as WorkorderModel;

/**
 * Joins the day and a time into the server's format, so `08:00` becomes `2026-03-05 08:00:00`.
 */
const eventAt = (id: number, start: string, end: string) => ({
  ...{ id, event_team_id: 7, event_wo_id: 60002, event_services: [40002] },
  ...{ event_date_time: `${DAY} ${start}:00`, event_end_date_time: `${DAY} ${end}:00` },
});
const member = (id: number) => ({ id, type: 'user', name: `Member ${id}` });
const crew = {
  ...{ team_id: 7, team_date_start: DAY, team_date_end: DAY, team_man_hours: 8 },
  ...{ team_note: '', items: [member(1)], events: [eventAt(4, '08:00', '09:00')] },
};

describe('a day of the schedule with queued changes', () => {
  let app: ReturnType<typeof startLists>;
  let schedule: ScheduleService;
  let day: object;
  const team = () => schedule.teams()[0];

  /** Lets the server answer everything until `work` has ended. Returns the bodies of the changes by their paths. */
  async function serve(work: Promise<unknown>, onBooked?: (booking: Payload) => void) {
    // Keeps one body for each path, so a later change replaces an earlier one. A test that needs
    // every booking has to collect them through `onBooked`.
    const sent: Record<string, Payload> = {};
    let isOver = false;
    void work.finally(() => (isOver = true));
    // Answers can lead to further requests, so matching goes on until `work` has ended. The wait
    // at the end of each round lets the app handle its answers.
    while (!isOver) {
      for (const request of app.server.match(({ url }) => url.includes('/schedule/'))) {
        const { url, body, method } = request.request;
        const path = url.split('/schedule/')[1];
        if (method === 'POST') sent[path] = body as Payload;
        // Called before the answer goes out, so a test can change `day` in time for the next load.
        if (path === 'event/create') onBooked?.(body as Payload);
        // Says that crew 7 is open, so the lock test shows whether a waiting lock outlasts such an
        // answer.
        const data = { teams: { 7: { team_closed: 0 } } };
        // Only a GET gets the fields of the day, because spreading `false` adds nothing.
        request.flush({ status: true, data, ...(method === 'GET' && day) });
      }
      await settled();
    }
    return sent;
  }
  const dayWith = (changes: object) => ({
    teams: [{ ...crew, ...changes }],
    free_members: [2, 3].map((id) => ({ id, full_name: `Member ${id}` })),
    ...{ free_items: [], free_tools: [] },
  });

  beforeEach(async () => {
    localStorage.clear();
    app = startLists(undefined, [
      { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    ]);
    // Runs the callback at once, so a change that is saved after a while is queued without
    // waiting.
    vi.spyOn(TestBed.inject(CoreService), 'afterWhile').mockImplementation(((
      _: string,
      save: () => void,
    ) => save()) as never);
    schedule = TestBed.inject(ScheduleService);
    day = dayWith({});
    await serve(schedule.loadTeams(DAY));
    // Comes after the load, which needs the server. From here on changes are queued until a test
    // goes online.
    app.online.set(false);
  });
  afterEach(() => vi.restoreAllMocks());

  it('has them when it is loaded, and the next changes keep them', async () => {
    const write = (notes: object) => {
      // The notes as they were before the change, handed over as the basis for merging.
      const seen = { note: team().note ?? '', hiddenNote: team().hiddenNote ?? '' };
      schedule.changeTeamNotes(team(), { ...seen, ...notes }, seen);
    };
    const join = (_id: number) => {
      // The new member has only an id, so the name expected later has to come from the loaded day.
      const items = [...team().items!, { _id, type: 'user' as const }];
      return schedule.saveTeam({ ...team(), items });
    };
    const change = (event: object) => schedule.updateEvents([{ ...team().events[0], ...event }]);
    write({ note: 'Gate code 12' });
    schedule.changeTeamHours(team(), 6);
    await change({ startDate: `${DAY} 10:00`, endDate: `${DAY} 11:00` });
    await join(2);
    await settled();

    app.online.set(true);
    // A colleague has written a note meanwhile. Both texts are expected to survive, the server's
    // first.
    day = dayWith({ team_note: 'Bring the chipper' });
    await serve(schedule.loadTeams(DAY));
    expect(team()).toMatchObject({
      ...{ note: 'Bring the chipper\nGate code 12', manHours: 6 },
      items: [{ name: 'Member 1' }, { name: 'Member 2' }],
      events: [{ startDate: `${DAY} 10:00`, endDate: `${DAY} 11:00`, blocks: 4 }],
    } satisfies { [name in keyof TeamModel]?: unknown });

    // The second round changes other parts of the same records, to show that it builds on the
    // merged state and not on the server's.
    app.online.set(false);
    write({ hiddenNote: 'Dog' });
    await change({ servicesId: [40002, 40003] });
    await join(3);
    await settled();
    app.online.set(true);
    // Each body carries both rounds: the note from the first with the hidden note, the moved start
    // with the new services, and members 2 and 3 next to 1.
    expect(await serve(TestBed.inject(ReplayService).sync())).toMatchObject({
      save_team_note: {
        ...{ team_note: 'Bring the chipper\nGate code 12', hidden_team_note: 'Dog' },
      },
      change_team_man_hours: { team_man_hours: 6 },
      'event/update': [{ start_date: `${DAY} 10:00`, services: [40002, 40003] }],
      'team/update': { team_members: [1, 2, 3] },
    });
  });

  it('shows a crew as locked while the lock waits, also after its figures have come', async () => {
    await schedule.lock(team(), true);
    app.online.set(true);
    await serve(schedule.refresh());
    // The lock must hold although the server's answers give `team_closed: 0`.
    expect(team()).toMatchObject({ isClosed: true, team_closed: 1 });
  });

  it('brings no question about the first of two bookings of the same line', async () => {
    const book = (from: string, to: string) => {
      const times = { startDate: `${DAY} ${from}`, endDate: `${DAY} ${to}` };
      return schedule.createEvent({ teamId: 7, ...times, servicesId: [40002], workorder });
    };
    // Both bookings are for service 40002 of the same work order, at different times.
    await book('10:00', '11:00');
    await book('12:00', '13:00');
    app.online.set(true);
    const booked: unknown[] = [];
    await serve(TestBed.inject(ReplayService).sync(), ({ start_date }) => {
      booked.push(start_date);
      // From the first booking on, the day contains it as event 5. The second must still be sent,
      // though its line now has an event that wasn't there when it was made.
      day = dayWith({ events: [...crew.events, eventAt(5, '10:00', '11:00')] });
    });
    expect(booked).toEqual([`${DAY} 10:00`, `${DAY} 12:00`]);
  });
});
