import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { MODAL_CONFIG } from '../core/modal/modal-config';
import { ModalService } from '../core/modal/modal.service';
import { ScreensService } from '../core/screens.service';
import { startLists } from '../offline/lists/lists.testing';
import { ConfigService } from '../signin/config.service';
import type { LeadModel } from '../signin/models/lead.model';
import { client, lead as raw } from '../signin/models/records.testing';
import { UxService } from '../signin/ux.service';
import { LeadMenuService } from './lead-menu.service';

@Component({ template: '' })
class Screen {}

const screens = [
  'client/project/lead/:id',
  'client/profile/:id',
  'estimate/create',
  'task/create',
  'here',
];

async function start({ screens: paths = screens, dialogs = ['coreLeadCreate', 'changeStatus'] }) {
  const app = startLists();
  for (const key of dialogs) TestBed.inject(MODAL_CONFIG).modals[key] = vi.fn();
  const [router, config] = [TestBed.inject(Router), TestBed.inject(ConfigService)];
  router.resetConfig(paths.map((path) => ({ path: `estimator/${path}`, component: Screen })));
  await TestBed.inject(ScreensService).load();
  config.leadStatuses.set([
    { id: 1, name: 'New', estimated: false, declined: false, default: true },
    { id: 2, name: 'Quoted', estimated: true, declined: false, default: false },
  ]);
  const lead: LeadModel = {
    ...TestBed.inject(UxService).getFormattedLead({ ...raw, client }),
    ...{ statusId: 1, status: null, dateCreated: '2026-03-01 10:00:00' },
  };
  lead.client!.primaryContact = { phone: '7055550131', email: 'ann@oak.example' };
  const menu = TestBed.inject(LeadMenuService);
  const shown = () =>
    config
      .menu()
      .flatMap(({ name, hidden }) => (hidden ? [] : name))
      .join(' ');
  return { ...app, router, config, lead, menu, shown };
}

beforeEach(() => localStorage.clear());

const all =
  'leadProfile clientProfile edit addEstimate addTask changeAssignee changeStatus call sendEmail ride delete';
const without = (...names: string[]) =>
  all
    .split(' ')
    .filter((name) => !names.includes(name))
    .join(' ');

type App = Awaited<ReturnType<typeof start>>;

it.each<[string, (app: App) => unknown, string]>([
  ['of a new lead', () => undefined, all],
  [
    'of an estimated one',
    ({ lead }) => (lead.statusId = 2),
    without('addEstimate', 'changeAssignee', 'changeStatus'),
  ],
  [
    'without network',
    ({ online }) => online.set(false),
    'leadProfile clientProfile edit addEstimate call',
  ],
  [
    'of who may not change what is done',
    ({ config }) => config.permissions.set({ isADPC: 0 }),
    without('changeAssignee', 'delete'),
  ],
  [
    'in a closed period',
    ({ config }) => config.lock_financial_period_date.set('2026.03.02'),
    without('delete'),
  ],
  [
    'of a client without contact',
    ({ lead }) => (lead.client!.primaryContact = undefined),
    without('call', 'sendEmail'),
  ],
])('shows in the menu %s what can be done', async (_, change, expected) => {
  const app = await start({});
  change(app);
  app.menu.leadMenu(app.lead);
  expect(app.shown()).toBe(expected);
});

it('leaves out what has no screen or dialog, and what the caller hides', async () => {
  const { menu, lead, config, shown } = await start({ screens: [], dialogs: [] });
  const click = vi.fn();
  menu.leadMenu(lead, { ride: { hidden: true }, call: { click } });
  expect(shown()).toBe('changeAssignee call sendEmail delete');
  config
    .menu()
    .find(({ name }) => name === 'call')!
    .click();
  expect(click).toHaveBeenCalledOnce();
});

it('opens a lead in its project, and until there is one in its menu', async () => {
  const there = await start({});
  await there.menu.openLead(7);
  await vi.waitFor(() => expect(there.router.url).toBe('/estimator/client/project/lead/7'));

  const { menu, answer, shown, told, router } = await start({ screens: ['here'] });
  const opened = menu.openLead(raw.id);
  await answer(`/leads/fetch/${raw.id}`, { data: { lead: raw, client } });
  await opened;
  expect(shown()).toContain('ride');

  TestBed.inject(ConfigService).menu.set([]);
  void menu.openLead(8);
  await answer('/leads/fetch/8', { status: false });
  expect([shown(), told]).toEqual(['', ['a.projectNotAvailable']]);

  void menu.openLead(raw.id);
  await router.navigateByUrl('/estimator/here');
  await answer(`/leads/fetch/${raw.id}`, { data: { lead: raw, client } });
  expect(shown()).toBe('');
});

it('keeps the form open when its changes are refused', async () => {
  const { menu, lead, config, answer } = await start({});
  const show = vi.spyOn(TestBed.inject(ModalService), 'show').mockReturnValue(undefined);
  const refresh = vi.fn();
  menu.leadMenu({ ...lead, projectContact: {} }, { refresh: { refresh } });
  config
    .menu()
    .find(({ name }) => name === 'edit')!
    .click();
  const { onSubmit } = show.mock.calls[0][0] as { onSubmit: (lead: object) => Promise<boolean> };
  for (const status of [false, true]) {
    const sent = onSubmit({ ...lead, description: 'Oak' });
    await answer('/leads/update_lead', { status, message: 'No' });
    expect(await sent).toBe(status);
    await vi.waitFor(() => expect(refresh).toHaveBeenCalledTimes(Number(status)));
  }
});
