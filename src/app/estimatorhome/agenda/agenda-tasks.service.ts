import { inject, Service } from '@angular/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { addDays, type Day, EARLIEST_DAY } from '../../core/calendar';
import type { AgendaSource } from '../../maps/agenda/agenda-days.store';
import { currentOwner } from '../../offline/cache/own-records';
import { isRefused } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { AskService } from '../../offline/ask.service';
import type { Raw } from '../../company/models/raw';
import { UserService } from '../../signin/user.service';
import { UPDATE_TASK, withoutDeleted } from '../task/shared-task.service';
import { TaskService } from '../task/task.service';
import { TaskCache } from '../task-cache.service';
import { type AgendaTask, listed, withMoved, withNotSent } from './agenda-tasks';
import { VisitClientsService } from './visit-clients.service';

const RANGES = 'agendaTasks_ranges';
const MOST_RANGES = 20;

const keyOf = (from: Day, to: Day) => `agendaTasks${from}/${to}`;
const idOf = ({ task_id }: Raw<Task>) => Number(task_id);

/** Loads the user's tasks by days, and caches them on the device. */
@Service()
export class AgendaTasksService implements AgendaSource<AgendaTask> {
  private readonly ask = inject(AskService);
  private readonly cache = inject(TaskCache);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly tasks = inject(TaskService);
  private readonly users = inject(UserService);
  private readonly visitClients = inject(VisitClientsService);
  private readonly work = inject(WaitingWorkService);
  private kept: Promise<unknown> = Promise.resolve();

  async stored(from: Day, to: Day): Promise<AgendaTask[] | undefined> {
    const stored = await this.store.getJsonAsync<Raw<Task>[]>(keyOf(from, to));
    if (!Array.isArray(stored)) return undefined;
    const kept = withoutDeleted(stored, await this.work.readToShow());
    // a task may have changed since, on its own screen or in the list of other days
    const ids = new Set(kept.map(idOf));
    const copies = await this.cache.all((id) => ids.has(id));
    const newer = new Map(copies.map((task) => [idOf(task), task]));
    const known = kept.map((task) => newer.get(idOf(task)) ?? task);
    return listed(await this.withNotSent(known, from, to));
  }

  async notSent(from: Day, to: Day): Promise<AgendaTask[]> {
    return listed(await this.withNotSent([], from, to));
  }

  async load(from: Day, to: Day): Promise<AgendaTask[] | undefined> {
    const owner = currentOwner(this.http);
    const tasks = await this.fetch(from, to);
    if (!tasks) return undefined;
    this.keepNext(keyOf(from, to), tasks, owner);
    this.visitClients.keep(tasks);
    return listed(await this.withNotSent(tasks, from, to));
  }

  /** Caches the tasks of a day and of the next one, for which it needs one request. Returns false without an answer. */
  async loadAhead(day: Day): Promise<boolean> {
    const owner = currentOwner(this.http);
    const days = [day, addDays(day, 1)];
    const tasks = await this.fetch(days[0], days[1]);
    if (!tasks) return false;
    for (const one of days) {
      const ofDay = tasks.filter(({ task_date }) => task_date === one);
      this.keepNext(keyOf(one, one), ofDay, owner);
    }
    this.visitClients.keep(tasks);
    return true;
  }

  /** Stores a task on the device, so that its own screen can open it without network. */
  async keepForOpening(task: AgendaTask): Promise<void> {
    await this.cache.put([task], idOf);
  }

  /** Completes a task. Returns false if this was refused, of which the user is told. */
  async complete(task: AgendaTask): Promise<boolean> {
    await this.keepForOpening(task); // the cached task gets the new status
    const { task_status, task_desc } = task;
    const seen = { ...task, task_status: task_status ?? 'new', task_desc: task_desc ?? '' };
    const done = { ...seen, task_status: 'done' } as const;
    return (await this.tasks.changeState(task.id, done, seen)) !== 'failed';
  }

  private async fetch(from: Day, to: Day): Promise<Raw<Task>[] | undefined> {
    const before = await this.work.readToShow();
    const ofStatus = from === EARLIEST_DAY ? '/new' : '';
    const { data } = await this.ask.get<Raw<Task>[]>(`/leads/agenda/${from}/${to}${ofStatus}`);
    return Array.isArray(data) ? this.tasks.withWaiting(data, before) : undefined;
  }

  private async withNotSent(tasks: Raw<Task>[], from: Day, to: Day): Promise<Raw<Task>[]> {
    const user = this.users.UserId();
    const moved = withMoved(tasks, await this.changed(tasks), user, [from, to]);
    return withNotSent(moved, await this.tasks.notSent(), user, [from, to]);
  }

  /** Reads the tasks of all days whose changes wait to be sent. Those in `tasks` are taken from there. */
  private async changed(tasks: Raw<Task>[]): Promise<Raw<Task>[]> {
    const { entries } = await this.work.readToShow();
    const changes = entries.filter(({ path, note }) => path === UPDATE_TASK && !isRefused(note));
    const ids = new Set(changes.map(({ body }) => Number(body.task_id)));
    if (!ids.size) return [];
    const known = new Set(tasks.map(idOf));
    const others = await this.cache.all((id) => ids.has(id) && !known.has(id));
    return [...tasks.filter((task) => ids.has(idOf(task))), ...others];
  }

  private keepNext(key: string, tasks: Raw<Task>[], owner: string): void {
    this.kept = this.kept.then(() => this.keep(key, tasks, owner)).catch(console.error);
  }

  /** Stores the tasks of a range of days, and removes the oldest ranges beyond the limit. */
  private async keep(key: string, tasks: Raw<Task>[], owner: string): Promise<void> {
    const before = await this.store.getJsonAsync<string[]>(RANGES);
    if (owner !== currentOwner(this.http)) return;
    const ranges = [key, ...(Array.isArray(before) ? before : []).filter((one) => one !== key)];
    const old = ranges.splice(MOST_RANGES);
    await Promise.all([
      this.store.setJson(RANGES, ranges),
      this.store.setJson(key, tasks),
      this.store.removeMany(old),
      this.cache.put(tasks, idOf),
    ]);
  }
}
