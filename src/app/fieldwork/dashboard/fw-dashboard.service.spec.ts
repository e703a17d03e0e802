/*
 * Vitest specs that drive FwDashboardService against Angular's HTTP testing backend under fake
 * timers. Every test starts with one day loaded whose lunch amount is 10, then makes changes and
 * answers the requests by hand in the order it wants to prove. Between those steps pass() has to
 * run, or the service's timers, effects and promises don't get their turn.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ConfigService } from '../../company/config.service';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { TrackerService } from '../tracker/tracker.service';
import { atWork, trackerData } from '../tracker/tracker.testing';
import { SAVE_TIME } from './dashboard.model';
import { FwDashboardService } from './fw-dashboard.service';

/**
 * The same date as the faked clock below, so the loaded day is also today.
 */
const DAY = '2025-03-19';
/**
 * The server's reply for a day. Member 7 is the team leader as well, and expense_id 9 ends up in
 * the URL that saving() expects.
 */
const day = (lunch: number) => ({
  teamId: 3,
  team: { team_leader_user_id: 7 },
  members: [{ id: 7, expenses: { expense_id: 9, lunch, extra: 0 } }],
});

describe('FwDashboardService', () => {
  let server: HttpTestingController;
  let crew: FwDashboardService;

  // Runs the due timers, then Angular's effects, then whatever those effects have started. A time
  // of 0 settles pending promises without letting a typing pause go by.
  const pass = async (time = 0) => {
    await vi.advanceTimersByTimeAsync(time);
    TestBed.tick();
    await vi.advanceTimersByTimeAsync(0);
  };
  // expectOne fails unless exactly one open request matches, and it takes that request off the
  // list, so a second call stands for a new request.
  const asked = (date = DAY) => server.expectOne(`${COMPANY}/jobs/dashboard/${date}`);
  const saving = () => server.expectOne(`${COMPANY}/jobs/save_expenses/9`);
  // Reads the day with the unanswered changes applied, not just what the server sent.
  const lunch = () => crew.data()?.members[0].expenses.lunch;

  beforeEach(async () => {
    localStorage.clear();
    // Set before the app starts, so that its timers and dates already use the fake clock.
    vi.useFakeTimers({ now: Date.parse('2025-03-19T07:30:00-04:00') });
    server = startApp(signedIn());
    vi.spyOn(TestBed.inject(AlertService), 'error').mockReturnValue();
    TestBed.inject(ConfigService);
    crew = TestBed.inject(FwDashboardService);
    // Not awaited: the promise settles only after the reply that is flushed below.
    void crew.load(DAY);
    await pass();
    asked().flush({ status: true, data: day(10) });
    await pass();
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('asks again when a change was taken while the day was on its way', async () => {
    crew.changeExpenses(7, { lunch: 12 });
    void crew.load();
    await pass(1000);
    // Held back, so that the save is accepted while this answer is still on its way.
    const older = asked();
    saving().flush({ status: true, data: { expense_id: 9 } });
    await pass();
    // This reply still says 10. The service has counted a taken change since it asked, so it must
    // drop the reply and load once more.
    older.flush({ status: true, data: day(10) });
    await pass();
    expect(lunch()).toBe(12);
    asked().flush({ status: true, data: day(12) });
    await pass();
    expect([lunch(), crew.isAsking()]).toEqual([12, false]);
  });

  it('sends what was typed for the day that is left, and joins what is typed in one go', async () => {
    // The three changes share one key, so a single request with the last amount, 12.5, is
    // expected.
    for (const amount of [1, 12, 12.5]) crew.changeExpenses(7, { lunch: amount });
    void crew.load('2025-03-18');
    // No time passes here, so it is the switch to another day that sends the change, not the pause
    // after typing.
    await pass();
    expect(saving().request.body).toMatchObject({ date: DAY, lunch: 12.5 });
    asked('2025-03-18').flush({ status: true, data: [] });
    await pass(1000);
    server.expectNone(`${COMPANY}/jobs/save_expenses/9`);
    expect(crew.data()?.teamId).toBe(-1);
  });

  it('sends after a restart what was typed right before the app ended, once', async () => {
    crew.changeExpenses(7, { lunch: 1 });
    crew.changeExpenses(7, { lunch: 12 });
    // Copies the storage before the pause is over, as if the app had ended at this moment.
    const kept = { ...localStorage };
    await pass(1000);
    const { body } = saving().request;
    localStorage.clear();
    server = startApp(kept);
    crew = TestBed.inject(FwDashboardService);
    void crew.load(DAY);
    await pass();
    asked().flush({ status: true, data: day(10) });
    const again = saving();
    // The body includes the mark made when the user typed, so equality shows that it is the same
    // request and not a new one.
    expect(again.request.body).toEqual(body);
    // The server's reply says 10; the amount that isn't saved yet is applied on top of it.
    expect(lunch()).toBe(12);
    again.flush({ status: true, data: { expense_id: 9 } });
    await pass(1000);
    expect(Object.keys(localStorage).filter((key) => key.includes('local_form'))).toEqual([]);
  });

  it('gives the old amounts back after a refusal, but not those that were typed since', async () => {
    crew.changeExpenses(7, { lunch: 90 });
    await pass(1000);
    const first = saving();
    // Typed while 90 is still unanswered, so the refusal of 90 must not take 15 away.
    crew.changeExpenses(7, { lunch: 15 });
    first.flush({ status: false, message: 'Too much' });
    await pass();
    expect(lunch()).toBe(15);
    await pass(1000);
    saving().flush({ status: false, message: 'Too much' });
    await pass();
    // Neither amount was ever written to the known day, so 10 shows again without having been
    // restored.
    expect(lunch()).toBe(10);
  });

  it('sends the right working time past a wrong one that the server has refused, and removes that one', async () => {
    const work = TestBed.inject(WaitingWorkService);
    const time = { login_id: 41, login: '05:00', logout: '06:00' };
    const wrong = { member: 8, date: DAY, data: { ...time, logout: '17:00' } };
    const note = { refusal: 'This time is still to come' };
    // Puts the wrong entry into the queue as already refused. It has the same login_id, 41, as the
    // time saved next.
    await work.edit('post_requests', () => [{ item: { url: SAVE_TIME, doc: wrong }, note }]);
    const outcome = crew.saveTime(8, { ...time, logout: '07:00' }, time);
    await pass();
    server.expectOne(COMPANY + SAVE_TIME).flush({ login_id: 41, total_hrs: 2 });
    await pass();
    expect([await outcome, await work.read('post_requests')]).toEqual(['taken', []]);
  });

  it("doesn't tell a leader that they are clocked out who has entered today's end themselves", async () => {
    const tracker = TestBed.inject(TrackerService);
    const answer = async (data: object) => {
      await pass();
      server.expectOne(`${COMPANY}/tracker/${DAY}`).flush({ status: true, data });
      await pass();
    };
    TestBed.inject(ConfigService).done.set(true);
    await answer(trackerData(atWork('07:00:00')));
    // Spied on only after the first tracker answer, so just the alerts that follow the correction
    // count.
    const tell = vi.spyOn(TestBed.inject(AlertService), 'show');
    const time = { login_id: 41, login: '06:45', logout: '07:20' };
    void crew.saveTime(7, time, { ...time, login: '07:00', logout: '' });
    await pass();
    server.expectOne(COMPANY + SAVE_TIME).flush({ login_id: 41, total_hrs: 2 });
    // An accepted change of the user's own time makes the service load the tracker again, which is
    // the request answered here.
    await answer(trackerData({ login_time: '06:45:00', logout_time: '07:20:00' }));
    expect([tracker.trackerState(), tell.mock.calls]).toEqual([false, []]);
  });

  it('shows expenses that have got no answer so often that they count as not saved', async () => {
    crew.changeExpenses(7, { lunch: 12 });
    await pass(1000);
    saving().error(new ProgressEvent('error'));
    await pass();
    const work = TestBed.inject(WaitingWorkService);
    const [{ note }] = await work.read('post_requests');
    // Marks the waiting change as unanswered by hand instead of playing through all the failed
    // tries.
    await work.addNote({ list: 'post_requests', note }, { refusal: '', unanswered: true });
    void crew.load();
    await pass();
    expect(lunch()).toBe(12);
  });
});
