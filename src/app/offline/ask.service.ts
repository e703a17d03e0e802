import { HttpErrorResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, map, Observable, race } from 'rxjs';
import { readable } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { HttpService, Reply } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { isRecord } from '../core/records';
import { questionAbout, type RecordNames } from '../core/text';
import type { CallPath, ReadPath } from './calls';
import { isRefusal, isSilence, Refused, refusalMessage } from './replay/outcome';

/**
 * The `data` of a server's reply, or the reason why there is none. "offline": nothing was sent. "silence": there was no
 * reply, but the server may have carried the request out. "left": the user has signed out meanwhile.
 */
export interface Answer<T> {
  data?: T;
  /** The whole reply, for callers that need more than `data`. A refusal has one too. */
  reply?: unknown;
  failure?: keyof typeof FAILURES;
  /**
   * Whether the server has refused because of an error of its own (500), which says nothing about the record. Higher
   * statuses count as silence.
   */
  isFault?: boolean;
  /** Whether the company's server has said that the user has no right to this (403). */
  isForbidden?: boolean;
  /** The server's own message to the user. */
  message?: string;
}

const FAILURES = {
  offline: 'a.youOffline',
  silence: 'a.somethingWrongNoInternet',
  refused: 'a.somethingWrong',
  left: 'a.somethingWrong',
};

/** Sends requests that the user waits for. They are never queued, never throw, and always end. */
@Service()
export class AskService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);

  get<T>(path: string): Promise<Answer<T>> {
    return this.ask(() => this.http.get(path));
  }

  post<T>(path: CallPath | ReadPath, body: unknown): Promise<Answer<T>> {
    return this.ask(() => this.http.post(path, body));
  }

  /** Shows the user why a request has failed. With the names of its records, what is told of others stays on the screen. */
  tell({ failure = 'refused', message }: Answer<unknown>, ...names: RecordNames): void {
    const text = questionAbout(message || this.translate.instant(FAILURES[failure]), ...names);
    this.alert.error({ ...readable(text), unique: ['ask', ...names].join(' ') });
  }

  /**
   * Tells a user who has closed a dialog that its change hadn't left yet and isn't saved: they may take it for saved, as the dialog
   * was sending it. A sign-out closes dialogs too, and needs no message. `change`: the key of the change's name.
   */
  tellCancelled(change: string): void {
    if (!this.http.header('authorization')) return;
    const [text, name] = ['x.notSaved', change].map((key): string => this.translate.instant(key));
    this.alert.warning({ ...readable(questionAbout(text, name)), unique: `ask ${change}` });
  }

  private async ask<T>(send: () => Observable<Reply<T> | null>): Promise<Answer<T>> {
    if (!this.http.header('authorization')) return { failure: 'left' };
    if (!this.network.isOnline()) return { failure: 'offline' };
    const left = this.core.on('logout').pipe(map((): Answer<T> => ({ failure: 'left' })));
    return firstValueFrom(race(send().pipe(map(answerOf)), left)).catch(
      ({ status, error }: HttpErrorResponse) => ({
        ...failed(isSilence(status) ? 'silence' : 'refused', status >= 400 ? error : undefined),
        ...(status === 500 && { isFault: true }),
        // A public network may answer with 403 too, but sends a page instead of JSON.
        ...(status === 403 && isRecord(error) && { isForbidden: true }),
      }),
    );
  }
}

/**
 * Converts a reply into an answer. The company's server always sends a body: an empty success comes from a public
 * network.
 */
function answerOf<T>(reply: Reply<T> | null): Answer<T> {
  if (!reply) return { failure: 'silence' };
  return isRefusal(reply) ? failed('refused', reply) : { data: reply.data, reply };
}

/** The answer for a request that has thrown `Refused`, or has had no reply. */
export const answerAfter = (failure: unknown): Answer<never> =>
  failure instanceof Refused
    ? { failure: 'refused', reply: failure.reply, message: failure.message || undefined }
    : { failure: 'silence' };

function failed(failure: 'silence' | 'refused', reply: unknown): Answer<never> {
  if (!isRecord(reply)) return { failure };
  return { failure, reply, message: refusalMessage({ ...reply, data: undefined }) || undefined };
}

/** Whether there was no answer from the server. */
export const isUnanswered = ({ failure }: Answer<unknown>) =>
  failure === 'offline' || failure === 'silence';

/** Whether the server has said neither yes nor no. Of a record that was asked for, the cached copy is the best there is then. */
export const isUnclear = (answer: Answer<unknown>) => isUnanswered(answer) || !!answer.isFault;

/** Whether the server may have carried out the request all the same: a retry needs the same idempotency key. */
export const mayBeDone = ({ failure, isFault }: Answer<unknown>) =>
  failure === 'silence' || !!isFault;

/** Whether the requested record no longer exists, or isn't for this user. */
export const isGone = ({ failure, isFault }: Answer<unknown>) => failure === 'refused' && !isFault;
