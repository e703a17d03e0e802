import { HttpErrorResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, map, Observable, race } from 'rxjs';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { HttpService, Reply } from '../core/http.service';
import { NetworkService } from '../core/network.service';
import { isRecord } from '../core/records';
import { isRefusal, isSilence, Refused, refusalMessage } from '../offline/replay/outcome';

/**
 * The `data` of a reply, or why there is none. "offline": nothing was sent. "silence": the server may have done it all
 * the same. "left": the user has signed out meanwhile.
 */
export interface Answer<T> {
  data?: T;
  /** All of it, for what stands beside `data`. Of a refusal too. */
  reply?: unknown;
  failure?: keyof typeof FAILURES;
  /** "refused" by a server that has stumbled: this says nothing about the record. */
  isFault?: boolean;
  /** The server's own words. */
  message?: string;
}

const FAILURES = {
  offline: 'a.youOffline',
  silence: 'a.somethingWrongNoInternet',
  refused: 'a.somethingWrong',
  left: 'a.somethingWrong',
};

/** Calls that the user waits for: they are never queued, never fail, and always end. */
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

  post<T>(path: string, body: unknown): Promise<Answer<T>> {
    return this.ask(() => this.http.post(path, body));
  }

  /** Tells the user why they didn't get what they asked for. */
  tell({ failure = 'refused', message }: Answer<unknown>): void {
    const text = message || this.translate.instant(FAILURES[failure]);
    this.alert.error({ text, unique: 'ask' });
  }

  private async ask<T>(send: () => Observable<Reply<T> | null>): Promise<Answer<T>> {
    if (!this.http.header('authorization')) return { failure: 'left' };
    if (!this.network.isOnline()) return { failure: 'offline' };
    const left = this.core.on('logout').pipe(map((): Answer<T> => ({ failure: 'left' })));
    return firstValueFrom(race(send().pipe(map(answerOf)), left)).catch(
      ({ status, error }: HttpErrorResponse) => ({
        ...failed(isSilence(status) ? 'silence' : 'refused', status >= 400 ? error : undefined),
        ...(status === 500 && { isFault: true }),
      }),
    );
  }
}

/** The server always says something: an empty yes is a public network's. */
function answerOf<T>(reply: Reply<T> | null): Answer<T> {
  if (!reply) return { failure: 'silence' };
  return isRefusal(reply) ? failed('refused', reply) : { data: reply.data, reply };
}

/** For a call that has failed as `Refused`, or without an answer. */
export const answerAfter = (failure: unknown): Answer<never> =>
  failure instanceof Refused
    ? { failure: 'refused', reply: failure.reply, message: failure.message || undefined }
    : { failure: 'silence' };

function failed(failure: 'silence' | 'refused', reply: unknown): Answer<never> {
  if (!isRecord(reply)) return { failure };
  return { failure, reply, message: refusalMessage({ ...reply, data: undefined }) || undefined };
}

/** Whether the server's word is missing, so that the device's copy is the best there is. */
export const isUnanswered = ({ failure }: Answer<unknown>) =>
  failure === 'offline' || failure === 'silence';

/** Whether a record that was asked for isn't there any more, or isn't for this user. */
export const isGone = ({ failure, isFault }: Answer<unknown>) => failure === 'refused' && !isFault;
