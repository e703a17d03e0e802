/*
 * Builds the entries that several record menus share, and brings the open project, the caches and
 * the list up to date after what an entry did. An entry settles `hidden` when it is built, so a
 * menu has to be built anew to follow the network or a changed record, while `click` runs later
 * with the project it was given. Dialogs report back through callbacks that mostly end in
 * `showChange`. Deletions go through `drop` or `forget`, which edit the cached copies as well.
 */
import { inject, Service } from '@angular/core';
import { ModalService } from '../../core/modal/modal.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import type { MenuEntry, MenuOptions } from '../../core/ui/menu-options';
import { ClientDetailsCache } from '../../offline/cache/client-details-cache.service';
import { ProjectCache, CachedProject } from '../../offline/cache/project-cache.service';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { LeadModel } from '../../company/models/lead.model';
import { ClientSheetService } from '../client-card/client-sheet.service';
import { shownContact } from '../client-card/shown-contact';
import { ClientDetailsService } from '../client-details.service';
import { ClientService } from '../client.service';
import { PaymentOptions, ProjectDialogsService, StatusChange } from './project-dialogs.service';
import type { ProjectStage } from './project.model';
import { ProjectService } from './project.service';
import { mayChangeStatus, type StatusBearer } from './status/may-change-status';

/** The project of the record that a menu is for, and the caller's options for the menu. */
export interface MenuProject {
  /**
   * Without it, the entries for the profile, copying and e-mail are hidden.
   */
  client?: ClientModel;
  /**
   * Its `_id` tells whether the project is the open one. Without it `drop` does nothing.
   */
  lead?: LeadModel;
  estimate?: EstimateModel;
  options: MenuOptions<never>;
}

/** The menu entries that estimates, work orders and invoices have in common. */
@Service()
export class ProjectMenuEntries {
  private readonly clientProfiles = inject(ClientDetailsService);
  private readonly clientCache = inject(ClientDetailsCache);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly cache = inject(ProjectCache);
  private readonly dialogs = inject(ProjectDialogsService);
  private readonly modal = inject(ModalService);
  private readonly projects = inject(ProjectService);
  private readonly sheet = inject(ClientSheetService);

  /** Shows a change in its project, if that is open, and in the list that the menu was opened from. */
  async showChange({ lead, options }: MenuProject): Promise<void> {
    this.clients.forgetDetails();
    // Awaited, so the list is refreshed after the project has loaded, and not at all if the load
    // throws.
    await this.loadOpen(lead);
    options.refresh?.refresh();
  }

  /** Loads the lead's project anew if it is open, also after a failed deletion: the server may know more by then. */
  async loadOpen(lead?: LeadModel): Promise<void> {
    if (this.isOpen(lead)) await this.projects.load();
  }

  /** Removes deleted records from the project, on the screen and in the caches. */
  async drop(
    { client, lead }: MenuProject,
    without: <P extends CachedProject>(project: P) => P,
  ): Promise<void> {
    if (!lead) return;
    // An open project is changed through its service, any other one directly in its cached copy.
    if (this.isOpen(lead)) this.projects.update(without);
    else await this.cache.change(lead._id, without);
    // The client's copy nests the records: the estimate in the lead, the work order and invoices
    // in the estimate. They are lifted into the shape of a project for `without` and then put
    // back. If `without` takes the estimate away, its work order and invoices go with it. The
    // lead's own fields stay as they were, since `left.lead` isn't read.
    await this.changeClient({ client, lead }, (own) => {
      const { workorder, invoices } = own.estimate ?? {};
      const left = without({ lead: own, estimate: own.estimate, workorder, invoices });
      const { estimate } = left;
      return {
        ...own,
        estimate: estimate && {
          ...estimate,
          workorder: left.workorder,
          invoices: left.invoices,
        },
      };
    });
  }

  /** Removes a project whose lead was deleted from the caches. */
  async forget(lead: LeadModel): Promise<void> {
    this.clients.forgetDetails();
    await this.cache.remove(lead._id);
    // The empty array makes `flatMap` drop the lead from the client's list.
    await this.changeClient({ client: lead.client, lead }, () => []);
  }

  private changeClient(
    { client, lead }: Pick<MenuProject, 'client' | 'lead'>,
    changed: (lead: LeadModel) => LeadModel | [],
  ): Promise<void> {
    const isIt = ({ _id }: LeadModel) => areIdsEqual(_id, lead?._id);
    // The lead's own `clientId` goes before the client's `_id`. Other leads pass through
    // unchanged, and a copy without `leads` stays without them.
    return this.clientCache.change(lead?.clientId || client?._id || 0, (copy) => ({
      ...copy,
      leads: copy.leads?.flatMap((own) => (isIt(own) ? changed(own) : own)),
    }));
  }

  isOpen(lead?: LeadModel): boolean {
    return areIdsEqual(this.projects.projectId(), lead?._id);
  }

  /** Whether the server can be asked about a record: there is network, and the server has it. */
  canAsk(id?: number): boolean {
    // An id that is undefined or 0 fails too, so callers may pass the id of a record that they
    // don't have.
    return this.config.online() && !!id && !isTemporaryId(id);
  }

  clientProfile({ client }: MenuProject): MenuEntry<'clientProfile'> {
    return {
      name: 'clientProfile',
      hidden: !client,
      click: () => this.clientProfiles.navigateToProfile(client?._id),
    };
  }

  copy(
    { client, estimate }: MenuProject,
    type: Exclude<ProjectStage, 'lead'>,
    invoiceId?: number,
  ): MenuEntry<'copy'> {
    const ids = { estimateId: estimate?._id, clientId: client?._id, invoiceId };
    // The estimate's id decides even when an invoice is copied: `invoiceId` is only passed on.
    return {
      name: 'copy',
      hidden: !this.canAsk(estimate?._id) || !client,
      click: () => this.modal.open({ component: 'copy', type, ...ids }),
    };
  }

  call(project: MenuProject): MenuEntry<'call'> {
    const { phone } = contactOf(project);
    // `phone!` holds because the entry is hidden without a number. The network isn't asked for, so
    // the entry stays when the device is offline.
    return { name: 'call', hidden: !phone, click: () => this.sheet.call(phone!, whose(project)) };
  }

  ride(project: MenuProject): MenuEntry<'ride'> {
    const { lead } = project;
    return {
      name: 'ride',
      hidden: !this.config.online() || !lead?.address,
      click: () => this.sheet.ride(lead!, whose(project)),
    };
  }

  changeStatus(
    project: MenuProject,
    options: StatusChange,
    record: StatusBearer,
  ): MenuEntry<'changeStatus'> {
    const { type, entityId } = options;
    const leadId = project.lead?._id;
    const onStatusChanged = (statusId: number, reasonStatusId?: number | null) => {
      // Only an estimate keeps a reason. With none given it is set to 0, which overwrites an
      // earlier one; for other types `reason` is false and spreads to nothing.
      const reason = type === 'estimate' && { reasonStatusId: reasonStatusId ?? 0 };
      // Applied before the load that `showChange` starts, so the new status doesn't wait for the
      // server's reply.
      this.projects.change(type, entityId, { statusId, ...reason });
      void this.showChange(project);
    };
    const onRefused = () => this.showChange(project);
    return {
      name: 'changeStatus',
      hidden: !this.canAsk(entityId) || !leadId || !mayChangeStatus(this.config, type, record),
      click: () =>
        this.dialogs.openChangeStatusModal({
          leadId: leadId!,
          estimate: project.estimate,
          onStatusChanged,
          onRefused,
          ...options,
        }),
    };
  }

  addPayment(project: MenuProject, entityId?: number, totalDue = 0): MenuEntry<'addPayment'> {
    const options: PaymentOptions = {
      clientId: project.client?._id,
      entityId,
      onPaymentAdded: () => this.showChange(project),
    };
    return {
      name: 'addPayment',
      hidden: !this.canAsk(entityId) || !(totalDue > 0),
      click: () => this.dialogs.openPaymentModal(options),
    };
  }

  editNotes(project: MenuProject, workorderId?: number): MenuEntry<'editNotes'> {
    const { _id = 0, crewNotes, officeNotes } = project.estimate ?? {};
    // The dialog is opened for the work order but filled from the estimate, so both records get
    // the new texts; otherwise the next opening could show the old ones.
    const onChange = (crew: string, office: string) => {
      const notes = { crewNotes: crew, officeNotes: office };
      this.projects.change('estimate', _id, notes);
      this.projects.change('workorder', workorderId!, notes);
      void this.showChange(project);
    };
    // The load has to come first: the id returned is that of the work order the project has
    // afterwards, or undefined if it has none or isn't open.
    const onRefused = async () => {
      await this.showChange(project);
      return this.isOpen(project.lead) ? this.projects.workorder()?._id : undefined;
    };
    return {
      name: 'editNotes',
      hidden: !this.canAsk(workorderId),
      click: () =>
        this.modal.open({
          component: 'editNotes',
          workorderId,
          crewNotes,
          officeNotes,
          onChange,
          onRefused,
        }),
    };
  }

  sendEmail(
    project: MenuProject,
    templates: { email: string[]; sms: string[] },
    invoiceId?: number,
  ): MenuEntry<'sendEmail'> {
    const { client, lead, estimate } = project;
    const { email, phone } = contactOf(project);
    // An invoice is checked by its own id, and only without one does the estimate's count.
    return {
      name: 'sendEmail',
      hidden: !this.canAsk(invoiceId ?? estimate?._id) || !client,
      click: () =>
        this.modal.open({
          component: 'email',
          templates,
          isInvoice: !!invoiceId,
          // a new estimate or invoice counts as sent now
          onChange: () => this.showChange(project),
          mail: {
            entityType: invoiceId ? 'invoice' : 'estimate',
            entityId: estimate?._id,
            clientId: client?._id,
            leadId: lead?._id,
            invoiceId,
            emails: email ? [email] : [],
            phones: phone ? [phone] : [],
          },
        }),
    };
  }
}

/**
 * The lead's `clientId` wins, so the ids are known even when the menu got no client.
 */
const whose = ({ client, lead }: MenuProject) => ({
  clientId: lead?.clientId || client?._id,
  leadId: lead?._id,
});

/** Phone and e-mail of the project's contact, or else of the client's primary one. */
function contactOf({ client, lead }: MenuProject) {
  const contact = shownContact(client, lead?.projectContact, lead?.projectContactId);
  // Each field falls back by itself: a contact with a phone but no e-mail keeps its phone and gets
  // the client's e-mail.
  const { phone, email } = client?.primaryContact ?? {};
  return { phone: contact?.phone || phone, email: contact?.email || email };
}
