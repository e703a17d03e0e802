import { TestBed } from '@angular/core/testing';
import type { AgendaEntry } from '../../../server/fieldwork/records';
import { JobDocumentsStore } from '../offline/document-stores';
import { startApp } from '../signin/session.testing';
import { EventsService } from './events.service';

it('keeps all that is noted about a job at once', async () => {
  startApp();
  const job = { id: 1, event_state: 0, event_report: { ev_start_travel: '' } } as AgendaEntry;
  await TestBed.inject(JobDocumentsStore).mutate(job);
  const events = TestBed.inject(EventsService);
  const ev_start_travel = '2026-03-05 08:00:00';
  await Promise.all([
    events.change(1, { event_report: { ev_start_travel } }),
    events.change(1, { event_state: 1 }),
  ]);
  expect(await events.event(1)).toMatchObject({
    event_state: 1,
    event_report: { ev_start_travel },
  });
});
