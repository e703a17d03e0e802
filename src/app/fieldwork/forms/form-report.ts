import type { AgendaEntry, FormDescriptor } from '../../../../server/fieldwork/records';
import type { FormReport } from '../../offline/forms/form-submission';
import type { JobChange } from '../events.service';
import { FINISHED, IN_PROGRESS } from '../job.model';

/** The request that reports a new submission to the company's server. A job's form also starts or ends the job. */
export function reportOf(
  { form_id, used_as, entity }: FormDescriptor,
  today: string,
  jobId?: number,
  job?: AgendaEntry,
): FormReport {
  if (!jobId) {
    const body = { form_id, entity, ...(used_as && { used_as }) };
    return { path: '/formio/submission', body };
  }
  const { ev_start_travel = '', ev_start_work = '' } = job?.event_report ?? {};
  const times = {
    event_start_travel: ev_start_travel || ev_start_work,
    event_start_work: ev_start_work,
  };
  const body = { form_id, entity, entity_id: jobId, used_as, ...times };
  if (used_as === 'safety') {
    return { path: `/jobs/start/${jobId}`, body: { ...body, members: job?.members ?? [] } };
  }
  const work = {
    status: 'unfinished',
    event_payment: 'no',
    expenses: 'no',
    event_damage: 'no',
    malfunctions_equipment: 'no',
    ev_event_id: jobId,
    date: today,
  };
  return { path: `/jobs/stop/${jobId}`, body: { ...body, ...work } };
}

/** The request after a submission was changed, so that the server generates its document again. */
export const changeReport = (formId: string, submissionId: string): FormReport => ({
  path: '/formio/deleteCache',
  body: { formId, submissionId },
});

/** The changes of a job after its form was sent or queued. Recorded times stay. */
export function afterForm(usedAs: string | null, now: string, job: AgendaEntry): JobChange {
  const known = job.event_report;
  const event_state = usedAs === 'safety' ? IN_PROGRESS : FINISHED;
  const event_report =
    usedAs === 'safety'
      ? {
          ev_start_travel: known?.ev_start_travel || now,
          ev_start_work: known?.ev_start_work || now,
        }
      : { ev_end_work: known?.ev_end_work || now };
  return {
    event_state: Math.max(event_state, Number(job.event_state) || 0) as AgendaEntry['event_state'],
    event_report,
  };
}
