import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import type { Task } from '../../../../server/estimatorhome/records';
import { ClientService } from '../../clients/client.service';
import { READING_TIME, readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { areIdsEqual, deepEqual, isRecord, isTemporaryId } from '../../core/records';
import { questionAbout } from '../../core/text';
import { LeadDocuments } from '../../leads/lead-documents';
import { LeadMapService } from '../../leads/lead-map/lead-map.service';
import { taskDocument, TaskDocuments } from '../../leads/lead-map/task-documents';
import { LeadService } from '../../leads/lead.service';
import { ChangeOutcome, ChangesService } from '../../offline/changes.service';
import { appendPage } from '../../offline/lists/pager';
import { mergeThree } from '../../offline/merge/three-way';
import { type Payload, snapshot } from '../../offline/queue/offline-request';
import { ReplayService } from '../../offline/replay/replay.service';
import { RequestQueueService } from '../../offline/queue/request-queue.service';
import { type Call, serverName, withServerIds } from '../../offline/queue/temporary-ids';
import { type Entry, isRefused, type Note, type Waiting } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { type Answer, AskService, isGone } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel, RawLead } from '../../company/models/lead.model';
import type { Raw } from '../../company/models/raw';
import { getFormattedTask, type TaskModel, withLeadAt } from '../../company/models/task.model';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { TaskCache } from '../task-cache.service';
import {
  CHANGE_STATUS,
  CREATE_TASK,
  DELETE_TASK,
  seenBody,
  type SeenState,
  SharedTask,
  STATE_SHAPE,
  stateBody,
  stateIn,
  type TaskState,
  taskToDelete,
  UPDATE_TASK,
  withoutDeleted,
} from './shared-task.service';
import {
  editedTask,
  isSameTask,
  type Place,
  placeBody,
  taskPayload,
  type TaskSavePayload,
  taskValues,
  withPlaceOf,
} from './task-payload';
import type { TaskValues } from './task-rules';

/** A new task that the server doesn't have yet. Its id is negative, and names it as long as it waits. */
export interface NewTask extends Raw<Task> {
  /** A "refused" task must be corrected or discarded by the user. */
  waits: 'to be sent' | 'refused';
  /** Whether the task can be changed and deleted: the server may have one that was sent without an answer. */
  isOnlyHere: boolean;
}

interface SaveEnd {
  outcome: ChangeOutcome;
  id?: number;
}

/** Whether a task with this status is cancelled or done, so that nobody is busy with it. */
const isOver = (status: unknown): boolean => !!status && status !== 'new';

const isOnlyHere = ({ list, path, note }: Entry) =>
  list === 'requests' && path === CREATE_TASK && !note.isTried;

/** Loads, saves and deletes an estimator's tasks, and provides what their form needs. */
@Service()
export class TaskService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly cache = inject(TaskCache);
  private readonly leads = inject(LeadService);
  private readonly map = inject(LeadMapService);
  private readonly places = inject(LeadDocuments);
  private readonly queue = inject(RequestQueueService);
  private readonly replay = inject(ReplayService);
  private readonly shared = inject(SharedTask);
  private readonly times = inject(TaskDocuments);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);
  private readonly work = inject(WaitingWorkService);

  private readonly taken = new Subject<void>();
  /** Emits when the server has taken a task that was saved or deleted at once. */
  readonly taken$ = this.taken.asObservable();

  /** The last unfinished change of each task, by id. */
  private readonly underWay = new Map<number, Promise<unknown>>();

  constructor() {
    this.replay.refusalOver$.subscribe((entry) => {
      if (entry.path === UPDATE_TASK || entry.path === CHANGE_STATUS) void this.renew(entry);
    });
  }

  /** Brings a cached task into line with a change that was refused at first. */
  private async renew(entry: Entry & { isTaken?: boolean }): Promise<void> {
    const id = Number(entry.body.task_id);
    // the server's answer may not come
    if (entry.isTaken) await this.cache.change(id, (task) => this.withChange(task, entry));
    await this.fetch(id);
  }

  /** Loads a task after its unfinished changes. Without an answer, the cached task is returned. */
  async fetch(id: number): Promise<Raw<Task> | undefined> {
    if (id < 0)
      return (await this.notSent()).find((task) => task.task_id === id && task.isOnlyHere);
    await this.underWay.get(id);
    const before = await this.work.readToShow();
    const answer = await this.ask.get(`/tasks/fetch/${id}`);
    const { reply } = answer;
    const task = isRecord(reply) && isRecord(reply.task) && (reply.task as Raw<Task>);
    if (isGone(answer)) await this.cache.remove(id);
    if (!task) {
      const cached = await this.cache.get(id);
      return cached && (await this.withWaiting([cached], before))[0];
    }
    const shown = await this.withWaiting([task], before);
    void this.cache.put(shown, ({ task_id }) => Number(task_id));
    return shown[0];
  }

  /** The assignee's busy times on a day, sorted by start. The edited task isn't included. */
  async busyTimes(assignee: number, day: string, edited?: Raw<Task>) {
    const notSent = await this.notSent();
    const id = edited?.task_id;
    const isSentMeanwhile = Number(id) < 0 && !notSent.some(({ task_id }) => task_id === id);
    const isEdited = (time: ReturnType<typeof taskDocument>) =>
      areIdsEqual(time.id, id) ||
      (isSentMeanwhile && deepEqual(time, { ...taskDocument(edited!), id: time.id }));
    const isBusy = (time: ReturnType<typeof taskDocument>) =>
      !time.category_id &&
      areIdsEqual(time.user_id, assignee) &&
      time.date === day &&
      !isEdited(time);
    return [...(await this.times.getMany(isBusy)), ...notSent.map(taskDocument).filter(isBusy)]
      .map(({ start, end }) => ({ start, end }))
      .sort((a, b) => (a.start < b.start ? -1 : 1));
  }

  /** The client's leads to choose from. Without an answer, those on the device are returned. */
  async leadsOf(clientId: number): Promise<LeadModel[]> {
    const { data } = isTemporaryId(clientId)
      ? {}
      : await this.ask.post<RawLead[]>('/clients/get_client_leads', { client_id: clientId });
    const isTheirs = (lead: { clientId?: unknown }) => areIdsEqual(lead.clientId, clientId);
    const drafts = (await this.leads.getLeadDraftsFromStorage()).filter(isTheirs);
    if (Array.isArray(data)) {
      return appendPage(
        drafts,
        data.map((lead) => this.ux.getFormattedLead(lead)),
      );
    }
    const known = (await this.clients.fetch(clientId))?.leads ?? [];
    const seen = await this.places.getMany((lead) => areIdsEqual(lead.client_id, clientId));
    const others = seen.map((lead) => this.ux.getFormattedLead(lead as RawLead));
    return appendPage(appendPage(drafts, known), others);
  }

  /**
   * Saves a new task, or the `edited` one, given as it was when the form opened. Returns its id once the server has
   * accepted it; otherwise the user is told what happened. `isAgain`: a task that was cancelled or done is planned again.
   */
  save(values: TaskValues, edited?: Raw<Task>, isAgain = false): Promise<SaveEnd> {
    const save = async () => {
      const now = await this.refreshed(values);
      const isNotSent = Number(edited?.task_id) < 0;
      const end = isNotSent
        ? await this.changeNotSent(edited!, now)
        : await this.sendForm(taskPayload(now, edited, isAgain), edited);
      if (end.outcome !== 'failed') this.tellDeclined(now.lead);
      return end;
    };
    return edited?.task_id ? this.track(edited.task_id, save()) : save();
  }

  /** Tells whoever has planned a visit if its lead is declined: nobody would follow it up after the visit. */
  private tellDeclined(lead: TaskValues['lead']): void {
    const status = this.config.leadStatus(lead?.statusId);
    if (!lead || !status.declined) return;
    const text = `${this.translate.instant('a.statusIsNow')} ${status.name}`;
    this.alert.warning({
      text: questionAbout(text, lead.client?.name, lead.no),
      timeout: READING_TIME,
    });
  }

  /**
   * Brings a visit, given as the user has seen it, to another address: that to which its client or lead was corrected. It has a
   * copy of its own, which stands in the client's reminder, too. The change is queued before the server is asked for anything.
   */
  move(visit: TaskModel, client: Partial<ClientModel>, place: Place): Promise<ChangeOutcome> {
    const [day, start] = visit.startDate.split(' ');
    const [, end] = visit.endDate.split(' ');
    const values: TaskValues = {
      type: visit.category,
      assigned_id: visit.estimatorId,
      details: visit.description ?? '',
      start_date: [day],
      start_time: start?.slice(0, 5),
      end_time: end?.slice(0, 5),
      client,
      lead: { _id: Number(visit.leadId) },
      office_task: false,
      address: {},
    };
    const payload = taskPayload(values, { task_id: visit._id, task_status: visit.status });
    return this.track(visit._id, this.sendPlace({ ...payload, ...placeBody(place) }));
  }

  /**
   * Brings a lead's new visits that still wait to the corrected address of the lead. Those for a new client are in no record of the
   * client yet.
   */
  async moveUnsent(leadId: number, place: Place): Promise<void> {
    const { entries, ids } = await this.work.readToShow();
    const nameOf = (id: unknown) => serverName(`lead_${id}`, ids);
    for (const { list, path, body, item } of entries) {
      if (list !== 'requests' || path !== CREATE_TASK || nameOf(body.lead_id) !== nameOf(leadId))
        continue;
      await this.queue.editRequest(item.id, ({ obj }) => ({
        obj: { ...obj, ...placeBody(place) },
      }));
    }
  }

  /**
   * Keeps a visit, given as the user has seen it, where its lead was, if that was deleted meanwhile. The visit's own copy of the
   * address may be older, such as when the lead was corrected elsewhere.
   */
  async stay(visit: TaskModel): Promise<void> {
    const task = visit.leadId ? await this.fetch(visit._id) : undefined;
    if (!task || task.task_lead_id || task.task_address === visit.address) return;
    const { client } = taskValues(task, '', (lead) => this.ux.getFormattedLead(lead));
    if (client) await this.move(getFormattedTask(task), client, visit);
  }

  /** Changes only the place of a task, whatever else the server or the queue has of it. */
  private async sendPlace(body: TaskSavePayload): Promise<ChangeOutcome> {
    // the screens show the lead's address in place of the visit's own, which therefore isn't known
    const seen = { ...body, ...placeBody({}) };
    // nobody has to be told of a visit that is shown at its lead's address anyway
    const onRefused = (reply: unknown) => !!body.lead_id || this.tellErrors(reply);
    const outcome = await this.changes.update(UPDATE_TASK, { body, seen, onRefused });
    if (outcome === 'failed') return outcome;
    const change = { path: UPDATE_TASK, body, note: { seen: [seen] } };
    await this.cache.change(body.task_id!, (task) => this.withChange(task, change));
    if (outcome === 'taken' && !body.lead_id) {
      void this.map.loadLeadsTasks(true);
      this.taken.next();
    }
    return outcome;
  }

  /**
   * Changes a task's status and description. `seen` are the values when the user began. If the server hasn't accepted
   * the change, the user is told what happened.
   */
  changeState(task_id: number, state: TaskState, seen: SeenState): Promise<ChangeOutcome> {
    return this.track(task_id, this.sendState(task_id, state, seen));
  }

  /** Changes a new task that waits to be sent, given as the user has `seen` it. It may be sent while they change it. */
  private async changeNotSent(seen: Raw<Task>, values: TaskValues): Promise<SaveEnd> {
    const id = Number(seen.task_id);
    const entry = await this.entryOf(id);
    const payload = taskPayload(values);
    const isChanged =
      !!entry &&
      (await this.queue.editRequest(entry.item.id, ({ obj = {} }) => ({
        obj: snapshot(withPlaceOf(obj, payload)),
      })));
    if (isChanged) return { outcome: 'waiting' };

    const { failure, data: sent } = await this.findSent(seen);
    if (sent) return this.sendForm(taskPayload(values, sent), sent);
    if (failure) this.ask.tell({ failure });
    else await this.tellNotChanged(id);
    return { outcome: 'failed' };
  }

  /**
   * Finds a task on the server that was made on this device, where the user has `seen` it. The server doesn't tell the ids of
   * the tasks that come from the queue, so it is found by what it says.
   */
  private async findSent(seen: Raw<Task>): Promise<Answer<Raw<Task>>> {
    const isOnItsWay = async () =>
      (await this.work.readToShow()).entries.some(({ note }) => note.at === -seen.task_id!);
    if (await isOnItsWay()) await this.replay.sync();
    // it has got no answer, or was refused
    if (await isOnItsWay()) return this.config.online() ? {} : { failure: 'offline' };

    const isOwn = areIdsEqual(seen.ass_id, this.users.UserId());
    const path = isOwn ? `/leads/agenda/${seen.task_date}/${seen.task_date}` : '/leads/get';
    const { data, ...answer } = await this.ask.get<Raw<Task>[] | { tasks?: Raw<Task>[] }>(path);
    const { ids } = await this.work.readToShow();
    const made = withServerIds({ path: CREATE_TASK, body: this.shared.bodyOf(seen) }, ids).body;
    const tasks = (Array.isArray(data) ? data : data?.tasks) ?? [];
    const sent = tasks.filter((task) => isSameTask(this.shared.bodyOf(task), made));
    return { ...answer, data: sent.at(-1) };
  }

  /** Deletes a new task that waits to be sent. If it has just been sent, the user is told. */
  async deleteNotSent(id: number): Promise<void> {
    const entry = await this.entryOf(id);
    if (entry && (await this.queue.removeStoredUnit(entry.item.id)))
      return this.replay.discard(entry);
    await this.tellNotChanged(id);
  }

  private async entryOf(id: number): Promise<Entry<'requests'> | undefined> {
    const { entries } = await this.work.readToShow();
    return entries.find(
      (entry): entry is Entry<'requests'> => isOnlyHere(entry) && entry.note.at === -id,
    );
  }

  private async tellNotChanged(id: number): Promise<void> {
    const text = (await this.entryOf(id)) ? 'a.somethingWrong' : 't.sentMeanwhile';
    this.alert.error(readable(this.translate.instant(text)));
  }

  /** Deletes a task, given as the user sees it. */
  async delete(task: TaskModel): Promise<ChangeOutcome> {
    const id = task._id;
    const outcome = await this.changes.update(DELETE_TASK, {
      body: { id },
      seen: taskToDelete(task),
    });
    if (outcome === 'failed') return outcome;
    this.clients.forgetDetails();
    this.map.removeMarkers(({ metaData }) => metaData?.id === `task${id}`);
    await Promise.all([this.cache.remove(id), this.times.delete(id)]);
    if (outcome === 'taken') this.taken.next();
    return outcome;
  }

  /**
   * Adds the user's queued changes to the server's tasks, so that they can continue from these, and leaves out those that
   * they have deleted. `before` is what was queued when the tasks were requested.
   */
  async withWaiting(tasks: Raw<Task>[], before: Waiting): Promise<Raw<Task>[]> {
    const waiting = await this.work.readToShow(before);
    const changes = waiting.entries.filter(({ note }) => !isRefused(note));
    const changed = withoutDeleted(tasks, waiting).map((task) =>
      changes
        .filter(({ body }) => areIdsEqual(body.task_id, task.task_id))
        .reduce((now, entry) => this.withChange(now, entry), task),
    );
    return changes.length ? this.atLeads(changed, before) : changed;
  }

  /** The tasks in a client's record with the user's queued changes, which that record lacks. */
  async asChanged(tasks: TaskModel[]): Promise<TaskModel[]> {
    const waiting = await this.work.readToShow();
    const listed = tasks.map((task) => ({ task_id: task._id, task }));
    const now = withoutDeleted(listed, waiting).map(async ({ task_id, task }) => {
      const isChanged = waiting.entries.some(({ body }) => areIdsEqual(body.task_id, task_id));
      const known = isChanged && (await this.cache.get(task_id));
      const [changed] = known ? await this.withWaiting([known], waiting) : [];
      return changed ? getFormattedTask(changed) : task;
    });
    return Promise.all(now);
  }

  /** Adds the user's queued changes of leads to the visits, as these are where their leads are. */
  private async atLeads<T extends Raw<Task>>(tasks: T[], before?: Waiting): Promise<T[]> {
    const leads = tasks.flatMap(({ lead }) =>
      lead ? this.ux.getFormattedLead(lead as RawLead) : [],
    );
    const isMadeHere = ({ _id }: LeadModel) => isTemporaryId(_id);
    const made = leads.filter(isMadeHere).map(({ _id }) => this.leads.fetch(_id));
    const saved = leads.filter((lead) => !isMadeHere(lead));
    const now = [...(await this.leads.withWaiting(saved, before)), ...(await Promise.all(made))];
    return tasks.map((task) => {
      const lead = now.find((one) => areIdsEqual(one?._id, task.task_lead_id));
      return lead ? withLeadAt(task, lead) : task;
    });
  }

  /** Lists the user's new tasks that the server doesn't have yet. */
  async notSent(): Promise<NewTask[]> {
    const { entries, firstTries = [] } = await this.work.readToShow();
    const made = entries
      .filter(({ path, note }) => path === CREATE_TASK && !firstTries.includes(note.mark))
      .map((entry): NewTask => {
        const { body, note } = entry;
        const payload = body as TaskSavePayload;
        const { color: category_color } = this.categoryOf(payload) ?? {};
        const made: Raw<Task> = { task_id: -note.at, task_status: 'new', category_color };
        const waits = isRefused(note) ? 'refused' : 'to be sent';
        return { ...this.edited(made, payload), waits, isOnlyHere: isOnlyHere(entry) };
      });
    return this.atLeads(made);
  }

  private withChange(
    task: Raw<Task>,
    { path, body: change, note }: Call & { note: Pick<Note, 'seen'> },
  ): Raw<Task> {
    const { seen = [] } = note;
    if (path === UPDATE_TASK) {
      const saved = withPlaceOf(change, this.shared.bodyOf(task));
      const { merged } = mergeThree(seen, change, saved, this.shared.shape);
      return this.edited(task, merged as unknown as TaskSavePayload);
    }
    if (path !== CHANGE_STATUS) return task;
    const { task_status, task_desc } = task;
    const { merged } = mergeThree(seen, change, { status: task_status, task_desc }, STATE_SHAPE);
    return { ...task, ...stateIn(merged) };
  }

  private track<T>(id: number, change: Promise<T>): Promise<T> {
    const end = change.finally(() => {
      if (this.underWay.get(id) === end) this.underWay.delete(id);
    });
    this.underWay.set(id, end);
    return end;
  }

  /** Updates client and lead in the form's values, if they can be loaded. */
  private async refreshed(values: TaskValues): Promise<TaskValues> {
    const [client, lead] = await Promise.all([
      values.client?._id ? this.clients.fetch(values.client._id) : undefined,
      values.lead?._id ? this.leads.fetch(values.lead._id, false) : undefined,
    ]);
    return { ...values, client: client ?? values.client, lead: lead ?? values.lead };
  }

  /** `seen`: what the form would have sent for the `edited` task. Its place is no change as long as client and lead stay. */
  private async sendForm(
    payload: TaskSavePayload,
    edited?: Raw<Task>,
    seen = edited && withPlaceOf(payload, this.shared.bodyOf(edited)),
  ): Promise<SaveEnd> {
    const form = { ...payload };
    let id = payload.task_id;
    const onTaken = (reply: unknown, sent?: Payload) => {
      id ??= (reply as { data?: { task_id?: number } }).data?.task_id;
      Object.assign(form, sent);
    };
    const onRefused = (reply: unknown) => this.tellErrors(reply);
    let outcome: ChangeOutcome;
    if (seen) {
      outcome = await this.changes.update(UPDATE_TASK, { body: payload, seen, onTaken, onRefused });
    } else if (this.config.online() && !isTemporaryId(Number(payload.client_id))) {
      outcome = await this.changes.send(CREATE_TASK, payload, onTaken, onRefused);
    } else {
      // the visit follows its unsent client, also when the client's address is corrected until then
      const isQueued = await this.queue.storeRequestOffline(CREATE_TASK, 'post', payload);
      outcome = isQueued ? 'waiting' : 'failed';
    }
    if (outcome === 'failed') return { outcome };
    this.clients.forgetDetails();
    // a new task that waits is read from the queue
    if (id && isOver(form.status)) await this.times.delete(id);
    else if (id)
      await this.times.mutate({
        id,
        category_id: form.category,
        user_id: Number(form.assigned_id),
        date: form.start_date,
        start: form.start_time,
        end: form.end_time,
      });
    if (edited) await this.changeCached(form);
    if (outcome === 'taken') {
      // also when an edited task has left the map, or moved on it
      void this.map.loadLeadsTasks(true);
      this.taken.next();
    }
    return { outcome, id };
  }

  private async sendState(
    task_id: number,
    state: TaskState,
    seen: SeenState,
  ): Promise<ChangeOutcome> {
    const body = stateBody(task_id, state);
    let saved = body;
    const outcome = await this.changes.update(CHANGE_STATUS, {
      body,
      seen: seenBody(task_id, seen),
      onTaken: (_, sent = body) => (saved = sent),
    });
    if (outcome === 'failed') return outcome;
    this.clients.forgetDetails();
    await this.cache.change(task_id, (task) => ({ ...task, ...stateIn(saved) }));
    if (isOver(saved.status)) await this.times.delete(task_id);
    if (outcome === 'taken') void this.map.loadLeadsTasks(true);
    return outcome;
  }

  private changeCached(payload: TaskSavePayload): Promise<void> {
    return this.cache.change(payload.task_id!, (task) => this.edited(task, payload));
  }

  private edited(task: Raw<Task>, payload: TaskSavePayload): Raw<Task> {
    const assignee = this.users.getUser(Number(payload.assigned_id));
    return editedTask(task, payload, this.categoryOf(payload)?.name ?? '', assignee.name);
  }

  private categoryOf({ category }: TaskSavePayload) {
    return this.config.taskCategories().find(({ id }) => id === category);
  }

  /** Shows the errors that the server has found in the form. Returns false if there is none. */
  private tellErrors(reply: unknown): boolean {
    const errors = isRecord(reply) && isRecord(reply.errors) ? reply.errors : {};
    const text = Object.values(errors).flat().join('\n');
    if (text) this.alert.error({ ...readable(text), progress: false });
    return !!text;
  }
}
