import { Type } from '@angular/core';
import { Route } from '@angular/router';
import { LeaveGuard } from '../../core/leaving';
import { MetaGuard } from '../../core/meta/meta.guard';

/** The route of a screen, with the title for the browser's tab. */
export const screen = (path: string, title: string, route: Route): Route => ({
  path,
  canActivate: [MetaGuard],
  canDeactivate: [LeaveGuard],
  data: { meta: { title } },
  ...route,
});

/** Lets an area's guard decide for each step within it, as the office may take a role or a right away meanwhile. */
export const eachStep = { runGuardsAndResolvers: 'always' } satisfies Partial<Route>;

/** Redirects an area's own URL to its dashboard. */
export const areaStart: Route = { path: '', pathMatch: 'full', redirectTo: 'dashboard' };

/** Loads the editor for a line of an estimate, which both areas use. */
export const loadLineEditor = async () =>
  (await import('../../estimates/line-editor/estimate-service.screen')).EstimateServiceComponent;

/**
 * Loads a form's screen, and beside it the screen that follows its save. In a browser, the network may go before the
 * other screens are preloaded: the saved form would then wait for the next screen for ever.
 */
export const loadWithNext =
  <T>(load: () => Promise<Type<T>>, loadNext: () => Promise<unknown>) =>
  (): Promise<Type<T>> => {
    loadNext().catch(console.error);
    return load();
  };
