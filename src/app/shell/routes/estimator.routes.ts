/*
 * Maps the addresses below `/estimator` to screens whose code is imported when their loader runs.
 * `screen()` gives the entries their guards and tab title. The client and sales screens sit under
 * one route with an empty path, which puts `ClientsGuard` in front of them without changing their
 * addresses. Dashboard, agenda and tasks stay outside that route: they open without the right to
 * see clients, and the guard's redirect to the dashboard cannot run into the same guard again. The
 * loaders come first, as some are shared by routes or chained to fetch a following screen early.
 */
import { inject } from '@angular/core';
import { Routes } from '@angular/router';
import type { ProjectStage } from '../../clients/projects/project.model';
import { EstDashboardDocuments } from '../../estimatorhome/dashboard/est-dashboard-documents.service';
import { ClientsGuard } from './rights.guards';
import { areaStart, eachStep, loadLineEditor, loadWithNext, screen } from './route-helpers';

/**
 * Kept apart from the loader in the dashboard's route, so that `loadTaskForm` can fetch the
 * screen's code without creating `EstDashboardDocuments`.
 */
const loadDashboard = async () =>
  (await import('../../estimatorhome/dashboard/estimator-dashboard.screen'))
    .EstimatorDashboardComponent;

const loadLeadList = async () =>
  (await import('../../leads/lead-list/lead-list.screen')).LeadListComponent;

const loadClientProfile = async () =>
  (await import('../../clients/profile/client-profile.screen')).ClientProfileComponent;

const loadEstimateNavigate = async () =>
  (await import('../../estimates/after-save/estimate-navigate.screen')).EstimateNavigateComponent;

/**
 * `loadWithNext` reads its arguments while this module is evaluated, so `loadLeadList` has to be
 * declared above. The import of the list is started but not awaited: if it fails, the error is
 * logged and the form opens all the same.
 */
const loadLeadCreate = loadWithNext(
  async () => (await import('../../leads/lead-create/lead-create.screen')).LeadCreateComponent,
  loadLeadList,
);

/**
 * Also serves the empty child path of `estimate/create`. That child declares no guards or data of
 * its own, so the guards and the title are those of the route around it.
 */
const loadEstimateCreate = loadWithNext(
  async () =>
    (await import('../../estimates/editor/estimate-create.screen')).EstimateCreateComponent,
  loadEstimateNavigate,
);

/**
 * The loaders form a chain: opening `fill/:type` starts the import of the editor, whose loader in
 * turn starts that of the navigation screen. One visit thus requests three screens, and both later
 * steps are under way before the first is completed.
 */
const loadEstimateFill = loadWithNext(
  async () => (await import('../../estimates/fill/estimate-fill.screen')).EstimateFillComponent,
  loadEstimateCreate,
);

const loadTaskForm = loadWithNext(
  async () => (await import('../../estimatorhome/task/task-mutate.screen')).TaskMutateComponent,
  loadDashboard,
);

const loadClientForm = loadWithNext(
  async () =>
    (await import('../../clients/client-create/client-create.screen')).ClientCreateComponent,
  loadClientProfile,
);

/**
 * The route is a child of `estimate/create`, so its address is
 * `/estimator/estimate/create/scheme`. The guards of the parent apply as well as its own.
 */
const loadScheme = async () =>
  (await import('../../estimates/scheme/scheme.screen')).SchemeComponent;

const loadEstimateSign = async () =>
  (await import('../../estimates/sign/estimate-sign.screen')).EstimateSignComponent;

/**
 * Builds the route of a record's profile; the stages share one component and differ in
 * `data.stage`. For example, `profile('lead', 'Lead Profile')` gives the path `lead/profile/:id`.
 * The options replace the `data` that `screen()` sets instead of being merged with it, so
 * `meta.title` must be repeated here or the route would lose its title.
 */
const profile = (stage: ProjectStage, title: string) =>
  screen(`${stage}/profile/:id`, title, {
    data: { meta: { title }, stage },
    loadComponent: async () =>
      (await import('../../clients/projects/record-profile/record-profile.screen'))
        .RecordProfileComponent,
  });

/** The screens of clients and sales, for estimators with the right to see the company's clients. */
const officeScreens: Routes = [
  screen('search', 'Global Search', {
    loadComponent: async () =>
      (await import('../../estimatorhome/search/global-search.screen')).GlobalSearchComponent,
  }),
  screen('tree_inventory/:id', 'Tree inventory', {
    loadComponent: async () =>
      (await import('../../treeinventory/projects/tree-inventory.screen')).TreeInventoryComponent,
  }),
  screen('tree_inventory_scheme/:id', 'Tree inventory', {
    loadComponent: async () =>
      (await import('../../treeinventory/scheme/tree-inventory-scheme.screen'))
        .TreeInventorySchemeComponent,
  }),
  screen('service/:type/:position', 'Estimate', { loadComponent: loadLineEditor }),
  screen('estimate/drafts', 'Drafts', {
    loadComponent: async () =>
      (await import('../../estimates/draft-list/estimate-drafts.screen')).EstimateDraftsComponent,
  }),
  screen('estimate/list', 'Estimates', {
    loadComponent: async () =>
      (await import('../../estimates/estimate-list/estimate-list.screen')).EstimateListComponent,
  }),
  screen('lead/list', 'Leads', { loadComponent: loadLeadList }),
  screen('lead/map', 'Leads Map', {
    loadComponent: async () =>
      (await import('../../leads/lead-map/lead-map.screen')).LeadMapComponent,
  }),
  screen('lead/create', 'Create Lead', { loadComponent: loadLeadCreate }),
  screen('lead/create/:leadId', 'Create Lead', { loadComponent: loadLeadCreate }),
  screen('invoice/list', 'Invoices', {
    loadComponent: async () =>
      (await import('../../clients/invoices/invoice-list/invoice-list.screen'))
        .InvoiceListComponent,
  }),
  screen('workorder/list', 'Workorders', {
    loadComponent: async () =>
      (await import('../../workorders/workorder-list/workorder-list.screen'))
        .WorkorderListComponent,
  }),
  screen('fill/:type', '', { loadComponent: loadEstimateFill }),
  screen('fill/:type/:client_id', '', { loadComponent: loadEstimateFill }),
  screen('navigation/:entity/:type', 'Navigation', { loadComponent: loadEstimateNavigate }),
  screen('estimate/create', 'Create Estimate', {
    children: [
      { path: '', loadComponent: loadEstimateCreate },
      screen('scheme', 'Project Scheme', { loadComponent: loadScheme }),
    ],
  }),
  screen('estimate/sign/:id', 'Sign Estimate', { loadComponent: loadEstimateSign }),
  screen('workorder/map', 'Workorders', {
    loadComponent: async () =>
      (await import('../../workorders/workorder-map/workorder-map.screen')).WorkorderMapComponent,
  }),
  screen('workorder/select/:team_id/:date/:start_time', 'Workorder selection', {
    loadComponent: async () =>
      (await import('../../workorders/select/workorder-select.screen')).WorkorderSelectComponent,
  }),
  screen('schedule', 'Crew Schedule', {
    loadComponent: async () =>
      (await import('../../workorders/schedule/crew-schedule/crew-schedule.screen'))
        .CrewScheduleComponent,
  }),
  screen('workorder/appointment', 'Workorder appointment', {
    loadComponent: async () =>
      (await import('../../workorders/schedule/appointment/workorder-appointment.screen'))
        .WorkorderAppointmentPageComponent,
  }),
  screen('client/create', 'Create Client', { loadComponent: loadClientForm }),
  screen('client/list', 'Clients', {
    loadComponent: async () =>
      (await import('../../clients/client-list/client-list.screen')).ClientListComponent,
  }),
  screen('client/profile/:id', 'Client Profile', { loadComponent: loadClientProfile }),
  screen('client/project', 'Project Profile', {
    // The children below have no component and only let longer addresses match:
    // `client/project/<tab>/12` fits `:tab/:projectId`, and a further segment fits the route with
    // `:invoiceId`. Their empty `children` arrays are needed, as the router rejects a route that
    // has neither a component, a redirect nor children.
    loadComponent: async () =>
      (await import('../../clients/projects/project-screen/client-project.screen'))
        .ClientProjectComponent,
    // The screen reads the address itself, so that it stays while the address changes.
    children: [
      { path: '', pathMatch: 'full', redirectTo: '/profile' },
      { path: ':tab/:projectId', children: [] },
      { path: ':tab/:projectId/:invoiceId', children: [] },
    ],
  }),
  profile('lead', 'Lead Profile'),
  profile('estimate', 'Estimate Profile'),
  profile('workorder', 'Workorder profile'),
  profile('invoice', 'Invoice Profile'),
];

/** The estimator's screens, at `/estimator`. Add a screen with `screen()`, to `officeScreens` if it shows clients. */
export const estimatorRoutes: Routes = [
  areaStart,
  screen('dashboard', 'Dashboard', {
    // `inject` works only in the synchronous part of the loader. It has to stay ahead of any
    // `await`, or it would throw for want of an injection context.
    loadComponent: async () => {
      // reads the cached figures while the screen loads, so that its first frame shows them
      inject(EstDashboardDocuments);
      return loadDashboard();
    },
  }),
  screen('agenda', 'Agenda', {
    loadComponent: async () =>
      (await import('../../estimatorhome/agenda/estimator-agenda.screen')).EstimatorAgendaComponent,
  }),
  screen('task/create', 'Create task', { loadComponent: loadTaskForm }),
  screen('task/edit/:task_id', 'Edit task', { loadComponent: loadTaskForm }),
  screen('task/:id', 'Task Details', {
    // This route must stay below `task/create`. The router takes the first match, so
    // `/estimator/task/create` would otherwise open the details with the id "create".
    loadComponent: async () =>
      (await import('../../estimatorhome/task/task-details.screen')).TaskDetailsComponent,
  }),
  {
    path: '',
    canActivate: [ClientsGuard],
    ...eachStep,
    children: officeScreens,
  },
];
