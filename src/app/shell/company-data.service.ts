import { inject, Service } from '@angular/core';
import { loadMaskLibrary } from '../formengine/controls/input/mask-library';
import { ClientService } from '../clients/client.service';
import { AgendaAheadService } from '../estimatorhome/agenda/agenda-ahead.service';
import { EventsService } from '../fieldwork/events.service';
import { LeadMapService } from '../leads/lead-map/lead-map.service';
import { WorkorderService } from '../workorders/workorder.service';
import { ServiceCatalogService } from '../company/catalogue/service-catalog.service';
import { TagsService } from '../company/catalogue/tags.service';
import { FiltersService } from '../company/filters/filters.service';

/**
 * Creates the services whose data must be on the device before the network is lost. Each loads its data with the
 * company's configuration.
 */
@Service()
export class CompanyDataService {
  constructor() {
    inject(ServiceCatalogService);
    inject(TagsService);
    inject(FiltersService);
    inject(LeadMapService);
    inject(AgendaAheadService);
    void loadMaskLibrary();
    // these services delete their caches at a sign-out, even if no list was opened
    inject(ClientService);
    inject(WorkorderService);
    inject(EventsService); // takes back the steps of a job that the user gives up, on whichever screen
  }
}
