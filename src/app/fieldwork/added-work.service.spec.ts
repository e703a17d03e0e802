import { TestBed } from '@angular/core/testing';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { startLists } from '../offline/lists/lists.testing';
import type { UserModel } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { AddedWorkService } from './added-work.service';
import { COMPLETED, DECLINED, NEW } from './job-items/job-line';
import { FINISHED, IN_PROGRESS } from './job.model';

it.each([
  ['is under way, unless the client had declined it', IN_PROGRESS, [NEW, COMPLETED]],
  ['is finished, if the crew has done it', FINISHED, [COMPLETED]],
])('the leader hears of a line that the office deletes while the job %s', (_, state, missed) => {
  const app = startLists();
  vi.spyOn(TestBed.inject(UserService), 'user').mockReturnValue({ id: 7 } as UserModel);
  const job = { event_state: state, team_leader_user_id: 7, client_name: 'Ada' } as AgendaEntry;
  const isTold = (service_status: number) => {
    const known = { ...job, estimate_services: [{ id: 1, service_status }] } as AgendaEntry;
    const before = app.told.length;
    TestBed.inject(AddedWorkService).compare({ ...job, estimate_services: [] }, known);
    return app.told.length > before;
  };
  expect([NEW, DECLINED, COMPLETED].filter(isTold)).toEqual(missed);
});
