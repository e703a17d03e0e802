/*
 * Checks which alerts a job's leader gets when the server's lines differ from those on the device.
 * Each test gets a reader for one job state from leaderOf, then passes it the known lines first
 * and the sent ones second.
 */
import { TestBed } from '@angular/core/testing';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { startLists } from '../offline/lists/lists.testing';
import type { UserModel } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { AddedWorkService } from './added-work.service';
import { COMPLETED, DECLINED, NEW } from './job-items/job-line';
import { FINISHED, IN_PROGRESS } from './job.model';

/** Returns a function that gives what the leader of a job in this state reads once the office has changed its lines. */
function leaderOf(event_state: number) {
  const app = startLists();
  // Must equal the job's team_leader_user_id, as compare returns early for anyone else.
  vi.spyOn(TestBed.inject(UserService), 'user').mockReturnValue({ id: 7 } as UserModel);
  const jobWith = (estimate_services: object[]) =>
    ({ event_state, team_leader_user_id: 7, client_name: 'Ada', estimate_services }) as AgendaEntry;
  return (known: object[], sent: object[]) => {
    // Messages pile up over the calls of one reader, so only those after this count belong to this
    // call.
    const before = app.told.length;
    TestBed.inject(AddedWorkService).compare(jobWith(sent), jobWith(known));
    return app.told.slice(before).join();
  };
}

it.each([
  ['is under way, unless the client had declined it', IN_PROGRESS, [NEW, COMPLETED]],
  ['is finished, if the crew has done it', FINISHED, [COMPLETED]],
])('the leader hears of a line that the office removes while the job %s', (_, state, missed) => {
  const read = leaderOf(state);
  const line = (service_status: number) => [{ id: 1, service_status }];
  // A line may be deleted or come back as declined, and both must read the same.
  for (const sent of [[], line(DECLINED)]) {
    const isTold = (status: number) => read(line(status), sent).includes('removedFromYourJob');
    expect([NEW, DECLINED, COMPLETED].filter(isTold)).toEqual(missed);
  }
});

it('the leader hears of the parts of a bundle that the office removes or adds, and of a line that the client wants after all', () => {
  const read = leaderOf(FINISHED);
  const bundle = (...parts: string[]) => {
    // Parts are matched by id: Roof is 1 and Brush 2, so leaving out Brush keeps Roof's match.
    const items = parts.map((service_name, at) => ({
      id: at + 1,
      service_name,
      service_status: COMPLETED,
    }));
    return [{ id: 9, service_name: 'Storm set', service_status: COMPLETED, items }];
  };
  expect(read(bundle('Roof', 'Brush'), bundle('Roof'))).toMatch(/Brush.*removedFromYourJob/s);
  // Brush counts although it is completed, because it isn't among the job's top-level lines.
  expect(read(bundle('Roof'), bundle('Roof', 'Brush'))).toMatch(/Brush.*addedToFinishedJob/s);
  expect(read(bundle('Roof'), bundle('Roof'))).toBe('');
  const line = (service_status: number) => [{ id: 1, service_status }];
  expect(read(line(DECLINED), line(NEW))).toContain('addedToFinishedJob');
});
