import { inject, Service } from '@angular/core';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { DateTz } from '../../core/dates';
import type { QueuedFormSubmission, SubmissionEnd } from '../../offline/forms/form-submission';
import { FormSubmissionsService } from '../../offline/forms/form-submissions.service';
import type { Payload } from '../../offline/offline-request';
import { WaitingWorkService } from '../../offline/waiting-work.service';
import { ConfigService } from '../../signin/config.service';
import { EventsService } from '../events.service';
import { type FormVisit, jobFormUrl } from './company-forms';
import { afterForm, changeReport, reportOf } from './form-report';
import { FormsService } from './forms.service';

/** Submits filled forms, and updates the job that a form starts or ends. */
@Service()
export class FormSubmitService {
  private readonly company = inject(ConfigService);
  private readonly events = inject(EventsService);
  private readonly forms = inject(FormsService);
  private readonly submissions = inject(FormSubmissionsService);
  private readonly work = inject(WaitingWorkService);

  /** Answers of a job's form that the server refused after it had waited in the queue, for the user to correct. */
  async refused(
    { form_id }: Pick<FormDescriptor, 'form_id'>,
    { jobId }: Pick<FormVisit, 'jobId'>,
  ): Promise<Payload | undefined> {
    return jobId ? this.submissions.refused(jobId, form_id) : undefined;
  }

  /**
   * Submits a form; always settles. The job changes on the device only once the form is sent or queued. For `tries` see
   * `FormSubmissionsService.submit`.
   */
  async submit(
    form: FormDescriptor,
    visit: FormVisit,
    body: Payload,
    ...tries: [mark?: string, cutOff?: string]
  ): Promise<SubmissionEnd> {
    const { jobId, submissionId } = visit;
    const job = jobId ? await this.events.event(jobId) : undefined;
    const today = DateTz.getDateInTz(this.company.timezone());
    const submission: QueuedFormSubmission = {
      job_id: jobId,
      kind: form.used_as === 'safety' || form.used_as === 'finish' ? form.used_as : 'other',
      _fid: form.form_id,
      address: jobId ? jobFormUrl(visit) : undefined,
      _submitionId: submissionId,
      body,
      report: submissionId
        ? changeReport(form.form_id, submissionId)
        : reportOf(form, today, jobId, job),
    };
    const result = await this.submissions.submit(submission, ...tries);
    if (result.end === 'taken' || result.end === 'waiting') await this.noteSent(form, visit);
    return result;
  }

  /** Whether a job's form is queued already, because the app ended while it was being sent. Its job then goes on. */
  async takeUp(form: FormDescriptor, visit: FormVisit): Promise<boolean> {
    const { jobId, submissionId } = visit;
    if (!jobId || submissionId) return false;
    const waiting = await this.work.read('formSubmitted').catch(() => []);
    const isIt = ({ item, note }: (typeof waiting)[number]) =>
      item.job_id === jobId && item._fid === form.form_id && note.refusal === undefined;
    if (!waiting.some(isIt)) return false;
    await this.noteSent(form, visit);
    return true;
  }

  private async noteSent(form: FormDescriptor, { jobId, submissionId }: FormVisit): Promise<void> {
    if (form.entity === 'app') this.forms.filledAppForms.add(form.form_id);
    if (form.entity === 'clock') await this.forms.noteClockForm(form.form_id);
    if (!jobId || submissionId) return;
    await this.forms.noteFilled(jobId, form.form_id);
    const job = await this.events.event(jobId);
    const now = DateTz.getDateTimeInTz(this.company.timezone());
    if (job) await this.events.change(jobId, afterForm(form.used_as, now, job));
  }
}
