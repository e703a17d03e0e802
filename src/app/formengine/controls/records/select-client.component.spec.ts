/*
 * Checks which row the client picker shows for a given client, what it reports and how it filters
 * during a search. `show` mounts the picker, answers the first page and returns helpers that act
 * on the inner select. Server answers are given by hand, so a test decides whether one comes
 * before or after the user's choice.
 */
import { inputBinding, outputBinding, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { Router } from '@angular/router';
import { idsOf, settled, startLists } from '../../../offline/lists/lists.testing';
import type { ClientModel } from '../../../company/models/client.model';
import { WSelectComponent } from '../select/wselect.component';
import { GivenClient, readClient, SelectClientComponent } from './select-client.component';

const page = {
  data: [
    { id: 3, name: 'Ash Hill' },
    { id: 2, name: 'Oak Lane' },
  ],
};

async function show(given?: GivenClient) {
  localStorage.clear();
  const app = startLists();
  const selected = signal<GivenClient | null | undefined>(given);
  const reports: unknown[] = [];
  const fixture = TestBed.createComponent(SelectClientComponent, {
    bindings: [
      inputBinding('selected', selected),
      inputBinding('returnType', () => 'id'),
      inputBinding('createClient', () => true),
      outputBinding('wChangeClient', (value) => reports.push(value)),
    ],
  });
  fixture.detectChanges();
  await app.answer('/clients/get/1', page);
  const select: WSelectComponent = fixture.debugElement.query(
    By.directive(WSelectComponent),
  ).componentInstance;
  // Change detection runs first, so that a signal set just before has reached the select through
  // its bindings.
  const rows = () => (fixture.detectChanges(), select.items() as ClientModel[]);
  const shown = () => (fixture.detectChanges(), select.placeholderTitle());
  return { ...app, fixture, selected, reports, select, rows, shown };
}

// NaN, like null, ends as undefined through `|| undefined`. `{ _id: 12 }` has no name, so it
// doesn't count as a record.
it.each([
  ['12', 12],
  [{ client_id: '12' }, 12],
  [{ _id: 12 }, 12],
  [NaN, undefined],
  [null, undefined],
])('takes %j for the client %s, whose record is still to be had', (given, id) => {
  expect(readClient(given)).toEqual({ id, record: undefined });
});

describe('select-client', () => {
  it('lists a given client first, and reports only a change by the user', async () => {
    const { answer, select, rows, shown, reports } = await show(1);
    await answer('/clients/details/1', { data: { id: 1, name: 'Elm Court' } });
    expect([idsOf(rows()), shown()]).toEqual([[1, 3, 2], 'Elm Court']);
    // Client 1 is already the choice, so this click reports nothing; the next one picks Oak Lane,
    // with id 2.
    select.item_onclick(rows()[0]);
    select.item_onclick(rows()[2]);
    expect(reports).toEqual([2]);
  });

  it("keeps the user's choice when the given client comes late", async () => {
    const { answer, select, rows, shown, selected } = await show(1);
    // Client 1 is still being looked up, so the first row is Ash Hill. Picking it replaces the
    // choice that the lookup started from, and the late answer is dropped.
    select.item_onclick(rows()[0]);
    await answer('/clients/details/1', { data: { id: 1, name: 'Elm Court' } });
    expect(shown()).toBe('Ash Hill');
    selected.set(null);
    expect(shown()).toBe('c.notSelected');
  });

  it("narrows its rows with each letter, and doesn't say 'nothing' before the server has", async () => {
    const { answer, select, rows } = await show();
    select.selectShow.set(true);
    select._search.set('oak');
    expect(idsOf(rows())).toEqual([2]);
    // No loaded name contains "oaks", but the loaded rows still answer the empty search, so the
    // picker counts as loading.
    select._search.set('oaks');
    expect([rows(), select.loading()]).toEqual([[], true]);
    select.emitSearch();
    await answer('/clients/get/1', { data: [] });
    expect([rows(), select.loading()]).toEqual([[], false]);
  });

  // Only the path is passed on, so `?day=2` is lost; a new lead sends a flag instead.
  it.each([
    ['/estimator/lead/create?tab=1', '?with_lead=true'],
    ['/tasks?day=2', '?from=%2Ftasks'],
  ])('leads from %s to a new client', async (from, query) => {
    const { fixture } = await show();
    const router = TestBed.inject(Router);
    await router.navigateByUrl(from);
    fixture.nativeElement.querySelector('[aria-label="c.createClient"]').click();
    await settled();
    expect(router.url).toBe(`/estimator/client/create${query}`);
  });
});
