import { Service } from '@angular/core';
import { MarkersBaseService } from '../../maps/markers/markers.base';
import type { JobRecord } from '../job.model';
import { jobMarker, type PlacePin } from './agenda-pins';

/** The pins of the jobs that the agenda lists. */
@Service()
export class AgendaFieldworkerService extends MarkersBaseService<PlacePin> {
  constructor() {
    super({ storeId: 'AgendaFieldworkoerMap', store: false });
    // the next user has chosen no job yet
    this.core.on('logout').subscribe(() => this.mapService.changeEventIndex(NaN));
  }

  addEvent(job: JobRecord): void {
    const { street: address, city } = job.address;
    this.addAt({ address, city }, jobMarker(job));
    void this.findPlaces();
  }
}
