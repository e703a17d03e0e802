/*
 * Tests the estimate's menu through the real service: which entries are visible in which
 * situation, where editing leads, and when a deletion is reported. `start()` sets up the app with
 * one estimate, and its `open()` opens the menu and returns the visible entries. The tests then
 * compare names or click an entry.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { startLists } from '../offline/lists/lists.testing';
import { ConfigService } from '../company/config.service';
import type { EstimateModel } from '../company/models/estimate.model';
import { EstimateMenuService } from './estimate-menu.service';

/**
 * An empty target for the editor's route, so that the navigation can succeed and `router.url`
 * changes.
 */
@Component({ template: '' })
class Screen {}

function start() {
  const app = startLists();
  const [router, config] = [TestBed.inject(Router), TestBed.inject(ConfigService)];
  router.resetConfig([{ path: 'estimator/estimate/create', component: Screen }]);
  // All flags are off here, and each status below switches on just the one it is about.
  const status = { declined: false, confirmed: false, default: false, sent: false };
  config.estimateStatuses.set([
    { id: 1, name: 'New', ...status, default: true },
    { id: 6, name: 'Confirmed', ...status, confirmed: true },
  ]);
  const estimate = {
    ...{ _id: 30001, statusId: 1, dateCreated: '2026-03-01 10:00:00', portalUrl: 'https://oak' },
    client: { _id: 10001, primaryContact: { phone: '7055550131' } },
    lead: { _id: 20001, address: '1 Elm Street' },
  } as EstimateModel;
  // Builds the menu anew on each call, so changes made to the app or the estimate beforehand show
  // in it. Hidden entries are filtered out, as a user wouldn't see them.
  const open = (refresh: () => unknown = vi.fn()) => {
    const { client, lead } = estimate;
    const options = { refresh: { refresh } };
    TestBed.inject(EstimateMenuService).estimateMenu(client, lead, estimate, options);
    return config.menu().filter(({ hidden }) => !hidden);
  };
  return { ...app, router, config, estimate, open };
}

// Keeps what one test stored from reaching the next.
beforeEach(() => localStorage.clear());

type App = ReturnType<typeof start>;

// Each row has a suffix for the title, a change made before the menu opens, and the visible names
// in order. In the last row the estimate of 1 March lies before the lock date of 2 March, so
// `delete` is gone.
it.each<[string, (app: App) => unknown, string]>([
  [
    '',
    () => 0,
    'estimateProfile clientProfile edit signEstimate copy call changeStatus sendEmail estimatePDF ride estimatePortal delete',
  ],
  [
    ' that is confirmed',
    ({ estimate }) => (estimate.statusId = 6),
    'estimateProfile clientProfile edit copy call changeStatus sendEmail estimatePDF ride estimatePortal delete',
  ],
  [
    ' without network',
    ({ online }) => online.set(false),
    'estimateProfile edit signEstimate call estimatePortal',
  ],
  [
    ' of a closed period',
    ({ config }) => config.lock_financial_period_date.set('2026.03.02'),
    'estimateProfile clientProfile edit signEstimate copy call changeStatus sendEmail estimatePDF ride estimatePortal',
  ],
])('offers for an estimate%s what can be done', async (_, change, expected) => {
  const app = start();
  change(app);
  const names = app.open().map(({ name }) => name);
  expect(names.join(' ')).toBe(expected);
});

it('opens the editor with the estimate, its lead and its client', async () => {
  const { open, router } = start();
  open()
    .find(({ name }) => name === 'edit')!
    .click();
  // The click doesn't return the navigation's promise, so the address has to be waited for.
  await vi.waitFor(() =>
    expect(router.url).toBe(
      '/estimator/estimate/create?type=estimate&client_id=10001&lead_id=20001&estimate_id=30001',
    ),
  );
});

it('tells of a deletion only when the server has deleted', async () => {
  const { open, answer, told } = start();
  const changed = vi.fn();
  for (const [reply, times] of [
    [{ status: false, message: 'Invoiced' }, 0],
    [{ status: 'ok' }, 1],
  ] as const) {
    // `delete` is the last visible entry. Its click isn't awaited, because it can finish only
    // after the answers given below.
    void open(changed).at(-1)!.click();
    const project = { status: true, data: { lead: { lead_id: 20001 } } };
    // before the question and after it
    await answer('/project/details/20001', project);
    await answer('/project/details/20001', project);
    await answer('/estimates/delete', reply);
    // The same mock serves both rounds, so the counts add up: none after the refusal, one after
    // the success.
    await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(times));
  }
  // The refusal's message is shown once, and the success adds none.
  expect(told).toEqual(['Invoiced']);
});
