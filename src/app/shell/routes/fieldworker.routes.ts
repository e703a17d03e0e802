/*
 * Maps the addresses below `/fieldworker` to screens, some of which the estimator's area uses too.
 * The editor and the signature of a job's estimate pass through `guarded`, which adds a check by
 * `jobEstimateGuard`; the other screens keep the guards that `screen()` sets.
 */
import { CanActivateFn, Route, Routes } from '@angular/router';
import { MetaGuard } from '../../core/meta/meta.guard';
import { jobEstimateGuard } from './rights.guards';
import { areaStart, loadLineEditor, screen } from './route-helpers';

/**
 * Serves both addresses of a job, with and without `summary`.
 */
const loadJob = async () =>
  (await import('../../fieldwork/job/job-profile.screen')).JobProfilePageComponent;

/** The options of a screen for the estimate of a job, which `guard` opens: for each record anew. */
const guarded = (guard: CanActivateFn): Route => ({
  canActivate: [MetaGuard, guard],
  runGuardsAndResolvers: 'paramsOrQueryParamsChange',
});

/** The field worker's screens, at `/fieldworker`. Add a screen with `screen()`. */
export const fieldworkerRoutes: Routes = [
  areaStart,
  screen('agenda', 'Agenda', {
    loadComponent: async () =>
      (await import('../../fieldwork/agenda/fieldworker-agenda.screen')).FieldworkerAgendaComponent,
  }),
  screen('dashboard', 'Dashboard', {
    loadComponent: async () =>
      (await import('../../fieldwork/dashboard/fw-dashboard.screen')).FwDashboardComponent,
  }),
  screen('estimate/create/job/:job_id/:job_date', 'Create Estimate', {
    ...guarded(jobEstimateGuard('editor')),
    // `screen()` spreads these options over its own, so `canActivate` from `guarded` replaces the
    // default list. That is why `guarded` names `MetaGuard` again. `LeaveGuard` remains, as
    // `canDeactivate` is not overridden.
    loadComponent: async () =>
      (await import('../../estimates/editor/estimate-create.screen')).EstimateCreateComponent,
  }),
  screen('job/:id/:date', 'Job Profile', { loadComponent: loadJob }),
  screen('job/:id/:date/summary', 'Job Profile', { loadComponent: loadJob }),
  screen('trees', 'Trees', {
    loadComponent: async () =>
      (await import('../../treeinventory/fieldworker/trees.screen')).TreesComponent,
  }),
  screen('tree', 'Tree', {
    loadComponent: async () =>
      (await import('../../treeinventory/fieldworker/tree-details.screen')).TreeDetailsComponent,
  }),
  screen('service/:type/:position', 'Estimate', { loadComponent: loadLineEditor }),
  screen('estimate/sign/:id/:job_id/:job_date', 'Sign Estimate', {
    ...guarded(jobEstimateGuard('signature')),
    // The guards run again even if only the query string changes, which the router's default would
    // not do.
    loadComponent: async () =>
      (await import('../../estimates/sign/estimate-sign.screen')).EstimateSignComponent,
  }),
];
