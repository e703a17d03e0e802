/*
 * Pins down both sides of a job's form: the request that `reportOf` builds for the server, and the
 * changes that `afterForm` gives for the job on the device. Both functions get the date or time as
 * an argument, so the expected values hold on any day and need no fake clock.
 */
import type { AgendaEntry, FormDescriptor } from '../../../../server/fieldwork/records';
import { afterForm, reportOf } from './form-report';

const form = (fields: Partial<FormDescriptor>) => ({ form_id: 'f', ...fields }) as FormDescriptor;
/**
 * The ride's start is empty and the work's start is known. `reportOf` therefore sends 8:10 for
 * both, whereas `afterForm` fills the empty one with its own `now`.
 */
const job = {
  event_state: 1,
  members: [{ user_id: 4, pw_work_classification_id: 2 }],
  event_report: { ev_start_travel: '', ev_start_work: '2026-05-04 08:10:00' },
} as AgendaEntry;
const today = '2026-05-04';
/** Times that are sent at 8:10 for a job whose ride wasn't recorded. */
const times = {
  event_start_travel: '2026-05-04 08:10:00',
  event_start_work: '2026-05-04 08:10:00',
};

it.each<[FormDescriptor, number | undefined, string, object]>([
  [form({ entity: 'clock', used_as: 'in' }), undefined, '/formio/submission', { used_as: 'in' }],
  [form({ entity: 'general', used_as: null }), undefined, '/formio/submission', {}],
  [
    form({ entity: 'event', used_as: 'safety' }),
    5,
    '/jobs/start/5',
    { entity_id: 5, used_as: 'safety', members: job.members, ...times },
  ],
  [
    form({ entity: 'event', used_as: 'finish' }),
    5,
    '/jobs/stop/5',
    {
      ...{ entity_id: 5, used_as: 'finish', status: 'unfinished', date: today, ev_event_id: 5 },
      ...{ event_payment: 'no', expenses: 'no', event_damage: 'no', malfunctions_equipment: 'no' },
      ...times,
    },
  ],
])('reports %o', (descriptor, jobId, path, body) => {
  const { entity } = descriptor;
  expect(reportOf(descriptor, today, jobId, jobId ? job : undefined)).toEqual({
    path,
    body: { form_id: 'f', entity, ...body },
  });
});

it('moves a job on, and keeps the times that are known', () => {
  const now = '2026-05-04 09:00:00';
  expect(afterForm('safety', now, job)).toEqual({
    event_state: 2,
    event_report: { ev_start_travel: now, ev_start_work: '2026-05-04 08:10:00' },
  });
  // The state never goes back: starting gives 2, but the larger value wins, so a job in state 3
  // stays there.
  expect(afterForm('safety', now, { ...job, event_state: 3 }).event_state).toBe(3);
});
