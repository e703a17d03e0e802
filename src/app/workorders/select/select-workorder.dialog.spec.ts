/*
 * Tests the dialog against a stubbed search store and a stubbed work order service. One test
 * renders a failed search and looks at the page. The other calls the dialog's own methods and
 * decides when each fetch is answered, to prove that a late answer can't replace the work order
 * chosen last. Both start from `openDialog`, whose arguments override parts of the stubs.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { signedIn, startApp } from '../../signin/session.testing';
import type { BookableLine } from '../schedule/appointment/items/booked-lines';
import { WorkorderMapService } from '../workorder-map/workorder-map.service';
import { WorkorderService } from '../workorder.service';
import { SelectWorkorderModalComponent } from './select-workorder.dialog';

const [CARMEN, SERGEI] = [1, 2];

/** Opens the dialog over a search that has found two work orders. */
function openDialog(search: object, workorders: object) {
  const rows = signal([{ id: CARMEN }, { id: SERGEI }]);
  // State is given as signals because the dialog's computed values call them. `search` is spread
  // after these entries, so a test replaces just the ones it names.
  const found = {
    ...{ workorders: rows, rows, isOutdated: signal(false) },
    ...{ total: signal(0), filtering: signal(false), failure: signal(undefined) },
    ...{ beginning: signal({}), filter: () => undefined, stop: () => undefined },
  };
  // The stubs must be provided before the component is created, as its constructor already injects
  // the store and searches.
  startApp(signedIn(), [
    { provide: WorkorderMapService, useValue: { ...found, ...search } },
    { provide: WorkorderService, useValue: workorders },
  ]);
  const fixture = TestBed.createComponent(SelectWorkorderModalComponent);
  const handOver = vi.fn<(workorder: WorkorderModel) => void>();
  // Required inputs throw when read unset, so both callbacks are set before the first rendering.
  fixture.componentRef.setInput('onWorkorderSelected', handOver);
  fixture.componentRef.setInput('close', () => undefined);
  return { fixture, handOver };
}

it('the dialog doesn’t say that nothing was found when the search has failed', async () => {
  const { fixture } = openDialog({ rows: signal([]), failure: signal({ failure: 'offline' }) }, {});
  await fixture.whenStable();
  const page = fixture.nativeElement as HTMLElement;
  expect(page.querySelector('search-failure')).not.toBeNull();
  expect(page.querySelector('wlist')).toHaveProperty('hidden', true);
});

it('the dialog hands over the work order that was chosen last, with its checked lines', async () => {
  // Resolvers of the pending fetches, oldest first. `shift` answers the oldest one, `pop` the
  // newest.
  const answers: (() => void)[] = [];
  const fetch = (id: number) =>
    new Promise((resolve) => {
      // Line ids are 10 and 11 for work order 1, and 20 and 21 for work order 2, so no id occurs
      // twice.
      const lines = [{ _id: 10 * id }, { _id: 10 * id + 1 }];
      answers.push(() => resolve({ _id: id, estimate: { items: lines } }));
    });
  const { fixture, handOver } = openDialog({}, { fetch });
  const dialog = fixture.componentInstance;
  const opened = () => dialog['selectedWorkorder']();

  const first = dialog['selectWorkorder'](CARMEN);
  answers.shift()!();
  await first;
  const line: BookableLine = opened()!.estimate!.items![0]!;
  line.checked = true;
  dialog['setChecked'](line);

  // the answer for the next one comes after the user has gone back
  const late = dialog['selectWorkorder'](SERGEI);
  const again = dialog['selectWorkorder'](CARMEN);
  answers.pop()!();
  await again;
  // This resolves the older request, for work order 2, when the selected id is 1 again, so the
  // dialog must drop it.
  answers.pop()!();
  await late;
  await fixture.whenStable();
  fixture.nativeElement.querySelector('.modal-footer .btn:not(._light)').click();
  expect(handOver.mock.calls).toMatchObject([
    [{ _id: CARMEN, estimate: { items: [{ _id: 10, checked: true }, { checked: false }] } }],
  ]);
});
