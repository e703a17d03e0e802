/*
 * Runs series of owed forms against a real router, whose URL shows which form is open. `fill`
 * returns a promise that stays pending while the test plays the user with `goOn` and `abandon`, so
 * it is awaited only after those calls.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { startApp } from '../../signin/session.testing';
import { FormRunService } from './form-run.service';

const owed = ['a', 'b'].map(
  (form_id) => ({ form_id, entity: 'clock', used_as: 'in' }) as FormDescriptor,
);

function start() {
  localStorage.clear();
  startApp();
  const router = TestBed.inject(Router);
  router.resetConfig([
    { path: '', children: [] },
    { path: 'form/tracker/in/:id', children: [] },
  ]);
  const runs = TestBed.inject(FormRunService);
  // `fill` and `leave` cause navigations that end some time later, so the URL is polled instead of
  // read once.
  const stands = (id: string) =>
    vi.waitFor(() => expect(router.url).toBe(`/form/tracker/in/${id}`));
  return { runs, stands, leave: vi.fn(() => router.navigateByUrl('/')) };
}

it('opens the owed forms in a row, and ends when the last one is done', async () => {
  const { runs, stands, leave } = start();
  const end = runs.fill(owed);
  await stands('a');
  expect(await runs.fill([])).toBe(true); // the start of the app, which owes none
  await runs.goOn('a', leave);
  await stands('b');
  expect(leave).not.toHaveBeenCalled();
  await runs.goOn('b', leave);
  expect([await end, leave.mock.calls.length]).toEqual([true, 1]);
});

it('comes to nothing when the user leaves half-way, or a form has no screen, and then opens those that waited', async () => {
  const { runs, stands, leave } = start();
  const end = runs.fill(owed);
  // No route matches this form's URL, so its navigation fails and its series ends with false. The
  // series behind it still gets its turn.
  const withoutScreen = runs.fill([{ ...owed[0], entity: 'app' }]);
  const last = runs.fill([owed[1]]);
  await stands('a');
  runs.abandon();
  expect(await end).toBe(false);
  // a form that is filled by hand is on its own
  await runs.goOn('a', leave);
  // No series is left after `abandon`, so `goOn` just leaves. That takes the router off the form's
  // URL, for which the next series waits.
  expect(leave).toHaveBeenCalledOnce();
  expect(await withoutScreen).toBe(false);
  await stands('b');
  await runs.goOn('b', leave);
  expect(await last).toBe(true);
});
