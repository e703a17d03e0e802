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
import { APP_LIFE } from '../../core/platform/app-life';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import type { EquipmentModel } from '../../signin/models/equipment.model';
import type { MemberModel } from '../../signin/models/member.model';
import { toArray } from '../../signin/models/raw';
import type { ScheduleEventModel, TeamItem, TeamModel } from '../../signin/models/schedule.model';
import { UxService } from '../../signin/ux.service';
import {
  EditedTeam,
  eventPayload,
  NewEvent,
  newEventPayload,
  teamPayload,
} from './schedule-payload';
import { sortEventsByStartDate } from './schedule-times';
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

/** What was changed in a team and is sent once the user pauses. It stays until the server has answered. */
interface Typed {
  team: TeamModel['_id'];
  date: string;
  change: EditedTeam;
  /** The same members as the server has them. */
  before: EditedTeam;
  path: string;
  body: unknown;
  isSent?: boolean;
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
 * refused the user is told, the old state comes back, and the day is asked for again.
 */
@Service()
export class ScheduleService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);
  private readonly jobs = injectAsync(
    async () => (await import('../../fieldwork/events.service')).EventsService,
  );

  private readonly loaded = signal(noDay);
  /** The number of the latest request for a day; only its answer counts. */
  private readonly request = signal(0);
  private readonly answered = signal(0);
  private readonly asking = signal(0);
  private readonly typed = new Map<string, Typed>();

  /** "YYYY-MM-DD"; "" before the first day is loaded. */
  readonly date = signal('');
  private readonly day = computed(() =>
    this.loaded().date === this.date() ? this.loaded() : noDay,
  );

  readonly teams = computed(() => this.day().teams);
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
      this.typed.clear();
      this.request.update((last) => last + 1);
      this.answered.set(this.request());
      this.loaded.set(noDay);
      this.date.set('');
    });
    inject(APP_LIFE).onActive((isActive) => {
      if (!isActive) for (const key of this.typed.keys()) void this.sendTyped(key);
    });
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
    const answer = await this.ask.get(`/schedule/teams/get/${date}`);
    if (request !== this.request()) return false;
    this.answered.set(request);
    if (answer.failure) {
      const isKept = answer.failure === 'offline' && this.loaded().date === date;
      if (!isKept && answer.failure !== 'left') this.ask.tell(answer);
      return isKept;
    }

    const { teams, free_members, free_items, free_tools } = answer.reply as DayReply;
    const formatted = teams.map((team) => ({
      ...this.ux.getFormattedTeam({ ...team, events: [] }),
      events: toArray(team.events).map((event) => this.eventModel(event)),
    }));
    const members = free_members.map((member) => this.ux.getFormattedMember(member));
    const equipments = free_items.map((item) => this.ux.getFormattedEquipment(item));
    const booked = itemsOf('user', formatted).map((one) => ({ ...one, fullName: one.name }));
    this.loaded.set({
      date,
      teams: formatted,
      members: [...members, ...booked],
      equipments: [...equipments, ...itemsOf('equipment', formatted)],
      freeTools: free_tools.map((tool) => this.ux.getFormattedEquipment(tool)),
    });
    // what the user is typing stays
    for (const { team, change, date: day } of this.typed.values()) {
      this.patchTeams(day, ({ _id }) => (_id === team ? change : undefined));
    }
    void this.loadStatistics();
    return true;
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
          ...{ _id: workorder.id, no: workorder.workorder_no },
          lead: { _id: lead_id, address, city, state },
        },
      }),
    };
  }

  /** The figures of the day's teams. Without them the teams keep those that they came with. */
  async loadStatistics(): Promise<void> {
    const [date, before] = [this.date(), this.loaded()];
    const body = { date, from: date, to: date };
    const { data } = await this.ask.post<{ teams: Record<string, TeamFigures> }>(
      '/schedule/statistics',
      body,
    );
    // a change or another day has come meanwhile
    if (!data || this.loaded() !== before) return;
    this.patchTeams(date, ({ _id }) => {
      const figures = data.teams[Number(_id)];
      return (
        figures && {
          amount: Number(figures.team_amount),
          estimatedAmount: Number(figures.team_estimated_amount),
          estimatedHours: Number(figures.team_estimated_hours),
          ...lockOf(Number(figures.team_closed) === 1),
        }
      );
    });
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

  /** `id` is the new event's, once the server has it. */
  async createEvent(event: NewEvent): Promise<{ outcome: ChangeOutcome; id?: number }> {
    let id: number | undefined;
    const body = newEventPayload(event, this.date());
    const outcome = await this.changes.send('/schedule/event/create', body, (reply) => {
      id = (reply as { data?: { id: number } }).data?.id;
    });
    return { outcome, id };
  }

  /** Events at their new times, or with other work. */
  updateEvents(events: ScheduleEventModel[], date = this.date()): Promise<ChangeOutcome> {
    const all = [...events];
    const isNew = ({ _id }: ScheduleEventModel) => !all.some((event) => event._id === _id);
    // those that wait for their pause go along
    for (const [key, { change, isSent, date: day }] of this.typed) {
      if (!change.events || isSent || day !== date) continue;
      all.push(...change.events.filter(isNew));
      this.typed.delete(key);
    }
    const changed = (team: TeamModel) => {
      const [others, own] = [
        team.events.filter(isNew),
        all.filter(({ teamId }) => teamId === team._id),
      ];
      const isSame = others.length === team.events.length && !own.length;
      return isSame ? undefined : { events: sortEventsByStartDate([...others, ...own]) };
    };
    const body = all.map((event) => eventPayload(event, date));
    return this.change(date, changed, '/schedule/event/update', body);
  }

  /** All events of a team while the user still pulls at them: they are saved when he pauses. */
  updateEventsSoon(team: TeamModel, events: ScheduleEventModel[]): void {
    const body = events.map((event) => eventPayload(event, this.date()));
    this.changeSoon('events', team, { events }, '/schedule/event/update', body);
  }

  /** Asks the user first. True when the event is gone, or will be. */
  async deleteEvent(id: number): Promise<boolean> {
    if (!(await this.confirm('a.confirmDeletionEvent'))) return false;
    const changed = ({ events }: TeamModel) => {
      const others = events.filter(({ _id }) => _id !== id);
      return others.length < events.length ? { events: others } : undefined;
    };
    const outcome = await this.change(this.date(), changed, '/schedule/event/delete', { id });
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

  /** A team without `_id` is a new one, for `date`. The day is loaded again. */
  async saveTeam(team: EditedTeam, date = this.date()): Promise<ChangeOutcome> {
    const body = teamPayload(team, date);
    const path = `/schedule/team/${team._id ? 'update' : 'create'}`;
    const changed = ({ _id }: TeamModel) => (_id === team._id ? team : undefined);
    const outcome = await this.change(date, changed, path, body);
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
    if (!(await this.confirm('a.confirmDeletionTeam'))) return false;
    const date = this.date();
    this.config.modalSpinner.set(true);
    const outcome = await this.changes
      .send(`/schedule/team/delete/${teamId}`, {})
      .finally(() => this.config.modalSpinner.set(false));
    if (outcome === 'failed') return false;
    const events = this.teams().find(({ _id }) => _id === teamId)?.events ?? [];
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
    const body = { team_man_hours: manHours, team_id: team._id };
    this.changeSoon('hours', team, { manHours }, '/schedule/change_team_man_hours', body);
    return manHours;
  }

  /** Saved when the user pauses. */
  changeTeamNotes(team: TeamModel, note: string, hiddenNote: string): void {
    this.changeSoon('notes', team, { note, hiddenNote }, '/schedule/save_team_note', {
      ...{ team_id: team._id, team_note: note, hidden_team_note: hiddenNote },
      team_date: this.date(),
    });
  }

  /** Nobody changes a locked team, nor its events. */
  lock({ _id }: TeamModel, isLocked: boolean): Promise<ChangeOutcome> {
    const locked = lockOf(isLocked);
    const changed = (team: TeamModel) => (team._id === _id ? locked : undefined);
    const body = { team_closed: locked.team_closed, team_id: _id };
    return this.change(this.date(), changed, '/schedule/close_team', body);
  }

  // ── changes ──

  /** Shows what `changed` says of each team, and takes it back when the server refuses. */
  private change(
    date: string,
    changed: (team: TeamModel) => EditedTeam | undefined,
    path: string,
    body: unknown,
  ): Promise<ChangeOutcome> {
    const before = new Map<unknown, EditedTeam>();
    this.patchTeams(date, (team) => {
      const change = changed(team);
      if (change) before.set(team._id, membersOf(team, change));
      return change;
    });
    return this.send(date, path, body, () => this.patchTeams(date, ({ _id }) => before.get(_id)));
  }

  private async send(
    date: string,
    path: string,
    body: unknown,
    takeBack: () => void,
  ): Promise<ChangeOutcome> {
    const [request, wasLoading] = [this.request(), this.answered() < this.request()];
    const outcome = await this.changes.send(path, body);
    if (outcome === 'failed') takeBack();
    // a day that was loaded meanwhile may lack the change; after a refusal it may be another one than the user thinks
    const isOld = outcome === 'taken' && (wasLoading || request !== this.request());
    if (outcome === 'failed' || isOld) await this.reload(date);
    return outcome;
  }

  private changeSoon(
    what: 'events' | 'hours' | 'notes',
    { _id }: TeamModel,
    change: EditedTeam,
    path: string,
    body: unknown,
  ): void {
    const date = this.date();
    // a team of several days has events on each
    const key = `${what} ${_id} ${date}`;
    const team = this.teams().find((one) => one._id === _id);
    if (!team) return;
    const before = this.typed.get(key)?.before ?? membersOf(team, change);
    this.typed.set(key, { team: _id, date, change, before, path, body });
    this.patchTeams(date, (one) => (one === team ? change : undefined));
    this.core.afterWhile(`schedule ${key}`, () => void this.sendTyped(key));
  }

  private async sendTyped(key: string): Promise<void> {
    const typed = this.typed.get(key);
    if (!typed || typed.isSent) return;
    typed.isSent = true;
    const { team, date, before, path, body } = typed;
    const isLast = () => this.typed.get(key) === typed; // nothing was typed since
    await this.send(date, path, body, () => {
      if (!isLast()) return;
      this.typed.delete(key);
      this.patchTeams(date, ({ _id }) => (_id === team ? before : undefined));
    });
    if (isLast()) this.typed.delete(key);
  }

  /** Free by what the teams show, so that nobody is booked twice while changes wait to be sent. */
  private inNoTeam<T extends { _id?: number | null }>(type: TeamItem['type'], all: T[]): T[] {
    const taken = new Set(itemsOf(type, this.teams()).map(({ _id }) => _id));
    return all.filter(({ _id }) => !_id || !taken.has(_id));
  }

  private patchTeams(date: string, changed: (team: TeamModel) => EditedTeam | undefined): void {
    if (this.loaded().date !== date) return;
    this.loaded.update((day) => ({
      ...day,
      teams: day.teams.map((team) => {
        const change = changed(team);
        return change ? { ...team, ...change } : team;
      }),
    }));
  }

  /** Unless the user has gone on to another day, or there is no network. */
  private async reload(date: string): Promise<void> {
    if (date === this.date() && this.config.online()) await this.loadTeams(date);
  }

  private confirm(question: string): Promise<boolean> {
    return this.alert.confirm(this.translate.instant(question), { class: '_danger' });
  }
}

const itemsOf = (wanted: TeamItem['type'], teams: TeamModel[]) =>
  teams
    .flatMap(({ items = [] }) => items)
    .filter(({ type }) => type === wanted)
    .map(({ _id, name }) => ({ _id, name }));

const lockOf = (isClosed: boolean) => ({ isClosed, team_closed: isClosed ? 1 : 0 }) as const;

/** Those of the team's members that a change replaces, as they are now. */
const membersOf = (team: TeamModel, change: EditedTeam): EditedTeam =>
  Object.fromEntries(Object.keys(change).map((key) => [key, team[key as keyof TeamModel]]));
