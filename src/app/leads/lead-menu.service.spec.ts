/*
 * Tests which entries a lead's menu offers in a given situation and what a click on them does.
 * `start` prepares the app, the statuses and a lead that allows every entry; a test changes one
 * thing, opens the menu and reads it back from the config service. The change has to come before
 * `leadMenu`, which works out what is hidden when it is called. For the lead's form, `openForm`
 * catches the `onSubmit` handed to the modal service, so that tests can call it as the form would.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { ModalService } from '../core/modal/modal.service';
import { startLists } from '../offline/lists/lists.testing';
import { ConfigService } from '../company/config.service';
import type { LeadModel } from '../company/models/lead.model';
import { client, lead as raw } from '../company/models/records.testing';
import { UxService } from '../company/ux.service';
import { MovedProjects } from '../clients/moved-projects.service';
import { PlannedVisits } from '../clients/planned-visits.service';
import { NOT_ASSIGNED } from '../signin/user.model';
import { LeadMenuService } from './lead-menu.service';
import { LeadService } from './lead.service';

/**
 * The router needs a component to activate before it can finish a navigation to the lead's route.
 */
@Component({ template: '' })
class Screen {}

function start() {
  const app = startLists();
  const [router, config] = [TestBed.inject(Router), TestBed.inject(ConfigService)];
  router.resetConfig([{ path: 'estimator/client/project/lead/:id', component: Screen }]);
  config.leadStatuses.set([
    { id: 1, name: 'New', estimated: false, declined: false, default: true },
    { id: 2, name: 'Quoted', estimated: true, declined: false, default: false },
  ]);
  // The later members win. With no `status`, only `statusId` tells how far the lead is, and the
  // creation on 1 March falls before the lock date of 2 March in the closed period's case.
  const lead: LeadModel = {
    ...TestBed.inject(UxService).getFormattedLead({ ...raw, client }),
    ...{ statusId: 1, status: null, dateCreated: '2026-03-01 10:00:00' },
  };
  lead.client!.primaryContact = { phone: '7055550131', email: 'ann@oak.example' };
  const menu = TestBed.inject(LeadMenuService);
  // Names stay in menu order, so comparing the text checks the order of the entries too.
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

type App = ReturnType<typeof start>;

// Each row holds a title, a change made before the menu opens, and the names then expected. What
// the change returns is ignored.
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
  const app = start();
  change(app);
  app.menu.leadMenu(app.lead);
  expect(app.shown()).toBe(expected);
});

it('leaves out what the caller hides, and does what they ask', () => {
  const { menu, lead, config, shown } = start();
  const click = vi.fn();
  menu.leadMenu(lead, { ride: { hidden: true }, call: { click } });
  expect(shown()).toBe(without('ride'));
  config
    .menu()
    .find(({ name }) => name === 'call')!
    .click();
  expect(click).toHaveBeenCalledOnce();
});

it('opens a lead in its project', async () => {
  const there = start();
  await there.menu.openLead(7);
  await vi.waitFor(() => expect(there.router.url).toBe('/estimator/client/project/lead/7'));
});

/** Opens the lead's form from the menu. Returns what the form calls with its values, and with the lead as it was. */
function openForm({ menu, lead, config }: App, refresh = vi.fn()) {
  const show = vi.spyOn(TestBed.inject(ModalService), 'show').mockReturnValue(undefined);
  // `projectContact` only has to be there: with it, "edit" shows the form at once. Without it the
  // client would be fetched first, and `show` would have no call to read below.
  menu.leadMenu({ ...lead, projectContact: {} }, { refresh: { refresh } });
  config
    .menu()
    .find(({ name }) => name === 'edit')!
    .click();
  return (show.mock.calls[0][0] as { onSubmit: (...leads: object[]) => Promise<boolean> }).onSubmit;
}

it('keeps the form open when its changes are refused', async () => {
  const app = start();
  const refresh = vi.fn();
  const onSubmit = openForm(app, refresh);
  // The refusal comes first and must leave the count at 0; the accepted change then brings it to
  // 1.
  for (const status of [false, true]) {
    // Not awaited yet, since the promise settles only after the request has been answered on the
    // next line.
    const sent = onSubmit({ ...app.lead, description: 'Oak' });
    await app.answer('/leads/update_lead', { status, message: 'No' });
    expect(await sent).toBe(status);
    await vi.waitFor(() => expect(refresh).toHaveBeenCalledTimes(Number(status)));
  }
});

it('tells which visits stay if the form gives the lead to a colleague, and only then', async () => {
  const app = start();
  const onSubmit = openForm(app);
  // Any result other than "failed" counts as saved, so both submissions go on to their follow-up
  // steps.
  vi.spyOn(TestBed.inject(LeadService), 'update').mockResolvedValue('taken');
  const tellLeft = vi.spyOn(TestBed.inject(PlannedVisits), 'tellLeft').mockResolvedValue();
  const followLead = vi.spyOn(TestBed.inject(MovedProjects), 'followLead').mockResolvedValue();
  // An `estimatorId` of 0 and `NOT_ASSIGNED` both mean nobody, so the first submission changes no
  // estimator, while the second goes from nobody to 3.
  const nobodys = { ...app.lead, estimatorId: 0 };
  await onSubmit({ ...nobodys, estimatorId: NOT_ASSIGNED }, nobodys);
  await onSubmit({ ...nobodys, estimatorId: 3 }, nobodys);
  await vi.waitFor(() => expect(tellLeft).toHaveBeenCalled());
  // the form also asks about the client's own address, by a service that is loaded for it
  await vi.waitFor(() => expect(followLead).toHaveBeenCalledTimes(2));
  // Comparing the whole list of calls also proves that the first submission told nothing.
  expect(tellLeft.mock.calls).toEqual([[app.lead._id, 3]]);
});
