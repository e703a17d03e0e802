import type { Route } from '@angular/router';
import { Audience, menusFor } from './menu';

const loadChildren = async () => [];

const routes: Route[] = [
  { path: '', children: [{ path: '' }] },
  {
    path: 'estimator',
    children: [
      { path: '', redirectTo: '/profile' },
      { path: 'client/profile/:id' },
      { path: 'client/list' },
      { path: 'lead/create', loadChildren },
      { path: 'fill/:type', loadChildren },
    ],
  },
  { path: 'fieldworker', children: [{ path: 'dashboard' }] },
  { path: '', children: [{ path: 'messenger' }, { path: 'forms' }] },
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
])('%s is led to the screens and dialogs that exist for him', (_, audiences, expected) => {
  const menus = menusFor(audiences, routes, { payment: loadChildren });
  const ids = Object.entries(menus).map(([place, entries]) => [place, entries.map(({ id }) => id)]);
  const none = { search: [], foot: [], side: [], settings: [], plus: [] };
  expect(Object.fromEntries(ids)).toEqual({ ...none, ...expected });
});
