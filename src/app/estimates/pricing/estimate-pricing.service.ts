import { inject, Service } from '@angular/core';
import { deepEqual } from '../../core/records';
import { MapProviderService } from '../../maps/map-provider.service';
import type { CallPath } from '../../offline/calls';
import { ChangesService } from '../../offline/changes.service';
import type { Payload } from '../../offline/queue/offline-request';
import { AskService, isUnanswered } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateState } from '../estimate-state.service';
import { allLines } from '../lines/line-order';
import { type Signed, answerOf } from '../saving/client-answer';
import type { EstimateTax, WorkingEstimate } from '../working-estimate.model';
import { priceLine, PriceOptions, Rates } from './line-price';
import {
  type SavedDiscount,
  type SavedTax,
  SharedDiscount,
  SharedTax,
  UPDATE_DISCOUNT,
  UPDATE_TAX,
} from './shared-sums.service';
import { sumEstimate } from './totals';
import { travelHours, travelTimeOf, usualDeparture } from './travel';
import { usualTax } from './usual-tax';

/** The address for which a local tax is looked up. */
export interface TaxAddress {
  address?: string | null;
  city?: string | null;
  zip?: string | null;
  country?: string | null;
  state?: string | null;
}

/** What the user knew of a saved estimate before they changed a part of it. */
type Seen<Part> = Part & { estimate?: Signed };

/** Prices the lines of the estimate that is being edited, and loads what its prices depend on. */
@Service()
export class EstimatePricing {
  private readonly state = inject(EstimateState);
  private readonly config = inject(ConfigService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly provider = inject(MapProviderService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly discounts = inject(SharedDiscount);
  private readonly taxes = inject(SharedTax);
  private readonly localTaxes: { address: TaxAddress; tax: EstimateTax }[] = [];

  private readonly rates: Rates = {
    overheadRate: () => this.config.overheadRate(),
    crew: (id) => this.catalogue.crew(id),
    tools: () => this.catalogue.tools(),
  };

  priceLine(line: ServiceModel, options?: PriceOptions): void {
    priceLine(line, this.rates, { keepsRate: this.state.isMHRFocused(), ...options });
  }

  /** Prices all lines by what the company's crews and machines cost today. The catalogue has to be loaded. */
  priceAll(items: ServiceModel[]): void {
    for (const line of allLines(items).reverse()) {
      for (const set of line.equipments ?? []) {
        for (const kind of ['vehicle', 'trailer'] as const) {
          const { _id, options = [] } = set[kind] ?? {};
          const known = _id && this.catalogue.getTransport(_id);
          if (known) set[kind] = { ...known, options };
        }
      }
      this.priceLine(line);
    }
  }

  calculateTravelTime(line: ServiceModel): void {
    if (line.travelLock) return;
    line.time = Math.max(0, Number(line.time) || 0);
    line.travelTime = travelTimeOf(line.time, this.state.estimate()?.travelHrs ?? 0);
  }

  calculateEstimate(): void {
    const estimate = this.state.estimate();
    if (!estimate) return;
    sumEstimate(estimate);
    this.state.redraw();
  }

  /** Loads the travel time to the job. Lines take it the next time that their hours change. */
  async getTravelTime(estimate: WorkingEstimate): Promise<void> {
    if (!this.config.online()) return;
    const { lat, lon } = this.config.office();
    const { address, city, state, country, zip } = estimate.lead;
    try {
      const route = await this.provider.directions({
        origin: { lat: Number(lat), lng: Number(lon) },
        destination: [address, city, state, country, zip].filter(Boolean).join(' '),
        departure: usualDeparture(new Date()),
      });
      if (!route) return;
      const [leg] = route.legs;
      estimate.travelTime = 2 * ((leg?.duration_in_traffic ?? leg?.duration)?.value ?? 0);
      estimate.travelHrs = travelHours(estimate.travelTime);
    } catch (error) {
      console.error('Directions request failed with status:', error);
    }
  }

  /** Whether estimates get the tax of the job's address: only companies in the United States have that. */
  hasLocalTaxes(): boolean {
    return this.config.autocompleteRestriction() === 'us' && !!this.config.auto_tax();
  }

  /** The tax that applies at an address; nothing when none is known. Without an answer, the one that was found before. */
  async getLocalTax(address: TaxAddress): Promise<EstimateTax | undefined> {
    return (await this.findLocalTax(address)) ?? undefined;
  }

  /**
   * The tax of an estimate that has the local one, at the lead's present address: where there is none, the usual one. Undefined
   * when nobody knows.
   */
  async taxAt(
    client: Pick<ClientModel, 'tax'>,
    { address, city, zip, country, state, tax }: TaxAddress & Pick<LeadModel, 'tax'>,
  ): Promise<Pick<WorkingEstimate, 'tax' | 'taxByLocation'> | undefined> {
    const local = await this.findLocalTax({ address, city, zip, country, state });
    if (local) return { tax: local, taxByLocation: true };
    return local === null
      ? usualTax(client, { tax }, { tax: this.config.defaultTax() })
      : undefined;
  }

  /** Like `getLocalTax`, but null when the server knows that there is none. */
  private async findLocalTax(address: TaxAddress): Promise<EstimateTax | null | undefined> {
    const answer = await this.ask.post<{
      estimatedTax?: { name: string; rate: number; value: number; text: string } | null;
    }>('/clients/get_us_autotax', address);
    const known = this.localTaxes.find((one) => deepEqual(one.address, address));
    if (isUnanswered(answer)) return known && { ...known.tax };
    if (!answer.data?.estimatedTax) return answer.failure ? undefined : null;
    const { name, rate, value, text } = answer.data.estimatedTax;
    const tax = { name, rate, value: Number(value), title: text, isInclude: false };
    if (known) known.tax = tax;
    else this.localTaxes.push({ address: { ...address }, tax });
    return { ...tax };
  }

  /**
   * Changes the discount of a saved estimate. `seen`: the discount that the user knew, and the estimate if they have seen
   * whether it is signed. False if it failed; the user has been told.
   */
  updateDiscount(id: number, discount: SavedDiscount, seen: Seen<SavedDiscount>): Promise<boolean> {
    const [body, before] = [discount, seen].map((it) => this.discounts.bodyOf(id, it));
    return this.isTaken(UPDATE_DISCOUNT, body, before, seen.estimate);
  }

  /** Changes a saved estimate's tax, like `updateDiscount`. `isLocal`: it is the tax of the job's address. */
  updateTax(
    id: number,
    estimate_no: string,
    tax: SavedTax,
    seen: Seen<SavedTax>,
    isLocal = false,
  ): Promise<boolean> {
    const body = { ...this.taxes.bodyOf(id, tax, isLocal), estimate_no };
    return this.isTaken(UPDATE_TAX, body, this.taxes.bodyOf(id, seen), seen.estimate);
  }

  private async isTaken(
    path: CallPath,
    body: Payload,
    seen: Payload,
    estimate?: Signed,
  ): Promise<boolean> {
    const before = { ...seen, ...(estimate && { ...answerOf(estimate), whole: estimate }) };
    const answer = await this.changes.updateNow(path, body, [before]);
    if (answer.failure && answer.failure !== 'left') this.ask.tell(answer);
    return !answer.failure;
  }
}
