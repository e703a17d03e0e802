import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { DateTz } from '../core/dates';
import { areIdsEqual } from '../core/records';
import { questionAbout } from '../core/text';
import { ConfigService } from '../company/config.service';
import type { LeadModel } from '../company/models/lead.model';
import type { TaskModel } from '../company/models/task.model';
import { taskName } from '../estimatorhome/task/task-rules';
import { TaskService } from '../estimatorhome/task/task.service';
import { LeadService } from '../leads/lead.service';
import { UserService } from '../signin/user.service';
import { ClientService } from './client.service';

interface Planned {
  /** The client's name. */
  name?: string | null;
  visits: TaskModel[];
}

/**
 * Cancels the visits of a lead that comes to nothing, itself or with its estimate, and names them if it is opened again. When a
 * lead gets another estimator, it tells whose visits stay.
 */
@Service()
export class PlannedVisits {
  private readonly alert = inject(AlertService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly leads = inject(LeadService);
  private readonly tasks = inject(TaskService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /**
   * The client and the planned visits of a lead, or those with another status. Those of a deleted lead no longer name it, so ask
   * before. A visit that was booked from the client's profile may name no lead: it is for this one, unless the client has another
   * open project.
   */
  async of(leadId: number, status: TaskModel['status'] = 'new'): Promise<Planned> {
    const lead = await this.leads.fetch(leadId, false);
    const clientId = lead?.clientId || lead?.client?._id;
    const client = clientId ? await this.clients.fetch(clientId) : undefined;
    const isOnly = !client?.leads?.some((one) => !areIdsEqual(one._id, leadId) && this.isOpen(one));
    const isFor = (task: TaskModel) => (task.leadId ? areIdsEqual(task.leadId, leadId) : isOnly);
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    // an estimator may decline the lead at the visit itself
    const isPlanned = (task: TaskModel) =>
      task.status === status && task.startDate > now && isFor(task);
    const tasks = await this.tasks.asChanged(client?.tasks ?? []);
    return { name: client?.name, visits: tasks.filter(isPlanned) };
  }

  /**
   * Names the visits of a lead that stay with another estimator than the lead has by now: Marcus would drive to a client whose lead is
   * Sana's, and Sana wouldn't know of the appointment.
   */
  async tellLeft(leadId: number, estimatorId: number | null): Promise<void> {
    const { name, visits } = await this.of(leadId);
    const left = visits.filter((visit) => !areIdsEqual(visit.estimatorId, estimatorId));
    if (!left.length) return;
    // a lead often goes to a colleague because its estimator has left the company
    const users = [...this.users.users(), ...this.users.inactiveUsers()];
    const whose = left.map((visit) => {
      const name = users.find(({ id }) => id === visit.estimatorId)?.name ?? '';
      return `${name} (${taskName(this.config, visit)})`;
    });
    const text = `${this.translate.instant('a.visitsStayWith')} ${whose.join(', ')}`;
    this.alert.warning({ text: questionAbout(text, name), timeout: READING_TIME });
  }

  /** Names the cancelled visits of a lead that was declined, and is opened again: nobody would drive there on that day. */
  async tellCancelled(leadId: number): Promise<void> {
    const { name, visits } = await this.of(leadId, 'cancelled');
    if (!visits.length) return;
    const whichOnes = visits.map((visit) => taskName(this.config, visit)).join(', ');
    const text = `${this.translate.instant('a.visitsStayCancelled')} ${whichOnes}`;
    this.alert.warning({ text: questionAbout(text, name), timeout: READING_TIME });
  }

  /** Whether a lead's project goes on: it is neither declined nor finished. */
  isOpen({ statusId, estimate }: LeadModel): boolean {
    const { config } = this;
    const workorder = estimate?.workorder;
    return !(
      config.leadStatus(statusId).declined ||
      (estimate && config.estimateStatus(estimate.statusId).declined) ||
      (workorder && config.workorderStatus(workorder.statusId).finished)
    );
  }

  /**
   * Asks whether these visits are cancelled too. A client calls that they have chosen somebody else, Olivia declines their
   * lead, and Marcus, who has the visit in his agenda, would drive there for nothing. The others stay where they are, also if
   * the lead was deleted.
   */
  async cancel(planned: Promise<Planned>): Promise<void> {
    const { name, visits } = await planned;
    if (!visits.length) return;
    // also if nobody answers
    for (const visit of visits) void this.tasks.stay(visit);
    const text = this.translate.instant('a.cancelVisitsToo');
    const names = visits.map((visit) => taskName(this.config, visit));
    const question = questionAbout(text, name, ...names);
    if (!(await this.alert.confirm(question, undefined, undefined, READING_TIME))) return;
    // all are queued at once, as the user may put the phone away after the answer
    const cancelled = visits.map(({ _id, description, date }) => {
      const seen = { task_status: 'new', task_desc: description ?? '', task_date: date } as const;
      return this.tasks.changeState(_id, { ...seen, task_status: 'cancelled' }, seen);
    });
    await Promise.all(cancelled);
  }
}
