import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { AskService } from '../../signin/ask.service';
import { HeldCallsService } from '../held-calls.service';
import { type Payload, snapshot } from '../offline-request';
import { Refused, Unanswered } from '../replay/outcome';
import type { Note } from '../waiting-work';
import { WaitingWorkService } from '../waiting-work.service';
import { FormSenderService } from './form-sender.service';
import { FormServerService } from './form-server.service';
import { labelsIn, type QueuedFormSubmission, SubmissionEnd, withForm } from './form-submission';

/** Sends filled forms to the form service, at once or by the queue, and then reports them to the company's server. */
@Service()
export class FormSubmissionsService {
  private readonly core = inject(CoreService);
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly work = inject(WaitingWorkService);
  private readonly server = inject(FormServerService);
  private readonly sender = inject(FormSenderService);

  /** Submissions whose report was refused, by job and form: the user corrects these, and doesn't make others. */
  private readonly unreported = new Map<string, Note['submitted']>();

  constructor() {
    this.core.on('logout').subscribe(() => this.unreported.clear());
  }

  /**
   * Sends a filled form and always resolves. Without an answer from both servers the form waits, like one that is sent
   * without network. `mark` is the idempotency key of this try. `cutOff` is that of an earlier try, which ended with
   * the app: the form service may have that one, and then edits it.
   */
  async submit(
    submission: QueuedFormSubmission,
    mark = this.core.UUID(),
    cutOff?: string,
  ): Promise<SubmissionEnd> {
    const item = snapshot({ ...submission, title: submission.title ?? this.titleOf(submission) });
    const key = [item.job_id, item._fid, item._submitionId].join();
    const submitted = this.unreported.get(key);
    const { path = '', body = {} } = item.report ?? {};
    const earlier = cutOff && { firstTry: { mark: cutOff, sent: '' } };

    const answer = await this.calls.tryOrHoldEntry<'formSubmitted', SubmissionEnd>({
      list: 'formSubmitted',
      draft: { item, note: { submitted, mark, ...earlier } },
      call: { path, body },
      join: withForm,
      attempt: async (ids, note) => {
        const keep = async (more: Partial<Note>) => {
          Object.assign(note, more);
          await this.work
            .addNote({ list: 'formSubmitted', note }, more, 'mark')
            .catch(console.error);
        };
        try {
          const post = (path: string, body: object) => this.report(path, body);
          await this.sender.send({ item, note }, { ids, isReplay: false, keep, post });
          this.unreported.delete(key);
          return { end: 'taken' };
        } catch (failure) {
          if (failure instanceof Unanswered) return undefined;
          if (!(failure instanceof Refused)) throw failure;
          if (note.submitted) this.unreported.set(key, note.submitted);
          const { message, reply } = failure;
          return { end: 'refused', labels: labelsIn(reply), message: message || undefined };
        }
      },
    });
    if (typeof answer === 'string') return { end: answer };
    if (answer.end === 'taken') this.core.emit('serverChanged');
    return answer;
  }

  /** The user's answers in a form of a job that was refused after it had waited. */
  async refused(jobId: number, formId: string): Promise<Payload | undefined> {
    const waiting = await this.work.read('formSubmitted').catch(() => []);
    const isIt = ({ item, note }: (typeof waiting)[number]) =>
      item.job_id === jobId && item._fid === formId && note.refusal !== undefined;
    return waiting.find(isIt)?.item.body.data as Payload | undefined;
  }

  private async report(path: string, body: object): Promise<void> {
    const { failure, message, reply } = await this.ask.post(path, body);
    if (failure === 'refused') throw new Refused(message, reply);
    if (failure) throw new Unanswered();
  }

  private titleOf({ _fid }: QueuedFormSubmission): string | undefined {
    const forms = Object.values(this.server.config()?.forms ?? {}).flat();
    return forms.find(({ form_id }) => form_id === _fid)?.form_title;
  }
}
