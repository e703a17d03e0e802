import { inject, Service } from '@angular/core';
import type { FormDescriptor } from '../../../../server/fieldwork/records';
import { DateTz } from '../../core/dates';
import { FormPicturesService } from '../../offline/forms/form-pictures.service';
import { FormServerService } from '../../offline/forms/form-server.service';
import type { QueuedFormSubmission, SubmissionEnd } from '../../offline/forms/form-submission';
import {
  FormSubmissionsService,
  type RefusedForm,
  type SeenAnswers,
} from '../../offline/forms/form-submissions.service';
import { withAnswersOfOthers } from '../../offline/forms/shared-answers';
import type { Payload } from '../../offline/queue/offline-request';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ConfigService } from '../../company/config.service';
import { EventsService } from '../events.service';
import { type FormVisit, submittedFormUrl } from './company-forms';
import { afterForm, changeReport, reportOf } from './form-report';
import { FormsService } from './forms.service';

/** Submits filled forms, and updates the job that a form starts or ends. */
@Service()
export class FormSubmitService {
  private readonly company = inject(ConfigService);
  private readonly events = inject(EventsService);
  private readonly forms = inject(FormsService);
  private readonly pictures = inject(FormPicturesService);
  private readonly server = inject(FormServerService);
  private readonly submissions = inject(FormSubmissionsService);
  private readonly work = inject(WaitingWorkService);

  /**
   * Finds the form that the server refused after it had waited in the queue, for the user to correct: the one that the
   * URL names, or that of the job.
   */
  refused({ refusedAt, jobId, jobForm }: FormVisit): Promise<RefusedForm | undefined> {
    return this.submissions.refused(({ item, note }) =>
      refusedAt ? note.at === refusedAt : !!jobId && item.job_id === jobId && item.kind === jobForm,
    );
  }

  /**
   * Reads the answers of a submission that the user wants to change. If their last change still waits in the queue, the form
   * service doesn't have it yet, and would lose it to the next one. Undefined when the answers can't be loaded.
   */
  async answers(formId: string, submissionId: string): Promise<SeenAnswers | undefined> {
    const waiting = await this.submissions.waitingAnswers(submissionId);
    if (waiting) return waiting;
    const data = (await this.server.submission(formId, submissionId)).data?.data;
    return data && { data, seen: [data] };
  }

  /** The answers of a refused form. The office may have corrected a submission since the user has changed it. */
  async refusedAnswers({ item }: RefusedForm): Promise<Payload> {
    const { _fid, _submitionId, body, seen, words } = item;
    const data = await this.pictures.putBack(body['data'] as Payload);
    const theirs = seen && (await this.server.submission(_fid, _submitionId)).data?.data;
    if (!theirs) return data;
    return withAnswersOfOthers(await this.pictures.putBack(seen), data, theirs, words);
  }

  /**
   * Finds the company's form for a URL. Undefined when there is none, or when the refused form that the URL names has
   * left the queue. A refused form that the company has deleted is still known, and a job's sent form is the one that was
   * filled, also after the company has replaced it.
   */
  async find(visit: FormVisit, refused?: RefusedForm): Promise<FormDescriptor | undefined> {
    if (visit.refusedAt && !refused) return undefined;
    const found = await this.forms.find(visit);
    if (!refused) return found && { ...found, ...(await this.sentForm(visit)) };
    if (found?.form_id === refused.item._fid) return found;
    const { _fid, title = '', report } = refused.item;
    const { used_as, entity } = (report?.body ?? {}) as Partial<FormDescriptor>;
    return {
      ...{ form_id: _fid, form_title: title, mandatory: false },
      ...{ used_as: used_as ?? null, entity: entity ?? 'general' },
    };
  }

  /** The id of the job's form that the user wants to change. */
  private async sentForm(visit: FormVisit): Promise<Partial<FormDescriptor>> {
    const { jobForm, jobId, submissionId } = visit;
    const sent = jobForm && submissionId && (await this.events.event(jobId!))?.forms?.[jobForm];
    return sent && sent.submission_id === submissionId ? { form_id: sent.form_id } : {};
  }

  /**
   * Submits a form; always settles. The job changes on the device only once the form is sent or queued. For `tries` see
   * `FormSubmissionsService.submit`.
   */
  async submit(
    form: FormDescriptor,
    visit: FormVisit,
    filled: Pick<QueuedFormSubmission, 'body' | 'words' | 'seen'>,
    tries: Parameters<FormSubmissionsService['submit']>[1] = {},
  ): Promise<SubmissionEnd> {
    const { corrected } = tries;
    const submission = corrected
      ? { ...corrected.item, ...filled }
      : { ...(await this.submissionOf(form, visit)), ...filled };
    const result = await this.submissions.submit(submission, tries);
    // a corrected clock form may be yesterday's
    const isNoted = !corrected || form.entity !== 'clock';
    if (isNoted && ['taken', 'waiting'].includes(result.end)) await this.noteSent(form, visit);
    return result;
  }

  private async submissionOf(
    form: FormDescriptor,
    visit: FormVisit,
  ): Promise<Omit<QueuedFormSubmission, 'body'>> {
    const { jobId, submissionId } = visit;
    const job = jobId ? await this.events.event(jobId) : undefined;
    const today = DateTz.getDateInTz(this.company.timezone());
    return {
      job_id: jobId,
      kind: form.used_as === 'safety' || form.used_as === 'finish' ? form.used_as : 'other',
      _fid: form.form_id,
      address: submittedFormUrl(form, visit),
      _submitionId: submissionId,
      report: submissionId
        ? changeReport(form.form_id, submissionId)
        : reportOf(form, today, jobId, job),
    };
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

  /** Notes that a form was sent or queued. Its job then goes on, and nobody is asked for it again. */
  async noteSent(form: FormDescriptor, { jobId, submissionId }: FormVisit): Promise<void> {
    if (form.entity === 'app') this.forms.filledAppForms.add(form.form_id);
    if (form.entity === 'clock') await this.forms.noteClockForm(form.form_id);
    if (!jobId || submissionId) return;
    const job = await this.events.event(jobId);
    const now = DateTz.getDateTimeInTz(this.company.timezone());
    if (job) await this.events.change(jobId, afterForm(form.used_as, now, job));
    // last, as the app may end before: a filled form doesn't open again, and its job couldn't go on
    await this.forms.noteFilled(jobId, form.form_id);
  }
}
