import { Routes } from '@angular/router';
import { areaStart } from './route-helpers';

/** The field worker's screens, below /fieldworker. Add each one with `screen()`. */
export const fieldworkerRoutes: Routes = [areaStart];
