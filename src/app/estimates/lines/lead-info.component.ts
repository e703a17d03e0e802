/*
 * Shows what a lead asks for and adds a tapped item to the estimate. The lead's services, products
 * and bundles are gathered into groups with an icon each, and the card hides itself when the lead
 * has nothing to tell. A tap looks the item up in the catalogue first and passes the result to the
 * estimate service.
 */
import { Component, computed, inject, input, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { isTemporaryId } from '../../core/records';
import { CleanHtmlPipe } from '../../core/ui/clean-html.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';

/** What the lead's client asks for. A tap on a service, product or bundle adds it to the open estimate. */
@Component({
  selector: 'lead-info',
  imports: [CleanHtmlPipe, IconComponent, RouterLink, TranslatePipe],
  host: { class: 'card-in lead-info', '[hidden]': 'isEmpty()' },
  templateUrl: './lead-info.component.html',
  styleUrl: './lead-info.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class LeadInfoComponent {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);

  readonly lead = input.required<Omit<LeadModel, 'client'>>();

  protected readonly isNumbered = computed(() => !isTemporaryId(this.lead().no));
  protected readonly profile = computed(() => {
    const profile = this.config.online()
      ? '/estimator/client/project/lead/'
      : '/estimator/lead/profile/';
    return profile + this.lead()._id;
  });
  /**
   * A list that is missing or empty is dropped, so a group that is left has at least one item, and
   * no groups at all means that nothing is asked for.
   */
  protected readonly wishes = computed(() => {
    const { services, products, bundles } = this.lead();
    return [
      { icon: 'briefcase', items: services },
      { icon: 'cart', items: products },
      { icon: 'layout', items: bundles },
    ].filter(({ items }) => items?.length);
  });
  /**
   * One of the three is enough to show the card. A temporary number counts here, although
   * `isNumbered` is false for it.
   */
  protected readonly isEmpty = computed(
    () => !this.lead().no && !this.lead().description && !this.wishes().length,
  );

  /** Adds an item that the client asks for. One that is no longer sold is added as the lead has it. */
  protected addService(item: ServiceModel): void {
    // The `serviceId` goes first; `_id` stands in only where that is missing or 0. The lookup gets
    // a number even if the id is a string.
    const id = Number(item.serviceId || item._id);
    this.estimates.addService(this.catalogue.service(id) ?? item);
  }
}
