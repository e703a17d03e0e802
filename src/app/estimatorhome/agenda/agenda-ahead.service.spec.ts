/*
 * Checks which events make the look-ahead service ask for tasks again, by counting calls of a
 * mocked `loadAhead`. The order matters: the role is restored and `config` completed before the
 * service is created, as it loads nothing without both.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { startLists } from '../../offline/lists/lists.testing';
import { UserService } from '../../signin/user.service';
import { AgendaAheadService } from './agenda-ahead.service';
import { AgendaTasksService } from './agenda-tasks.service';

it('loads the agenda again for what the office books during the day, on any screen', async () => {
  startLists();
  await TestBed.inject(UserService).restored;
  const core = TestBed.inject(CoreService);
  core.complete('config');
  const load = vi.spyOn(TestBed.inject(AgendaTasksService), 'loadAhead').mockResolvedValue(true);
  TestBed.inject(AgendaAheadService);
  // The count is cleared first, so the load made when the service was created isn't included.
  const callsAfter = async (happens: () => unknown) => {
    load.mockClear();
    happens();
    await Promise.resolve();
    return load.mock.calls.length;
  };
  expect(await callsAfter(() => core.emit('online', true))).toBe(1);
  // This event asks for a load as well, but the tasks are only moments old and still count as new.
  expect(await callsAfter(() => core.emit('config', true))).toBe(0);
  // Ten minutes is past the five for which tasks stay fresh, so the focus event loads again.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 10 * 60_000);
  expect(await callsAfter(() => window.dispatchEvent(new Event('focus')))).toBe(1);
  clock.mockRestore();
});
