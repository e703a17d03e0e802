import { Route } from '@angular/router';
import { LeaveGuard } from '../../core/leaving';
import { MetaGuard } from '../../core/meta/meta.guard';

/** The route of a screen, with the title that the browser's tab shows. */
export const screen = (path: string, title: string, route: Route): Route => ({
  path,
  canActivate: [MetaGuard],
  canDeactivate: [LeaveGuard],
  data: { meta: { title } },
  ...route,
});

/** An area's own address leads to its dashboard. */
export const areaStart: Route = { path: '', pathMatch: 'full', redirectTo: 'dashboard' };

/** In both areas. */
export const loadLineEditor = async () =>
  (await import('../../estimates/line-editor/estimate-service.screen')).EstimateServiceComponent;
