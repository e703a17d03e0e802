import { TestBed } from '@angular/core/testing';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { JobDocumentsStore } from '../../offline/document-stores';
import { settled, startLists } from '../../offline/lists/lists.testing';
import { WaitingWorkService } from '../../offline/waiting-work.service';
import { EventsService } from '../events.service';
import { OpenJobService } from './open-job.service';

it('starts a job on the device only once the start is in the queue, as the app may end right then', async () => {
  localStorage.clear();
  startLists(undefined, [OpenJobService]);
  await TestBed.inject(JobDocumentsStore).mutate({ id: 1, event_state: 0 } as AgendaEntry);
  const open = TestBed.inject(OpenJobService);
  void open.load(1, '2026-03-05');
  await vi.waitFor(() => expect(open.job()?.state).toBe(0));

  const work = TestBed.inject(WaitingWorkService);
  let goOn!: () => void;
  const gate = new Promise<void>((resolve) => (goOn = resolve));
  const edit = work.edit.bind(work);
  vi.spyOn(work, 'edit').mockImplementation(async (...change) => {
    await gate;
    return edit(...change);
  });
  void open.start();
  await settled();
  const state = async () => (await TestBed.inject(EventsService).event(1))?.event_state;
  expect(await state()).toBe(0);
  goOn();
  await expect.poll(state).toBe(2);
  expect(open.job()?.state).toBe(2);
});
