/*
 * Puts together the menu of one work order and opens it. The client, lead, estimate and options
 * travel as one project object, from which come both the entries built here and those shared with
 * other project menus. Which entries are hidden is worked out once, while the list is built, so a
 * menu that is already open keeps the state it was built with. The clicks hand over to the
 * work-order service, the dialogs or the router. Deleting also takes the work order out of the
 * project and then shows the change.
 */
import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { ProjectDialogsService } from '../clients/projects/project-dialogs.service';
import { MenuProject, ProjectMenuEntries } from '../clients/projects/project-menu-entries.service';
import { areIdsEqual } from '../core/records';
import { MenuEntry, MenuOptions, withOptions } from '../core/ui/menu-options';
import { isOpenLine } from '../estimates/lines/line-states';
import { ConfigService } from '../company/config.service';
import type { ClientModel } from '../company/models/client.model';
import type { EstimateModel } from '../company/models/estimate.model';
import type { LeadModel } from '../company/models/lead.model';
import type { WorkorderModel } from '../company/models/workorder.model';
import { WorkorderService } from './workorder.service';

type Entry =
  | 'workorderProfile'
  | 'clientProfile'
  | 'createPartialInvoice'
  | 'copy'
  | 'call'
  | 'changeStatus'
  | 'addPayment'
  | 'workorderPDF'
  | 'ride'
  | 'editNotes'
  | 'scheduleWorkorder'
  | 'delete';

export type WorkorderMenuOptions = MenuOptions<Entry>;

const SCHEDULE = '/estimator/schedule';

/** The menu of a work order. */
@Service()
export class WorkorderMenuService {
  private readonly config = inject(ConfigService);
  private readonly dialogs = inject(ProjectDialogsService);
  private readonly entries = inject(ProjectMenuEntries);
  private readonly router = inject(Router);
  private readonly workorders = inject(WorkorderService);

  workorderMenu(
    client: ClientModel | undefined,
    lead: LeadModel | undefined,
    estimate: EstimateModel | undefined,
    workorder: WorkorderModel,
    options: WorkorderMenuOptions = {},
  ): void {
    const project = { client, lead, estimate, options };
    const items = withOptions(this.entriesOf(project, workorder), options);
    this.config.openMenu(items, client?.name, workorder.no);
  }

  private entriesOf(project: MenuProject, workorder: WorkorderModel): MenuEntry<Entry>[] {
    const { lead, estimate } = project;
    const { _id, no, statusId, dateCreated } = workorder;
    // Asked for this very id; it hides the entries for the partial invoice, the PDF, the schedule
    // and deletion.
    const isOffline = !this.entries.canAsk(_id);
    // A work order without a creation date counts as not locked. Only the delete entry depends on
    // this.
    const isLocked = !!dateCreated && this.config.financialLocked(dateCreated);
    // Without an estimate the list is empty, so `some` gives false below and both the partial
    // invoice and the schedule stay hidden.
    const { items = [] } = estimate ?? {};

    return [
      {
        name: 'workorderProfile',
        hidden: !lead,
        // The assertion on `lead` holds because the entry is hidden without one; keep the two
        // together.
        click: () => this.workorders.navigateToProfile(_id, lead!._id),
      },
      this.entries.clientProfile(project),
      {
        name: 'createPartialInvoice',
        hidden: isOffline || !lead || !items.some(isOpenLine),
        // An open line can only come from an estimate, so the condition above also covers
        // `estimate!`, as `!lead` covers `lead!`.
        click: () =>
          this.dialogs.openCreatePartialInvoiceModal({
            estimate: estimate!,
            leadId: lead!._id,
            workorderId: _id,
          }),
      },
      this.entries.copy(project, 'workorder'),
      this.entries.call(project),
      this.entries.changeStatus(project, { type: 'workorder', entityId: _id, statusId }, workorder),
      this.entries.addPayment(project, estimate?._id, estimate?.calculation?.totalDue),
      {
        name: 'workorderPDF',
        hidden: isOffline,
        // Needs no lead, unlike the profile, the partial invoice and deletion.
        click: () => this.workorders.showPdf(_id),
      },
      this.entries.ride(project),
      this.entries.editNotes(project, _id),
      {
        name: 'scheduleWorkorder',
        hidden: isOffline || !items.some(({ invoiceId }) => !invoiceId),
        // Offered while at least one line has no invoice: lines with invoice ids 5 and none show
        // it, lines with 5 and 6 hide it.
        click: () => this.openSchedule({ _id, no }),
      },
      {
        name: 'delete',
        hidden: isOffline || !lead || !this.config.permissions().isADPC || isLocked,
        click: () => this.delete(project, workorder),
      },
    ];
  }

  /** Opens the schedule, to choose a crew and a time for the work order. */
  openSchedule({ _id: id, no }: Pick<WorkorderModel, '_id' | 'no'>): Promise<boolean> {
    // The promise gives false if the router doesn't complete the navigation.
    return this.router.navigate([SCHEDULE], { queryParams: { id, no } });
  }

  private async delete(project: MenuProject, { _id: id, statusId }: WorkorderModel): Promise<void> {
    const { lead } = project;
    if (!lead) return;
    // The status goes along as what the user has seen of the work order. Anything but a completed
    // deletion ends here: the open project is loaded again and nothing is dropped from it.
    if (!(await this.workorders.delete(id, lead._id, { statusId })))
      return this.entries.loadOpen(lead);
    // The work order is removed only where its id still matches; a project that holds another one
    // by now is returned as it is.
    await this.entries.drop(project, (all) =>
      areIdsEqual(all.workorder?._id, id) ? { ...all, workorder: undefined } : all,
    );
    // Comes after the awaited drop, so that the work order is already gone when the change is
    // shown.
    await this.entries.showChange(project);
  }
}
