import { Routes } from '@angular/router';
import { areaStart } from './route-helpers';

/** The estimator's screens, below /estimator. Add each one with `screen()`. */
export const estimatorRoutes: Routes = [areaStart];
