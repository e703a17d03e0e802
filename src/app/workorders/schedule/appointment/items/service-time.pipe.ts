import { Pipe, PipeTransform } from '@angular/core';
import type { ServiceModel } from '../../../../company/models/service.model';
import { hoursOf } from './booked-lines';

/** Hours of work for a line. */
@Pipe({ name: 'serviceTime' })
export class ServiceTimePipe implements PipeTransform {
  transform(line: ServiceModel): number {
    return hoursOf(line, 'time');
  }
}

/** Hours of travel for a line. */
@Pipe({ name: 'serviceTravelTime' })
export class ServiceTravelTimePipe implements PipeTransform {
  transform(line: ServiceModel): number {
    return hoursOf(line, 'travelTime');
  }
}
