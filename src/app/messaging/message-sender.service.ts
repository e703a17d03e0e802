import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { EmailTemplate } from '../../../server/messaging/records';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { isRecord } from '../core/records';
import { ChangesService } from '../offline/changes.service';
import type { Payload } from '../offline/offline-request';
import { MARK } from '../offline/replay/outcome';
import { RequestQueueService } from '../offline/request-queue.service';
import { withServerIds } from '../offline/temporary-ids';
import { WaitingWorkService } from '../offline/waiting-work.service';
import { Answer, AskService } from '../signin/ask.service';
import { emailPayload, smsResults } from './mail';

/** It has gone out; it waits for the network; or it has not been sent. Of the last two the user has been told. */
export type SendOutcome = 'sent' | 'waiting' | 'failed';

export interface EmailTemplateRequest {
  system_label?: string | null;
  template_id?: number;
  client_id?: number | string;
  /** Of the record that the template is about. */
  id?: number | string;
  invoice_id?: number | string;
  app_data?: { mail: object };
}

/** The company's templates, and the one way by which e-mails and text messages leave for clients. */
@Service()
export class MessageSenderService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly core = inject(CoreService);
  private readonly queue = inject(RequestQueueService);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  /** The marks of messages whose answer was lost: the same message sent again doesn't go out twice. */
  private readonly unanswered = new Map<string, string>();

  constructor() {
    this.core.on('logout').subscribe(() => this.unanswered.clear());
  }

  fetchEmail(request: EmailTemplateRequest): Promise<Answer<EmailTemplate>> {
    return this.fetch('/templates/getEmailTemplate', { ...request });
  }

  fetchSms(
    system_label: string | null,
    id: number | string | undefined,
    emails: readonly string[] = [],
  ): Promise<Answer<{ sms_text?: string }>> {
    const additional = { '[EMAIL]': emails.join(', ') };
    return this.fetch('/templates/getSmsTemplate', { id, system_label, additional });
  }

  /** A record that was opened before the server had it is still known here by its temporary id. */
  private async fetch<T>(path: string, request: Payload): Promise<Answer<T>> {
    const ids = await this.work.readAll().then(
      (waiting) => waiting.ids,
      () => ({}),
    );
    return this.ask.post(path, withServerIds({ path, body: request }, ids).body);
  }

  async sendEmail(payload: ReturnType<typeof emailPayload>): Promise<SendOutcome> {
    const path = '/templates/sendEmail';
    const { body, answer } = await this.post(path, payload);
    if (answer.failure === 'offline') {
      return (await this.queue.storeRequestOffline(path, 'post', body)) ? 'waiting' : 'failed';
    }
    if (!answer.failure) return 'sent';
    const { reply, message, failure } = answer;
    const errors = isRecord(reply) && isRecord(reply.errors) ? Object.values(reply.errors) : [];
    if (failure !== 'left') this.tell(errors[0] || message || 'a.emailNotSent');
    return 'failed';
  }

  /** Sent when at least one number has taken it. */
  async sendSms(numbers: readonly string[], message: string): Promise<SendOutcome> {
    const path = '/templates/sendSms';
    const { body, answer } = await this.post(path, { number: numbers, message });
    if (answer.failure === 'offline') {
      // the queued e-mail has said already that it waits
      this.alert.destroy();
      const outcome = await this.changes.send(path, body);
      return outcome === 'taken' ? 'sent' : outcome;
    }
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

  private async post(path: string, payload: object) {
    const key = path + JSON.stringify(payload);
    const mark = this.unanswered.get(key) ?? this.core.UUID();
    this.unanswered.set(key, mark);
    const body = { ...payload, [MARK]: mark };
    // what it is about may still wait on the device: then it waits behind that, as without network
    const now = await this.work.callForNow(path, body);
    const answer: Answer<unknown> = now
      ? await this.ask.post(now.path, now.body)
      : { failure: 'offline' };
    if (answer.failure !== 'silence') this.unanswered.delete(key);
    return { body, answer };
  }

  /** The numbers stand before the reason, unless that names them. */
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

const isSent = (result: object) =>
  'message' in result && isRecord(result.message) && !!result.message.sms_id;
