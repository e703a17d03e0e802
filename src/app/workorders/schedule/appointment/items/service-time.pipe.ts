import { Pipe, PipeTransform } from '@angular/core';
import type { ServiceModel } from '../../../../signin/models/service.model';
import { hoursOf } from './booked-lines';

/** The hours of work on a line. */
@Pipe({ name: 'serviceTime' })
export class ServiceTimePipe implements PipeTransform {
  transform(line: ServiceModel): number {
    return hoursOf(line, 'time');
  }
}

/** The hours on the way to a line's work. */
@Pipe({ name: 'serviceTravelTime' })
export class ServiceTravelTimePipe implements PipeTransform {
  transform(line: ServiceModel): number {
    return hoursOf(line, 'travelTime');
  }
}
