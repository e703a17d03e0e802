import { Component, computed, inject, input, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { IconComponent } from '../../core/ui/icon.component';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';

const KINDS = [
  { type: 'services', label: 'c.service', labelInBundle: 'c.addService' },
  { type: 'products', label: 'c.product', labelInBundle: 'c.addProduct' },
  { type: 'bundles', label: 'c.bundle', labelInBundle: undefined },
] as const;

/**
 * The buttons that add items of the catalogue to the estimate that is being edited, or to one of its bundles. The list that
 * they open is the dialog "servicesSelect".
 */
@Component({
  selector: 'services',
  imports: [IconComponent, TranslatePipe],
  host: { '[class]': "bundle() ? 'bundle-add' : 'card-in'" },
  templateUrl: './service-picker.component.html',
  styleUrl: './service-picker.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ServicePickerComponent {
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly estimates = inject(EstimateService);
  private readonly modal = inject(ModalService);

  /** The bundle that gets the lines; otherwise the estimate does. */
  readonly bundle = input<ServiceModel>();

  private readonly isInvoiced = this.estimates.live(() => !!this.bundle()?.invoiceId);
  protected readonly kinds = computed(() =>
    KINDS.filter(({ type }) => this.catalogue[type]().length).flatMap((kind) => {
      const label = this.bundle() ? kind.labelInBundle : kind.label;
      return label && !this.isInvoiced() ? { type: kind.type, label } : [];
    }),
  );
  /** Translation key of the text that says why there is nothing to add. */
  protected readonly whyNone = computed(() => {
    if (this.kinds().length) return undefined;
    if (this.catalogue.loaded()) return 'e.noServicesYet';
    return this.catalogue.online() ? undefined : 'l.youInOffline';
  });
  /** The favourite services that can be added: the catalogue may lack some, or still be on its way. */
  protected readonly favourites = computed(() =>
    this.bundle()
      ? []
      : this.catalogue
          .favouriteServices()
          .filter(({ serviceId }) => serviceId && this.catalogue.service(serviceId)),
  );

  constructor() {
    if (this.whyNone()) void this.catalogue.getAllServices(); // there may be some by now
  }

  protected viewAllServices(type: (typeof KINDS)[number]['type']): void {
    this.modal.show({
      component: 'servicesSelect',
      class: '_popup',
      type,
      estimateSelector: true,
      toolsVisible: false,
      addService: (item: ServiceModel, opensEditor?: boolean) => this.addService(item, opensEditor),
    });
  }

  protected addService({ serviceId }: ServiceModel, opensEditor = true): void {
    const item = serviceId && this.catalogue.service(serviceId);
    if (item) this.estimates.addService(item, { bundle: this.bundle(), opensEditor });
  }
}
