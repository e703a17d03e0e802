/*
 * Tests both halves of the menu logic: which entries a user gets, and which entry is highlighted
 * for an address. Both tables compare whole results, so a surplus entry or a second highlight
 * fails as well as a missing one.
 */
import { Audience, currentFor, menusFor } from './menu';

// Expected ids are joined by spaces in menu order. A place that a row leaves out must be empty.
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

// The expected mark is "page" for an entry's own URL, even with a query behind it, and "true" for
// a related screen.
it.each([
  ['/estimator/client/list?search=elm', 'usClients', 'page'],
  ['/estimator/client/profile/7?tab=2', 'usClients', 'true'],
  ['/estimator/client/project/estimate/20001', 'usEstimates', 'true'],
  ['/estimator/client/project/invoice/20001/5', 'usInvoices', 'true'],
  ['/estimator/estimate/sign/12', 'usEstimates', 'true'],
  ['/estimator/lead/map', 'usLeadMap', 'page'],
  ['/estimator/workorder/appointment', 'usSchedule', 'true'],
  ['/estimator/task/3', 'usAgenda', 'true'],
  ['/chat/4', 'usChat', 'true'],
])('on %s lights %s alone', (address, id, current) => {
  // Leaving out "fieldworker" keeps each id unique in these lists, as some entries exist once per
  // role.
  const { foot, side, settings } = menusFor(['everybody', 'estimator', 'office']);
  // Entries without a mark are dropped, so exactly one pair must remain.
  const lit = [...foot, ...side, ...settings].flatMap((entry) => {
    const found = currentFor(address, entry);
    return found ? [[entry.id, found]] : [];
  });
  expect(lit).toEqual([[id, current]]);
});
