/*
 * Builds and opens the menu of a task, and carries out the deletion that it offers. The task's
 * lead is looked up in the client to find the project, whose stage and invoices decide on the
 * entries. Most entries come from `TaskMenuEntries`, which gets the same subject for all of them.
 * After a deletion, the task is taken out of both the profile on screen and the cached client.
 */
import { inject, Service, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { listWhile } from '../../../core/list-while';
import { areIdsEqual } from '../../../core/records';
import { questionAbout } from '../../../core/text';
import type { MenuItem } from '../../../core/ui/menu-actions';
import { TaskService } from '../../../estimatorhome/task/task.service';
import { only, stageOf, TaskMenuEntries } from '../../../estimatorhome/task-menu-entries.service';
import { ClientDetailsCache } from '../../../offline/cache/client-details-cache.service';
import { ConfigService } from '../../../company/config.service';
import type { ClientModel } from '../../../company/models/client.model';
import type { TaskModel } from '../../../company/models/task.model';
import { ClientProfileService } from '../client-profile.service';

/** The menu of a task in a client's profile, with entries for the project that it belongs to. */
@Service()
export class TaskMenuService {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly cache = inject(ClientDetailsCache);
  private readonly entries = inject(TaskMenuEntries);
  private readonly profile = inject(ClientProfileService);
  private readonly router = inject(Router);
  private readonly tasks = inject(TaskService);
  private readonly translate = inject(TranslateService);

  /** Ids of the tasks that are being deleted. */
  readonly deleting = signal<readonly number[]>([]);

  showMenu(client: ClientModel, task: TaskModel): void {
    this.config.openMenu(this.entriesOf(client, task), ...this.namesOf(task));
  }

  private entriesOf(client: ClientModel, task: TaskModel): MenuItem[] {
    const { _id, leadId, estimateId, address, city, state, zip, latitude, longitude } = task;
    // A task may have no matching lead in this client. Then `project` is undefined and the stage
    // counts as "lead".
    const lead = client.leads?.find(({ _id }) => areIdsEqual(_id, leadId));
    const { estimate } = lead ?? {};
    const { workorder, invoices = [] } = estimate ?? {};
    const project = lead && { client, lead, estimate, workorder, invoices };
    const stage = project ? stageOf(project) : 'lead';
    // Entries can call `refresh` to load the profile again after they have changed something.
    const subject = { task, project, refresh: () => this.profile.load() };
    // Read once while the menu is built, so an open menu keeps its entries when the connection
    // comes or goes.
    const isOffline = !this.config.online();
    const { entries } = this;

    // The order here is the order in the menu. The arguments of `only` are evaluated even if its
    // condition is false, so building an entry must not have effects of its own. Invoices add
    // their entries at the end, grouped by kind: two invoices give two to open, two to change the
    // status and two for the PDF. At the stage "invoice" the general status entry is left out, and
    // the ones per invoice remain.
    return [
      entries.profile(subject, 'lead'),
      ...only(estimateId && stage === 'estimate', entries.profile(subject, 'estimate')),
      ...only(estimateId && stage === 'workorder', entries.profile(subject, 'workorder')),
      ...only(leadId && !estimateId, entries.addEstimate(subject)),
      ...only(stage !== 'invoice', entries.changeStatus(subject)),
      {
        name: 'ride',
        hidden: !address,
        click: () => this.config.contactAddress(address, city, state, zip, latitude, longitude),
      },
      ...only(!isOffline && task.clientId && estimateId, entries.write('sendEmail', subject)),
      ...only(!isOffline, entries.write('sendReminder', subject)),
      {
        name: 'edit',
        click: () => this.router.navigateByUrl(`/estimator/task/edit/${_id}`),
      },
      { name: 'delete', click: () => this.delete(client._id, task) },
      ...invoices.map((invoice) => entries.profile(subject, 'invoice', invoice)),
      ...invoices.map((invoice) => entries.changeStatus(subject, invoice)),
      ...invoices.map((invoice) => entries.pdf(subject, invoice)),
    ];
  }

  private namesOf({ _id, category }: TaskModel): string[] {
    // An unknown category gives an empty name, so the number of the task is what identifies it in
    // the menu's title and in the question.
    const { name = '' } = this.config.taskCategories().find(({ id }) => id === category) ?? {};
    return [name, `#${_id}`];
  }

  /** Deletes a task after asking the user. If that fails the task stays, and the user has been told why. */
  private async delete(clientId: number, task: TaskModel): Promise<void> {
    const { _id } = task;
    this.alert.destroy();
    const question = questionAbout(this.translate.instant('a.deleteTask'), ...this.namesOf(task));
    // Nothing has been changed up to here, so a refusal needs no undoing.
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return;
    // The id is handed over with `deleting`, through which screens can tell that this task is on
    // its way out.
    const outcome = await listWhile(this.deleting, _id, () => this.tasks.delete(task));
    if (outcome === 'failed') return;
    // Returns a new client instead of changing the given one, so it can be applied to two separate
    // copies. A client without a task list stays without one.
    const without = (client: ClientModel): ClientModel => ({
      ...client,
      tasks: client.tasks?.filter((task) => !areIdsEqual(task._id, _id)),
    });
    // The screen is updated first and doesn't wait for the cache to be written.
    this.profile.update(without);
    await this.cache.change(clientId, without);
  }
}
