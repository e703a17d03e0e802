import { computed, inject, injectAsync, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Flag } from '../../../../server/core/records';
import type {
  EquipmentItem,
  Member,
  ScheduleEvent,
  Team,
} from '../../../../server/workorders/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { reuseParts } from '../../core/records';
import { questionAbout, type RecordNames } from '../../core/text';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { SyncEndpoints } from '../../offline/sync-endpoints';
import { isRefused } from '../../offline/waiting-work';
import { WaitingWorkService } from '../../offline/waiting-work.service';
import { Answer, AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import type { EquipmentModel } from '../../signin/models/equipment.model';
import type { MemberModel } from '../../signin/models/member.model';
import { toArray } from '../../signin/models/raw';
import type { ScheduleEventModel, TeamItem, TeamModel } from '../../signin/models/schedule.model';
import { UxService } from '../../signin/ux.service';
import { WorkorderService } from '../workorder.service';
import { eventPayload, inTheWay, seenEvent, withBooked } from './event-changes';
import { OwnChangesService, TeamChange, withChange } from './own-changes.service';
import {
  bookedEvent,
  type Booking,
  EditedTeam,
  NewEvent,
  newEventPayload,
  seenTeam,
  teamPayload,
} from './schedule-payload';
import { calculateTotalStatistics } from './team-statistics';

interface ScheduleDay {
  date: string;
  teams: TeamModel[];
  /** Also those who are in a team. */
  members: MemberModel[];
  equipments: EquipmentModel[];
  freeTools: EquipmentModel[];
}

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
  team_closed: Flag;
}

export interface CrewNotes {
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
 * The crews of one day and their work. Its records are replaced, never changed in place. A change shows at once; when it is
 * refused the user is told, the old state comes back, and the day is asked for again. What colleagues have changed since the
 * user looked stays.
 */
@Service()
export class ScheduleService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly own = inject(OwnChangesService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  private readonly work = inject(WaitingWorkService);
  private readonly workorders = inject(WorkorderService);
  private readonly jobs = injectAsync(
    async () => (await import('../../fieldwork/events.service')).EventsService,
  );

  private readonly loaded = signal(noDay);
  /** The number of the latest request for a day; only its answer counts. */
  private readonly request = signal(0);
  private readonly answered = signal(0);
  private readonly asking = signal(0);
  /** How many of the user's changes have been answered. */
  private answers = 0;

  /** How far the user has scrolled on a day. */
  place?: { date: string; left: number; top: number };
  /** "YYYY-MM-DD"; "" before the first day is loaded. */
  readonly date = signal('');
  private readonly day = computed(() =>
    this.loaded().date === this.date() ? this.loaded() : noDay,
  );

  readonly teams = computed(() => this.own.shownIn(this.day().teams, this.date()));
  /** Nothing is typed or on its way. */
  readonly isSettled = this.own.isSettled;
  readonly freeMembers = computed(() => this.inNoTeam('user', this.day().members));
  readonly freeEquipments = computed(() => this.inNoTeam('equipment', this.day().equipments));
  readonly freeTools = computed(() => this.day().freeTools);
  readonly loading = computed(() => this.answered() < this.request() || this.asking() > 0);

  private readonly totals = computed(() => calculateTotalStatistics(this.teams()));
  readonly totalHours = computed(() => this.totals().totalHours);
  readonly totalAmount = computed(() => this.totals().totalAmount);

  /** Of a team's events, in their order. */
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
      if (outcome !== 'failed') this.patchTeams(change.date, change.show);
      return isOther && change.date === this.date() && this.refresh();
    };
  }

  // ── the day ──

  /**
   * True once the day is there. Without network that is the one that was loaded last; any other is empty. The user is told
   * when a day can't be loaded; a day that nobody waits for any more is dropped.
   */
  async loadTeams(date = this.date()): Promise<boolean> {
    this.date.set(date);
    const request = this.request() + 1;
    this.request.set(request);
    const answer = await this.askDay(date);
    if (request !== this.request()) return false;
    this.answered.set(request);
    if (!answer.day) {
      const isKept = answer.failure === 'offline' && this.loaded().date === date;
      if (!isKept && answer.failure !== 'left') this.ask.tell(answer);
      return isKept;
    }
    this.loaded.set(answer.day);
    void this.loadStatistics();
    return true;
  }

  /** Shows what colleagues have changed, and nothing else: what is the same isn't drawn again, and nobody hears of a failure. */
  async refresh(): Promise<void> {
    const [date, request] = [this.date(), this.request()];
    if (!date || this.answered() < request) return;
    const [{ day }, figures] = await Promise.all([this.askDay(date), this.askFigures(date)]);
    if (request !== this.request() || !day) return;
    const teams = figures ? withChange(day.teams, figures) : day.teams;
    this.loaded.update((before) => reuseParts(before, { ...day, teams }));
  }

  /** Once more if a change of the user's was answered meanwhile: the reply may be from before it. */
  private async askDay(date: string): Promise<Answer<unknown> & { day?: ScheduleDay }> {
    for (;;) {
      const { answers } = this;
      const answer = await this.ask.get(`/schedule/teams/get/${date}`);
      if (answer.failure) return answer;
      if (answers !== this.answers) continue;
      const day = this.dayIn(answer.reply as DayReply, date);
      return { ...answer, day: { ...day, teams: await this.withBookings(day) } };
    }
  }

  /** With what the user has booked and the server doesn't have yet: its slot isn't free. */
  private async withBookings({ date, teams }: ScheduleDay): Promise<TeamModel[]> {
    let all = teams;
    for (const { item, note } of await this.work.read('post_requests').catch(() => [])) {
      const body = item.doc as Booking;
      if (item.url !== SyncEndpoints.schedule.book || body.date !== date || isRefused(note))
        continue;
      const event = bookedEvent(body, await this.workorders.copyOf(body.wo_id));
      all = withChange(all, (team) => withBooked(team, event));
    }
    return all;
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
   * As much of an event as a schedule shows. A day may have hundreds, and each comes with all that is known of its project:
   * to format that would take longer than all the rest.
   */
  private eventModel(event: ScheduleEvent): ScheduleEventModel {
    const { client, workorder } = event;
    const project = { schedule_event_service: null, client: null, workorder: null };
    const { lead_id, address, city, state } = workorder?.estimate?.lead ?? {};
    return {
      ...this.ux.getFormattedEvent({ ...event, ...project }),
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

  /** The figures of the day's teams. Without them the teams keep those that they came with. */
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
            ...lockOf(Number(figures.team_closed) === 1),
          }
        );
      })
    );
  }

  /** Who and what may join a team: free on all of its days. Nothing when that can't be told; the user has heard so. */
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

  // ── events ──

  /**
   * `id` is the new event's, once the server has it. `seen`: the day's events when the user chose the time. If somebody has
   * booked it since, or the same lines, the user is asked.
   */
  async createEvent(
    event: NewEvent,
    seen = this.teams().flatMap(({ events }) => events),
  ): Promise<{ outcome: ChangeOutcome; id?: number }> {
    let id: number | undefined;
    const date = this.date();
    const known = inTheWay(
      event,
      seen.map((one) => eventPayload(one, date)),
    );
    const outcome = await this.changes.update(
      SyncEndpoints.schedule.book,
      newEventPayload(event, date),
      { ...known },
      (reply) => {
        id = (reply as { data?: { id: number } }).data?.id;
      },
    );
    // its slot isn't free any more
    const booked = bookedEvent(newEventPayload(event, date), event.workorder);
    if (outcome === 'waiting') this.patchTeams(date, (team) => withBooked(team, booked));
    return { outcome, id };
  }

  /** Saves those of the events that have other times or other work than when the user saw them before. */
  updateEvents(
    events: ScheduleEventModel[],
    seen = this.teams().flatMap((team) => team.events),
    date = this.date(),
  ): Promise<ChangeOutcome> {
    return this.own.saveEvents(events, seen, date);
  }

  /** Likewise, while the user still pulls at them: they are saved at the next pause. */
  updateEventsSoon(events: ScheduleEventModel[], seen: ScheduleEventModel[]): void {
    this.own.saveEventsSoon(events, seen, this.date());
  }

  /** Asks the user first. True when the event is gone, or will be. */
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
      ...(event && { seen: seenEvent(eventPayload(event, date)) }),
    });
    if (outcome === 'taken') void this.loadStatistics();
    if (outcome !== 'failed') void this.forgetJobs([id]);
    return outcome !== 'failed';
  }

  /** Who plans may also work in a crew: the device then has the event as a job. */
  private async forgetJobs(ids: number[]): Promise<void> {
    try {
      const jobs = await this.jobs();
      for (const id of ids) await jobs.deleteOneDoc(id);
    } catch (error) {
      console.error(error); // the next list of jobs comes without them
    }
  }

  // ── teams ──

  /** A team without `_id` is a new one, for `date`. `seen`: as it was when the user began. The day is loaded again. */
  async saveTeam(
    team: EditedTeam,
    date = this.date(),
    seen = this.teams().find(({ _id }) => _id === team._id),
  ): Promise<ChangeOutcome> {
    const outcome = await this.own.save({
      date,
      path: `/schedule/team/${team._id ? 'update' : 'create'}`,
      show: ({ _id }) => (_id === team._id ? team : undefined),
      body: teamPayload(team, date),
      ...(seen && { seen: teamPayload(seen, date) }),
    });
    if (outcome === 'taken') await this.reload(date);
    return outcome;
  }

  /** True when the team is on these days now, or will be. */
  async copyTeam(teamId: number, dates: string[]): Promise<boolean> {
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

  /** Asks the user first. True when the team is gone, or will be; its people are free then. */
  async deleteTeam(teamId: number): Promise<boolean> {
    const date = this.date();
    const team = this.teams().find(({ _id }) => _id === teamId);
    const names = [this.config.crew(team?.crewId).name, team?.leader?.fullName];
    if (!team || !(await this.confirm('a.confirmDeletionTeam', ...names))) return false;
    this.config.modalSpinner.set(true);
    const outcome = await this.changes
      .update(`/schedule/team/delete/${teamId}`, {}, seenTeam(team, date))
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

  /** Saved when the user pauses. Gives the hours as they count: never below zero. */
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

  /** Saved when the user pauses. `seen`: what stood in the fields before. */
  changeTeamNotes({ _id: id }: TeamModel, notes: CrewNotes, seen: CrewNotes): void {
    const date = this.date();
    const bodyOf = ({ note, hiddenNote }: CrewNotes) => ({
      team_id: id,
      team_note: note,
      hidden_team_note: hiddenNote,
      team_date: date,
    });
    this.own.saveSoon({
      date,
      path: '/schedule/save_team_note',
      record: `notes ${id} ${date}`,
      show: ({ _id }) => (_id === id ? notes : undefined),
      body: bodyOf(notes),
      seen: bodyOf(seen),
    });
  }

  /** Nobody changes a locked team, nor its events. */
  lock({ _id }: TeamModel, isLocked: boolean): Promise<ChangeOutcome> {
    const locked = lockOf(isLocked);
    return this.own.save({
      date: this.date(),
      path: '/schedule/close_team',
      show: (team) => (team._id === _id ? locked : undefined),
      body: { team_closed: locked.team_closed, team_id: _id },
    });
  }

  /** Free by what the teams show, so that nobody is booked twice while changes wait to be sent. */
  private inNoTeam<T extends { _id?: number | null }>(type: TeamItem['type'], all: T[]): T[] {
    const taken = new Set(itemsOf(type, this.teams()).map(({ _id }) => _id));
    return all.filter(({ _id }) => !_id || !taken.has(_id));
  }

  private patchTeams(date: string, show: TeamChange): void {
    if (this.loaded().date !== date) return;
    this.loaded.update((day) => ({ ...day, teams: withChange(day.teams, show) }));
  }

  /** Unless the user has gone on to another day, or there is no network. */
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

const lockOf = (isClosed: boolean) => ({ isClosed, team_closed: isClosed ? 1 : 0 }) as const;
