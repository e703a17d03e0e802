/*
 * Builds the menu of an agenda task and opens it through the config service. For a task that the
 * server has, the project is fetched first, and its stage, its invoices and the task's own fields
 * then decide which entries appear and in what order. A task that still waits to be sent needs no
 * project, so its menu opens at once with just editing and deleting.
 */
import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { ProjectMenuEntries } from '../../clients/projects/project-menu-entries.service';
import { AlertService } from '../../core/alert/alert.service';
import { questionAbout } from '../../core/text';
import type { MenuItem } from '../../core/ui/menu-actions';
import { ConfigService } from '../../company/config.service';
import { getFormattedTask } from '../../company/models/task.model';
import { only, stageOf, TaskMenuEntries, type TaskSubject } from '../task-menu-entries.service';
import { TaskService } from '../task/task.service';
import type { AgendaTask } from './agenda-tasks';

/** The menu of a task in the agenda, with the actions for its project. */
@Service()
export class AgendaMenuService {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly entries = inject(TaskMenuEntries);
  private readonly projectEntries = inject(ProjectMenuEntries);
  private readonly router = inject(Router);
  private readonly tasks = inject(TaskService);
  private readonly translate = inject(TranslateService);

  /**
   * Opens the menu once the task's project is loaded. Without a project, it has the entries of a task without a lead.
   * It doesn't open if `isWanted` returns false by then.
   */
  async showMenu(
    task: AgendaTask,
    { complete, refresh, isWanted }: Record<'complete' | 'refresh' | 'isWanted', () => unknown>,
  ): Promise<void> {
    const model = getFormattedTask(task);
    const project = await this.entries.projectOf(model);
    if (!isWanted()) return;
    // `refresh` travels inside the subject, where the shared entries can reach it, while
    // `complete` is used by a single entry here.
    const items = this.entriesOf(task, { task: model, project, refresh }, complete);
    this.config.openMenu(items, task.category_name, task.client_name);
  }

  /** Opens the menu of a new task that waits to be sent. */
  showNotSent({ id, category_name, client_name }: AgendaTask): void {
    const remove = async () => {
      const question = this.translate.instant('a.deleteTask');
      const about = questionAbout(question, category_name, client_name);
      if (await this.alert.confirm(about, { class: '_danger' })) await this.tasks.deleteNotSent(id);
    };
    const items: MenuItem[] = [
      { name: 'edit', click: () => this.router.navigateByUrl(`/estimator/task/edit/${id}`) },
      { name: 'delete', click: remove },
    ];
    this.config.openMenu(items, category_name, client_name);
  }

  /**
   * The arguments of `only` are evaluated even when its condition fails, so the entries built
   * there must bear a missing project or estimate. An entry that can't needs a conditional
   * expression, as for copying.
   */
  private entriesOf(task: AgendaTask, subject: TaskSubject, complete: () => unknown): MenuItem[] {
    const { entries } = this;
    const { project } = subject;
    // These ids come from the task, not from the project. So a task with an estimate isn't offered
    // another one, even when its project couldn't be loaded.
    const { clientId, estimateId } = subject.task;
    const stage = project && stageOf(project);
    // A task with another status, such as "done", loses the entries for completing, driving there
    // and sending a reminder.
    const isNew = task.task_status === 'new';
    const invoices = project?.invoices ?? [];
    // Stays empty for a single invoice, and that decides who gets a status entry. Without invoices
    // there is one for the project, with one invoice there is none, and with two, such as 5-I and
    // 6-I, each has its own.
    const several = invoices.length > 1 ? invoices : [];

    // The order here is the order in the menu. Profile, message and PDF entries are repeated for
    // each invoice, so two invoices give two of each. The estimate's profile is left out as soon
    // as there is a work order, and the reminder as soon as there is an invoice.
    return [
      entries.clientProfile(subject),
      ...only(invoices.length, entries.profile(subject, 'lead')),
      ...only(estimateId, ...invoices.map((one) => entries.profile(subject, 'invoice', one))),
      ...only(clientId && !estimateId, entries.addEstimate(subject)),
      ...only(!invoices.length, entries.changeStatus(subject)),
      ...several.map((invoice) => entries.changeStatus(subject, invoice)),
      ...only(project && estimateId && !project.workorder, entries.profile(subject, 'estimate')),
      ...(stage && stage !== 'lead' && estimateId && entries.opensSales()
        ? [this.projectEntries.copy({ ...project, options: {} }, stage)]
        : []),
      ...only(isNew, { name: 'completeTask', click: complete }),
      entries.call(subject),
      ...only(isNew && Number(task.task_category), this.ride(subject)),
      ...invoices.map((invoice) => entries.write('sendInvoice', subject, invoice)),
      ...only(isNew && !invoices.length, entries.write('sendReminder', subject)),
      ...only(
        project && estimateId,
        ...(invoices.length
          ? invoices.map((invoice) => entries.pdf(subject, invoice))
          : [entries.pdf(subject)]),
      ),
    ];
  }

  private ride({ task }: TaskSubject): MenuItem {
    const { address, city, state, zip, latitude, longitude } = task;
    return {
      name: 'ride',
      hidden: !address,
      // The coordinates are passed along with the address, but without an address the entry is
      // hidden even if they are known.
      click: () => this.config.contactAddress(address, city, state, zip, latitude, longitude),
    };
  }
}
