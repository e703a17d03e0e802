import { inject, Service } from '@angular/core';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { DateTz } from '../../core/dates';
import type { SubmissionEnd } from '../../offline/forms/form-submission';
import { FormSubmissionsService } from '../../offline/forms/form-submissions.service';
import type { Payload } from '../../offline/offline-request';
import { ConfigService } from '../../signin/config.service';
import { EventsService } from '../events.service';
import { type FormVisit, jobFormUrl } from './company-forms';
import { afterForm, changeReport, reportOf } from './form-report';
import { FormsService } from './forms.service';

/** Sends filled forms, with what each of them means for its job. */
@Service()
export class FormSubmitService {
  private readonly company = inject(ConfigService);
  private readonly events = inject(EventsService);
  private readonly forms = inject(FormsService);
  private readonly submissions = inject(FormSubmissionsService);

  /** The answers that the user has to correct: the server has refused this form of a job after it has waited. */
  async refused(
    { form_id }: Pick<FormDescriptor, 'form_id'>,
    { jobId }: Pick<FormVisit, 'jobId'>,
  ): Promise<Payload | undefined> {
    return jobId ? this.submissions.refused(jobId, form_id) : undefined;
  }

  /** Always ends. A job's state on the device changes only once its form is sent or queued. */
  async submit(form: FormDescriptor, visit: FormVisit, body: Payload): Promise<SubmissionEnd> {
    const { jobId, submissionId } = visit;
    const job = jobId ? await this.events.event(jobId) : undefined;
    const now = DateTz.getDateTimeInTz(this.company.timezone());
    const result = await this.submissions.submit({
      job_id: jobId,
      kind: form.used_as === 'safety' || form.used_as === 'finish' ? form.used_as : 'other',
      _fid: form.form_id,
      address: jobId ? jobFormUrl(visit) : undefined,
      _submitionId: submissionId,
      body,
      report: submissionId
        ? changeReport(form.form_id, submissionId)
        : reportOf(form, now.slice(0, 10), jobId, job),
    });
    const isOnItsWay = result.end === 'taken' || result.end === 'waiting';
    if (isOnItsWay && form.entity === 'app') this.forms.filledAppForms.add(form.form_id);
    if (isOnItsWay && form.entity === 'clock') await this.forms.noteClockForm(form.form_id);
    if (isOnItsWay && jobId && !submissionId) {
      await this.forms.noteFilled(jobId, form.form_id);
      if (job) await this.events.change(jobId, afterForm(form.used_as, now, job));
    }
    return result;
  }
}
