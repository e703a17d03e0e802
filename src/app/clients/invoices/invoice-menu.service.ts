/*
 * Builds the menu of one invoice and carries out the entries that belong to invoices alone.
 * Entries shared with other parts of a project come from a common service, which gets the same
 * project object throughout; the caller's options are applied to the finished entries just before
 * the menu opens. Entries are hidden by what is known when the menu opens, while sending a letter
 * and deleting look at the invoice again or compare it with what the user saw.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { FrameService } from '../../core/frame.service';
import { areIdsEqual } from '../../core/records';
import { MenuEntry, MenuOptions, withOptions } from '../../core/ui/menu-options';
import { CLIENT_TEMPLATES } from '../../messaging/mail';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { MenuProject, ProjectMenuEntries } from '../projects/project-menu-entries.service';
import { ProjectService } from '../projects/project.service';
import { InvoiceService } from './invoice.service';

type Entry =
  | 'invoiceProfile'
  | 'clientProfile'
  | 'copy'
  | 'changeStatus'
  | 'call'
  | 'sendEmail'
  | 'addPayment'
  | 'invoicePDF'
  | 'editNotes'
  | 'ride'
  | 'invoicePortal'
  | 'delete'
  | 'invoiceDates';

export type InvoiceMenuOptions = MenuOptions<Entry>;

/** The menu of an invoice. */
@Service()
export class InvoiceMenuService {
  private readonly config = inject(ConfigService);
  private readonly entries = inject(ProjectMenuEntries);
  private readonly frame = inject(FrameService);
  private readonly invoices = inject(InvoiceService);
  private readonly projects = inject(ProjectService);
  private readonly translate = inject(TranslateService);

  invoiceMenu(
    client: ClientModel | undefined,
    lead: LeadModel | undefined,
    estimate: EstimateModel | undefined,
    invoice: InvoiceModel,
    options: InvoiceMenuOptions = {},
  ): void {
    const project = { client, lead, estimate, options };
    const items = withOptions(this.entriesOf(project, invoice), options);
    this.config.openMenu(items, client?.name, invoice.no);
  }

  private entriesOf(project: MenuProject, invoice: InvoiceModel): MenuEntry<Entry>[] {
    const { client, lead, estimate } = project;
    const { _id, statusId, dateCreated, overdueDate, portalUrl } = invoice;
    const isOffline = !this.entries.canAsk(_id);
    // Both this and isLocked bear on the deletion only: it needs the permission, and an invoice
    // whose creation date is financially locked can't be deleted from here. Without a creation
    // date there is no lock.
    const mayChange = !!this.config.permissions().isADPC;
    const isLocked = !!dateCreated && this.config.financialLocked(dateCreated);
    // Builds the whole entry for the e-mail, as its template depends on whether the invoice is
    // paid. It is used twice: for the entry on show, and again on the click.
    const letter = (isPaid: boolean) =>
      this.entries.sendEmail(project, CLIENT_TEMPLATES[isPaid ? 'paidInvoice' : 'invoice'], _id);
    // Prefers the calculated amount to the one from the list. A calculated 0 counts, as only null
    // or undefined falls through to the other.
    const totalDue = invoice.calculation?.totalDue ?? invoice.totalDue;

    return [
      {
        name: 'invoiceProfile',
        hidden: !lead,
        // The assertion on the lead holds because the entry is hidden without one. The portal
        // entry below relies on its own hidden in the same way.
        click: () => this.projects.openProfile('invoice', lead!._id, _id),
      },
      this.entries.clientProfile(project),
      this.entries.copy(project, 'invoice', _id),
      this.entries.changeStatus(
        project,
        {
          type: 'invoice',
          entityId: _id,
          statusId,
          totalDue,
          clientId: client?._id,
          estimateId: estimate?._id,
        },
        invoice,
      ),
      this.entries.call(project),
      {
        ...letter(this.isPaid(statusId)),
        // Must come after the spread, to replace the click of the entry built from the listed
        // status. If the list says unpaid but the invoice read now is paid, the letter uses
        // paidInvoice.
        click: async () => {
          // Taken before the wait for the server, so that the letter doesn't open when the user
          // has meanwhile gone elsewhere.
          const isHere = this.frame.whileHere();
          const isPaid = this.isPaid(await this.statusNow(invoice));
          if (isHere()) letter(isPaid).click();
        },
      },
      this.entries.addPayment(project, _id, totalDue),
      { name: 'invoicePDF', hidden: isOffline, click: () => this.invoices.showPdf(_id) },
      this.entries.editNotes(project, estimate?.workorder?._id ?? invoice.estimate?.workorder?._id),
      this.entries.ride(project),
      {
        name: 'invoicePortal',
        hidden: !portalUrl,
        click: () =>
          this.config.contactLink(portalUrl!, this.translate.instant('e.invoicePortalPage')),
      },
      {
        name: 'delete',
        hidden: isOffline || !lead || !mayChange || isLocked,
        click: () => this.delete(project, invoice),
      },
      {
        name: 'invoiceDates',
        hidden: isOffline,
        dueDate: overdueDate,
        createdDate: dateCreated,
        click: () => undefined,
      },
    ];
  }

  private isPaid(statusId: number): boolean {
    return areIdsEqual(statusId, this.config.invoice_status_done());
  }

  /** The client may have paid since the list was loaded. */
  private async statusNow({ _id, statusId }: InvoiceModel): Promise<number> {
    // The spinner ends whether the read succeeds or fails. If no invoice comes back, the listed
    // status is used.
    const end = this.config.addSpinner();
    const invoice = await this.invoices.fetch(_id).finally(end);
    return invoice?.statusId ?? statusId;
  }

  private async delete(project: MenuProject, invoice: InvoiceModel): Promise<void> {
    const { lead } = project;
    if (!lead) return;
    const { _id: id, statusId, calculation, totalForList } = invoice;
    // What the user saw of the invoice, handed over so that the deletion can be weighed against
    // its present state. The list's total stands in when there is no calculation.
    const seen = { statusId, total: calculation?.total ?? totalForList };
    if (!(await this.invoices.delete(id, lead._id, seen))) return this.entries.loadOpen(lead);
    // its lines can be invoiced again
    const free = (line: ServiceModel) =>
      areIdsEqual(line.invoiceId, id) ? { ...line, invoiceId: undefined } : line;
    // Mirrors the deletion in the project's data before the change is shown. Deleting invoice
    // 50001 clears invoiceId on the estimate's lines that carry 50001; a line with 50002 stays as
    // it is.
    await this.entries.drop(project, (all) => ({
      ...all,
      estimate: all.estimate && { ...all.estimate, items: all.estimate.items?.map(free) },
      invoices: all.invoices?.filter(({ _id }) => !areIdsEqual(_id, id)),
    }));
    await this.entries.showChange(project);
  }
}
