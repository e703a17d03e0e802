import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { EmailTemplate } from '../../../server/messaging/records';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { NetworkService } from '../core/network.service';
import { isRecord } from '../core/records';
import { questionAbout } from '../core/text';
import { anyPath, type ReadPath, type WaitingPath } from '../offline/calls';
import { LastingAlertsService } from '../offline/lasting-alerts.service';
import { HeldCallsService } from '../offline/queue/held-calls.service';
import type { Payload } from '../offline/queue/offline-request';
import { MARK } from '../offline/replay/outcome';
import { RequestQueueService } from '../offline/queue/request-queue.service';
import { MergeService } from '../offline/merge/merge.service';
import { type Call, payloadOf, withServerIds } from '../offline/queue/temporary-ids';
import type { Entry, ServerIds } from '../offline/queue/waiting-work';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { Answer, AskService, isUnanswered, mayBeDone } from '../offline/ask.service';
import { AgreedTotals } from './agreed-totals.service';
import {
  emailTemplate,
  type EmailTemplateRequest,
  type LetterBasis,
  type TemplateCall,
} from './company-text';
import { type emailPayload, smsResults } from './mail';
import {
  isUnwritten,
  mailIn,
  type unwrittenEmail,
  type UnwrittenMessage,
  unwrittenSms,
} from './unwritten-message';

/** Whether a message was sent, waits for the network, or couldn't be sent. The user has been told of the last two. */
export type SendOutcome = 'sent' | 'waiting' | 'failed';

/**
 * What a look at the company's text has shown: the one that the user saw, or no answer. With "left" the message stays here, as
 * the text is another one, or the user has cancelled.
 */
export type Look = 'same' | 'unknown' | 'left';

interface SendOptions {
  /** Whether the message is useful only now, so that it never waits for the network. */
  isUrgent?: boolean;
  /** What the message rests on, if it has a text of the company's. */
  basis?: LetterBasis | UnwrittenMessage;
  /** A look that its caller takes. Without one, the text is read again before the message leaves. */
  look?: Promise<Look>;
  /**
   * Ends with whether the record that the message is about was saved, or will be by the queue. The message is stored at
   * once, waits for that, and isn't sent after a refusal.
   */
  saved?: Promise<boolean>;
  /**
   * Called once the message is stored, before it leaves. Not called for an urgent message, nor for an e-mail written without
   * network, unless that waits for `saved`.
   */
  onStored?: () => void;
  /**
   * The held back message that this one replaces. It leaves the queue once this one is stored, or the end of the app could
   * leave both to be sent; and it comes back if this one is refused.
   */
  replaced?: Entry;
}

/** Key of the alert that an urgent message wasn't sent. */
const NOT_SENT = 'notSent';

const LEFT: Answer<never> = { failure: 'left' };

/** Loads the company's templates, and sends all e-mails and text messages to clients. */
@Service()
export class MessageSenderService {
  private readonly agreed = inject(AgreedTotals);
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly calls = inject(HeldCallsService);
  private readonly core = inject(CoreService);
  private readonly lastingAlerts = inject(LastingAlertsService);
  private readonly merge = inject(MergeService);
  private readonly network = inject(NetworkService);
  private readonly queue = inject(RequestQueueService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /**
   * Idempotency keys of urgent messages whose answer was lost, so that the same message isn't delivered twice when it
   * is sent again.
   */
  private readonly unanswered = new Map<string, string>();
  /** The question about a message after a save that is open. It ends with whether the message was given up. */
  private question?: { estimate: unknown; isGivenUp: Promise<boolean> };

  constructor() {
    this.core.on('logout').subscribe(() => this.unanswered.clear());
  }

  fetchEmail(request: EmailTemplateRequest): Promise<Answer<EmailTemplate>> {
    return this.fetch(emailTemplate(request));
  }

  /** Loads a template. */
  async fetch<T>({ path, body }: TemplateCall): Promise<Answer<T>> {
    return this.ask.post(path, await this.withIds(path, body));
  }

  /** A record may have been opened before the server had it: its temporary id is replaced by the server's. */
  private async withIds(path: ReadPath | WaitingPath, request: Payload): Promise<Payload> {
    const ids = await this.work.readAll().then(
      (waiting) => waiting.ids,
      (): ServerIds => ({}),
    );
    const { body } = withServerIds({ path, body: request }, ids);
    // of the records that a template may be about, only an estimate can have a temporary id
    const id = ids[`estimate_${body.id}`];
    return id ? { ...body, id } : body;
  }

  async sendEmail(
    payload: ReturnType<typeof emailPayload | typeof unwrittenEmail>,
    options: SendOptions = {},
  ): Promise<SendOutcome> {
    const path = '/templates/sendEmail';
    if (!options.isUrgent && !options.saved && !this.network.isOnline()) {
      const seen = await this.seenIn(options);
      const isKept = await this.queue.storeRequestOffline(path, 'post', payload, { seen });
      return isKept ? 'waiting' : 'failed';
    }
    const answer = await this.post(path, payload, options);
    if (typeof answer === 'string') return answer;
    if (!answer.failure) return 'sent';
    if (answer.failure === 'left') return 'failed';
    const { reply, message } = answer;
    const errors = isRecord(reply) && isRecord(reply.errors) ? Object.values(reply.errors) : [];
    this.tell(errors[0] || message || 'a.emailNotSent');
    return 'failed';
  }

  /** Sends a text message. It counts as sent when it was accepted for at least one number. */
  async sendSms(
    numbers: readonly string[],
    message: string,
    options: SendOptions = {},
  ): Promise<SendOutcome> {
    // a queued e-mail has said already that it waits
    if (!this.network.isOnline()) this.alert.destroy();
    const { basis } = options;
    const payload =
      basis && isUnwritten(basis) ? unwrittenSms(basis) : { number: numbers, message };
    const answer = await this.post('/templates/sendSms', payload, options);
    if (typeof answer === 'string') return answer;
    if (answer.failure === 'left') return 'failed';
    const results = smsResults(answer.reply);
    const refused = numbers.filter((_, index) => results[index] && !isSent(results[index]));
    const reason = results.find((result) => 'error' in result);
    if (refused.length) {
      const text = (reason && 'error' in reason && reason.error) || 'a.smsNotSent';
      this.tell(text, refused);
    }
    if (results.some(isSent)) return 'sent';
    if (!refused.length) this.tell(answer.message || 'a.smsNotSent');
    return 'failed';
  }

  /**
   * Sends a message and returns the server's answer. Without one, the message is queued with its idempotency key, so
   * that it is delivered once. So is one whose basis has changed, or can't be read: the replay looks again, and tells the
   * user.
   */
  private async post(
    path: WaitingPath,
    payload: object,
    options: SendOptions,
  ): Promise<Answer<unknown> | 'waiting' | 'failed'> {
    if (options.isUrgent) return this.postNow(path, payload);
    const { basis, look, saved, replaced } = options;
    const onStored = () => {
      if (replaced) void this.work.removeSent(replaced).catch(console.error);
      options.onStored?.();
    };
    let isLeft = false;
    void look?.then((found) => (isLeft = found === 'left'));
    // at once: what the message is about may be on its way already
    const seen = basis && isUnwritten(basis) ? [basis] : await this.seenIn(options);
    const outcome = await this.calls.tryOrHold<Answer<unknown>>(
      { url: path, doc: payload },
      async (url, body, seen) => {
        const isUnsaved = saved && !(await saved);
        const answer = isUnsaved
          ? LEFT
          : await this.postIfSame({ path: url, body: payloadOf(body) }, seen, look);
        const isAnswered = answer && answer !== 'unsent';
        if (isAnswered && replaced && !isTaken(path, answer)) await this.work.putBack(replaced);
        return answer;
      },
      {
        note: { seen, ...(saved && { followsSave: 'by itself' }) },
        onStored,
        // also if the network goes before the message has its turn
        isWanted: () => !isLeft,
      },
    );
    // the message was stored, but cancelled before it had its turn
    if (isLeft && outcome === 'failed' && replaced) await this.work.putBack(replaced);
    return outcome;
  }

  /**
   * Sends a message whose basis is the same. One that has changed, or can't be read, is left to the replay; but who has just saved
   * an estimate is asked at once whether it goes out with the total that a colleague has changed.
   */
  private async postIfSame(
    call: Call,
    seen: Payload[],
    looking?: Promise<Look>,
  ): Promise<Answer<unknown> | 'unsent' | undefined> {
    const look = await looking;
    if (look === 'left') return LEFT;
    const now = look
      ? look === 'same' && call.body
      : ((await this.merge.bodyNow(call, seen)) ?? (await this.askAfterSave(call, seen)));
    if (!now) return 'unsent';
    const answer = await this.ask.post(anyPath(call.path), now);
    return hasWord(answer) ? answer : undefined;
  }

  /** Asks whether a message goes out that follows the save of an estimate, if that costs something else than the user saw. */
  private askAfterSave(call: Call, seen: Payload[]): Promise<Payload | undefined> {
    if (!seen.some(isUnwritten)) return Promise.resolve(undefined);
    const estimate = mailIn(call.body).entityId;
    const before = this.question;
    const ask = async () => {
      // an e-mail and a text message about the same estimate ask once
      if ((await before?.isGivenUp) && before?.estimate === estimate) return undefined;
      if (!(await this.merge.hasClash(call, seen))) return this.merge.bodyNow(call, seen);
      const action = this.translate.instant('b.sendEmailSms');
      const settled = await this.merge.settle(call, seen, action);
      const total = settled?.seen.at(-1)?.total;
      if (typeof total === 'number') this.agreed.note(estimate, total);
      return settled?.body;
    };
    const answer = ask();
    const isGivenUp = answer.then((body) => !body).catch(() => false);
    const question = (this.question = { estimate, isGivenUp });
    return answer.finally(() => {
      if (this.question === question) this.question = undefined;
    });
  }

  /** What is noted of a message while it waits. */
  private async seenIn({ basis }: SendOptions): Promise<Payload[] | undefined> {
    if (!basis || isUnwritten(basis)) return basis && [basis];
    const { path, body } = basis.template;
    return [{ ...basis, template: { path, body: await this.withIds(path, body) } }];
  }

  private async postNow(path: WaitingPath, payload: object): Promise<Answer<unknown> | 'failed'> {
    this.lastingAlerts.close(NOT_SENT);
    const key = path + JSON.stringify(payload);
    const mark = this.unanswered.get(key) ?? this.core.UUID();
    this.unanswered.set(key, mark);
    const body = await this.withIds(path, { ...payload, [MARK]: mark });
    const answer = await this.ask.post<unknown>(anyPath(path), body);
    // "offline" says nothing about the request before
    if (!mayBeDone(answer) && answer.failure !== 'offline') this.unanswered.delete(key);
    if (hasWord(answer)) return answer;
    if (answer.failure !== 'left') {
      const isUnsure = mayBeDone(answer);
      const advice = this.translate.instant(isUnsure ? 'a.maybeNotSentCall' : 'a.notSentCall');
      // after a restart, nothing else says whom to call
      const { number = [], to = [] } = payload as { number?: string[]; to?: string[] };
      const text = questionAbout(advice, ...number, ...to);
      // it stays, as who drives off looks at the phone later; at the foot it would lie over the button that tries again
      const position = 'topCenter';
      this.lastingAlerts.show({ type: 'error', text, timeout: 0, position, unique: NOT_SENT });
    }
    return 'failed';
  }

  /** Shows an error with the affected numbers, unless its text contains them. */
  private tell(text: unknown, numbers: readonly string[] = []): void {
    const reason: string = this.translate.instant(String(text));
    const unnamed = numbers.filter((number) => !reason.includes(number));
    this.alert.destroy();
    this.alert.error({
      text: [unnamed.join(', '), reason].filter(Boolean).join(': '),
      timeout: 6000,
    });
  }
}

const hasWord = (answer: Answer<unknown>) =>
  !isUnanswered(answer) && !mayBeDone(answer) && answer.failure !== 'left';

/** Whether a message was accepted, a text message for at least one number. */
const isTaken = (path: WaitingPath, { failure, reply }: Answer<unknown>) =>
  path === '/templates/sendSms' ? smsResults(reply).some(isSent) : !failure;

const isSent = (result: object) =>
  'message' in result && isRecord(result.message) && !!result.message.sms_id;
