/*
 * Puts together the menu for a task's details from the entries of TaskMenuEntries and opens it
 * through ConfigService. The choice depends on the stage of the project, on whether the task is
 * done and has an estimate, and on the network. Entries are held back in two ways: `only` leaves
 * them out of the list here, while others stay in it with a `hidden` flag that they set by their
 * own rules.
 */
import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import type { MenuItem } from '../../core/ui/menu-actions';
import { ConfigService } from '../../company/config.service';
import { only, stageOf, TaskMenuEntries, type TaskSubject } from '../task-menu-entries.service';

/** The menu in the details of a task. */
@Service()
export class TaskDetailsMenu {
  private readonly config = inject(ConfigService);
  private readonly entries = inject(TaskMenuEntries);
  private readonly router = inject(Router);

  /** Opens the menu. Without a project, it has the entries of a task without a lead. */
  open(subject: TaskSubject, isDeclined: boolean, remove: () => unknown): void {
    const items = this.entriesOf(subject, isDeclined, remove);
    this.config.openMenu(items, subject.project?.client?.name, `#${subject.task._id}`);
  }

  private entriesOf(subject: TaskSubject, isDeclined: boolean, remove: () => unknown): MenuItem[] {
    const { entries } = this;
    const { task, project } = subject;
    const { _id, clientId, estimateId, address, city, state, zip, latitude, longitude } = task;
    // Stays undefined without a project, so every condition below that needs a stage fails.
    const stage = project && stageOf(project);
    // Empty before the invoice stage, so the three maps below add nothing. Two invoices give six
    // entries, grouped by action and not by invoice.
    const invoices = stage === 'invoice' ? project!.invoices : [];
    const isOnline = this.config.online();
    const isDone = task.status === 'done';
    const hasDoneEstimate = isDone && !!estimateId;

    // The arguments of `only` are evaluated even if its condition is false. The methods of
    // `entries` must therefore cope with a subject that has no project, and must not act before
    // the click.
    return [
      entries.clientProfile(subject),
      ...invoices.map((invoice) => entries.profile(subject, 'invoice', invoice)),
      ...invoices.map((invoice) => entries.changeStatus(subject, invoice)),
      ...invoices.map((invoice) => entries.pdf(subject, invoice)),
      ...only(stage === 'lead', entries.profile(subject, 'lead')),
      ...only(stage && !estimateId && !isDone, entries.addEstimate(subject)),
      ...only(stage && stage !== 'invoice', entries.changeStatus(subject)),
      ...only(hasDoneEstimate && stage === 'estimate', entries.profile(subject, 'estimate')),
      ...only(hasDoneEstimate && stage === 'workorder', entries.profile(subject, 'workorder')),
      ...only(task.category, {
        name: 'ride',
        click: () => this.config.contactAddress(address, city, state, zip, latitude, longitude),
      }),
      entries.call(subject),
      ...only(hasDoneEstimate && stage === 'estimate' && !isDeclined, {
        name: 'signEstimate',
        hidden: !entries.opensSales(),
        click: () => this.router.navigateByUrl(`/estimator/estimate/sign/${estimateId}`),
      }),
      ...only(isOnline && clientId && estimateId, entries.write('sendEmail', subject)),
      ...only(isOnline, entries.write('sendReminder', subject)),
      // for a work order, too, this is the estimate's
      ...only(hasDoneEstimate && stage && stage !== 'invoice', entries.pdf({ task })),
      { name: 'edit', click: () => this.edit(_id) },
      { name: 'delete', click: remove },
    ];
  }

  edit(id: number): void {
    const state = { isAfterTask: true }; // the form leads back here, and not to the details a second time
    void this.router.navigateByUrl(`/estimator/task/edit/${id}`, { state });
  }
}
