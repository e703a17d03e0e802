import { inject, Service } from '@angular/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { addDays } from '../../core/calendar';
import { DateTz } from '../../core/dates';
import { HttpService } from '../../core/http.service';
import { whenUserPauses } from '../../core/idle';
import { ClientService } from '../../clients/client.service';
import { ConfigService } from '../../company/config.service';
import type { LeadModel } from '../../company/models/lead.model';
import type { Raw } from '../../company/models/raw';
import { UxService } from '../../company/ux.service';
import { EstimatePricing } from '../../estimates/pricing/estimate-pricing.service';
import { placeKey } from '../../formengine/controls/address/address-rules';
import { LeadService } from '../../leads/lead.service';
import { ClientDetailsCache } from '../../offline/cache/client-details-cache.service';
import { LocalTaxDocuments } from '../../offline/cache/document-stores';
import { currentOwner } from '../../offline/cache/own-records';
import { ProjectCache } from '../../offline/cache/project-cache.service';

/** What the estimator has to know of a lead on site. */
const wishOf = ({ description, address }: LeadModel) => `${address}\n${description}`;

/**
 * Keeps the clients of the visits of today and tomorrow on the device, with their projects and the local taxes: the office may have booked a visit
 * while the estimator was on the road, and on site, where they make the estimate, there may be no network.
 */
@Service()
export class VisitClientsService {
  private readonly cache = inject(ClientDetailsCache);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly http = inject(HttpService);
  private readonly leads = inject(LeadService);
  private readonly pricing = inject(EstimatePricing);
  private readonly projects = inject(ProjectCache);
  private readonly taxes = inject(LocalTaxDocuments);
  private readonly ux = inject(UxService);

  /** What was loaded since the start. The cache holds a limited number of projects, and may have dropped some of them. */
  private readonly loaded = new Map<number, string>();
  private last: Promise<unknown> = Promise.resolve();

  /** Loads those of the tasks' clients that the device lacks, one after the other, while the user pauses. */
  keep(tasks: Raw<Task>[]): void {
    const owner = currentOwner(this.http);
    const today = DateTz.getDateInTz(this.config.timezone());
    const days = [today, addDays(today, 1)];
    const visits = tasks.filter(
      ({ task_status, task_date }) => task_status === 'new' && days.includes(task_date ?? ''),
    );
    // one that can't be read doesn't keep the others from being loaded
    for (const visit of visits)
      this.last = this.last.then(() => this.load(visit, owner)).catch(console.error);
  }

  private async load({ client_id, lead }: Raw<Task>, owner: string): Promise<void> {
    const wanted = this.ux.getFormattedLead(lead);
    const lacksTax = !!wanted && (await this.lacksTax(wanted));
    const isKnown = !client_id || (await this.isKnown(client_id, wanted));
    if (isKnown && !lacksTax) return;
    await whenUserPauses();
    if (owner !== currentOwner(this.http) || !this.config.permissions().CL) return;
    // the local tax comes only with the lead itself
    if (lacksTax) await this.leads.fetch(wanted._id);
    if (isKnown) return;
    const client = await this.clients.fetch(client_id);
    const isLoaded = client?.leads?.some(({ _id }) => _id === wanted?._id);
    if (wanted && isLoaded) this.loaded.set(wanted._id, wishOf(wanted));
  }

  /** Whether an estimate that is made there without network would get the usual tax in place of the local one. */
  private async lacksTax(lead: LeadModel): Promise<boolean> {
    return this.pricing.hasLocalTaxes() && !(await this.taxes.get(placeKey(lead)));
  }

  /** Whether the device knows the client, and their lead as it is now. */
  private async isKnown(clientId: number, lead?: LeadModel): Promise<boolean> {
    if (!lead) return !!(await this.cache.get(clientId));
    if (this.loaded.get(lead._id) === wishOf(lead)) return true;
    const known = await this.projects.get(lead._id);
    return !!known && wishOf(known.lead) === wishOf(lead);
  }
}
