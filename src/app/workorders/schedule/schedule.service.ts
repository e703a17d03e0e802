import { computed, inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type {
  EquipmentItem,
  Member,
  ScheduleEvent,
  Team,
} from '../../../../server/workorders/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DateTz, formatDate } from '../../core/dates';
import { FrameService } from '../../core/frame.service';
import { injectLazy } from '../../core/inject-lazy';
import { reuseParts } from '../../core/records';
import { questionAbout, type RecordNames } from '../../core/text';
import { EstimateCache } from '../../estimates/list/estimate-cache.service';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { SyncEndpoints } from '../../offline/queue/sync-endpoints';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { Answer, AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { EquipmentModel } from '../../company/models/equipment.model';
import type { MemberModel } from '../../company/models/member.model';
import { toArray } from '../../company/models/raw';
import {
  getEventWithoutProject,
  type ScheduleEventModel,
  type TeamItem,
  type TeamModel,
} from '../../company/models/schedule.model';
import { UxService } from '../../company/ux.service';
import {
  eventPayload,
  type EventRow,
  inTheWay,
  type SeenBookings,
  seenEvent,
  withBooked,
  workOf,
} from './event-changes';
import { OwnChangesService, TeamChange, UPDATE_EVENTS, withChange } from './own-changes.service';
import {
  bookedEvent,
  EditedTeam,
  eventOf,
  lockOf,
  NewEvent,
  newEventPayload,
  seenTeam,
  teamPayload,
  withNotes,
} from './schedule-payload';
import { calculateTotalStatistics } from './team-statistics';
import { type ScheduleDay, WaitingChangesService } from './waiting-changes.service';

interface DayReply {
  teams: Team[];
  free_members: Member[];
  free_items: EquipmentItem[];
  free_tools: EquipmentItem[];
}

interface TeamFigures {
  team_amount: number;
  team_estimated_amount: number;
  team_estimated_hours: number;
}

/** The notes of a crew on one day. The "crew notes" of estimates and work orders are other texts. */
export interface TeamNotes {
  note: string;
  hiddenNote: string;
}

const noDay: ScheduleDay = {
  date: '',
  teams: [],
  members: [],
  equipments: [],
  freeTools: [],
};

/**
 * The crews of one day and their events. Records are replaced, never changed in place. A change shows at once; if it is
 * refused, the user is told, the old state returns, and the day is reloaded. Changes by colleagues are kept.
 */
@Service()
export class ScheduleService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly own = inject(OwnChangesService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateCache);
  private readonly frame = inject(FrameService);
  private readonly core = inject(CoreService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  private readonly waiting = inject(WaitingChangesService);
  private readonly work = inject(WaitingWorkService);
  private readonly jobs = injectLazy(
    async () => (await import('../../fieldwork/events.service')).EventsService,
  );

  private readonly loaded = signal(noDay);
  /** Number of the latest request for a day; answers to earlier ones are ignored. */
  private readonly request = signal(0);
  private readonly answered = signal(0);
  private readonly asking = signal(0);
  /** Number of the user's changes that the server has answered. */
  private answers = 0;

  /** The scroll position, and the day to which it belongs. */
  place?: { date: string; left: number; top: number };
  /** The shown day, "YYYY-MM-DD"; "" before the first one is loaded. */
  readonly date = signal('');
  /** Whether the shown day was today when it was opened. After midnight, the new day takes its place. */
  isToday = false;
  private readonly day = computed(() =>
    this.loaded().date === this.date() ? this.loaded() : noDay,
  );

  readonly teams = computed(() => this.own.shownIn(this.day().teams, this.date()));
  /** Whether no change is waiting to be sent or being sent. */
  readonly isSettled = this.own.isSettled;
  readonly freeMembers = computed(() => this.inNoTeam('user', this.day().members));
  readonly freeEquipments = computed(() => this.inNoTeam('equipment', this.day().equipments));
  readonly freeTools = computed(() => this.day().freeTools);
  readonly loading = computed(() => this.answered() < this.request() || this.asking() > 0);

  private readonly totals = computed(() => calculateTotalStatistics(this.teams()));
  readonly totalHours = computed(() => this.totals().totalHours);
  readonly totalAmount = computed(() => this.totals().totalAmount);

  /** Colours for a team's events, in the order of the events. */
  readonly colors = [
    ...['#8FC06A', '#C5963B', '#8e44ad', '#e74c3c', '#16a085', '#2980b9'],
    ...['#e84393', '#e84393', '#6c5ce7', '#00b894', '#e17055'],
  ];

  constructor() {
    this.core.on('logout').subscribe(() => {
      this.own.clear();
      this.request.update((last) => last + 1);
      this.answered.set(this.request());
      this.loaded.set(noDay);
      this.place = undefined;
      this.date.set('');
    });
    this.own.onAnswer = (change, outcome, isOther) => {
      this.answers++;
      if (outcome !== 'failed') {
        this.patchTeams(change.date, change.show);
        if (change.path === UPDATE_EVENTS)
          void this.moveJobs(change.body as EventRow[], outcome === 'taken');
      }
      // a crew of several days has the change on the shown day too
      const isNews = change.date === this.date() ? isOther : outcome === 'taken';
      return isNews && this.refresh();
    };
  }

  // ── the day ──

  /**
   * Shows a day. Returns true once it is loaded, or without network if it was the last one loaded; another day is empty
   * then. The user is told of a failure, unless they have opened another day.
   */
  async loadTeams(date = this.date()): Promise<boolean> {
    const isSame = date === this.date();
    this.isToday = date === DateTz.getDateInTz(this.config.timezone()) || (isSame && this.isToday);
    this.date.set(date);
    const resumed = this.own.resume();
    void resumed.then((isSent) => (isSent ? this.refresh() : undefined));
    const request = this.request() + 1;
    this.request.set(request);
    const isHere = this.frame.whileHere();
    const answer = await this.askDay(date, (day) => {
      if (request === this.request()) this.loaded.set(day);
    });
    if (request !== this.request()) return false;
    this.answered.set(request);
    if (!answer.day) {
      const isKept = answer.failure === 'offline' && this.loaded().date === date;
      if (!isKept && answer.failure !== 'left' && isHere()) this.ask.tell(answer);
      return isKept;
    }
    const { day } = answer;
    this.loaded.update((shown) => reuseParts(shown, day));
    void resumed.then(() => this.own.resendTexts(date, day.teams));
    void this.loadStatistics();
    return true;
  }

  /** Shows what colleagues have changed. Unchanged records aren't redrawn, and the user isn't told of a failure. */
  async refresh(): Promise<void> {
    const [date, request] = [this.date(), this.request()];
    if (!date || this.answered() < request) return;
    const [{ day }, figures] = await Promise.all([this.askDay(date), this.askFigures(date)]);
    if (request !== this.request() || !day) return;
    const teams = figures ? withChange(day.teams, figures) : day.teams;
    this.loaded.update((before) => reuseParts(before, { ...day, teams }));
  }

  /**
   * Loads a day. It repeats the request if a change of the user was answered meanwhile, as the reply may be older. `show`
   * gets the day a moment earlier, with the queue as it was when the day was asked for: reading it again takes time.
   */
  private async askDay(
    date: string,
    show?: (day: ScheduleDay) => void,
  ): Promise<Answer<unknown> & { day?: ScheduleDay }> {
    for (;;) {
      const { answers } = this;
      const before = await this.work.readToShow();
      const answer = await this.ask.get(`/schedule/teams/get/${date}`);
      if (answer.failure) return answer;
      if (answers !== this.answers) continue;
      const day = this.dayIn(answer.reply as DayReply, date);
      show?.({ ...day, teams: await this.waiting.teamsOf(day, before) });
      const waiting = await this.work.readToShow(before);
      return { ...answer, day: { ...day, teams: await this.waiting.teamsOf(day, waiting) } };
    }
  }

  private dayIn(reply: DayReply, date: string): ScheduleDay {
    const { free_members, free_items, free_tools } = reply;
    const teams = reply.teams.map((team) => ({
      ...this.ux.getFormattedTeam({ ...team, events: [] }),
      events: toArray(team.events).map((event) => this.eventModel(event)),
    }));
    const members = free_members.map((member) => this.ux.getFormattedMember(member));
    const equipments = free_items.map((item) => this.ux.getFormattedEquipment(item));
    const booked = itemsOf('user', teams).map((one) => ({ ...one, fullName: one.name }));
    return {
      date,
      teams,
      members: [...members, ...booked],
      equipments: [...equipments, ...itemsOf('equipment', teams)],
      freeTools: free_tools.map((tool) => this.ux.getFormattedEquipment(tool)),
    };
  }

  /**
   * Converts only those fields of an event that the schedule shows. A day may have hundreds of events, each with all
   * data of its project, and converting these would take longer than all the rest.
   */
  private eventModel(event: ScheduleEvent): ScheduleEventModel {
    const { client, workorder } = event;
    const { lead_id, address, city, state } = workorder?.estimate?.lead ?? {};
    return {
      ...getEventWithoutProject(event),
      ...(client && { client: { _id: client.id, name: client.name } }),
      ...(workorder && {
        workorder: {
          _id: workorder.id,
          no: workorder.workorder_no,
          lead: { _id: lead_id, address, city, state },
        },
      }),
    };
  }

  /** Loads the figures of the day's teams. After a failure the teams keep the figures that they have. */
  async loadStatistics(): Promise<void> {
    const [date, before] = [this.date(), this.loaded()];
    const figures = await this.askFigures(date);
    // a change or another day has come meanwhile
    if (figures && this.loaded() === before) this.patchTeams(date, figures);
  }

  private async askFigures(date: string): Promise<TeamChange | undefined> {
    const body = { date, from: date, to: date };
    const { data } = await this.ask.post<{ teams: Record<string, TeamFigures> }>(
      '/schedule/statistics',
      body,
    );
    return (
      data &&
      (({ _id }) => {
        const figures = data.teams[Number(_id)];
        return (
          figures && {
            amount: Number(figures.team_amount),
            estimatedAmount: Number(figures.team_estimated_amount),
            estimatedHours: Number(figures.team_estimated_hours),
          }
        );
      })
    );
  }

  /**
   * Members and equipment that are free on all days of a team. If they can't be loaded, the user is told, and the
   * result is undefined.
   */
  async getTeamFreeMembers(
    teamId: number,
  ): Promise<{ freeMembers: MemberModel[]; freeItems: EquipmentModel[] } | undefined> {
    this.asking.update((count) => count + 1);
    const answer = await this.ask.get(`/schedule/free_members_for_team/${teamId}`);
    this.asking.update((count) => count - 1);
    if (answer.failure) return void this.ask.tell(answer);
    const { free_members, free_items } = answer.reply as DayReply;
    return {
      freeMembers: free_members.map((member) => this.ux.getFormattedMember(member)),
      freeItems: free_items.map((item) => this.ux.getFormattedEquipment(item)),
    };
  }

  /**
   * Sends the user's latest changes before something that needs them on the server, such as a PDF of the day. Resolves to
   * "failed" if one has failed, of which the user is told.
   */
  async settle(): Promise<ChangeOutcome> {
    if (this.isSettled()) return 'taken';
    this.config.modalSpinner.set(true);
    return this.own.settle().finally(() => this.config.modalSpinner.set(false));
  }

  // ── events ──

  /**
   * Books an event, and returns its `id` once the server has created it. `seen` are the day's events when the user
   * chose the time. If somebody has booked the time since, or the lines on any day, the user is asked. `onStored` is
   * called once the booking is in the queue.
   */
  async createEvent(
    event: NewEvent,
    seen = this.teams().flatMap(({ events }) => events),
    onStored?: () => void,
  ): Promise<{ outcome: ChangeOutcome; id?: number }> {
    let id: number | undefined;
    const [date, path] = [this.date(), SyncEndpoints.schedule.book];
    const body = newEventPayload(event, date);
    const work = workOf(event.workorder);
    const estimateId = Number(event.workorder.estimate?._id);
    const isChanged = await this.estimates.changedIds().then(
      (ids) => ids.has(estimateId),
      () => true,
    );
    const rowsOf = (isQueued: boolean) =>
      seen
        .filter(({ isWaiting }) => !!isWaiting === isQueued)
        .map((one) => eventPayload(one, date));
    const planned = event.workorder.schedules?.map(({ _id }) => _id);
    const known: SeenBookings = {
      ...inTheWay(eventOf(body), rowsOf(false)),
      own: [...rowsOf(true), ...this.own.bookings()],
      planned: planned && [...planned, ...this.own.changedIds()],
      work: work && { ...work, isChanged },
    };
    const outcome = await this.changes.update(path, {
      body,
      seen: { ...known },
      onStored,
      onTaken: (reply) => {
        id = (reply as { data?: { id: number } }).data?.id;
      },
    });
    // its slot isn't free any more
    const booked = bookedEvent(body, event.workorder);
    if (outcome === 'waiting') this.patchTeams(date, (team) => withBooked(team, booked));
    return { outcome, id };
  }

  /**
   * Saves the events whose times or lines differ from what the user saw before. If somebody has taken a crew's time since,
   * or planned the same lines, the user is asked.
   */
  updateEvents(
    events: ScheduleEventModel[],
    seen: ScheduleEventModel[] = [],
    date = this.date(),
    isWanted?: () => boolean,
  ): Promise<ChangeOutcome> {
    return this.own.saveEvents(events, this.withOthers(seen, date), date, isWanted);
  }

  /** Saves changed events once the user pauses, for use while they are still dragging. */
  updateEventsSoon(events: ScheduleEventModel[], seen: ScheduleEventModel[]): void {
    const date = this.date();
    this.own.saveEventsSoon(events, this.withOthers(seen, date), date);
  }

  /**
   * What the user saw of a crew's events, with those of the other crews as they are shown. What has come to this crew since is
   * left out: its column stands still while the user drags.
   */
  private withOthers(seen: ScheduleEventModel[], date: string): ScheduleEventModel[] {
    const shown = date === this.date() ? this.teams().flatMap(({ events }) => events) : [];
    const isSeen = (event: ScheduleEventModel) =>
      seen.some(({ _id, teamId }) => _id === event._id || teamId === event.teamId);
    return [...seen, ...shown.filter((event) => !isSeen(event))];
  }

  /** Deletes an event after asking the user. Returns true when the deletion is sent or queued. */
  async deleteEvent(id: number): Promise<boolean> {
    const date = this.date();
    const event = this.teams()
      .flatMap(({ events }) => events)
      .find(({ _id }) => _id === id);
    const names = [event?.client?.name, event?.workorder?.no];
    if (!(await this.confirm('a.confirmDeletionEvent', ...names))) return false;
    const outcome = await this.own.save({
      date,
      path: '/schedule/event/delete',
      body: { id },
      show: ({ events }) => {
        const others = events.filter(({ _id }) => _id !== id);
        return others.length < events.length ? { events: others } : undefined;
      },
      ...(event && { seen: seenEvent(eventPayload(event, date), event.state) }),
    });
    if (outcome === 'taken') void this.loadStatistics();
    if (outcome !== 'failed') void this.forgetJobs([id]);
    return outcome !== 'failed';
  }

  /** Moves the jobs of moved events on the device, as somebody who plans may also work in a crew. */
  private async moveJobs(rows: EventRow[], isSaved: boolean): Promise<void> {
    try {
      const jobs = await this.jobs();
      for (const { id, start_date, end_date } of rows)
        await jobs.move(id, start_date, end_date, isSaved);
    } catch (error) {
      console.error(error); // the next list of jobs has their times
    }
  }

  /** Deletes the jobs of deleted events from the device, as somebody who plans may also work in a crew. */
  private async forgetJobs(ids: number[]): Promise<void> {
    try {
      const jobs = await this.jobs();
      for (const id of ids) await jobs.deleteOneDoc(id);
    } catch (error) {
      console.error(error); // the next list of jobs comes without them
    }
  }

  // ── teams ──

  /**
   * Saves a team, or creates it for `date` if it has no `_id`, and reloads the day. `seen` is the team when the user
   * began. `isWanted`: see `ChangesService.update`.
   */
  async saveTeam(
    team: EditedTeam,
    date = this.date(),
    seen = this.teams().find(({ _id }) => _id === team._id),
    isWanted?: () => boolean,
  ): Promise<ChangeOutcome> {
    const outcome = await this.own.save({
      date,
      path: `/schedule/team/${team._id ? 'update' : 'create'}`,
      show: ({ _id }) => (_id === team._id ? team : undefined),
      body: teamPayload(team, date),
      ...(seen && { seen: teamPayload(seen, date) }),
      isWanted,
    });
    if (outcome === 'taken') await this.reload(date);
    return outcome;
  }

  /** Copies a team, as the user sees it, to other days. Returns true when that is done or queued. */
  async copyTeam(teamId: number, dates: string[]): Promise<boolean> {
    await this.own.store();
    let warning: string | undefined;
    const body = { crew_id: teamId, date: dates.join('|') };
    const outcome = await this.changes.send('/schedule/copy_team', body, (reply) => {
      [warning] = (reply as { warnings?: string[] }).warnings ?? [];
    });
    if (outcome !== 'taken') return outcome === 'waiting';
    this.alert.destroy();
    if (warning) this.alert.error(warning);
    else this.alert.success(this.translate.instant('a.teamSuccessfullyCopied'));
    return !warning;
  }

  /** The first and last day of a crew that lasts several days; "" for one day. A change of the crew counts on all its days. */
  daysOf({ dateStart, dateEnd }: TeamModel): string {
    if (!dateStart || !dateEnd || dateStart === dateEnd) return '';
    return [dateStart, dateEnd].map((day) => formatDate(this.config, day, 'date')).join(' - ');
  }

  /**
   * Deletes a team after asking the user, so that its members are free. Returns true when the deletion is sent or
   * queued.
   */
  async deleteTeam(teamId: number): Promise<boolean> {
    const date = this.date();
    await this.own.store();
    const team = this.teams().find(({ _id }) => _id === teamId);
    const names = [this.config.crew(team?.crewId).name, team?.leader?.fullName];
    const days = team && this.daysOf(team);
    if (!team || !(await this.confirm('a.confirmDeletionTeam', ...names, days))) return false;
    this.config.modalSpinner.set(true);
    const outcome = await this.changes
      .update(`/schedule/team/delete/${teamId}`, { body: {}, seen: seenTeam(team, date) })
      .finally(() => this.config.modalSpinner.set(false));
    if (outcome === 'failed') {
      await this.reload(date);
      return false;
    }
    const { events } = team;
    void this.forgetJobs(events.flatMap(({ _id }) => _id ?? []));
    this.loaded.update((day) => ({
      ...day,
      teams: day.teams.filter(({ _id }) => _id !== teamId),
    }));
    if (outcome === 'taken') await this.reload(date);
    return true;
  }

  /**
   * Changes a team's man-hours, and saves them when the user pauses. Returns the accepted value, which is never
   * negative.
   */
  changeTeamHours(team: TeamModel, hours: number): number {
    const manHours = Math.max(0, Number(hours) || 0);
    const date = this.date();
    const bodyOf = (team_man_hours: number) => ({ team_man_hours, team_id: team._id });
    this.own.saveSoon({
      date,
      path: '/schedule/change_team_man_hours',
      record: `hours ${team._id} ${date}`,
      show: ({ _id }) => (_id === team._id ? { manHours } : undefined),
      body: bodyOf(manHours),
      seen: { ...bodyOf(team.manHours ?? 0), date },
    });
    return manHours;
  }

  /** Changes a team's notes, and saves them when the user pauses. `seen` are the notes before the change. */
  changeTeamNotes({ _id: id }: TeamModel, notes: TeamNotes, seen: TeamNotes): void {
    const date = this.date();
    const bodyOf = ({ note, hiddenNote }: TeamNotes) => ({
      team_id: id,
      team_note: note,
      hidden_team_note: hiddenNote,
      team_date: date,
    });
    this.own.saveSoon({
      date,
      path: '/schedule/save_team_note',
      record: `notes ${id} ${date}`,
      show: withNotes(bodyOf(notes)),
      body: bodyOf(notes),
      seen: bodyOf(seen),
      isText: true,
    });
  }

  /** Locks or unlocks a team. Nobody can change a locked team or its events. */
  async lock({ _id }: TeamModel, isLocked: boolean): Promise<ChangeOutcome> {
    const [date, locked] = [this.date(), lockOf(isLocked)];
    await this.own.store();
    return this.own.save({
      date,
      path: '/schedule/close_team',
      show: (team) => (team._id === _id ? locked : undefined),
      body: { team_closed: locked.team_closed, team_id: _id },
    });
  }

  /** Filters out what is in a team already, including unsent changes, so that nothing is booked twice. */
  private inNoTeam<T extends { _id?: number | null }>(type: TeamItem['type'], all: T[]): T[] {
    const taken = new Set(itemsOf(type, this.teams()).map(({ _id }) => _id));
    return all.filter(({ _id }) => !_id || !taken.has(_id));
  }

  private patchTeams(date: string, show: TeamChange): void {
    if (this.loaded().date !== date) return;
    this.loaded.update((day) => ({ ...day, teams: withChange(day.teams, show) }));
  }

  /** Reloads the day, unless the user has opened another or there is no network. */
  private async reload(date: string): Promise<void> {
    if (date === this.date() && this.config.online()) await this.loadTeams(date);
  }

  private confirm(question: string, ...names: RecordNames): Promise<boolean> {
    const text = questionAbout(this.translate.instant(question), ...names);
    return this.alert.confirm(text, { class: '_danger' });
  }
}

const itemsOf = (wanted: TeamItem['type'], teams: TeamModel[]) =>
  teams
    .flatMap(({ items = [] }) => items)
    .filter(({ type }) => type === wanted)
    .map(({ _id, name }) => ({ _id, name }));
