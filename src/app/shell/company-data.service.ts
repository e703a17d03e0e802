import { inject, Service } from '@angular/core';
import { loadMaskLibrary } from '../formengine/controls/input/mask-library';
import { ClientService } from '../clients/client.service';
import { LeadMapService } from '../leads/lead-map/lead-map.service';
import { WFormService } from '../formengine/wform.service';
import { WorkorderService } from '../workorders/workorder.service';
import { ServiceCatalogService } from '../signin/catalogue/service-catalog.service';
import { TagsService } from '../signin/catalogue/tags.service';
import { FiltersService } from '../signin/filters/filters.service';

/** What must be on the device before the network goes. Each of them loads itself with the company's configuration. */
@Service()
export class CompanyDataService {
  constructor() {
    inject(ServiceCatalogService);
    inject(TagsService);
    inject(FiltersService);
    inject(LeadMapService);
    void loadMaskLibrary();
    // they take their copies off the device at a sign-out, whether or not a list was opened
    inject(ClientService);
    inject(WorkorderService);
    inject(WFormService)
      .fetchKinds()
      .catch(() => undefined); // the first form that needs one tries again
  }
}
