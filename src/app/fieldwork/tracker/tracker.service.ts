import { computed, effect, inject, Service, Signal, signal, untracked } from '@angular/core';
import { takeUntilDestroyed, toObservable, toSignal } from '@angular/core/rxjs-interop';
import { TranslateService } from '@ngx-translate/core';
import { filter, merge, skip, throttleTime } from 'rxjs';
import type { Day } from '../../../../server/core/records';
import type { FwDashboard, TimerReply, TrackerData } from '../../../../server/fieldwork/records';
import { AlertService } from '../../core/alert/alert.service';
import { briefly } from '../../core/briefly';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { formatDate } from '../../core/dates';
import { firstScreenShown } from '../../core/first-screen';
import { HttpService } from '../../core/http.service';
import { PlatformService } from '../../core/platform.service';
import { GpsService } from '../../maps/gps.service';
import { ChatSocketService } from '../../messaging/chat-socket.service';
import { ChangesService } from '../../offline/changes.service';
import { currentOwner, readUserList, writeUserList } from '../../offline/cache/own-records';
import { LastingAlertsService } from '../../offline/lasting-alerts.service';
import { MARK } from '../../offline/replay/outcome';
import { ReplayService } from '../../offline/replay/replay.service';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { isRefused, type Waiting } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { languageTags } from '../../core/language/language';
import { UserService } from '../../signin/user.service';
import { SAVE_TIME } from '../dashboard/dashboard.model';
import { ClockFormsService } from '../forms/clock-forms.service';
import { type ClockKind, LONGEST_FILLING } from '../forms/company-forms';
import { type ClockTap, ClockTapsService } from './clock-taps.service';
import {
  addDays,
  afterTimer,
  asCounted,
  asOf,
  clockText,
  elapsedSeconds,
  hasBegunAfter,
  isBeforeWorkHours,
  isEndedByCorrection,
  isRunning,
  nightAfterCorrection,
  TimeFormat,
  TimerRequest,
  TrackerDay,
  trackerDays,
  transformTrackedSeconds,
  wallClock,
  Week,
  withWaiting,
  WorkedDay,
} from './tracker.model';

/** The message that a correction has clocked the user out. It goes once they have clocked in again. */
const CORRECTED = 'clocked out by correction';
/** All other messages about the user's time: each takes the place of the one before. */
const TIME = 'tracker';
/** The message that the time after midnight still counts. */
const NIGHT = 'night after correction';

const KEY = 'tracker';
const TIMER = SyncEndpoints.tracker.timer;
/** Milliseconds in which a second tap is ignored, so that a double tap doesn't clock in and out. */
const DOUBLE_TAP = 700;
/** Milliseconds after which the question whether to clock in early comes again. */
const TIME_TO_ANSWER = 30_000;
const TIME_TO_READ = 6000;
/** Milliseconds after a tap from which the user is told that its time counts: with a form open, they may have worked on. */
const LONG_AGO = 30 * 60_000;
/** Minimum milliseconds between two updates of today's data while the app is in the background. */
const POCKET_PAUSE = 5 * 60_000;

const markOf = ({ kind, time }: ClockTap) => `clock_${kind} ${time}`;

/** The user's working time: clocking in and out, today's running time, and the days of a week. */
@Service()
export class TrackerService {
  private readonly http = inject(HttpService);
  private readonly server = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly requests = inject(RequestQueueService);
  private readonly work = inject(WaitingWorkService);
  private readonly store = inject(DataStoreService);
  private readonly taps = inject(ClockTapsService);
  private readonly alert = inject(AlertService);
  private readonly lastingAlerts = inject(LastingAlertsService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);
  private readonly forms = inject(ClockFormsService);
  private readonly gps = inject(GpsService);
  private readonly replay = inject(ReplayService);

  private readonly now = signal(Date.now());
  /** Today's date in the company's time zone. */
  readonly date = computed(() => wallClock(this.now(), this.config.timezone()).slice(0, 10));

  /** The server's last tracker data, which the device stores. */
  private readonly known = signal<TrackerData | null>(null);
  private readonly today = computed(() => asOf(this.date(), this.known()));
  /** Another week that the user has opened instead of the current one. */
  private readonly otherWeek = signal<Week | null>(null);
  private readonly askedWeek = signal<Omit<Week, 'days'> | null>(null);
  private readonly week = computed<Week>(() => this.otherWeek() ?? this.today());
  private readonly otherDay = signal<({ fullDate: Day } & WorkedDay) | null>(null);

  private readonly loading = signal(false);
  /** Resolves once today's data is loaded, or after a moment if the device knows enough to go on. */
  private loaded: Promise<unknown> = Promise.resolve();
  private readonly clocking = signal(false);
  /** Number of the latest change or request; answers to earlier requests are ignored. */
  private turn = 0;

  /** Id of the time whose end for today the user has entered themselves. It clocks them out, as they know. */
  endedByUser?: number;
  /** The latest day on which the user has corrected their own time. They know its end, and are asked about the night after it. */
  dayCorrectedByUser?: Day;

  /** The clock-ins and clock-outs that are queued, oldest first. */
  private readonly lateTimes = computed(() =>
    this.replay
      .waiting()
      .filter(({ path, note }) => path === TIMER && !isRefused(note))
      .sort((one, other) => one.note.at - other.note.at),
  );
  /** The same by their places in the queue. They stay after they were sent, until the user has been told what counts. */
  private readonly sentLate = new Map<number, TimerRequest>();
  /** A clock-out that the server has just taken, until its next answer says whether it counts. */
  private takenEnd?: TimerRequest;

  readonly isLoading = computed(() => this.loading() || !!this.askedWeek());
  /** Whether it isn't known yet if the user is clocked in. */
  readonly isUnknown = computed(() => this.loading() && !this.known());
  /** Whether a clock-in or clock-out is under way. */
  readonly isDisabled = this.clocking.asReadonly();
  /** Whether the user is clocked in. */
  readonly trackerState = computed(() => isRunning(this.today()));
  /** Whether the user is known to be clocked out; false while nothing is known. */
  readonly isClockedOut = computed(() => !!this.known() && !this.trackerState());
  /** When the user has clocked out today, or else on the day before: "YYYY-MM-DD HH:mm:ss", or empty. */
  readonly clockedOutAt = computed(() => {
    const { date, logout_time, days } = this.today();
    if (logout_time) return `${date} ${logout_time}`;
    const before = addDays(date, -1);
    const end = days[before]?.worked_end;
    return end ? `${before} ${end}` : '';
  });
  /** When the user has clocked in for the current working time, if that was today: "YYYY-MM-DD HH:mm:ss", or empty. */
  readonly clockedInAt = computed(() => {
    const { date, current_login_row } = this.today();
    const isOfToday = this.trackerState() && hasBegunAfter(`${date}T00:00:00`, this.today());
    return isOfToday ? `${date} ${current_login_row?.login}` : '';
  });
  /** Seconds worked today. */
  readonly timeTracked = computed(() =>
    elapsedSeconds(this.today(), this.now(), this.config.timezone()),
  );

  private readonly isLocated = toSignal(this.gps.gps_allowed$, { requireSync: true });
  private readonly permissions = toSignal(this.gps.devicePermits$, { requireSync: true });
  /**
   * Whether the position that the company requires for clocking in and out is missing. Without network the permission
   * is enough, as the device may not find its position.
   */
  readonly lacksPosition = computed(
    () =>
      !!Number(this.users.user().permissions.GPS) &&
      (this.permissions()?.location !== 'granted' || (this.config.online() && !this.isLocated())),
  );

  readonly lang = computed(() => languageTags[this.config.lang()] ?? 'en');
  /** The days of the shown week; empty while nothing is known. */
  readonly days = computed(() => trackerDays(this.week().days, this.today().date, this.lang()));
  readonly firstDay = computed(() => this.week().first_day);
  readonly lastDay = computed(() => this.week().last_day);

  // ── the selected day ──

  readonly selectedDay = computed(() => this.otherDay()?.fullDate ?? this.today().date);
  /** Whether the selected day is today and the user is clocked in, so that its figures grow. */
  readonly isSelectedRunning = computed(() => !this.otherDay() && this.trackerState());
  private readonly figures = computed<WorkedDay>(() => {
    const today = this.today();
    return (
      this.otherDay() ?? {
        worked_start: (isRunning(today) && today.current_login_row?.login) || today.login_time,
        worked_end: today.logout_time,
        worked_lunch_seconds: today.today_lunch_seconds,
        worked_tracked_seconds: this.timeTracked(),
      }
    );
  });
  readonly loginTime = computed(() => clockText(this.figures().worked_start));
  readonly logoutTime = computed(() => clockText(this.figures().worked_end));
  readonly lunchTracked = computed(() =>
    transformTrackedSeconds(this.figures().worked_lunch_seconds, 'h:m'),
  );
  readonly totalTracked = computed(() =>
    transformTrackedSeconds(this.figures().worked_tracked_seconds, 'h:m'),
  );

  constructor() {
    const core = inject(CoreService);
    core.on('logout').subscribe(() => this.forget());
    core.on('sync').subscribe(() => void this.refreshAndTell());
    effect(() => {
      if (this.config.done()) untracked(() => void this.takeUp());
    });
    // once the company's zone is known, when the network comes or goes, and on a new day
    effect(() => {
      this.config.online();
      this.date();
      if (this.config.done()) untracked(() => void this.load());
    });
    effect(() => {
      for (const { note, body } of this.lateTimes())
        this.sentLate.set(note.at, body as unknown as TimerRequest);
    });
    // the app may have been restarted since the user corrected their own time without network
    effect(() => {
      for (const { path, body } of this.replay.waiting())
        if (path === SAVE_TIME && body.member === this.users.UserId())
          this.dayCorrectedByUser = body.date as Day;
    });
    effect(() => this.users.isClockedIn.set(this.trackerState()));
    effect(() => {
      if (this.trackerState()) untracked(() => this.lastingAlerts.close(CORRECTED));
    });
    // while nothing is known, it goes on as the app's last run has left it
    const isTracked = computed(() => (this.known() ? this.trackerState() : undefined));
    effect(() => {
      if (isTracked()) void this.gps.start_gps();
      else if (isTracked() === false) this.gps.stop_gps();
    });
    effect((onCleanup) => {
      const tick = setInterval(() => this.now.set(Date.now()), this.trackerState() ? 1000 : 60_000);
      onCleanup(() => clearInterval(tick));
    });
    // The user may have clocked in or out on another device. An app in the background gets no events, and would go on
    // reporting the user's position after the office has clocked them out.
    const { isAppActive$ } = inject(PlatformService);
    const isInPocket = () => !isAppActive$.value;
    merge(
      isAppActive$.pipe(skip(1), filter(Boolean)),
      this.gps.reported$.pipe(filter(isInPocket), throttleTime(POCKET_PAUSE)),
    )
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.refresh());
    const { connections, trackerStartedEvent, trackerStoppedEvent } = inject(ChatSocketService);
    const { isSending } = this.replay;
    merge(
      trackerStartedEvent.pipe(filter(() => !this.trackerState())),
      trackerStoppedEvent,
      // events may have been missed since the last one
      toObservable(connections).pipe(filter((count) => count > 1)),
    )
      .pipe(
        // this device's own clocking sends events too, and asks again when it is done
        filter(() => !this.clocking() && !isSending()),
        takeUntilDestroyed(),
      )
      .subscribe(() => void this.refreshAndTell());
  }

  /** Today's working time as text. A component that shows it is redrawn only when the text changes. */
  getTimeTracked(format: TimeFormat): Signal<string> {
    return computed(() => transformTrackedSeconds(this.timeTracked(), format));
  }

  /** Shows today and its week, from the device at once and then from the server. */
  async load(): Promise<void> {
    if (!this.config.done()) return;
    this.showToday();
    if (this.loading()) return;
    this.loading.set(true);
    this.loaded = this.loadToday();
    await this.loaded;
    this.loading.set(false);
  }

  private async loadToday(): Promise<void> {
    const asking = firstScreenShown().then(() => this.refresh());
    await this.restore();
    await (this.known() ? briefly(asking) : asking);
  }

  showToday(): void {
    this.askedWeek.set(null);
    this.otherWeek.set(null);
    this.otherDay.set(null);
  }

  /** Opens the previous or next week. Quick taps add up, and only the last answer is shown. */
  async getDays(direction: 'prev' | 'next'): Promise<void> {
    const { first_day, last_day } = this.askedWeek() ?? this.week();
    if (!first_day) return;
    const step = direction === 'prev' ? -7 : 7;
    const asked = { first_day: addDays(first_day, step), last_day: addDays(last_day, step) };
    this.askedWeek.set(asked);
    const answer = await this.server.get<TrackerData>(
      `/tracker/${direction === 'prev' ? asked.first_day : asked.last_day}`,
    );
    if (this.askedWeek() !== asked) return;
    this.askedWeek.set(null);
    if (answer.data?.days) this.otherWeek.set(answer.data);
    else this.server.tell(answer);
  }

  /** Selects a day of the shown week; without an argument, today. */
  getDayDetails(day?: TrackerDay): void {
    const worked = day && !day.isToday && this.week().days[day.fullDate];
    this.otherDay.set(worked ? { ...worked, fullDate: day.fullDate } : null);
  }

  // ── clocking in and out ──

  /** Clocks the user in at the time of the tap, however long the network and the forms take. */
  start(): Promise<void> {
    return this.clock({ kind: 'in', time: this.time() }, this.loaded);
  }

  stop(): Promise<void> {
    return this.clock({ kind: 'out', time: this.time() }, this.loaded);
  }

  /** Goes on with a tap during which the app or the session has ended. */
  private async takeUp(): Promise<void> {
    const tap = await this.taps.interrupted();
    if (!tap) return;
    await this.restore();
    const { entries } = await this.work.readToShow();
    const queued = entries.find(({ note }) => note.mark === markOf(tap));
    if (queued) this.acceptWaiting(queued.body as unknown as TimerRequest);
    await this.clock(tap);
  }

  /** Stores a tap, and then does it. `news` may say that another device has clocked the user in or out. */
  private async clock(tap: ClockTap, news?: Promise<unknown>): Promise<void> {
    const owner = currentOwner(this.http);
    // the session may have ended while a tap was taken up, which then waits for the next one
    if (this.clocking() || !owner) return;
    this.clocking.set(true);
    const ended = this.taps.begin(tap).then(async (end) => {
      await news;
      await this.finish(tap, owner).finally(end);
    });
    await Promise.all([ended, new Promise((done) => setTimeout(done, DOUBLE_TAP))]);
    if (owner === currentOwner(this.http)) this.clocking.set(false);
  }

  /** Does all that a stored tap needs until it is sent or queued. */
  private async finish(tap: ClockTap, owner: string): Promise<void> {
    const { kind, time } = tap;
    const isEarly = isBeforeWorkHours(this.users.user(), time); // a clock-in before that counts from later on
    // before a clock-out is taken up, the user may have clocked out and in again on another device
    const isToEnd = () => this.trackerState() && (isEarly || !hasBegunAfter(time, this.today()));
    // a device that knows nothing of today may have lost its caches
    const isDue = () =>
      owner === currentOwner(this.http) &&
      (!this.known() || (kind === 'in' ? !this.trackerState() : isToEnd()));
    if (!isDue()) return;
    const forms = await this.forms.due(kind);
    if (!(await this.forms.fill(forms))) return void this.refresh(); // that may have taken a while
    if (!isDue() || !(await this.mayBeLocated(kind)) || !isDue()) return;
    if (kind === 'out') {
      await this.send(tap, { ...this.position(), logout: time, id: this.today().login_rec_id });
      // Lea taps at noon, puts her phone away with the form open, and sends it at four
      const isOld = this.ageOf(time) > LONG_AGO;
      if (isOld && this.isClockedOut()) this.tellWhatCounts('a.clockOutCountsFromTap', time);
      return;
    }
    const login = forms.length ? this.timeWithForms(time) : time;
    // after hours with the question, another device may have clocked in
    if (!(await this.checkWorkHours(login, isDue))) return void this.refresh();
    const request: TimerRequest = { ...this.position(), login, office: 1 };
    await this.send(tap, request);
    if (login.slice(0, 10) >= this.date() && this.ageOf(login) < LONG_AGO) return;
    await this.refresh(); // another device may have ended that work
    const counted = asCounted(this.users.user(), request).login!;
    if (this.trackerState()) this.tellSince(formatDate(this.config, counted));
  }

  /**
   * The time from which a clock-in counts once its forms are filled. Nia taps "Clock in", and puts her phone away with the
   * form half filled. On the next morning she sends it: that day's work begins then, and not a day earlier.
   */
  private timeWithForms(tapped: string): string {
    return this.ageOf(tapped) > LONGEST_FILLING ? this.time() : tapped;
  }

  /** Milliseconds since a time in the company's time zone. */
  private ageOf(time: string): number {
    return Date.parse(`${this.time()}Z`) - Date.parse(`${time}Z`);
  }

  /** Whether the required location is available. An undecided user is asked once for the permission. */
  private async mayBeLocated(kind: ClockKind): Promise<boolean> {
    if (this.lacksPosition()) await this.gps.requestPermission();
    if (!this.lacksPosition()) return true;
    const text = kind === 'in' ? 'a.startTrackerWhenLocation' : 'a.toClockOutTurnGpsData';
    this.alert.warning({ text: this.translate.instant(text), unique: TIME });
    return false;
  }

  /** The last known position. */
  private position(): Pick<TimerRequest, 'lat' | 'lng'> {
    const [lat, lng] = [this.gps.latitude(), this.gps.longitude()];
    return lat || lng ? { lat, lng } : { lat: null, lng: null };
  }

  /**
   * Asks before a clock-in that counts only from later on. Lea taps, and puts her phone away: the question comes again until
   * she answers it, or she would work without being clocked in. It ends at midnight, as the tap was for the day before.
   */
  private async checkWorkHours(login: string, isDue: () => boolean): Promise<boolean> {
    if (!isBeforeWorkHours(this.users.user(), login)) return true;
    this.alert.destroy();
    const question = this.translate.instant('a.trackTimeOverSavedLimit');
    while (isDue() && login.slice(0, 10) === this.time().slice(0, 10)) {
      const asked = Date.now();
      const yes = await this.alert.confirm(
        question,
        { class: '_danger' },
        undefined,
        TIME_TO_ANSWER,
      );
      if (yes || Date.now() - asked < TIME_TO_ANSWER) return yes;
    }
    return false;
  }

  private async send(tap: ClockTap, request: TimerRequest): Promise<void> {
    if (!this.config.online() || !(await this.work.callForNow(TIMER))) return this.queue(request);
    const owner = currentOwner(this.http);
    let reply: { data?: TimerReply } = {};
    // the app may end while it is sent, and the next run must not do it twice
    const marked = { ...request, [MARK]: markOf(tap) };
    const outcome = await this.changes.send(TIMER, marked, (answer) => {
      reply = answer as typeof reply;
    });
    if (owner !== currentOwner(this.http)) return;
    if (outcome === 'waiting') return this.acceptWaiting(request);
    if (outcome === 'taken') this.accept(request, reply.data ?? {});
    void this.refresh(); // another device may have been first
  }

  /** Queues a clock-in or clock-out. A clock-out is added to the clock-in that is still queued. */
  private async queue(request: TimerRequest): Promise<void> {
    const { logout } = request;
    const [last] = (await this.requests.getStoredRequestsByURL(TIMER).catch(() => null)) ?? [];
    const isKept =
      (logout && last && !last.obj?.logout
        ? await this.requests.editRequest(last.id, { obj: { ...last.obj, logout } })
        : false) ||
      (await this.requests.storeRequestOffline(TIMER, 'post', {
        ...request,
        action: logout ? 'stop' : 'start',
      }));
    if (isKept) this.acceptWaiting(request);
  }

  /** The queued clock-ins and clock-outs, oldest first, with those that were sent since the queue was read as `before`. */
  private async waiting(before?: Waiting): Promise<TimerRequest[]> {
    const { entries } = await this.work.readToShow(before);
    return entries
      .filter(({ path, note }) => path === TIMER && !isRefused(note))
      .sort((one, other) => one.note.at - other.note.at)
      .map(({ body }) => asCounted(this.users.user(), body as unknown as TimerRequest));
  }

  private withQueued(known: TrackerData, waiting: TimerRequest[]): TrackerData {
    const zone = this.config.timezone();
    return waiting.reduce((data, request) => withWaiting(data, request, zone), known);
  }

  private acceptWaiting(request: TimerRequest): void {
    this.turn++;
    this.take(this.withQueued(this.today(), [asCounted(this.users.user(), request)]));
  }

  private accept(request: TimerRequest, reply: TimerReply): void {
    // the work that began with a late clock-in has ended here
    if (request.logout && ![...this.sentLate.values()].at(-1)?.logout) this.sentLate.clear();
    this.takenEnd = request.logout ? request : undefined;
    this.now.set(Date.now());
    const counted = { today_tracked_seconds: this.timeTracked(), ...reply };
    this.take(afterTimer(this.today(), request, counted));
  }

  private take(data: TrackerData): void {
    void this.forms.renew();
    this.setData(data);
    this.otherDay.set(null);
  }

  private time(): string {
    return wallClock(Date.now(), this.config.timezone());
  }

  // ── what is known ──

  /**
   * Reloads today's data. After queued times were sent, the user is told if they are still clocked in, or if another
   * clock-out counts, as another phone may have changed it.
   */
  private async refreshAndTell(): Promise<void> {
    if (!(await this.refresh()) || !this.sentLate.size || this.lateTimes().length) return;
    const sent = [...this.sentLate.values()];
    this.sentLate.clear();
    const late = sent.pop()!;
    for (const [index, earlier] of sent.entries()) {
      const next = sent[index + 1] ?? late;
      if (earlier.logout && (await this.tellEnd(earlier, next))) return;
    }
    const { date, current_login_row } = this.today();
    if (!this.trackerState()) return void this.tellEnd(late);
    // Diego has clocked out in the evening, and in again on another phone in the morning: what counts in between?
    const isBack = !!late.logout && hasBegunAfter(late.logout, this.today());
    if ((isBack && (await this.tellEnd(late))) || !current_login_row) return;
    this.tellSince(formatDate(this.config, `${date} ${current_login_row.login}`, 'time'));
  }

  /**
   * Tells a user whose queued clock-out isn't the end of that day's work, or whose queued clock-in doesn't count, as the
   * crew's leader has entered their hours meanwhile. `next` is what the user has tapped after it. Resolves to whether there was
   * something to tell.
   */
  private async tellEnd(
    { login = '', logout }: TimerRequest,
    next?: TimerRequest,
  ): Promise<boolean> {
    const [day, time] = (logout ?? login).split('T');
    if (!time || (logout && isBeforeWorkHours(this.users.user(), logout))) return false;
    const worked = (await this.weekOf(day))?.[day];
    let [endDay, end] = [day, worked?.worked_end];
    // Amir forgot to clock out on Monday, and the leader has entered that end while he was at work on Tuesday
    const hasEndedNothing = !!worked && (!worked.worked_start || time < worked.worked_start);
    if (logout && hasEndedNothing) [endDay, end] = await this.endBefore(day);
    // it began a break
    else if ((next?.login ?? next?.logout)?.startsWith(day)) end = await this.endOfPart(day, time);
    const isOwn = endDay < day && endDay === this.dayCorrectedByUser;
    if (!end || isOwn || (endDay === day && end.slice(0, 5) === time.slice(0, 5))) return false;
    // work that has lasted past midnight ends there for this day
    if (end.startsWith('00:00')) endDay = addDays(endDay, 1);
    this.tellWhatCounts('a.clockedOutAt', `${endDay} ${end}`);
    return true;
  }

  /** Tells which time counts. It stays, as the user may look at the phone later. */
  private tellWhatCounts(key: string, time: string, mode?: 'date', unique = TIME): void {
    const [counts, ifWrong] = [key, 'a.callIfWrong'].map((one): string =>
      this.translate.instant(one),
    );
    const text = `${counts} ${formatDate(this.config, time, mode)}. ${ifWrong}`;
    this.lastingAlerts.show({ type: 'warning', text, unique, timeout: 0, about: time });
  }

  /** The end that counts for a clock-out within a day. It is unknown for a day on which the user wasn't in a crew. */
  private async endOfPart(day: Day, time: string): Promise<string | undefined> {
    const { data } = await this.server.get<Partial<FwDashboard>>(`/jobs/dashboard/${day}`);
    const { times = [] } = data?.members?.find(({ id }) => id === this.users.UserId()) ?? {};
    const part =
      times.find(({ logout }) => logout === time.slice(0, 5)) ??
      times.filter(({ login }) => login <= time).at(-1);
    return part?.logout;
  }

  /** The days of the week in which a day lies; undefined if the server doesn't answer. */
  private async weekOf(day: Day): Promise<TrackerData['days'] | undefined> {
    const { days } = this.today();
    return days[day] ? days : (await this.server.get<TrackerData>(`/tracker/${day}`)).data?.days;
  }

  /** The last day before this one on which the user has worked, and its end; no end if the server knows of none for a week. */
  private async endBefore(day: Day): Promise<[day: Day, end?: string]> {
    for (const week of [day, addDays(day, -7)]) {
      const days = (await this.weekOf(week)) ?? {};
      const worked = Object.keys(days).filter((one) => one < day && days[one].worked_end);
      const last = worked.sort().at(-1);
      if (last) return [last, days[last].worked_end];
    }
    return [day];
  }

  private tellSince(since: string): void {
    this.alert.info({
      text: `${this.translate.instant('a.clockedInSince')} ${since}`,
      unique: TIME,
      timeout: TIME_TO_READ,
    });
  }

  /**
   * Loads today's data from the server. After a failure the known data stays. Resolves to false then, and if a later
   * change or request counts.
   */
  private async refresh(): Promise<boolean> {
    this.now.set(Date.now());
    const turn = ++this.turn;
    // what is sent while the server answers may be missing in its answer
    const before = await this.work.readToShow();
    const { data } = await this.server.get<TrackerData>(`/tracker/${this.date()}`);
    const waiting = await this.waiting(before);
    if (!data?.days || turn !== this.turn) return false;
    const known = this.known();
    this.setData(this.withQueued(data, waiting));
    const isOwnEnd = known?.current_login_row?.id === this.endedByUser;
    if (known && !isOwnEnd && isEndedByCorrection(known, this.today())) this.tellCorrected();
    const night = known && nightAfterCorrection(known, data);
    if (night && addDays(night, -1) !== this.dayCorrectedByUser)
      this.tellWhatCounts('a.nightStillCounts', night, 'date', NIGHT);
    this.closeCorrected(data.days);
    const end = this.takenEnd;
    this.takenEnd = undefined;
    // a correction had ended the work before, and this device didn't know
    if (end && !this.today().login_time) void this.tellEnd(end);
    return true;
  }

  /** Closes the alerts about a night that counted as worked, once it has been corrected. */
  private closeCorrected(days: TrackerData['days']): void {
    const timeOf = (alert: string) => (this.lastingAlerts.unread(alert)?.about as string) ?? '';
    const isCorrected = (time?: string) => time !== undefined && time !== '00:00:00';
    if (isCorrected(days[timeOf(NIGHT)]?.worked_start)) this.lastingAlerts.close(NIGHT);
    const [day, end = ''] = timeOf(TIME).split(' ');
    const lastedUntilMidnight = end.startsWith('00:00');
    if (lastedUntilMidnight && isCorrected(days[addDays(day, -1)]?.worked_end))
      this.lastingAlerts.close(TIME);
  }

  /** Tells a user who may be at work that they have been clocked out. It stays, as the phone may be in a pocket. */
  private tellCorrected(): void {
    const text: string = this.translate.instant('a.clockedOutByCorrection');
    this.lastingAlerts.show({ type: 'warning', text, unique: CORRECTED, timeout: 0 });
  }

  private setData(data: TrackerData): void {
    this.now.set(Date.now());
    this.known.set(data);
    void writeUserList(this.store, this.http, [data], KEY);
  }

  private async restore(): Promise<void> {
    if (this.known()) return;
    const [kept] = await readUserList<TrackerData>(this.store, this.http, KEY);
    if (!kept) return;
    // the app may have ended after a clock-in or clock-out was queued, and before it was added here
    const waiting = await this.waiting();
    if (this.known() || !this.config.done()) return;
    // the date of the server's last answer stays, if nothing is added to it
    this.known.set(waiting.length ? this.withQueued(asOf(this.date(), kept), waiting) : kept);
  }

  private forget(): void {
    this.turn++;
    this.showToday();
    this.known.set(null);
    this.takenEnd = undefined;
    this.sentLate.clear();
    this.clocking.set(false);
  }
}
