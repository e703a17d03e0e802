import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { AskService } from '../ask.service';
import { anyPath } from '../calls';
import { HeldCallsService } from '../queue/held-calls.service';
import { type Payload, snapshot } from '../queue/offline-request';
import { Fault, Refused, Unanswered } from '../replay/outcome';
import type { Note, Noted } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { FormPicturesService } from './form-pictures.service';
import { FormSenderService } from './form-sender.service';
import { FormServerService } from './form-server.service';
import { type QueuedFormSubmission, SubmissionEnd, withForm } from './form-submission';

/** A form in the queue that the form service or the company's server has refused. */
export type RefusedForm = Noted<QueuedFormSubmission>;

/** The answers with which the user begins to change a submission, and its `seen` for `QueuedFormSubmission`. */
export interface SeenAnswers {
  data: Payload;
  seen?: Payload[];
}

interface Tries {
  /** Idempotency key of this try. */
  mark?: string;
  /**
   * Idempotency key of an earlier try, which ended with the app or was refused: the form service may have that one, and
   * then edits it.
   */
  earlier?: string;
  /** The refused form that this one corrects, and whose place in the queue it takes. */
  corrected?: RefusedForm;
  /** Called once the form is in the queue, before it is sent. From then on it outlasts the end of the app. */
  onStored?: () => void;
}

/** Sends filled forms to the form service, at once or by the queue, and then reports them to the company's server. */
@Service()
export class FormSubmissionsService {
  private readonly core = inject(CoreService);
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly work = inject(WaitingWorkService);
  private readonly pictures = inject(FormPicturesService);
  private readonly server = inject(FormServerService);
  private readonly sender = inject(FormSenderService);

  /**
   * What the form service has of the forms whose report was refused, by job and form: when the user sends such a form again,
   * that submission is edited.
   */
  private readonly unreported = new Map<string, Note['submitted']>();

  constructor() {
    this.core.on('logout').subscribe(() => this.unreported.clear());
  }

  /**
   * Sends a filled form and always resolves. Without an answer from both servers, or after an error of their own, the form
   * waits, like one that is sent without network. A correction that is refused again stays in the queue, with the new answers.
   */
  async submit(
    submission: QueuedFormSubmission,
    { mark = this.core.UUID(), earlier, corrected, onStored }: Tries = {},
  ): Promise<SubmissionEnd> {
    const body = await this.pictures.takeOut(submission.body);
    const seen = submission.seen && (await this.pictures.takeOut(submission.seen));
    const title = submission.title ?? this.titleOf(submission);
    const item = snapshot({ ...submission, body, seen, title });
    const key = [item.job_id, item._fid, item._submitionId].join();
    const submitted = corrected ? corrected.note.submitted : this.unreported.get(key);
    const firstTry = corrected?.note.firstTry ?? (earlier && { mark: earlier, sent: '' });
    const at = corrected?.note.at;
    const note = {
      ...{ submitted, mark },
      ...(firstTry && { firstTry }),
      ...(at && { at, isCorrection: true }),
    };
    const call = { path: item.report?.path ?? '', body: item.report?.body ?? {} };

    const answer = await this.calls.tryOrHoldEntry<'formSubmitted', SubmissionEnd>({
      list: 'formSubmitted',
      draft: { item, note },
      call,
      join: withForm,
      replacesAtOnce: !!corrected,
      onStored,
      attempt: async (ids, note) => {
        const keep = async (more: Partial<Note>) => {
          Object.assign(note, more);
          await this.work
            .addNote({ list: 'formSubmitted', note }, more, 'mark')
            .catch(console.error);
        };
        try {
          const post = (path: string, body: object) => this.report(path, body);
          let joined: Payload | undefined;
          const onJoined = (answers: Payload) => (joined = answers);
          await this.sender.send({ item, note }, { ids, isReplay: false, keep, post, onJoined });
          this.unreported.delete(key);
          // on a full device, the refused version still stands there
          if (at) await this.work.remove('formSubmitted', ({ note }) => note.at === at);
          return { end: 'taken', ...(joined && { joined }) };
        } catch (failure) {
          if (failure instanceof Unanswered || failure instanceof Fault) return undefined;
          if (!(failure instanceof Refused)) throw failure;
          const { message } = failure;
          if (at) await this.refuseAgain(at, item, { ...note, refusal: message });
          else if (note.submitted) this.unreported.set(key, note.submitted);
          return { end: 'refused', message };
        }
      },
    });
    if (typeof answer === 'string') return { end: answer };
    if (answer.end === 'taken') this.core.emit('serverChanged');
    return answer;
  }

  /** Finds a form that was refused after it had waited. */
  async refused(isWanted: (form: RefusedForm) => boolean): Promise<RefusedForm | undefined> {
    const waiting = await this.work.read('formSubmitted').catch(() => []);
    return waiting.find((form) => form.note.refusal !== undefined && isWanted(form));
  }

  /** The answers of a submission as the user has last changed them, if that version still waits to be sent. */
  async waitingAnswers(submissionId: string): Promise<SeenAnswers | undefined> {
    const waiting = await this.work.read('formSubmitted').catch(() => []);
    const isIt = ({ item, note }: RefusedForm) =>
      (item._submitionId || note.submitted?.id) === submissionId;
    const item = waiting.filter(isIt).at(-1)?.item;
    if (!item) return undefined;
    const data = await this.pictures.putBack(item.body['data'] as Payload);
    return { data, seen: item.seen && [...(await this.pictures.putBack(item.seen)), data] };
  }

  /**
   * Keeps a correction that was refused too. It gets a new mark, as the entry with the mark of this try leaves the queue.
   */
  private async refuseAgain(
    at: number,
    item: QueuedFormSubmission,
    { refusal, firstTry, submitted }: Note,
  ): Promise<void> {
    const more = { refusal, firstTry, submitted, mark: this.core.UUID() };
    await this.work
      .edit('formSubmitted', (own) =>
        own.map((held) => (held.note.at === at ? { item, note: { ...held.note, ...more } } : held)),
      )
      .catch(console.error);
  }

  private async report(path: string, body: object): Promise<void> {
    const { failure, isFault, message, reply } = await this.ask.post(anyPath(path), body);
    const Refusal = isFault ? Fault : Refused;
    if (failure === 'refused') throw new Refusal(message, reply);
    if (failure) throw new Unanswered();
  }

  private titleOf({ _fid }: QueuedFormSubmission): string | undefined {
    const forms = Object.values(this.server.config()?.forms ?? {}).flat();
    return forms.find(({ form_id }) => form_id === _fid)?.form_title;
  }
}
