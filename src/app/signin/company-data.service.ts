import { inject, Service } from '@angular/core';
import { loadMaskLibrary } from '../formengine/controls/input/mask-library';
import { WFormService } from '../formengine/form.service';
import { ServiceCatalogService } from './catalogue/service-catalog.service';
import { TagsService } from './catalogue/tags.service';
import { FiltersService } from './filters/filters.service';

/** What must be on the device before the network goes. Each of them loads itself with the company's configuration. */
@Service()
export class CompanyDataService {
  constructor() {
    inject(ServiceCatalogService);
    inject(TagsService);
    inject(FiltersService);
    void loadMaskLibrary();
    inject(WFormService)
      .fetchKinds()
      .catch(() => undefined); // the first form that needs one tries again
  }
}
