/*
 * Takes the lead from the address, has the estimate service open a draft for it, and shows the
 * draft's lines, total and the items on offer. The estimate is the service's own signal, not a
 * copy, so the page follows whatever the service puts there. Clicks on a line or an item go
 * straight to that service.
 */
import { Component, computed, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { EstimateService } from '../app/estimates/estimate.service';
import { LeadService } from '../app/leads/lead.service';
import { ServiceCatalogService } from '../app/signin/catalogue/service-catalog.service';
import type { ServiceModel } from '../app/signin/models/service.model';

/** The lines of an estimate for a lead, without the editor around them: `?lead=…`. */
@Component({
  selector: 'bench-estimate',
  template: `<div class="scroll-box">
    <div class="pad">
      <ul id="lines">
        @for (line of estimate()?.items; track line) {
          <li>
            <button type="button" class="btn _light" (click)="estimates.openLine(line)">
              {{ line.name }}: {{ line.price }}
            </button>
          </li>
        }
      </ul>
      <p id="total">{{ estimate()?.calculation?.totalDue }}</p>
      <div class="tags" id="catalogue">
        @for (item of offered(); track item.serviceId) {
          <button type="button" class="tag" (click)="add(item)">{{ item.name }}</button>
        }
      </div>
    </div>
  </div>`,
})
export default class EstimateScreen {
  protected readonly estimates = inject(EstimateService);
  private readonly leads = inject(LeadService);
  private readonly catalogue = inject(ServiceCatalogService);

  protected readonly estimate = this.estimates.estimate;
  /**
   * Services come first, then products; the list is rebuilt when either of the two signals
   * changes.
   */
  protected readonly offered = computed(() => [
    ...this.catalogue.services(),
    ...this.catalogue.products(),
  ]);

  constructor() {
    // Without the parameter lead 20002 is used. The conversion matters for the next line, where a
    // string would never strictly equal a numeric `leadId`.
    const leadId = Number(inject(ActivatedRoute).snapshot.queryParamMap.get('lead') ?? 20002);
    // An estimate that the service already holds for this lead is kept, so coming back to the page
    // doesn't ask for the draft again.
    if (this.estimate()?.leadId !== leadId) void this.open(leadId);
  }

  private async open(leadId: number): Promise<void> {
    // The draft needs the client's id as well, which only the lead record gives; with no lead, or
    // a lead without a client, no draft is requested.
    const lead = await this.leads.fetch(leadId);
    if (lead?.clientId) await this.estimates.getDraft(lead.clientId, leadId);
  }

  protected add(item: ServiceModel): void {
    this.estimates.addService(item);
  }
}
