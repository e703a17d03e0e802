/*
 * Runs the tracker service in a started app with a faked clock and a test HTTP backend, and checks
 * what it shows, stores, sends and tells the user. A test first opens the app and answers the
 * service's question for the day, then taps, moves the clock or answers again, and compares the
 * signals with the requests made. What the device has stored outlives a second opening within a
 * test, which is how a restart is played. Requests stay open until the test flushes them, so the
 * order of the answers is part of many cases. Expected times follow from the clock, which starts
 * at 07:30 and moves just when a test moves it.
 */
import { HttpTestingController, type TestRequest } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import type { FormDescriptor, TrackerData } from '../../../../server/fieldwork/records';
import type { AlertOptions } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { PlatformService } from '../../core/platform.service';
import { GpsService } from '../../maps/gps.service';
import { PositionReportingService } from '../../maps/position-reporting.service';
import { ChatSocketService } from '../../messaging/chat-socket.service';
import { LastingAlertsService } from '../../offline/lasting-alerts.service';
import type { Note, Waiting } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ConfigService } from '../../company/config.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../../signin/session.testing';
import { SAVE_TIME } from '../dashboard/dashboard.model';
import { ClockFormsService } from '../forms/clock-forms.service';
import { TrackerService } from './tracker.service';
import { atWork, trackerData } from './tracker.testing';

/**
 * Clock-ins and clock-outs go to this same address, so the tests tell them apart by `login` or
 * `logout` in the body.
 */
const TIMER = `${COMPANY}/tracker/timer`;

describe('TrackerService', () => {
  let server: HttpTestingController;
  let tracker: TrackerService;
  let alerts: AlertService;

  // Lets the service settle: the first step runs the timers due within `time` and the promises
  // behind them, the tick runs Angular's effects on the signals changed by that, and the last step
  // runs what these effects have started. Without the last step a request made from an effect's
  // promise would come too late for the next expectation.
  const pass = async (time = 0) => {
    await vi.advanceTimersByTimeAsync(time);
    TestBed.tick();
    await vi.advanceTimersByTimeAsync(0);
  };
  // Fails unless exactly one request for the date is open, and takes it off the backend's list. A
  // later call therefore finds a new request, and a test that wants to answer late has to keep the
  // returned one.
  const asked = (date = '2025-03-19') => server.expectOne(`${COMPANY}/tracker/${date}`);
  // Without `request` the open request is looked up after the first pass, when the service has had
  // time to make it. An argument such as `asked('2025-03-03')` is evaluated before that pass, so
  // its request must exist already.
  const answer = async (data: object, request?: TestRequest) => {
    await pass(); // the queue is read before the server is asked
    (request ?? asked()).flush({ status: true, data });
    await pass();
  };
  // Called again within a test, this stands for a restart: the variables then refer to the new
  // app, and spies on service instances of the former one no longer have an effect.
  const open = async (isOnline: boolean, kept: Record<string, string> = {}) => {
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);
    server = startApp(kept);
    alerts = TestBed.inject(AlertService);
    vi.spyOn(alerts, 'error').mockReturnValue();
    tracker = TestBed.inject(TrackerService);
    const config = TestBed.inject(ConfigService);
    // The messages are checked for texts such as "2025-03-19 07:30", which depend on these two
    // formats.
    config.dateFormat.set('YYYY-MM-DD');
    config.timeFormat.set('HH:mm');
    config.done.set(true);
    await pass();
  };
  // Leaves the service online, with user 7 signed in and the first question answered, so that a
  // request found later belongs to the test's own steps.
  const start = async (changes: Partial<TrackerData> = {}, user: object = {}) => {
    await open(true, signedIn(tokenOf(), { id: 7, ...user }));
    await answer(trackerData(changes));
  };
  // Coming to the front makes the service ask for the day again. The tests use it to bring in a
  // changed answer of the server.
  const comeToFront = async () => {
    TestBed.inject(PlatformService).isAppActive$.next(true);
    await pass();
  };

  beforeEach(() => {
    localStorage.clear();
    // 07:30 in the company's time zone, four hours behind UTC. The time has to be set before the
    // app opens, as the service asks for the date of this clock.
    vi.useFakeTimers({ now: Date.parse('2025-03-19T07:30:00-04:00') });
    vi.spyOn(console, 'error').mockReturnValue();
  });
  afterEach(() => {
    vi.useRealTimers();
    // Also takes back the spies on `navigator`, `console` and service prototypes, which would
    // otherwise reach into the next test.
    vi.restoreAllMocks();
  });

  it('clocks in once, keeps that against an older answer, and goes on after a restart without network', async () => {
    await start();
    await comeToFront();
    // This question is asked before the clock-in and answered after it, with data that knows of no
    // work. Taking that answer at its word would stop the time just begun.
    const older = asked();
    void tracker.start();
    void tracker.start();
    await pass();
    // Two taps have been made by now, and `expectOne` would fail on a second request.
    const clockIn = server.expectOne(TIMER);
    expect(clockIn.request.body).toMatchObject({
      lat: null,
      lng: null,
      login: '2025-03-19T07:30:00',
      office: 1,
    });
    await answer({ login_time: '07:30:00', new_rec_id: 5 }, clockIn);
    await tracker.stop(); // the second tap of a double tap
    server.expectNone(TIMER);
    await answer(trackerData(), older);
    // The time counts from the login in the reply, 07:30:00, so two seconds on the clock give 2.
    await pass(2000);
    expect([tracker.trackerState(), tracker.timeTracked()]).toEqual([true, 2]);

    // Moving the clock this way fires no timers, as on a phone that slept. The total must come
    // from the clock: 09:30 less 07:30 is 7200 seconds, shown as "2h 0min".
    vi.setSystemTime(Date.parse('2025-03-19T09:30:00-04:00'));
    await open(false);
    expect([tracker.totalTracked(), tracker.days().length]).toEqual(['2h 0min', 7]);
    // The stored week belongs to user 7, so user 8 on the same device must see neither the running
    // time nor the days.
    await open(false, { quorv_user_id: '8' });
    expect([tracker.trackerState(), tracker.days()]).toEqual([false, []]);
  });

  it('knows of a clock-out that was queued as the app ended, also on the next morning', async () => {
    await start(atWork('07:00:00'));
    // Kept from before the clock-out and put back at the next openings. The stored tracker data
    // then still says that the user is at work, and the queue alone knows better.
    const quorvin_tracker = localStorage.getItem('quorvin_tracker')!;
    await open(false);
    void tracker.stop();
    await pass(1000);
    await open(false, { quorvin_tracker });
    expect([tracker.trackerState(), tracker.logoutTime()]).toEqual([false, '07:30 AM']);

    // On the new day `asOf` lets the running time go on from midnight, and `withWaiting` must end
    // it by the queued clock-out of the day before. That clock-out belongs to yesterday, so today
    // shows no logout time.
    vi.setSystemTime(Date.parse('2025-03-20T07:10:00-04:00'));
    await open(false, { quorvin_tracker });
    expect([tracker.trackerState(), tracker.logoutTime()]).toEqual([false, '---']);
    void tracker.start();
    await pass(1000);
    expect([tracker.trackerState(), tracker.loginTime()]).toEqual([true, '07:10 AM']);
  });

  it('follows the other devices of the user, but not the echo of its own clocking', async () => {
    await start();
    const { connections, trackerStartedEvent, trackerStoppedEvent } =
      TestBed.inject(ChatSocketService);
    // The event carries no times, so the service has to ask the server for what holds now.
    trackerStartedEvent.next({});
    await answer(trackerData(atWork('07:00:00')));
    expect(tracker.trackerState()).toBe(true);
    connections.set(2); // one has been lost, and maybe an event
    await pass();
    await answer(trackerData(atWork('07:00:00')));
    trackerStartedEvent.next({});
    void tracker.stop();
    trackerStoppedEvent.next({});
    server.expectNone(`${COMPANY}/tracker/2025-03-19`);
  });

  // Three kinds of running time: begun on an earlier day and so counted from midnight, begun
  // today, and begun today after an earlier time that started at 05:00:12. The twelve seconds
  // matter, since a corrected time comes in whole minutes and mustn't look like another start for
  // that reason.
  const [night, morning, twice] = [
    { ...atWork('00:00:00'), login_time: '00:00:00' },
    { ...atWork('07:00:12'), login_time: '07:00:12' },
    { ...atWork('07:00:12'), login_time: '05:00:12' },
  ];
  // The last column is the number of messages expected. By `isEndedByCorrection`, 06:45 against
  // 07:00 is another start and is told. For the second time the start 05:00 is the same, but the
  // end 06:00:00 lies before the running login 07:00:12, so that work is gone. With 07:00
  // unchanged and an end of 07:20:00, the user may have clocked out elsewhere, and nothing is
  // told.
  it.each<[string, Partial<TrackerData>, Partial<TrackerData>, number]>([
    ["yesterday's end", night, {}, 1],
    [
      "yesterday's end and today's time",
      night,
      { login_time: '07:00:00', logout_time: '07:20:00' },
      1,
    ],
    ["today's start", morning, { login_time: '06:45:00', logout_time: '07:20:00' }, 1],
    ["today's second time", twice, { login_time: '05:00:12', logout_time: '06:00:00' }, 1],
    ['only the end', morning, { login_time: '07:00:00', logout_time: '07:20:00' }, 0],
    ['nothing after a night', night, { login_time: '00:00:00', logout_time: '07:20:00' }, 0],
  ])(
    'tells who may be at work that they are clocked out, as the leader has corrected %s',
    async (_, running, corrected, told) => {
      await start(running);
      const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
      await comeToFront();
      await answer(trackerData(corrected));
      expect(tracker.trackerState()).toBe(false);
      const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
      expect(texts.filter((text) => text === 'a.clockedOutByCorrection')).toHaveLength(told);
      // Searches the whole storage, because the message has to outlast the app until the user has
      // read it.
      const isUnread = () => JSON.stringify({ ...localStorage }).includes('clockedOutByCorrection');
      expect(isUnread()).toBe(!!told);
      await comeToFront();
      // Being at work again makes the message pointless, so it must vanish from the storage
      // without having been read.
      await answer(trackerData(atWork('07:30:00')));
      TestBed.tick();
      expect(isUnread()).toBe(false);
    },
  );

  it("doesn't tell who has clocked out in the evening on another device", async () => {
    await start(atWork('07:00:00'));
    // The next answer is for another date than the stored work. An end on the day before may well
    // be the user's own, so it mustn't be taken for a correction.
    vi.setSystemTime(Date.parse('2025-03-20T06:50:00-04:00'));
    await open(true, { ...localStorage });
    const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
    await answer(trackerData({ date: '2025-03-20' }), asked('2025-03-20'));
    expect([tracker.trackerState(), tell.mock.calls]).toEqual([false, []]);
  });

  it('lets the user clock out after a moment while the server is silent, if the device knows that they are at work', async () => {
    await start(atWork('07:00:00'));
    // This question stays unanswered throughout the test. The stored data says that the user is at
    // work, hence the state counts as loading but not as unknown.
    void tracker.load();
    await pass();
    expect([tracker.isLoading(), tracker.isUnknown()]).toEqual([true, false]);
    void tracker.stop();
    await pass(500);
    server.expectNone(TIMER); // the server may still say that another device has ended the work
    await pass(500);
    expect(tracker.isLoading()).toBe(false);
    // The request leaves up to a second after the tap but carries the time of the tap, so waiting
    // for the server costs the user nothing.
    expect(server.expectOne(TIMER).request.body).toMatchObject({ logout: '2025-03-19T07:30:00' });
  });

  it('queues what gets no answer, and all that follows behind it', async () => {
    await start(atWork('07:00:00'));
    void tracker.stop();
    await pass();
    // Taken off the list but never flushed, which plays a server that doesn't answer. The request
    // must be in the storage at this point, before any timeout.
    server.expectOne(TIMER);
    // the app may end now
    expect(JSON.parse(localStorage.getItem('quorvin_post_requests')!)).toMatchObject([
      { url: '/tracker/timer', doc: { id: 41, logout: '2025-03-19T07:30:00' } },
    ]);
    await pass(30_000);
    // The first wait has brought the clock to 07:30:30, when the start is tapped; the stop follows
    // at 07:31:00. Both have to line up behind the unanswered clock-out, since sent directly they
    // could reach the server before it.
    for (const change of [() => tracker.start(), () => tracker.stop()]) {
      void change();
      await pass(30_000);
    }
    // Requests with id 41 are repetitions of the first clock-out and are allowed. Another id, or
    // none, would mean that a later tap has overtaken it.
    const repeated = server.match(TIMER).map(({ request }) => request.body);
    expect(repeated.filter(({ id }) => id !== 41)).toEqual([]);
    const { requests } = JSON.parse(localStorage.getItem('quorvin_requests')!);
    // The start and the stop end up in a single queued entry with both times.
    expect(requests).toMatchObject([
      { obj: { action: 'start', login: '2025-03-19T07:30:30', logout: '2025-03-19T07:31:00' } },
    ]);

    // the server knows of neither yet
    await comeToFront();
    await answer(trackerData(atWork('07:00:00')));
    // The answer brings 3600 seconds of closed time. The waiting clock-out ends the work since
    // 07:00 at 07:30, which adds 1800, and the waiting pair from 07:30:30 to 07:31:00 adds 30. The
    // half minute between them counts for nothing.
    expect([tracker.trackerState(), tracker.timeTracked()]).toEqual([false, 3600 + 1800 + 30]);
  });

  // The server can refuse by the HTTP status or by `status: false` in a successful reply, and both
  // must have the same effect.
  it.each([
    ['refused', 409, 'Not now'],
    ['refused in the reply', 200, 'Not now'],
  ])('says when a clock-out is %s, and asks what holds', async (_, status, text) => {
    await start(atWork('07:00:00'));
    void tracker.stop();
    await pass();
    const clockOut = server.expectOne(TIMER);
    expect(clockOut.request.body).toMatchObject({ logout: '2025-03-19T07:30:00', id: 41 });
    clockOut.flush({ status: false, message: text }, { status, statusText: 'No' });
    await pass(1000);
    expect(alerts.error).toHaveBeenCalledWith(
      expect.objectContaining({ text: expect.stringContaining(text) }),
    );
    // After the refusal the work goes on and the button is free again, until the answer to the
    // next question decides. Here that answer says the work is over, and it wins.
    expect([tracker.trackerState(), tracker.isDisabled()]).toEqual([true, false]);
    await answer(trackerData());
    expect(tracker.trackerState()).toBe(false);
  });

  // The tap comes at 07:30. A day beginning at 08:00:00 leads to the question, and the user's
  // answer decides. One beginning at 07:00:00 has already begun, so the request goes out although
  // the confirmation would say no.
  it.each([
    ['08:00:00', false, 0],
    ['08:00:00', true, 1],
    ['07:00:00', false, 1],
  ])('asks before a working day that begins at %s: %s', async (emp_start_time, yes, sent) => {
    await start({}, { emp_check_work_time: 1, emp_start_time });
    vi.spyOn(alerts, 'confirm').mockResolvedValue(yes);
    void tracker.start();
    await pass(1000);
    expect(server.match(TIMER)).toHaveLength(sent);
    // A sent request is still unanswered here and blocks the button; a declined one must leave it
    // free.
    expect(tracker.isDisabled()).toBe(!!sent);
  });

  it('asks again before an early clock-in until the user has answered, on that day', async () => {
    await start({}, { emp_check_work_time: 1, emp_start_time: '08:00:00' });
    const confirm = vi.spyOn(alerts, 'confirm');
    // Ends with false after 30 seconds, as a dialog that nobody answers. The service has to tell
    // this from a quick "no", which ends the matter.
    const unanswered = () => new Promise<boolean>((end) => setTimeout(() => end(false), 30_000));
    confirm.mockImplementationOnce(unanswered).mockImplementationOnce(unanswered);
    confirm.mockResolvedValueOnce(true).mockImplementation(unanswered);
    void tracker.start();
    // The two unanswered dialogs last until second 60, so nothing may be sent by second 59. The
    // third is confirmed at once, and the request goes out with the time of the tap, 07:30:00, and
    // not 07:31.
    await pass(59_000);
    server.expectNone(TIMER);
    await pass(2000);
    const clockIn = server.expectOne(TIMER);
    expect(clockIn.request.body).toMatchObject({ login: '2025-03-19T07:30:00' });
    clockIn.flush({ status: false, message: 'Not now' });
    await pass(1000);
    await answer(trackerData());

    void tracker.start();
    await pass();
    // The fourth dialog runs out on the next day. Asking further would clock in for a day that is
    // over, so the count stays at four and the button is released.
    vi.setSystemTime(Date.parse('2025-03-20T07:00:00-04:00'));
    await pass(30_000);
    expect([confirm.mock.calls.length, tracker.isDisabled()]).toEqual([4, false]);
  });

  it('counts nothing before the working day begins, also without network', async () => {
    const user = { id: 7, emp_check_work_time: 1, emp_start_time: '08:00:00' };
    await open(false, signedIn(tokenOf(), user));
    vi.spyOn(alerts, 'confirm').mockResolvedValue(true);
    void tracker.start();
    await pass(1000);
    // `asCounted` moves the login from 07:30 to 08:00. That lies in the future, and
    // `elapsedSeconds` turns the negative difference into 0.
    expect([tracker.loginTime(), tracker.timeTracked()]).toEqual(['08:00 AM', 0]);
    void tracker.stop();
    await pass(1000);
    // A clock-out before the counted login would end the work before it began, so `afterTimer`
    // takes the later of the two times, 08:00.
    expect([tracker.logoutTime(), tracker.timeTracked()]).toEqual(['08:00 AM', 0]);
  });

  it('clocks nobody in who leaves the forms half-way, or who signs out over them', async () => {
    await start();
    let end = (_isDone: boolean): void => undefined;
    const forms = TestBed.inject(ClockFormsService);
    const [due, fill] = [vi.spyOn(forms, 'due'), vi.spyOn(forms, 'fill')];
    // Keeps the promise's resolver in `end`, so that the test decides when and how the forms are
    // finished: true for sent, false for left.
    fill.mockImplementation(() => new Promise((done) => (end = done)));
    void tracker.start();
    await pass(1000);
    expect(due).toHaveBeenCalledWith('in');
    end(false);
    await pass();
    await answer(trackerData());
    expect(tracker.isDisabled()).toBe(false);

    void tracker.start();
    await pass(1000);
    // The user signs out with the forms still open. Their later success must not clock in whoever
    // uses the device by then.
    TestBed.inject(CoreService).emit('logout');
    end(true);
    await pass(1000);
    server.expectNone(TIMER);

    // while nobody is signed in, a tap is nobody's, and holds up none of the next user's
    void tracker.start();
    await pass(1000);
    expect(fill).toHaveBeenCalledTimes(2);
  });

  // The tap is stored before the forms are known and is sent at the next opening with its own
  // time, even on the next day. A tap must not be lost, nor moved to the time of the restart.
  it.each([
    ['in', 'login', '2025-03-19T12:00:00-04:00'],
    ['in', 'login', '2025-03-20T07:00:00-04:00'],
    ['out', 'logout', '2025-03-20T07:00:00-04:00'],
  ] as const)(
    'clocks %s with the time of the tap (%s) when the app ends before the forms are known, and is back at %s',
    async (kind, member, back) => {
      await start(kind === 'out' ? atWork('07:00:00') : {});
      const hangs = new Promise<never>(() => undefined);
      // The spy sits on this instance. The app opened below gets another one, whose forms don't
      // hang, so the stored tap can go on there.
      vi.spyOn(TestBed.inject(ClockFormsService), 'fill').mockReturnValue(hangs);
      void (kind === 'in' ? tracker.start() : tracker.stop());
      await pass();

      vi.setSystemTime(Date.parse(back));
      await open(true);
      await pass();
      const request = server.expectOne(TIMER);
      expect(request.request.body).toMatchObject({ [member]: '2025-03-19T07:30:00' });
      await answer({}, request);
      await pass(1000);
      expect(tracker.trackerState()).toBe(kind === 'in');
      await open(true);
      await pass(1000);
      // Once it has been sent, the stored tap must be gone, or each restart would clock again.
      server.expectNone(TIMER);
    },
  );

  // Yesterday's tap is sent this morning. A user whose work goes on since midnight has to hear of
  // it; for one who has clocked out elsewhere it would be old news.
  it.each([
    ['is still at work', atWork('00:00:00'), 1],
    ['has clocked out on another device', {}, 0],
  ])("tells of yesterday's clock-in only a user who %s", async (_, today, told) => {
    await start();
    const hangs = new Promise<never>(() => undefined);
    vi.spyOn(TestBed.inject(ClockFormsService), 'fill').mockReturnValue(hangs);
    void tracker.start();
    await pass();

    vi.setSystemTime(Date.parse('2025-03-20T07:00:00-04:00'));
    await open(true);
    const tell = vi.spyOn(alerts, 'info').mockReturnValue();
    await pass();
    await answer({}, server.expectOne(TIMER));
    await pass(1000);
    const data = trackerData({ date: '2025-03-20', ...today });
    // `match` accepts any number of open requests, including none, where `expectOne` would fix how
    // often the service asks.
    for (const request of server.match(`${COMPANY}/tracker/2025-03-20`))
      request.flush({ status: true, data });
    await pass(1000);
    expect(tell).toHaveBeenCalledTimes(told);
  });

  // Here a form is known to be due, and its sending decides. On the same day the tap at 07:30
  // still counts, but a form sent the next morning at 07:10 clocks in at 07:10, as the user can't
  // have been at work since the evening before just because a form stood open.
  it.each([
    ['in the afternoon', '2025-03-19T15:00:00', '2025-03-19T07:30:00', true],
    ['on the next morning', '2025-03-20T07:10:00', '2025-03-20T07:10:00', true],
    ['after a night with the app open', '2025-03-20T07:10:00', '2025-03-20T07:10:00', false],
  ])('counts a clock-in whose forms are sent %s', async (_, sent, login, hasEnded) => {
    await start();
    const forms = ClockFormsService.prototype;
    vi.spyOn(forms, 'due').mockResolvedValue([{} as FormDescriptor]);
    let end = (_isDone: boolean): void => undefined;
    // Set on the prototype, so that it also holds for the service instance of the app that is
    // opened again.
    vi.spyOn(forms, 'fill').mockImplementation(() => new Promise((done) => (end = done)));
    void tracker.start();
    await pass();

    vi.setSystemTime(Date.parse(`${sent}-04:00`));
    if (hasEnded) await open(true);
    await pass();
    end(true);
    await pass();
    expect(server.expectOne(TIMER).request.body).toMatchObject({ login });
  });

  // By `hasBegunAfter`, work since 07:00 was running at the tap of 07:30 and is ended by it. Work
  // since 11:00 began later, so the old clock-out must be dropped and no request sent.
  it.each([
    ['07:00:00', 1],
    ['11:00:00', 0],
  ])(
    'ends work since %s with a clock-out of 07:30 that is taken up at noon: %i',
    async (login, sent) => {
      await start(atWork('07:00:00'));
      let end = (_isDone: boolean): void => undefined;
      vi.spyOn(ClockFormsService.prototype, 'fill').mockImplementation(
        () => new Promise((done) => (end = done)),
      );
      void tracker.stop();
      await pass();

      vi.setSystemTime(Date.parse('2025-03-19T12:00:00-04:00'));
      await open(true);
      // the server has answered before the forms are known
      await answer(trackerData(atWork(login)));
      end(true);
      await pass(1000);
      expect(server.match(TIMER)).toHaveLength(sent);
      // The work still shows as running in both cases: once because the request has no answer yet,
      // once because nothing was sent. The blocked button makes the difference.
      expect([tracker.trackerState(), tracker.isDisabled()]).toEqual([true, !!sent]);
    },
  );

  // The time of the tap counts in all three cases. After a quarter of an hour this needs no
  // explanation, but at noon the user might expect 12:00 and is told of 07:30.
  it.each([
    ['out', '07:45:00', 0],
    ['out', '12:00:00', 1],
    ['in', '12:00:00', 1],
  ])(
    'tells which time counts when the form to clock %s at 07:30 is sent at %s: %i',
    async (kind, sent, told) => {
      await start(kind === 'out' ? atWork('07:00:00') : {});
      const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
      let end = (_isDone: boolean): void => undefined;
      vi.spyOn(ClockFormsService.prototype, 'fill').mockImplementation(
        () => new Promise((done) => (end = done)),
      );
      void (kind === 'out' ? tracker.stop() : tracker.start());
      await pass();

      vi.setSystemTime(Date.parse(`2025-03-19T${sent}-04:00`));
      end(true);
      await pass();
      await answer({}, server.expectOne(TIMER));
      if (kind === 'in') {
        for (const request of server.match(`${COMPANY}/tracker/2025-03-19`))
          request.flush({ status: true, data: trackerData(atWork('07:30:00')) });
        await pass();
      }
      const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
      expect(texts.filter((text) => text?.includes('2025-03-19 07:30'))).toHaveLength(told);
    },
  );

  // By `nightAfterCorrection`, the end of the 18th changes from midnight to 15:30 while the 19th
  // still begins at midnight, so the hours of the night remain on the 19th. An end of 23:59:00
  // means that the work did go on past midnight, and nothing is told. Nor is it if the user has
  // made the correction.
  it.each([
    ['15:30:00', 'the leader', 1],
    ['15:30:00', 'the user', 0],
    ['23:59:00', 'the leader', 0],
  ])(
    "tells of the time after midnight that still counts, as yesterday's end was corrected to %s by %s: %i",
    async (worked_end, by, told) => {
      const days = (worked_end: string) => {
        const { days } = trackerData();
        days['2025-03-18'].worked_end = worked_end;
        days['2025-03-19'].worked_start = '00:00:00';
        return days;
      };
      await start({ ...atWork('06:52:00'), days: days('00:00:00') });
      const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
      if (by === 'the user') tracker.dayCorrectedByUser = '2025-03-18';
      const corrected = trackerData({ ...atWork('06:52:00'), days: days(worked_end) });
      await comeToFront();
      await answer(corrected);
      // The same answer comes twice, but only the first changes the known end, so the message must
      // not be repeated.
      await comeToFront();
      await answer(corrected);
      const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
      expect(texts.filter((text) => text?.includes('2025-03-19'))).toHaveLength(told);
      const isUnread = () =>
        !!TestBed.inject(LastingAlertsService).unread('night after correction');
      expect(isUnread()).toBe(!!told);

      corrected.days['2025-03-19'].worked_start = '06:52:00'; // the night has been deleted
      await comeToFront();
      await answer(corrected);
      expect(isUnread()).toBe(false);
    },
  );

  describe('of a user whose position the company wants', () => {
    const tracked = { permissions: { GPS: 1 } };
    // The service needs the permission of the device as well as the app's own flag, so both are
    // set together.
    const permit = (location: 'granted' | 'denied') => {
      const gps = TestBed.inject(GpsService);
      gps.gps_allowed$.next(location === 'granted');
      gps.devicePermits$.next({ location, coarseLocation: location });
    };

    it('asks once for the permission, and says why it does nothing without it', async () => {
      await start({}, tracked);
      const gps = TestBed.inject(GpsService);
      const ask = vi.spyOn(gps, 'requestPermission').mockResolvedValue(false);
      vi.spyOn(alerts, 'warning').mockReturnValue();
      permit('denied');
      void tracker.start();
      await pass(1000);
      expect(ask).toHaveBeenCalledOnce();
      expect(alerts.warning).toHaveBeenCalledOnce();
      expect(tracker.isDisabled()).toBe(false);
      server.expectNone(TIMER);

      // Grants the permission but resolves to undefined. The request below still goes out, so the
      // state of the permission counts, and not what `requestPermission` returns.
      ask.mockImplementation(async () => void permit('granted'));
      [gps.latitude, gps.longitude].forEach((part, index) => part.set([44.3, -79.5][index]));
      void tracker.start();
      await pass();
      expect(server.expectOne(TIMER).request.body).toMatchObject({ lat: 44.3, lng: -79.5 });
    });

    it("keeps the phone's tracking through a refused clock-out, and ends it with the work", async () => {
      // Opened without an answer at first, because the permission has to be in place before the
      // service learns that the user is at work.
      await open(true, signedIn(tokenOf(), { id: 7, ...tracked }));
      const gps = TestBed.inject(GpsService);
      const [begin, end] = [vi.spyOn(gps, 'start_gps'), vi.spyOn(gps, 'stop_gps')];
      permit('granted');
      await answer(trackerData(atWork('07:00:00')));
      expect(begin).toHaveBeenCalledOnce();

      void tracker.stop();
      await pass();
      server.expectOne(TIMER).flush({ status: false, message: 'Not now' });
      await pass(1000);
      await answer(trackerData(atWork('07:00:00')));
      // The refused clock-out neither ends the tracking nor begins it a second time; a gap there
      // would lose positions while the work goes on.
      expect([begin.mock.calls.length, end.mock.calls.length]).toEqual([1, 0]);
      void tracker.stop();
      await pass();
      await answer(
        { logout_time: '07:30:00', today_tracked_seconds: 5400 },
        server.expectOne(TIMER),
      );
      expect(end).toHaveBeenCalledOnce();
    });

    it('ends the tracking of a phone in the pocket whose user the office has clocked out', async () => {
      await start(atWork('07:00:00'), tracked);
      const end = vi.spyOn(TestBed.inject(GpsService), 'stop_gps');
      // Positions still arrive while the app is in the background, and the service takes them as
      // an occasion to ask whether the work goes on. In the foreground they lead to no request.
      const walk = () =>
        TestBed.inject(PositionReportingService).positions$.next({
          coords: { latitude: 44.3, longitude: -79.5 },
          timestamp: 0,
        });
      walk();
      server.expectNone(`${COMPANY}/tracker/2025-03-19`);
      TestBed.inject(PlatformService).isAppActive$.next(false);
      walk();
      // Two positions come in a row, but `answer` accepts a single open request, so the second
      // must not ask again.
      walk();
      await answer(trackerData());
      expect(end).toHaveBeenCalledOnce();
    });
  });

  it('counts a clock-in that still waits, but not one that the server has refused', async () => {
    await start();
    // Written with a space and not a "T". The models cut the time out by its position, so either
    // separator works.
    const body = { login: '2025-03-19 07:00:00' };
    const read = vi.spyOn(TestBed.inject(WaitingWorkService), 'readAll');
    const seen = async (more: Partial<Note>) => {
      const entry = { path: '/tracker/timer', body, note: { at: 1, ...more } };
      read.mockResolvedValue({ entries: [entry] } as unknown as Waiting);
      await comeToFront();
      await answer(trackerData());
      return tracker.trackerState();
    };
    expect(await seen({})).toBe(true);
    expect(await seen({ refusal: '' })).toBe(false);
    // A refusal that came without a real answer leaves it open whether the server has the
    // clock-in, so the entry counts as waiting again.
    expect(await seen({ refusal: '', unanswered: true })).toBe(true);
  });

  it.each([0, 500])(
    'knows of a clock-out that is sent meanwhile, if the queue is read in %i ms',
    async (time) => {
      await start(atWork('07:00:00'));
      const clockOut = { path: '/tracker/timer', body: { logout: '2025-03-19 07:20:00' } };
      const queue = [{ ...clockOut, note: { at: 1, mark: '1' } }];
      // The copy is made after the delay, so a read shows the queue as it is at its end. One that
      // begins before the entry is sent and ends after it finds nothing.
      vi.spyOn(TestBed.inject(WaitingWorkService), 'readAll').mockImplementation(async () => {
        await new Promise((done) => setTimeout(done, time));
        return { entries: [...queue], ids: {} } as unknown as Waiting;
      });
      // Answers as the server would at that moment: at work while the clock-out waits, clocked out
      // once it has been sent. An old answer combined with a newer, empty queue would show work
      // that has ended, which is what the test rules out.
      const reply = () => {
        const data = trackerData(queue.length ? atWork('07:00:00') : {});
        for (const request of server.match(`${COMPANY}/tracker/2025-03-19`))
          request.flush({ status: true, data });
      };
      await comeToFront();
      reply();
      queue.pop();
      await pass(time);
      reply();
      await pass(time);
      expect(tracker.trackerState()).toBe(false);
    },
  );

  /** Clocks in or out without network from 07:30 on, once a minute, and sends that. */
  const clockWithoutNetwork = async (...kinds: ('start' | 'stop')[]) => {
    // The browser tells of its network by a property and by an event, and both have to agree. Each
    // turn takes a second, so the first tap falls on 07:30:01 and the following ones on 07:31:01
    // and 07:32:01.
    const turn = async (isOnline: boolean) => {
      vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);
      dispatchEvent(new Event(isOnline ? 'online' : 'offline'));
      await pass(1000);
    };
    await turn(false);
    for (const kind of kinds) {
      void tracker[kind]();
      await pass(60_000);
      expect(tracker.trackerState()).toBe(kind === 'start');
    }
    await turn(true);
    // Drops what was asked before the queue is sent, so that `answer` later finds just the
    // question that follows it.
    server.match(`${COMPANY}/tracker/2025-03-19`);
    const sent = () => server.match(`${COMPANY}/sync`)[0];
    // The queue may go out in several parts, the next one after the reply to the last, so this
    // goes on until no request is left.
    for (let request = sent(); request; request = sent()) {
      request.flush({ status: true, data: { not_accepted: [] } });
      await pass(200);
    }
  };

  it.each([
    ['of today', { login_time: '07:00:00', logout_time: '11:30:00' }, '2025-03-19 11:30:00'],
    ['of the day before', { login_time: '07:00:00' }, '2025-03-18 15:30:00'],
  ])('knows the last clock-out: that %s', async (_, today, clockedOutAt) => {
    await start(trackerData(today));
    expect(tracker.clockedOutAt()).toBe(clockedOutAt);
  });

  // The start of work that goes on since an earlier day isn't known from today's data, where it
  // stands as midnight. Giving that out as a clock-in would be wrong.
  it.each([
    ['of today', atWork('12:45:00'), '2025-03-19 12:45:00'],
    ['of an earlier day', atWork('00:00:00'), ''],
    ['that has ended', { ...atWork('12:45:00'), logout_time: '16:30:00' }, ''],
  ])('knows the last clock-in: one %s', async (_, today, clockedInAt) => {
    await start(trackerData(today));
    expect(tracker.clockedInAt()).toBe(clockedInAt);
  });

  // The tap came at 07:30:01. An end at 08:10:20 is plainly another clock-out, while 07:30:40
  // reads as 07:30 like the user's own and isn't worth a message.
  it.each([
    ['08:10:20', 1],
    ['07:30:40', 0],
  ])(
    'tells of another clock-out, of %s, that counts instead of a late one: %i',
    async (end, told) => {
      await start(atWork('07:00:00'));
      const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
      await clockWithoutNetwork('stop');
      const data = trackerData({ login_time: '07:00:00', logout_time: end });
      data.days['2025-03-19'].worked_end = end;
      await answer(data);
      const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
      const when = `2025-03-19 ${end.slice(0, 5)}`; // it may be read on a later day
      expect(texts.filter((text) => text?.includes(when))).toHaveLength(told);
    },
  );

  // The work ran since before midnight. As yesterday now ends at 15:30, this morning's clock-out
  // has nothing to end, and the user must hear which end counts, whether it comes in the direct
  // reply or after the queue was sent.
  it.each([true, false])(
    'tells that a clock-out ends no work of today, as yesterday was corrected meanwhile; with network: %s',
    async (isOnline) => {
      await start(night);
      const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
      if (isOnline) {
        void tracker.stop();
        await pass(1000);
        await answer({ logout_time: '15:30:00' }, server.expectOne(TIMER));
      } else await clockWithoutNetwork('stop');
      const data = trackerData();
      Object.assign(data.days['2025-03-19'], { worked_start: '', worked_end: '' });
      await answer(data);
      const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
      expect(texts.filter((text) => text?.includes('2025-03-18 15:30'))).toHaveLength(1);
    },
  );

  it("doesn't tell users of yesterday's end that they have entered themselves without network", async () => {
    await start(night);
    const work = TestBed.inject(WaitingWorkService);
    const doc = { member: 7, date: '2025-03-18', data: { login: '07:00', logout: '15:30' } };
    // A waiting correction of the user's own hours, member 7 being the signed-in user. The service
    // must notice it while it waits, because the entry is gone once it has been sent and the new
    // end then looks like somebody else's.
    await work.edit('post_requests', () => [{ item: { url: SAVE_TIME, doc }, note: {} }]);
    await pass(200);
    await work.edit('post_requests', () => []);
    const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
    await clockWithoutNetwork('stop');
    const data = trackerData();
    Object.assign(data.days['2025-03-19'], { worked_start: '', worked_end: '' });
    await answer(data);
    const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
    expect(texts.filter((text) => text?.includes('a.clockedOutAt'))).toEqual([]);
  });

  it('tells that yesterday lasted until midnight, until its end has been corrected', async () => {
    await start(night);
    await clockWithoutNetwork('stop');
    const data = trackerData();
    Object.assign(data.days['2025-03-19'], { worked_start: '', worked_end: '' });
    // An end at midnight means that the day has no clock-out of its own. The message stays until a
    // later answer brings a real end.
    data.days['2025-03-18'].worked_end = '00:00:00';
    await answer(data);
    const isUnread = () => !!TestBed.inject(LastingAlertsService).unread('tracker');
    expect(isUnread()).toBe(true);
    data.days['2025-03-18'].worked_end = '15:30:00';
    await comeToFront();
    await answer(data);
    expect(isUnread()).toBe(false);
  });

  // The taps are a stop at 07:30:01, a start at 07:31:01 and a stop at 07:32:01. The day's data
  // names just its first start and last end, so the first stop needs a closer look: with a start
  // at 07:31:01 it ended nothing today, and with a first time until 07:15 another end replaced it.
  it.each([
    ['ends no work of today', '07:31:01', '07:30', '2025-03-18 15:30'],
    ["isn't the end that the leader has entered", '07:00:00', '07:15', '2025-03-19 07:15'],
    ['counts', '07:00:00', '07:30', undefined],
  ])(
    'looks at each of several late clock-outs: the first %s',
    async (_, worked_start, logout, told) => {
      await start(night);
      const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
      await clockWithoutNetwork('stop', 'start', 'stop');
      const data = trackerData({ login_time: worked_start, logout_time: '07:32:01' });
      Object.assign(data.days['2025-03-19'], { worked_start, worked_end: '07:32:01' });
      await answer(data);
      const times = [
        { login: '07:00', logout },
        { login: '07:31', logout: '07:32' },
      ];
      // The single times of the day come from the dashboard. Not each case has to ask for them,
      // hence `match`.
      for (const request of server.match(`${COMPANY}/jobs/dashboard/2025-03-19`))
        request.flush({ status: true, data: { members: [{ id: 7, times }] } });
      await pass();
      const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
      const ends = texts.filter((text) => text?.includes('a.clockedOutAt'));
      expect(ends).toEqual(told ? [expect.stringContaining(told)] : []);
    },
  );

  it.each([false, true])(
    "tells that a late clock-in doesn't count, as the leader has entered the hours, unless it was ended here: %s",
    async (isEnded) => {
      await start();
      const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
      await clockWithoutNetwork('start');
      const days = trackerData().days;
      days['2025-03-19'].worked_end = '11:30:00';
      if (isEnded) {
        void tracker.stop();
        await pass(1000);
        await answer({ logout_time: '11:30:00' }, server.expectOne(TIMER));
        TestBed.inject(CoreService).emit('sync', true);
        await pass();
      }
      const entered = trackerData({ login_time: '07:00:00', logout_time: '11:30:00', days });
      await pass();
      // Flushing a cancelled request throws, and the service may have cancelled a question that a
      // newer one replaced.
      for (const request of server.match(`${COMPANY}/tracker/2025-03-19`))
        if (!request.cancelled) request.flush({ status: true, data: entered });
      await pass();
      expect(tracker.trackerState()).toBe(false);
      const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
      // Who has clocked out here has already been given the end of 11:30 in the reply, so the
      // message would tell nothing new.
      expect(texts.filter((text) => text?.includes('11:30'))).toHaveLength(isEnded ? 0 : 1);
    },
  );

  it("tells who is back at work that yesterday's clock-out doesn't count, as another one came after midnight", async () => {
    await start(atWork('07:00:00'));
    const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
    await clockWithoutNetwork('stop');
    const data = trackerData({ date: '2025-03-20', ...atWork('07:01:00') });
    data.days['2025-03-19'].worked_end = '00:00:00';
    await answer(data);
    const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
    // The end 00:00:00 of the 19th is the midnight that closes that day, so the message has to
    // name it as the beginning of the 20th.
    expect(texts).toContainEqual(expect.stringContaining('2025-03-20 00:00'));
  });

  it('names no earlier end to who is back at work on the day of a late clock-out', async () => {
    await start(atWork('07:00:00'));
    const tell = vi.spyOn(alerts, 'show').mockResolvedValue(undefined);
    await clockWithoutNetwork('stop');
    const data = trackerData(atWork('07:40:00'));
    data.days['2025-03-19'].worked_end = '';
    await answer(data);
    const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
    expect(texts.filter((text) => text?.includes('a.clockedOutAt'))).toEqual([]);
  });

  it('tells who is at work after a late clock-out, also if the socket connects meanwhile', async () => {
    await start(atWork('07:00:00'));
    const tell = vi.spyOn(alerts, 'info').mockReturnValue();
    await clockWithoutNetwork('stop');
    const early = asked();
    // The new connection leads to a second question while the first is still open. The message
    // must wait for the later answer, as the earlier one may be out of date.
    TestBed.inject(ChatSocketService).connections.set(2);
    await pass();
    const late = asked();
    await answer(trackerData(atWork('07:20:00')), early);
    expect(tell).not.toHaveBeenCalledWith(expect.objectContaining({ unique: 'tracker' }));
    await answer(trackerData(atWork('07:20:00')), late);
    expect(tell).toHaveBeenCalledWith(expect.objectContaining({ unique: 'tracker' }));
  });

  it("shows the week of the last tap, keeps it after a failure, and leaves today's figures alone", async () => {
    await start(atWork('07:00:00'));
    void tracker.getDays('prev');
    void tracker.getDays('prev');
    // The answers come in the opposite order of the taps. The week of the 10th arrives last but
    // must not replace that of the 3rd, which the user asked for last.
    await answer(trackerData({}, '2025-03-03'), asked('2025-03-03'));
    await answer(trackerData({}, '2025-03-10'), asked('2025-03-10'));
    // The total stays that of today: 3600 closed seconds and 1800 since 07:00.
    expect([tracker.firstDay(), tracker.totalTracked()]).toEqual(['2025-03-03', '1h 30min']);

    void tracker.getDays('next');
    // The 16th is the last day of the week after the one shown, which begins on the 3rd. The
    // failed request must leave the shown week in place and end the loading.
    asked('2025-03-16').flush('', { status: 500, statusText: 'Broken' });
    await pass();
    expect([tracker.firstDay(), tracker.isLoading()]).toEqual(['2025-03-03', false]);
    expect(alerts.error).toHaveBeenCalledOnce();

    const figures = () => [tracker.loginTime(), tracker.logoutTime(), tracker.lunchTracked()];
    tracker.getDayDetails(tracker.days()[1]);
    expect(figures()).toEqual(['07:00 AM', '03:30 PM', '0h 30min']);
    // Without a day the figures return to today, where the work is still running and so has no
    // logout.
    tracker.getDayDetails();
    expect(figures()).toEqual(['07:00 AM', '---', '0h 0min']);
  });

  it('begins a new day at midnight', async () => {
    await start({ login_time: '05:00:00', logout_time: '06:00:00', today_tracked_seconds: 3600 });
    vi.setSystemTime(Date.parse('2025-03-19T23:59:30-04:00'));
    // Passes midnight with the app open, to 00:00:30. The 3600 seconds belong to the day before,
    // so the new day starts from 0 without waiting for the server's answer.
    await pass(60_000);
    asked('2025-03-20');
    expect([tracker.selectedDay(), tracker.timeTracked()]).toEqual(['2025-03-20', 0]);
  });

  it('keeps nothing of a user who has signed out, whatever is answered afterwards', async () => {
    await start(atWork('07:00:00'));
    expect(localStorage.getItem('quorvin_tracker')).not.toBeNull();
    await comeToFront();
    const late = asked();
    TestBed.inject(CoreService).emit('logout');
    // The answer still arrives after the sign-out. Taking it would show the former user's work and
    // write it back into the storage that was just cleared.
    await answer(trackerData(atWork('07:00:00')), late);
    expect([tracker.trackerState(), tracker.days()]).toEqual([false, []]);
    expect(localStorage.getItem('quorvin_tracker')).toBeNull();
  });

  it('keeps nothing of a user who signs out while the queue is read after an answer', async () => {
    await start(atWork('07:00:00'));
    await comeToFront();
    // The read takes 500 ms, and the sign-out falls into that gap. The service has to check once
    // more who is signed in after the read, not just when the answer arrives.
    const read = new Promise<Waiting>((done) => setTimeout(done, 500, { entries: [], ids: {} }));
    vi.spyOn(TestBed.inject(WaitingWorkService), 'readToShow').mockReturnValue(read);
    await answer(trackerData(atWork('07:00:00')));
    TestBed.inject(CoreService).emit('logout');
    await pass(500);
    expect(tracker.trackerState()).toBe(false);
  });
});
