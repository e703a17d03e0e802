import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { PlannedVisits } from '../../clients/planned-visits.service';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { briefly } from '../../core/briefly';
import { DateTz, formatDate } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import {
  briefNames,
  byItsLetters,
  convertAddress,
  leftToRight,
  questionAbout,
} from '../../core/text';
import { ConfigService } from '../../company/config.service';
import type { LeadModel } from '../../company/models/lead.model';
import type { Raw } from '../../company/models/raw';
import { TaskDocuments } from '../../leads/lead-map/task-documents';
import { UserService } from '../../signin/user.service';
import { overlap, taskName, type TaskValues, variantOf } from './task-rules';

type Edited = Raw<Task> | undefined;

/**
 * Asks the user before they save a task for which nobody would come, or for which somebody would drive to the wrong house. All
 * doubts are in one question.
 */
@Service()
export class TaskDoubts {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly planned = inject(PlannedVisits);
  private readonly tasks = inject(TaskDocuments);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** Whether the user wants to save a task with these values. `leads` are those of the chosen client. */
  async isSure(values: TaskValues, leads: LeadModel[], edited?: Raw<Task>): Promise<boolean> {
    const isToCome = !this.isPast(values) && (!isOver(edited) || isMoved(values, edited));
    const doubts = [
      ...this.aboutDay(values, edited),
      ...(isToCome ? this.aboutAssignee(values) : []),
      ...(isToCome ? await this.aboutTime(values, edited) : []),
      ...this.aboutPlace(values, leads, edited),
      ...(await this.aboutOthers(values, edited)),
    ];
    if (!doubts.length) return true;
    const question = [...doubts, this.text('a.saveAllTheSame')].join('\n');
    return this.ask(questionAbout(question, values.client?.name));
  }

  /**
   * Whether a task that is cancelled or done is planned again, as the user has given it another time to come, or to somebody else.
   * Nobody would see it in the agenda otherwise.
   */
  async isPlannedAgain(values: TaskValues, edited: Edited): Promise<boolean> {
    const isChanged = isMoved(values, edited) || !areIdsEqual(values.assigned_id, edited?.ass_id);
    if (!isOver(edited) || this.isPast(values) || !isChanged) return false;
    return this.ask(questionAbout(this.text('a.planTaskAgain'), values.client?.name));
  }

  private ask(question: string): Promise<boolean> {
    return this.alert.confirm(question, undefined, undefined, READING_TIME);
  }

  private text(key: string): string {
    return this.translate.instant(key) as string;
  }

  /** Whether it is too late for a task: for a visit once it should have begun, for all else once it would be over. */
  private isPast(values: TaskValues): boolean {
    const { start_date, start_time, end_time } = values;
    const time = variantOf(values) === 'client' ? start_time : end_time;
    const now = DateTz.getDateTimeInTz(this.config.timezone()).slice(0, 16);
    return `${start_date[0]} ${time}` < now;
  }

  /** A client would wait in vain. What was done at the office is often entered later. */
  private aboutDay(values: TaskValues, edited: Edited): string[] {
    const isVisit = variantOf(values) === 'client';
    if (!isVisit || !this.isPast(values) || !isMoved(values, edited)) return [];
    const when = `${values.start_date[0]} ${values.start_time}`;
    return [`${leftToRight(formatDate(this.config, when))}: ${this.text('a.timeIsPast')}`];
  }

  /** Somebody who has left the company keeps their tasks until the office gives these to others. */
  private aboutAssignee({ assigned_id }: TaskValues): string[] {
    const users = [...this.users.users(), ...this.users.inactiveUsers()];
    const former = users.find(({ id, inactive }) => inactive && areIdsEqual(id, assigned_id));
    return former ? [`${byItsLetters(former.name)}: ${this.text('x.inactive')}`] : [];
  }

  /**
   * What the assignee has planned at the same time: another task of this category beside a client's, or any task under a busy
   * time.
   */
  private async aboutTime(values: TaskValues, edited: Edited): Promise<string[]> {
    const { type, assigned_id, start_date, start_time: start, end_time: end } = values;
    if (variantOf(values) === 'default') return [];
    if (areIdsEqual(edited?.ass_id, assigned_id) && !isMoved(values, edited)) return [];
    const others = await this.tasks.getMany(
      (task) =>
        !!task.category_id &&
        (!type || task.category_id === type) &&
        areIdsEqual(task.user_id, assigned_id) &&
        task.date === start_date[0] &&
        !areIdsEqual(task.id, edited?.task_id) &&
        overlap(task, { start, end }),
    );
    if (!others.length) return [];
    const times = others.map((task) =>
      leftToRight(
        [task.start, task.end].map((time) => formatDate(this.config, time, 'time')).join(' – '),
      ),
    );
    const { name } = this.users.getUser(Number(assigned_id));
    return [`${byItsLetters(name)}: ${this.text('a.alreadyPlannedThen')} ${times.join(', ')}`];
  }

  /** A visit without a lead is at the client's own address, while their trees may be elsewhere. */
  private aboutPlace(values: TaskValues, leads: LeadModel[], edited: Edited): string[] {
    const { client, lead } = values;
    const isKnown = areIdsEqual(edited?.client_id, client?._id);
    if (variantOf(values) !== 'client' || lead?._id || isKnown) return [];
    const elsewhere = leads.filter(
      (one) => this.planned.isOpen(one) && !!one.address && one.address !== client?.address,
    );
    if (!elsewhere.length) return [];
    const where = elsewhere.map(({ no, address, city }) => convertAddress(no, address, city));
    return [`${this.text('a.atClientsAddress')}\n${briefNames(where).join('\n')}`];
  }

  /** Another visit for the same lead, which a colleague may have planned in an earlier call. */
  private async aboutOthers(values: TaskValues, edited: Edited): Promise<string[]> {
    if (edited || variantOf(values) !== 'client' || !values.lead?._id) return [];
    const { visits = [] } = (await briefly(this.planned.of(values.lead._id))) ?? {};
    const same = visits.filter(({ category }) => category === Number(values.type));
    if (!same.length) return [];
    const names = same.map((visit) => taskName(this.config, visit));
    return [`${this.text('a.alsoPlanned')} ${names.join(', ')}`];
  }
}

/** Whether the edited task is cancelled or done. */
const isOver = (edited: Edited): boolean => !!edited && edited.task_status !== 'new';

/** Whether the user has given the task another time, or it is new. */
const isMoved = ({ start_date, start_time }: TaskValues, edited: Edited): boolean =>
  edited?.task_start_date?.slice(0, 16) !== `${start_date[0]} ${start_time.slice(0, 5)}`;
