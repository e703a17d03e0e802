/*
 * Builds the open job's menu as a flat list in which an entry that doesn't apply is marked as
 * hidden instead of being left out. What is hidden follows from the job record, the user's
 * permissions, the network and what `OpenJobService` knows of the job. The list is a snapshot: the
 * click handlers use the job and date that were passed to `items`, so it has to be built again
 * when these change, which `JobProfileComponent` does in a `computed`. The class names no
 * `providedIn`, so an injector has to provide it.
 */
import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { InvoiceService } from '../../clients/invoices/invoice.service';
import { ModalService } from '../../core/modal/modal.service';
import type { MenuItem } from '../../core/ui/menu-actions';
import { CLIENT_TEMPLATES, type MailDetails } from '../../messaging/mail';
import { ConfigService } from '../../company/config.service';
import { visitMail } from '../../workorders/schedule/appointment/visit-mail';
import { FINISHED, type JobRecord } from '../job.model';
import type { JobInvoice } from './job-sums';
import { OpenJobService } from './open-job.service';

/** The menu of the open job: all actions except its next step. */
@Injectable()
export class JobMenuService {
  private readonly config = inject(ConfigService);
  private readonly invoices = inject(InvoiceService);
  private readonly modal = inject(ModalService);
  private readonly open = inject(OpenJobService);
  private readonly router = inject(Router);

  /** The menu's entries. `date` is the one in the job's URL. */
  items(job: JobRecord, date: string, isToday: boolean): MenuItem[] {
    // The order here is the order of the list. Each invoice adds two entries, so a job with two
    // invoices gets four, and one without any gets none.
    return [
      ...this.contactItems(job),
      ...this.reportItems(job, date),
      ...this.open.invoices().flatMap((invoice) => this.invoiceItems(job, invoice)),
      ...this.workItems(job, date, isToday),
    ];
  }

  /** Opens the dialog that sends an invoice to the client. */
  sendInvoice(job: JobRecord, invoiceId: number): void {
    const mail = { ...this.mailOf(job), entityId: String(job.estimateId), invoiceId };
    this.modal.open({ component: 'email', templates: CLIENT_TEMPLATES.invoice, mail });
  }

  /** Details for a message to the job's client. They lead back to the job if the message can't be delivered. */
  mailOf({ id, date, clientId, leadId, leaderId, email, phone }: JobRecord): MailDetails {
    // `entityId` is left to the callers, as it differs: the estimate's id for an invoice, the
    // job's own for a message about the visit.
    return {
      entityType: 'job',
      jobId: id,
      jobDate: date,
      clientId,
      leadId,
      leaderId,
      emails: [email],
      phones: [phone],
    };
  }

  private contactItems(job: JobRecord): MenuItem[] {
    const { FWSS, SCPI } = this.config.permissions();
    return [
      {
        name: 'call',
        hidden: !job.phone || !SCPI,
        // A call needs neither the network nor the leader, unlike the mail below, which `canLead`
        // guards.
        click: () => this.config.contactPhone(job.phone),
      },
      {
        name: 'sendEmail',
        hidden: !FWSS || !SCPI || !this.canLead(),
        // `mail` stands after the spread, so it wins over a property of that name from
        // `visitMail`.
        click: () =>
          this.modal.open({
            component: 'email',
            ...visitMail(job.estimateId, job.woId),
            mail: { ...this.mailOf(job), entityId: job.id, leadAddress: job.address.street },
          }),
      },
    ];
  }

  /** Menu entries for the job's forms and reports. A report that the office has confirmed can't be changed. */
  private reportItems(job: JobRecord, date: string): MenuItem[] {
    const { id, clientId, state, forms, pdfs } = job;
    // A missing value becomes NaN, which counts as not confirmed, just as 0 and "0" do; 1 or "1"
    // closes the report.
    const isOpen = !Number(job.event_report.ev_report_confirmed);
    const canEdit = this.canLead() && isOpen;
    // The path is the one that `fill` in `JobProfileComponent` takes for a new form. The query,
    // with the submission and `edit`, marks a change to an existing one.
    const edit = (form: string, submission?: string) =>
      this.router.navigate(['/form', form, id, clientId], {
        queryParams: { form: submission, edit: 1 },
      });
    // Showing a PDF doesn't depend on `isOpen`, so a confirmed report can still be read after its
    // edit entries are gone.
    const showPdf = (url?: string) => this.router.navigate(['/pdf'], { queryParams: { url } });
    const isOffline = !this.config.online();
    return [
      {
        name: 'editJobSafety',
        hidden: !canEdit || !forms.safety?.form_id || !this.open.formFor('safety'),
        // The safety form is called "job" in the route, but "safety" in `forms` and `formFor`.
        click: () => edit('job', forms.safety?.submission_id),
      },
      {
        name: 'editJobFinish',
        hidden:
          !canEdit || state !== FINISHED || !forms.finish?.form_id || !this.open.formFor('finish'),
        click: () => edit('finish', forms.finish?.submission_id),
      },
      {
        // also without network: who has left the summary after the finish form has no other way back to it
        name: 'editJobSummary',
        hidden: !this.open.isLeader() || !isOpen || state !== FINISHED,
        click: () => this.router.navigate(['/fieldworker/job', id, date, 'summary']),
      },
      {
        name: 'jobSafety',
        hidden: isOffline || !pdfs.safety,
        // The crew's other members may open this too: it asks for the network and a path, not for
        // the leader.
        click: () => showPdf(pdfs.safety),
      },
      {
        name: 'jobFinish',
        hidden: isOffline || !pdfs.finish,
        click: () => showPdf(pdfs.finish),
      },
      {
        name: 'jobReport',
        hidden: !this.canLead() || state !== FINISHED || !pdfs.report,
        click: () => showPdf(pdfs.report),
      },
    ];
  }

  private invoiceItems(job: JobRecord, { id, no }: JobInvoice): MenuItem[] {
    const { FWI, SCPI } = this.config.permissions();
    // Both entries share one condition, so an invoice can be sent exactly when its PDF can be
    // shown.
    const hidden = !FWI || !SCPI || !this.canLead();
    // The entries of several invoices have the same names; the number in `title` tells them apart.
    return [
      { name: 'sendInvoice', title: no, hidden, click: () => this.sendInvoice(job, id) },
      { name: 'invoicePDF', title: no, hidden, click: () => this.invoices.showPdf(id) },
    ];
  }

  private workItems(job: JobRecord, date: string, isToday: boolean): MenuItem[] {
    const { id, woId, clientId, leadId, estimateId, state, notes } = job;
    return [
      {
        name: 'editNotes',
        hidden: !this.canLead() || this.open.hasLostWorkorder(),
        click: () =>
          this.modal.open({
            component: 'editNotes',
            workorderId: woId,
            crewNotes: notes,
            showOfficeNotes: false,
            // The id goes along with the text, so the notes stay tied to the job for which the
            // menu was built.
            onChange: (crewNotes: string) => this.open.takeNotes(id, crewNotes),
          }),
      },
      {
        name: 'additionalWork',
        hidden:
          !this.config.permissions().fwAdditionalWork ||
          !this.canLead() ||
          state === FINISHED ||
          !isToday,
        // The new lines belong to the job's present estimate, whose id goes into the query.
        // `isAfterJob` travels in the router's navigation state and so doesn't show in the URL.
        click: () =>
          this.router.navigate(['/fieldworker/estimate/create/job', id, date], {
            queryParams: {
              type: 'estimate',
              client_id: clientId,
              lead_id: leadId,
              estimate_id: estimateId,
            },
            state: { isAfterJob: true },
          }),
      },
    ];
  }

  /** Whether the user is the leader and online, as most of the leader's entries need the server. */
  private canLead(): boolean {
    // Without network this is false for the leader too. An entry that has to work offline must ask
    // `isLeader` itself, as "editJobSummary" does.
    return this.config.online() && this.open.isLeader();
  }
}
