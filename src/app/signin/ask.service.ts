import { HttpErrorResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, map, Observable, race, timer } from 'rxjs';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { HttpService, Reply } from '../core/http.service';
import { NetworkService } from '../core/network.service';

/** Milliseconds that somebody may be kept waiting. */
const LONGEST_WAIT = 30_000;

/** The `data` of a reply, or why there is none. "left": the user has signed out meanwhile. */
export interface Answer<T> {
  data?: T;
  /** All of it, for what stands beside `data`. */
  reply?: unknown;
  failure?: keyof typeof FAILURES;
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

  /** Tells the user why he didn't get what he asked for. */
  tell({ failure = 'refused', message }: Answer<unknown>): void {
    const text = message || this.translate.instant(FAILURES[failure]);
    this.alert.error({ text, unique: 'ask' });
  }

  private async ask<T>(send: () => Observable<Reply<T> | null>): Promise<Answer<T>> {
    if (!this.http.header('authorization')) return { failure: 'left' };
    if (!this.network.isOnline()) return { failure: 'offline' };
    const outcomes: Observable<Answer<T>>[] = [
      send().pipe(
        map((reply) => (reply?.status === false ? refusal(reply) : { data: reply?.data, reply })),
      ),
      timer(LONGEST_WAIT).pipe(map(() => ({ failure: 'silence' }))),
      this.core.on('logout').pipe(map(() => ({ failure: 'left' }))),
    ];
    return firstValueFrom(race(outcomes)).catch(({ status, error }: HttpErrorResponse) =>
      status ? refusal(error) : { failure: 'silence' },
    );
  }
}

function refusal(reply: Partial<Reply> | null): Answer<never> {
  return { failure: 'refused', message: reply?.message };
}
