/*
 * Defines the menus as data and answers two questions about them: what a user sees, and what is
 * highlighted. `menusFor` filters the entries of each place by the user's audiences and keeps
 * their order. `currentFor` judges one entry at a time: it first compares the entry's URL with the
 * address, then looks for the section that the address belongs to. The ids link the two tables, so
 * an entry whose id has no section can be marked on its own screen only.
 */
import type { DialogKey } from '../../core/modal/dialog-options';

/**
 * The users for whom a menu entry is shown. "office" is an estimator who may also see the company's clients and sales.
 */
export type Audience = 'everybody' | 'estimator' | 'office' | 'fieldworker';

/**
 * An entry has either a `url` or a `dialog`; the table below gives none of them both.
 */
export interface MenuEntry {
  /** Id of the entry's element. */
  id: string;
  /** Translation key of the entry's text. */
  label: string;
  icon: string;
  /** URL of the entry's screen. */
  url?: string;
  /**
   * Dialog to open instead of a screen. Such an entry has no URL that `currentFor` could match.
   */
  dialog?: DialogKey;
  /**
   * Holds a single audience. An entry with a different URL for each role is therefore listed twice
   * under one id, as `usDashboard` is; passing both roles to `menusFor` would return both.
   */
  for: Audience;
}

/** All entries of the menus for signed-in users. */
// prettier-ignore
const entries = {
  search: [
    { id: 'usSearch', label: 's.globalSearch', icon: 'search', url: '/estimator/search', for: 'office' },
  ],
  foot: [
    { id: 'usDashboard', label: 'u.dashboard', icon: 'dashboard', url: '/estimator/dashboard', for: 'estimator' },
    { id: 'usDashboard', label: 'u.dashboard', icon: 'dashboard', url: '/fieldworker/dashboard', for: 'fieldworker' },
    { id: 'usAgenda', label: 'u.agenda', icon: 'agenda', url: '/estimator/agenda', for: 'office' },
    { id: 'usAgenda', label: 'u.agenda', icon: 'agenda', url: '/fieldworker/agenda', for: 'fieldworker' },
    { id: 'usLeadMap', label: 's.leadMap', icon: 'map', url: '/estimator/lead/map', for: 'office' },
    { id: 'usChat', label: 'x.messages', icon: 'chat', url: '/messenger', for: 'everybody' },
    { id: 'usForms', label: 'u.forms', icon: 'clipboard', url: '/forms', for: 'fieldworker' },
  ],
  side: [
    { id: 'usClients', label: 'u.clients', icon: 'users', url: '/estimator/client/list', for: 'office' },
    { id: 'usLeads', label: 'u.leads', icon: 'phone-incoming', url: '/estimator/lead/list', for: 'office' },
    { id: 'usEstimates', label: 'u.estimates', icon: 'clipboard', url: '/estimator/estimate/list', for: 'office' },
    { id: 'usWorkorder', label: 'u.workorders', icon: 'briefcase', url: '/estimator/workorder/list', for: 'office' },
    { id: 'usSchedule', label: 'u.crewSchedule', icon: 'trello', url: '/estimator/schedule', for: 'office' },
    { id: 'usInvoices', label: 'u.invoices', icon: 'dollar-sign', url: '/estimator/invoice/list', for: 'office' },
    { id: 'usForms', label: 'u.forms', icon: 'clipboard', url: '/forms', for: 'everybody' },
  ],
  settings: [
    { id: 'usSettings', label: 'u.settings', icon: 'settings', url: '/settings', for: 'everybody' },
  ],
  plus: [
    { id: 'usCreateClient', label: 'u.client', icon: 'user', url: '/estimator/client/create', for: 'office' },
    { id: 'usCreateLead', label: 'u.lead', icon: 'phone-incoming', url: '/estimator/lead/create', for: 'office' },
    { id: 'usCreateEstimate', label: 'u.estimate', icon: 'clipboard', url: '/estimator/fill/estimate', for: 'office' },
    { id: 'usCreateWorkorder', label: 'u.workorder', icon: 'briefcase', url: '/estimator/fill/workorder', for: 'office' },
    { id: 'usAppointment', label: 'u.scheduleWo', icon: 'trello', url: '/estimator/schedule', for: 'office' },
    { id: 'usCreateInvoice', label: 'u.invoice', icon: 'dollar-sign', url: '/estimator/fill/invoice', for: 'office' },
    { id: 'usPayment', label: 'u.payment', icon: 'credit-card', dialog: 'payment', for: 'office' },
    { id: 'usTask', label: 'u.task', icon: 'check-circle', url: '/estimator/task/create', for: 'office' },
  ],
} satisfies Record<string, MenuEntry[]>;

/**
 * Takes its keys from the table, so a new place there becomes part of this type by itself.
 */
export type Menus = Record<keyof typeof entries, MenuEntry[]>;

/**
 * Keeps every place, with an empty list where nothing fits, so callers needn't check for missing
 * ones. For "everybody" and "estimator", `foot` holds `usDashboard` with the estimator's URL and
 * `usChat`, while `search` and `plus` are empty. The lists are new, but their entries are the
 * shared objects of the table and mustn't be changed.
 */
export function menusFor(audiences: Audience[]): Menus {
  const shows = ({ for: audience }: MenuEntry) => audiences.includes(audience);
  // The cast is needed because `Object.fromEntries` loses the names of the keys.
  return Object.fromEntries(
    Object.entries(entries).map(([place, list]) => [place, list.filter(shows)]),
  ) as Menus;
}

/** The menu entries to highlight, with the URLs of their screens without "/estimator/" or "/fieldworker/". */
const sections: [id: string, addresses: RegExp][] = [
  ['usDashboard', /^dashboard/],
  ['usAgenda', /^(agenda|task|job)/],
  ['usLeadMap', /^lead\/map/],
  ['usChat', /^(messenger|chat)/],
  ['usClients', /^(client\/(list|create|profile)|tree_inventory)/],
  ['usLeads', /^(lead|client\/project\/(lead|notes))/],
  ['usEstimates', /^(estimate|service|fill\/estimate|client\/project\/estimate)/],
  ['usSchedule', /^(schedule|workorder\/(select|appointment))/],
  ['usWorkorder', /^(workorder|fill\/workorder|client\/project\/workorder)/],
  ['usInvoices', /^(invoice|fill\/invoice|client\/project\/(invoice|payments))/],
  ['usForms', /^(form|incedent|repair)/],
  ['usSettings', /^settings/],
];

/** The `aria-current` of a menu entry: "page" on its own screen, "true" on another screen that belongs to it. */
export function currentFor(address: string, { id, url }: MenuEntry): 'page' | 'true' | null {
  // Cuts off query and fragment: "/estimator/client/list?search=elm" becomes
  // "/estimator/client/list", which equals the URL of `usClients`.
  const [path] = address.split(/[?#]/);
  if (path === url) return 'page';
  // Removes the role, so one pattern serves both: "/estimator/task/3" becomes "task/3", and
  // "/chat/4" becomes "chat/4".
  const inArea = path.replace(/^\/(estimator\/|fieldworker\/)?/, '');
  // The first match wins, so narrow patterns must stand before wide ones. "lead/map" also fits
  // `usLeads`, and "workorder/appointment" also fits `usWorkorder`; they go to `usLeadMap` and
  // `usSchedule` because those come earlier.
  const section = sections.find(([, addresses]) => addresses.test(inArea));
  // An address that fits no section gives undefined here, which equals no id, so the result is
  // null.
  return section?.[0] === id ? 'true' : null;
}
