import { HttpClient, HttpContext, HttpErrorResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { catchError, firstValueFrom, fromEvent, Observable, of, throwError } from 'rxjs';
import { HttpService, Reply } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import { IS_REPLAY } from '../../core/time-limit.interceptor';
import { USER_ID_KEY } from '../../signin/user.service';
import { UploadSenderService } from '../files/upload-sender.service';
import { currentOwner } from '../cache/own-records';
import { failureOf, isRefusal, refusalMessage, Refused, Unanswered } from './outcome';

/**
 * The replay's only way to the server. A call goes out at once and under its owner's name, or not at all; it gives the
 * server's yes, or fails as `Refused` or `Unanswered`.
 */
@Service()
export class CourierService {
  private readonly client = inject(HttpClient);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly uploads = inject(UploadSenderService);

  /** Whether somebody has signed in or out in another tab. Until this tab reloads, it has the token of the former user. */
  private isOutdated = false;

  constructor() {
    fromEvent<StorageEvent>(window, 'storage')
      .pipe(takeUntilDestroyed())
      .subscribe(({ key }) => (this.isOutdated ||= key === USER_ID_KEY));
  }

  canSend(owner: string): boolean {
    return (
      !!owner && !this.isOutdated && owner === currentOwner(this.http) && this.network.isOnline()
    );
  }

  get<R = Reply>(owner: string, path: string): Promise<R> {
    return this.ask(owner, () => this.client.get<R>(this.http.url + path, this.options())).then(
      fromServer,
    );
  }

  post<R = Reply>(owner: string, path: string, body: unknown): Promise<R> {
    return this.ask(owner, () =>
      this.client.post<R>(this.http.url + path, body, this.options()),
    ).then(fromServer);
  }

  async upload<T>(owner: string, path: string, form: FormData): Promise<T> {
    if (!this.canSend(owner)) throw new Unanswered();
    const outcome = await this.uploads.send<T>(path, form, undefined, ofReplay());
    if (outcome.end === 'answered') return outcome.reply.data;
    const { failure } = outcome;
    throw outcome.end === 'refused'
      ? new Refused(outcome.message || refusalMessage(failure.error), undefined, failure.status)
      : failureOf(failure);
  }

  /** Downloads a file from the server; null when there is nothing at this address. */
  download(owner: string, address: string): Promise<Blob | null> {
    const unlessMissing = (failure: HttpErrorResponse) =>
      failure.status === 404 ? of(null) : throwError(() => failure);
    return this.ask(owner, () =>
      this.client
        .get(address, { responseType: 'blob', context: ofReplay() })
        .pipe(catchError(unlessMissing)),
    );
  }

  /** Whether the server answers at all. If it does, a request that has got no answer fails for a reason of its own. */
  isServerThere(owner: string): Promise<boolean> {
    return this.get(owner, '/settings/online').then(
      () => true,
      (failure) => failure instanceof Refused,
    );
  }

  private options() {
    const header = (name: string) => [name, this.http.header(name) ?? ''];
    const headers = Object.fromEntries(['authorization', 'version', 'role'].map(header));
    return { headers, context: ofReplay() };
  }

  private async ask<R>(owner: string, send: () => Observable<R>): Promise<R> {
    if (!this.canSend(owner)) throw new Unanswered();
    const reply = await firstValueFrom(send()).catch((failure) => {
      throw failure instanceof HttpErrorResponse ? failureOf(failure) : new Unanswered();
    });
    if (isRefusal(reply)) throw new Refused(refusalMessage(reply));
    return reply;
  }
}

const ofReplay = () => new HttpContext().set(IS_REPLAY, true);

/** Fails for an empty reply. It comes from a public network, as the company's server always sends a body. */
function fromServer<R>(reply: R): R {
  if (!reply) throw new Unanswered();
  return reply;
}
