/*
 * Runs `due` and then `fill` against a load that never settles, once with a known configuration
 * and once without, and checks whether `fill` is reached.
 */
import { TestBed } from '@angular/core/testing';
import type { FormServiceConfig } from '../../../../server/fieldwork/records';
import { FormServerService } from '../../offline/forms/form-server.service';
import { startApp } from '../../signin/session.testing';
import { ClockFormsService } from './clock-forms.service';
import { FormRunService } from './form-run.service';
import { FormsService } from './forms.service';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each([
  ['opens the forms that the device knows after a moment', {} as FormServiceConfig, 1],
  ['waits for the forms of a new device', null, 0],
])('on a line that hangs, a tap %s', async (_, known, opened) => {
  vi.useFakeTimers();
  startApp();
  if (known) TestBed.inject(FormServerService).use(known);
  vi.spyOn(TestBed.inject(FormsService), 'load').mockReturnValue(new Promise(() => undefined));
  const fill = vi.spyOn(TestBed.inject(FormRunService), 'fill').mockResolvedValue(true);
  const forms = TestBed.inject(ClockFormsService);
  // Not awaited, as without a known configuration `due` waits for the load itself and would hang
  // the test.
  void forms.due('in').then((due) => forms.fill(due));
  await vi.advanceTimersByTimeAsync(1500);
  // Counts calls, not forms: `fill` is called even with an empty list.
  expect(fill).toHaveBeenCalledTimes(opened);
});
