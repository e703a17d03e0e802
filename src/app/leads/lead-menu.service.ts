/*
 * Builds the menu of a lead, hides what the network, the permissions or the lead's state rule out,
 * and carries out the chosen entry. `leadMenu` takes the entries, lays the caller's options over
 * them and hands the result to the config service. A click then navigates, opens a dialog or
 * deletes the lead; changes made in dialogs are reported through the shared `changed` callback,
 * and a deletion refreshes the caller itself. `wanted` links the menu with `whenThere`, so that a
 * late answer can't open a form that is no longer asked for.
 */
import { inject, Service } from '@angular/core';
import { Params, Router } from '@angular/router';
import { ClientSheetService } from '../clients/client-card/client-sheet.service';
import { ClientDetailsService } from '../clients/client-details.service';
import { ClientService } from '../clients/client.service';
import { injectLazy } from '../core/inject-lazy';
import { ModalService } from '../core/modal/modal.service';
import { isTemporaryId } from '../core/records';
import { EntryOptions, MenuEntry, MenuOptions, withOptions } from '../core/ui/menu-options';
import { ConfigService } from '../company/config.service';
import type { LeadModel } from '../company/models/lead.model';
import { NOT_ASSIGNED } from '../signin/user.model';
import type { LeadFormRecord } from './lead-form.model';
import { LeadService } from './lead.service';

type Entry =
  | 'leadProfile'
  | 'clientProfile'
  | 'edit'
  | 'addEstimate'
  | 'addTask'
  | 'changeAssignee'
  | 'changeStatus'
  | 'call'
  | 'sendEmail'
  | 'ride'
  | 'delete';

export type LeadMenuOptions = MenuOptions<Entry> & {
  /** Options of the entry "edit". Any others are inputs for the lead's form, and replace its usual ones. */
  edit?: EntryOptions & Record<string, unknown>;
  /**
   * With `navigateToClientProfile` a deletion ends at the client's profile. Without it the user is
   * moved, to the list, only if the deleted lead's project is open.
   */
  delete?: EntryOptions & { navigateToClientProfile?: boolean };
};

const PROJECT = '/estimator/client/project/lead';
const LIST = '/estimator/lead/list';
const NEW_TASK = '/estimator/task/create';

/** The menu of a lead, and the ways to its screen. */
@Service()
export class LeadMenuService {
  private readonly clientProfiles = inject(ClientDetailsService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  /**
   * Fields made with `injectLazy` are functions: call and await them to get the service. The
   * dynamic import keeps that code from loading with the menu.
   */
  private readonly estimates = injectLazy(
    async () => (await import('../estimates/estimate.service')).EstimateService,
  );
  private readonly projects = injectLazy(
    async () => (await import('../clients/projects/project.service')).ProjectService,
  );
  private readonly menuEntries = injectLazy(
    async () =>
      (await import('../clients/projects/project-menu-entries.service')).ProjectMenuEntries,
  );
  private readonly stages = injectLazy(
    async () => (await import('../clients/projects/project-stages.service')).ProjectStagesService,
  );
  private readonly planned = injectLazy(
    async () => (await import('../clients/planned-visits.service')).PlannedVisits,
  );
  private readonly moves = injectLazy(
    async () => (await import('../clients/moved-projects.service')).MovedProjects,
  );
  private readonly leads = inject(LeadService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly sheet = inject(ClientSheetService);

  /** The request for the lead that the user wants to edit; the answer to an earlier one is dropped. */
  private wanted?: object;

  /** Opens a lead's project. */
  async openLead(id: number | string): Promise<void> {
    return (await this.projects()).openProfile('lead', id);
  }

  /** Opens a new lead, or the list while the lead is queued. "Back" doesn't lead to the form of a saved one. */
  openNewLead(id: number): Promise<boolean> {
    const isSaved = !isTemporaryId(id);
    return this.router.navigateByUrl(isSaved ? `${PROJECT}/${id}` : LIST, { replaceUrl: isSaved });
  }

  /**
   * The options are used twice: `entries` passes them to the actions that need more than a click,
   * such as the form's inputs, and `withOptions` applies them to the finished entries.
   */
  leadMenu(lead: LeadModel, options: LeadMenuOptions = {}): void {
    // Opening a menu drops an edit that still waits for its client, so its form doesn't appear
    // over the new menu.
    this.wanted = undefined;
    const items = withOptions(this.entries(lead, options), options);
    this.config.openMenu(items, lead.client?.name, lead.no);
  }

  /**
   * Network, permissions and the lead are read once, when the menu opens; the `hidden` values
   * don't follow later changes. The order of the array is the order of the menu.
   */
  private entries(lead: LeadModel, options: LeadMenuOptions): MenuEntry<Entry>[] {
    const { _id, client, status, dateCreated } = lead;
    // Stays empty if neither the lead nor its client has an id, which hides the client's profile
    // and the new estimate.
    const clientId = lead.clientId || client?._id;
    const { phone, email } = client?.primaryContact ?? {};
    const isOffline = !this.config.online();
    // The flags are tested for truth, so 0 and a missing one both refuse. A change of assignee
    // needs both, a deletion only `mayChange`.
    const { isADPC: mayChange, CHNGESTS: mayAssign } = this.config.permissions();
    const isEstimated = this.leads.isEstimated(lead);
    const go = (path: string, queryParams?: Params) =>
      void this.router.navigate([path], { queryParams });
    const addEstimate = async () =>
      (await this.estimates()).navigateToEstimateCreating(_id, Number(clientId));
    const changed = async () => (await this.menuEntries()).showChange({ lead, options });

    return [
      { name: 'leadProfile', click: () => this.openLead(_id) },
      {
        name: 'clientProfile',
        hidden: !clientId,
        click: () => this.clientProfiles.navigateToProfile(clientId),
      },
      { name: 'edit', click: () => this.edit(lead, options.edit, changed) },
      {
        name: 'addEstimate',
        hidden: isEstimated || !clientId,
        click: addEstimate,
      },
      {
        name: 'addTask',
        hidden: isOffline,
        click: () => go(NEW_TASK, { client_id: clientId, lead_id: _id }),
      },
      {
        name: 'changeAssignee',
        hidden:
          isOffline ||
          !mayChange ||
          !mayAssign ||
          isEstimated ||
          status?.lead_status_name === 'Estimated',
        click: () => this.changeAssignee(lead, changed),
      },
      {
        name: 'changeStatus',
        hidden: isOffline || isEstimated,
        click: () => this.changeStatus(lead, changed),
      },
      { name: 'call', hidden: !phone, click: () => this.sheet.call(phone!, { clientId }) },
      {
        name: 'sendEmail',
        hidden: !email || isOffline,
        // `email!` relies on `hidden` above, which leaves the entry out when the primary contact
        // has no email.
        click: () => this.sheet.write(email!, { clientId }),
      },
      {
        name: 'ride',
        hidden: isOffline,
        click: () => this.sheet.ride(lead, { clientId, leadId: _id }),
      },
      {
        name: 'delete',
        hidden:
          isOffline || !mayChange || (!!dateCreated && this.config.financialLocked(dateCreated)),
        // The financial lock is checked only if the lead has a creation date; a lead without one
        // isn't held back by a closed period.
        click: () => this.delete(lead, options),
      },
    ];
  }

  /**
   * Takes the menu's own `hidden` and `click` out of the options; what remains are inputs for the
   * form. They are spread last into the dialog, so a given `title`, for example, replaces the
   * usual one.
   */
  private async edit(
    lead: LeadModel,
    { hidden: _, click: __, ...inputs }: NonNullable<LeadMenuOptions['edit']> = {},
    changed: () => unknown,
  ): Promise<void> {
    const open = (edited: LeadModel) =>
      this.modal.show({
        component: 'coreLeadCreate',
        isEditing: true,
        title: 'e.editLead',
        view: 'modal',
        hideClient: true,
        submitButtonTitle: 'c.apply',
        lead: edited,
        onSubmit: async (
          record: LeadFormRecord,
          seen: LeadFormRecord | undefined,
          isWanted: () => boolean,
        ) => {
          // Returning false keeps the form open. Any other result counts as saved: `changed` runs
          // first, and the two follow-ups aren't awaited, so the form needn't wait for them to
          // close.
          if ((await this.leads.update(record, seen, true, isWanted)) === 'failed') return false;
          changed();
          void this.askForClient(record, seen, lead.clientId || lead.client?._id);
          void this.tellVisits(record, seen);
          return true;
        },
        ...inputs,
      });
    // The form needs the client's contacts only when the lead has none of its own; a lead without
    // `clientId` has no client to fetch.
    if (lead.projectContact || !lead.clientId) return void open(lead);
    // The contacts are set on a shallow copy, so members assigned there don't alter the lead that
    // the screen shows. If no client is found, the form opens with the lead as it is.
    await this.whenThere(this.clients.fetch(lead.clientId), (client) =>
      open(client ? this.leads.setLeadContactsForEditor({ ...lead }, client) : lead),
    );
  }

  private async askForClient(
    record: LeadFormRecord,
    seen: LeadFormRecord | undefined,
    clientId?: number | null,
  ): Promise<void> {
    // The address before the edit is in `addressInfo` if the form kept it apart, or else in the
    // record itself. Without a former record or a client nothing is asked.
    const former = seen?.addressInfo ?? seen;
    if (clientId && former) await (await this.moves()).followLead(record, former, clientId);
  }

  /** Names the visits that stay with the former estimator, if the user has chosen another in the form. */
  private async tellVisits(record: LeadFormRecord, seen?: LeadFormRecord): Promise<void> {
    // Turns 0, null and undefined into `NOT_ASSIGNED`, so that different ways to say nobody don't
    // count as a change. From 0 to 3 gives `tellLeft(id, 3)`; from 0 to `NOT_ASSIGNED` gives no
    // call.
    const [now, before] = [record, seen].map((one) => one?.estimatorId || NOT_ASSIGNED);
    if (seen && now !== before) await (await this.planned()).tellLeft(record._id!, now);
  }

  private changeAssignee({ _id, estimator, estimate }: LeadModel, changed: () => unknown): void {
    // Once the lead has an estimate, the dialog works on the estimate and its estimator instead of
    // the lead's. The dialog takes a list, which holds undefined when nobody is assigned.
    this.modal.show({
      component: 'changeEstimator',
      class: '_popup',
      type: estimate?._id ? 'estimate' : 'lead',
      entityId: estimate?._id || _id,
      estimatorId: [(estimate?._id ? estimate : { estimator }).estimator?._id],
      onEstimatorChange: changed,
    });
  }

  private changeStatus(lead: LeadModel, changed: () => unknown): void {
    // A refused change also runs `changed`, just as an accepted one does.
    this.modal.show({
      component: 'changeStatus',
      class: '_popup',
      type: 'lead',
      entityId: lead._id,
      leadId: lead._id,
      statusId: lead.statusId,
      reasonId: lead.reasonStatusId,
      onStatusChanged: changed,
      onRefused: changed,
      // a lead becomes estimated by its estimate
      onChangeToEstimatedStatus: async () => (await this.stages()).createEstimate(lead),
    });
  }

  private async delete(lead: LeadModel, options: LeadMenuOptions): Promise<void> {
    const [entries, planned] = await Promise.all([this.menuEntries(), this.planned()]);
    // The visits are collected before the deletion, while the lead still exists, and cancelled
    // only after it has succeeded.
    const visits = planned.of(lead._id);
    const { _id, statusId, description } = lead;
    // What the user saw of the lead goes along with the deletion. A lead whose `statusId` is 0 or
    // missing has no status to compare, so nothing is passed.
    const seen = statusId ? { statusId, description } : undefined;
    // If the deletion doesn't go through, the visits stay, no navigation happens and the caller
    // isn't refreshed.
    if (!(await this.leads.delete(_id, undefined, seen))) return entries.loadOpen(lead);
    void planned.cancel(visits);
    await entries.forget(lead);
    const leaves = options.delete?.navigateToClientProfile;
    // its project is no step to go back to
    const replaceUrl = entries.isOpen(lead);
    // If the lead's project isn't open and no profile is asked for, the user stays where they are.
    // `refresh` runs last in each of these cases.
    if (leaves) {
      const profile = `/estimator/client/profile/${lead.clientId || lead.client?._id}`;
      await this.router.navigate([profile], { queryParams: { tab: 2 }, replaceUrl });
    } else if (replaceUrl) await this.router.navigateByUrl(LIST, { replaceUrl });
    options.refresh?.refresh();
  }

  /** Goes on with an answer, unless the user has left the screen or asked for something else meanwhile. */
  private async whenThere<T>(answer: Promise<T>, then: (found: T) => unknown): Promise<void> {
    const { url } = this.router;
    // The promise itself serves as the mark of the request: a later call puts its own here, and
    // `leadMenu` clears it.
    this.wanted = answer;
    // `addSpinner()` runs at once, and the function it returns runs when the answer settles, on
    // failure too. A failed answer then rejects this method, and `then` isn't called.
    const found = await answer.finally(this.config.addSpinner());
    if (this.wanted === answer && this.router.url === url) then(found);
  }
}
