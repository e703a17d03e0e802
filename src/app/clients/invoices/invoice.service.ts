import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { deepEqual, isTemporaryId } from '../../core/records';
import type { CallPath } from '../../offline/calls';
import { RecordListService } from '../../offline/lists/record-list.base';
import { MARK } from '../../offline/replay/outcome';
import { isGone, isUnclear, mayBeDone } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { EntityFilters } from '../../company/filters/filters.model';
import type { InvoiceModel, RawInvoice } from '../../company/models/invoice.model';
import { leadTexts } from '../../company/models/searched-texts';
import type { RawWorkorder } from '../../company/models/workorder.model';
import { UxService } from '../../company/ux.service';
import { ClientService } from '../client.service';
import { ProjectDecisions, type Seen } from '../projects/decisions/project-decisions.service';
import { InvoiceCache } from './invoice-cache.service';
import { invoiceListFilters, invoicePasses } from './invoice-filters';

/** The company's invoices: their list, and the calls that read, make and delete them. */
@Service()
export class InvoiceService extends RecordListService<InvoiceModel, 'invoice'> {
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly decisions = inject(ProjectDecisions);
  private readonly router = inject(Router);
  private readonly saved = inject(InvoiceCache);
  private readonly ux = inject(UxService);

  readonly invoices = this.list.rows.asReadonly();
  readonly filters = this.listFilters;

  private isCreating = false;
  /** The last request for an invoice, if it got no answer: the server may have made the invoice all the same. */
  private unanswered?: { body: object; mark: string };

  constructor() {
    super('invoices', 'invoice');
  }

  /** Reads an invoice. Without an answer, or if the server doesn't have it yet, from the cache. */
  async fetch(id: number | string): Promise<InvoiceModel | undefined> {
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return this.fetch(serverId);
    if (!this.online() || isTemporaryId(id)) return this.saved.get(id);
    const answer = await this.ask.get<RawInvoice>(`/invoices/fetch/${id}`);
    if (isUnclear(answer)) return this.saved.get(id);
    const invoice = this.ux.getFormattedInvoice(answer.data);
    if (!invoice) return undefined;
    this.answers.add(invoice);
    void this.saved.put([invoice], ({ _id }) => _id);
    return invoice;
  }

  /** Whether the server says that it has no such invoice, as when a colleague has deleted it. */
  async isGone(id: number): Promise<boolean> {
    const answer = await this.ask.get(`/invoices/fetch/${id}`);
    return isGone(answer) && !answer.isForbidden;
  }

  /**
   * Makes an invoice over some lines of a work order. Undefined when it wasn't made, as the user has been told, or when
   * another one is being made. `isStillRight` looks at the work order once more before the invoice is asked for; not
   * before a repeat, as the server may have made it already.
   */
  async create(
    lineIds: number[],
    workorderId: number,
    discount?: number | null,
    isStillRight: () => Promise<boolean> = async () => true,
  ): Promise<InvoiceModel | undefined> {
    if (this.isCreating) return undefined;
    const body = { items: lineIds, workorder_id: workorderId, discount: discount || 0 };
    // by its mark the server knows a repeat
    const isRepeat = deepEqual(this.unanswered?.body, body);
    const mark = isRepeat ? this.unanswered!.mark : this.core.UUID();
    // a look that the user has cancelled may go on for long, and holds back nothing
    if ((!isRepeat && !(await isStillRight())) || this.isCreating) return undefined;
    this.isCreating = true;
    const path: CallPath = '/workorder/create_invoice';
    const answer = await this.ask.post(path, { ...body, [MARK]: mark });
    this.isCreating = false;
    // "offline" says nothing about the request before
    if (answer.failure !== 'offline')
      this.unanswered = mayBeDone(answer) ? { body, mark } : undefined;

    const { invoice: raw } = (answer.reply ?? {}) as { invoice?: RawInvoice };
    const invoice = answer.failure ? undefined : this.ux.getFormattedInvoice(raw);
    if (!invoice) return answer.failure === 'left' ? undefined : void this.ask.tell(answer);
    if (isRepeat && (await this.isDeleted(invoice, lineIds, workorderId)))
      return this.create(lineIds, workorderId, discount, isStillRight);
    this.clients.forgetDetails();
    void this.saved.put([invoice], ({ _id }) => _id);
    return invoice;
  }

  /**
   * Whether a colleague has deleted the invoice that the answer to a repeat names: the server answers as at first. Its
   * lines tell it, which the crews may read too.
   */
  private async isDeleted(
    { _id: id }: InvoiceModel,
    lineIds: number[],
    workorderId: number,
  ): Promise<boolean> {
    const { data } = await this.ask.get<RawWorkorder>(`/workorders/fetch/${workorderId}`);
    const { items = [] } = this.ux.getFormattedEstimate(data?.estimate) ?? {};
    const lines = items.filter(({ _id }) => lineIds.includes(_id!));
    const billed = lines.flatMap((line) => [line, ...(line.items ?? [])]);
    return billed.length > 0 && !billed.some(({ invoiceId }) => invoiceId === id);
  }

  /** Deletes an invoice, given as the user has `seen` it, after asking them. True once the server has deleted it. */
  async delete(id: number, leadId: number, seen?: Seen): Promise<boolean> {
    const ask = () =>
      this.decisions.mayDelete('invoice', id, leadId, 'a.confirmDeletionInvoice', seen);
    const isDeleted = await this.deleteRecord('/invoices/delete', id, ask);
    if (isDeleted) this.clients.forgetDetails();
    return isDeleted;
  }

  /** Shows the invoice's PDF as the client gets it. */
  async showPdf(id: number): Promise<void> {
    const url = `${this.config.url()}app/invoices/showpdf/${id}`;
    await this.router.navigate(['/pdf'], { queryParams: { url } });
  }

  protected request(filters: EntityFilters, page: number): [string, unknown] {
    const overpaid = this.config.invoiceStatuses().find(({ overpaid }) => overpaid)?.id;
    return [`/invoices/get/${page}`, { filters: invoiceListFilters(filters, overpaid) }];
  }

  protected recordsOf(data: RawInvoice[]): InvoiceModel[] {
    return data.map((raw) => this.ux.getFormattedInvoice(raw));
  }

  protected keep(invoices: InvoiceModel[]): Promise<unknown> {
    return this.saved.put(invoices, ({ _id }) => _id);
  }

  protected cachedRecords(isWanted?: (id: number) => boolean): Promise<InvoiceModel[]> {
    return this.saved.all(isWanted);
  }

  protected dropCached(ids: number[]): Promise<unknown> {
    return this.saved.remove(...ids);
  }

  protected readonly passes = invoicePasses;

  protected texts({ no, client, lead }: InvoiceModel) {
    return [no, ...leadTexts(lead, client)];
  }

  // Part of the service's interface, not used by the app's screens.

  readonly currentINVListTotal = this.list.total;
}
