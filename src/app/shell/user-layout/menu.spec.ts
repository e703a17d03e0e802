import { Audience, menusFor } from './menu';

it.each<[who: string, Audience[], Record<string, string>]>([
  [
    'an estimator with rights',
    ['everybody', 'estimator', 'office'],
    {
      search: 'usSearch',
      foot: 'usDashboard usAgenda usLeadMap usChat',
      side: 'usClients usLeads usEstimates usWorkorder usSchedule usInvoices usForms',
      settings: 'usSettings',
      plus: 'usCreateClient usCreateLead usCreateEstimate usCreateWorkorder usAppointment usCreateInvoice usPayment usTask',
    },
  ],
  [
    'an estimator without',
    ['everybody', 'estimator'],
    { foot: 'usDashboard usChat', side: 'usForms', settings: 'usSettings' },
  ],
  [
    'a field worker',
    ['everybody', 'fieldworker'],
    { foot: 'usDashboard usAgenda usChat usForms', side: 'usForms', settings: 'usSettings' },
  ],
])('leads %s where they may go', (_, audiences, expected) => {
  const menus = Object.entries(menusFor(audiences)).map(([place, entries]) => [
    place,
    entries.map(({ id }) => id).join(' '),
  ]);
  const none = { search: '', foot: '', side: '', settings: '', plus: '' };
  expect(Object.fromEntries(menus)).toEqual({ ...none, ...expected });
});
