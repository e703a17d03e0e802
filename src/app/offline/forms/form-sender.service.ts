import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { digest } from '../../core/digest';
import type { Reply } from '../../core/http.service';
import { saysSame } from '../merge/three-way';
import { hasRefused, MARK, noneIfRefused, Refused } from '../replay/outcome';
import { withServerIds } from '../queue/temporary-ids';
import type { Payload } from '../queue/offline-request';
import type { Note, Noted, ServerIds } from '../queue/waiting-work';
import { FormPicturesService } from './form-pictures.service';
import { FormServerService } from './form-server.service';
import { withAnswersOfOthers } from './shared-answers';
import { labelsIn, type QueuedFormSubmission } from './form-submission';

interface Way {
  ids: ServerIds;
  isReplay: boolean;
  /** Adds to the entry's note on the device. */
  keep: (more: Partial<Note>) => Promise<unknown>;
  /** Sends the report to the company's server. */
  post: (path: string, body: object) => Promise<unknown>;
  /** Reads a record from the company's server. Only a replay does: what it sends may be outdated. */
  read?: (path: string) => Promise<Reply<AgendaEntry>>;
  /** Takes the answers that are sent in place of the user's, as the office has changed others meanwhile. */
  onJoined?: (answers: Payload) => void;
}

/** Sends a filled form to the form service, then its report to the company. A repeat leaves out what is done. */
@Service()
export class FormSenderService {
  private readonly forms = inject(FormServerService);
  private readonly pictures = inject(FormPicturesService);
  private readonly translate = inject(TranslateService);

  /** Sends a filled form and its report. Fails as `Refused` or `Unanswered`. */
  async send(form: Noted<QueuedFormSubmission>, way: Way): Promise<void> {
    try {
      await this.submitAndReport(form, way);
    } catch (failure) {
      const labels = failure instanceof Refused ? labelsIn(failure.reply) : [];
      if (!labels.length) throw failure;
      const text: string = this.translate.instant('a.formIsInvalid');
      throw new Refused(`${text.trim()} ${labels.join(', ')}`);
    }
  }

  private async submitAndReport(
    { item, note }: Noted<QueuedFormSubmission>,
    way: Way,
  ): Promise<void> {
    const submission_id = await this.submit(item, note, way);
    if (!item.report) return;
    const { path, body } = withServerIds(item.report, way.ids);
    if (!note.isCorrection && (await this.hasOtherForm(item, submission_id, way)))
      throw new Refused(this.translate.instant('a.formSentElsewhere'));
    await way.post(path, { ...body, submission_id, [MARK]: note.mark });
  }

  /**
   * Whether the leader's other phone has sent a job's form while this one waited. The job names only one, so the user decides
   * whether this one takes its place.
   */
  private async hasOtherForm(
    { job_id, kind, _submitionId }: QueuedFormSubmission,
    id: string,
    { read }: Way,
  ): Promise<boolean> {
    if (!read || !job_id || _submitionId || kind === 'other') return false;
    const day = new Date().toISOString().slice(0, 10);
    const job = await read(`/jobs/fetch/${job_id}/${day}`).catch((failure) => {
      // the report itself then tells why
      if (!(failure instanceof Refused)) throw failure;
    });
    const sent = job?.data?.forms?.[kind]?.submission_id;
    return !!sent && sent !== id;
  }

  /** Sends a form to the form service, unless that has this version, and returns the submission's id. */
  private async submit(
    { _fid, _submitionId, body, seen, words }: QueuedFormSubmission,
    { mark, firstTry, submitted }: Note,
    { isReplay, keep, onJoined }: Way,
  ): Promise<string> {
    const version = digest(JSON.stringify(body));
    const send = async (id: string, mark: string) => {
      const whole = await this.pictures.putBack(body, () => {
        throw new Refused(this.translate.instant('x.fileLost'));
      });
      const theirs = id && seen && (await this.answersNow(_fid, id, isReplay));
      if (theirs) {
        const versions = await this.pictures.putBack(seen);
        const mine = whole['data'] as Payload;
        const joined = (whole['data'] = withAnswersOfOthers(versions, mine, theirs, words));
        if (!saysSame(joined, mine)) onJoined?.(joined);
      }
      return this.forms.submit(_fid, id, { ...whole, [MARK]: mark }, isReplay);
    };

    if (_submitionId) submitted ??= { id: _submitionId, sent: '' };
    if (!submitted) {
      // All versions of a form bear the mark of the first. If that one has arrived without an answer, the form service
      // gives its id again, and it is edited.
      if (!firstTry) await keep({ firstTry: (firstTry = { mark, sent: version }) });
      const { _id } = await send('', firstTry.mark).catch(async (failure) => {
        // the form service has nothing that could be edited
        if (hasRefused(failure)) await keep({ firstTry: undefined });
        throw failure;
      });
      await keep({ submitted: (submitted = { id: _id, sent: firstTry.sent }) });
    }
    const { id, sent } = submitted;
    if (sent !== version) {
      await send(id, mark);
      await keep({ submitted: { id, sent: version } });
    }
    return id;
  }

  /**
   * The answers that the form service has now. Undefined where it refuses to say: when it has lost the submission, it also
   * refuses the change, and tells why.
   */
  private answersNow(formId: string, id: string, isReplay: boolean): Promise<Payload | undefined> {
    return this.forms.answersOf(formId, id, isReplay).catch(noneIfRefused);
  }
}
