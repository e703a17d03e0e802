import { TestBed } from '@angular/core/testing';
import { provideRouter, Route } from '@angular/router';
import { ScreensService } from '../../core/screens.service';
import { Audience, menusFor } from './menu';

const loadChildren = async () => [];

const screen = (path: string): Route => ({ path, loadComponent: async () => class {} });

const routes: Route[] = [
  { path: '', children: [screen('')] },
  {
    path: 'estimator',
    loadChildren: async () => [
      { path: '', pathMatch: 'full', redirectTo: '/profile' },
      screen('client/profile/:id'),
      screen('client/list'),
      { path: 'lead/create', loadChildren },
      { path: 'fill/:type', loadChildren },
    ],
  },
  { path: 'fieldworker', loadChildren: async () => [screen('dashboard')] },
  { path: 'unreachable', loadChildren: () => Promise.reject(new Error('offline')) },
  { path: '', children: [screen('messenger'), screen('forms')] },
  { path: '**', redirectTo: 'profile' },
];

const office = {
  foot: ['usChat'],
  side: ['usClients', 'usForms'],
  plus: ['usCreateLead', 'usCreateEstimate', 'usCreateWorkorder', 'usCreateInvoice', 'usPayment'],
};

it.each<[who: string, Audience[], Record<string, string[]>]>([
  ['an estimator with rights', ['everybody', 'estimator', 'office'], office],
  ['an estimator without', ['everybody', 'estimator'], { foot: ['usChat'], side: ['usForms'] }],
  [
    'a field worker',
    ['everybody', 'fieldworker'],
    { foot: ['usDashboard', 'usChat', 'usForms'], side: ['usForms'] },
  ],
])('%s is led to the screens and dialogs that exist for them', async (_, audiences, expected) => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  onTestFinished(() => logged.mockRestore());
  TestBed.configureTestingModule({ providers: [provideRouter(routes)] });
  const screens = TestBed.inject(ScreensService);
  await screens.load();
  const menus = menusFor(audiences, (path) => screens.hasScreen(path), { payment: loadChildren });
  const ids = Object.entries(menus).map(([place, entries]) => [place, entries.map(({ id }) => id)]);
  const none = { search: [], foot: [], side: [], settings: [], plus: [] };
  expect(Object.fromEntries(ids)).toEqual({ ...none, ...expected });
});
