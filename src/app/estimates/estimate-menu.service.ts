/*
 * Builds the menu of an estimate and carries out its entries. `estimateMenu()` joins client, lead
 * and estimate into a project, `entriesOf()` makes the list from it, and `ConfigService` opens the
 * result. Entries that aren't peculiar to estimates come from `ProjectMenuEntries`. An entry that
 * doesn't apply usually stays in the list with `hidden` set. Deletion is the one longer path: it
 * updates the leads and the project only after `EstimateService` has confirmed it.
 */
import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { MenuProject, ProjectMenuEntries } from '../clients/projects/project-menu-entries.service';
import { ProjectService } from '../clients/projects/project.service';
import { ModalService } from '../core/modal/modal.service';
import { areIdsEqual } from '../core/records';
import { EntryOptions, MenuEntry, MenuOptions, withOptions } from '../core/ui/menu-options';
import { LeadService } from '../leads/lead.service';
import { CLIENT_TEMPLATES } from '../messaging/mail';
import { ConfigService } from '../company/config.service';
import type { ClientModel } from '../company/models/client.model';
import type { EstimateModel } from '../company/models/estimate.model';
import type { LeadModel } from '../company/models/lead.model';
import type { NoteModel } from '../company/models/note.model';
import { EstimateService } from './estimate.service';

/**
 * Callers address entries by these names in their options, so a renamed entry has to be renamed
 * there as well.
 */
type Entry =
  | 'estimateProfile'
  | 'clientProfile'
  | 'edit'
  | 'signEstimate'
  | 'copy'
  | 'call'
  | 'changeStatus'
  | 'sendEmail'
  | 'addPayment'
  | 'estimatePDF'
  | 'ride'
  | 'estimatePortal'
  | 'delete'
  | 'communicationNotes';

export type EstimateMenuOptions = MenuOptions<Entry> & {
  /** Options of the entry "communicationNotes", which is there only when they have `hidden`. */
  communicationNotes?: EntryOptions & {
    clickParam_notes?: NoteModel[];
    clickParam_onNoteCreated?: () => unknown;
  };
};

const EDITOR = '/estimator/estimate/create';

/** The menu of a saved estimate, with all that can be done with it. */
@Service()
export class EstimateMenuService {
  private readonly config = inject(ConfigService);
  private readonly entries = inject(ProjectMenuEntries);
  private readonly estimates = inject(EstimateService);
  private readonly leads = inject(LeadService);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);

  /** Opens the estimate in its project, or on a screen of its own without network. */
  openEstimate({ _id, lead }: EstimateModel): Promise<void> {
    return this.projects.openProfile('estimate', lead?._id, _id);
  }

  estimateMenu(
    client: ClientModel | undefined,
    lead: LeadModel | undefined,
    estimate: EstimateModel,
    options: EstimateMenuOptions = {},
  ): void {
    const project = { client, lead, estimate, options };
    // The options are used twice: inside the project, which the actions hand on to
    // `ProjectMenuEntries`, and here for the finished entries.
    const items = withOptions(this.entriesOf(project, estimate), options);
    this.config.openMenu(items, client?.name, estimate.no);
  }

  private entriesOf(
    project: MenuProject & { options: EstimateMenuOptions },
    estimate: EstimateModel,
  ): MenuEntry<Entry>[] {
    // Everything below is read once, when the menu is opened. A network or permission change
    // afterwards doesn't alter the entries already shown.
    const { client, lead, options } = project;
    const { _id, statusId, reasonStatusId, calculation, dateCreated, portalUrl } = estimate;
    const { declined, confirmed } = this.config.estimateStatus(statusId);
    // Asked for this estimate's id, so the answer may depend on the record and not just on the
    // network.
    const isOffline = !this.entries.canAsk(_id);
    const mayChange = !!this.config.permissions().isADPC;
    const isLocked = this.config.financialLocked(dateCreated);
    const notes = options.communicationNotes;

    return [
      {
        name: 'estimateProfile',
        hidden: !lead,
        // `openEstimate()` takes the lead's id from the record, so the lead given by the caller is
        // put in; the estimate's own may be absent.
        click: () => this.openEstimate({ ...estimate, lead }),
      },
      { ...this.entries.clientProfile(project), ...(isOffline && { hidden: true }) },
      { name: 'edit', click: () => this.edit(project) },
      {
        name: 'signEstimate',
        hidden: declined || confirmed,
        // Offered only while the estimate is neither declined nor confirmed.
        click: () => this.estimates.navigateToSign(_id),
      },
      this.entries.copy(project, 'estimate'),
      this.entries.call(project),
      this.entries.changeStatus(
        project,
        {
          type: 'estimate',
          entityId: _id,
          statusId,
          reasonId: reasonStatusId,
          total: calculation?.total,
        },
        estimate,
      ),
      this.entries.sendEmail(project, CLIENT_TEMPLATES.estimate),
      this.entries.addPayment(project, _id, calculation?.totalDue),
      {
        name: 'estimatePDF',
        hidden: isOffline || !lead || !client,
        // The `!` are justified by `hidden`, which is set if the lead or the client is absent.
        click: () => this.estimates.showPdf({ leadId: lead!._id, clientId: client!._id }),
      },
      this.entries.ride(project),
      {
        name: 'estimatePortal',
        hidden: !portalUrl,
        // `portalUrl` is present here, because the entry is hidden without it.
        click: () =>
          this.config.contactLink(portalUrl!, this.translate.instant('e.estimatePortalPage')),
      },
      {
        name: 'communicationNotes',
        hidden: notes?.hidden === undefined,
        click: () =>
          this.modal.open({
            component: 'communicationNotes',
            leadId: lead?._id,
            clientId: client?._id,
            notes: notes?.clickParam_notes,
            onNoteCreated: notes?.clickParam_onNoteCreated,
          }),
      },
      {
        name: 'delete',
        hidden: isOffline || !lead || !mayChange || isLocked,
        // Deleting takes four things: a server that can be asked, a lead, the `isADPC` permission
        // and a date outside the locked financial period.
        click: () => this.delete(project, _id),
      },
    ];
  }

  private edit({ client, lead, estimate }: MenuProject): void {
    // Whatever estimate is still open is closed before the editor is told to load this one.
    this.estimates.close();
    // The router leaves undefined query parameters out of the address, so an estimate without a
    // client or lead simply lacks that id.
    const ids = { client_id: client?._id, lead_id: lead?._id, estimate_id: estimate?._id };
    void this.router.navigate([EDITOR], { queryParams: { type: 'estimate', ...ids } });
  }

  /**
   * The order matters: the server's consent first, then the list of leads, then the project, and
   * the screens last.
   */
  private async delete(project: MenuProject, id: number): Promise<void> {
    const { lead, estimate } = project;
    if (!lead) return;
    // What the user had in view when choosing to delete. It is taken before the first `await`, as
    // the record may change during the wait.
    const seen = estimate && { statusId: estimate.statusId, total: estimate.calculation?.total };
    // If nothing was deleted, the lead's id and the project's data stay as they are, and the
    // caller's refresh isn't triggered from here.
    if (!(await this.estimates.delete(id, lead._id, seen))) return this.entries.loadOpen(lead);
    // A lead may be listed under its own id or under its temporary one, so an id is kept only if
    // it equals neither. For lead 20001, [20001, 20002] becomes [20002].
    const isOther = (one: number) =>
      ![lead?._id, lead?.tmp_lead_id].some((own) => areIdsEqual(own, one));
    this.leads.estimatedLeadsIds.update((ids) => ids.filter(isOther));
    // The work order, invoices and payments are cleared along with the estimate; the project's
    // other members are kept by the spread.
    await this.entries.drop(project, (all) => ({
      ...all,
      estimate: undefined,
      workorder: undefined,
      invoices: [],
      payments: [],
    }));
    // Comes after the awaited `drop()`, so that a screen reading the project again no longer finds
    // the estimate there.
    await this.entries.showChange(project);
  }
}
