import {
  HttpBackend,
  HttpContext,
  HttpErrorResponse,
  HttpHeaders,
  HttpRequest,
  HttpResponse,
} from '@angular/common/http';
import { inject, Service, signal } from '@angular/core';
import { filter, firstValueFrom, merge, takeUntil } from 'rxjs';
import type {
  FormDefinition,
  FormServiceConfig,
  FormSubmission,
} from '../../../../server/fieldwork/records';
import { timeToCarry } from '../../core/bytes';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import { isRecord } from '../../core/records';
import { IS_REPLAY, TimeLimitInterceptor } from '../../core/time-limit.interceptor';
import { type Answer, answerAfter, AskService } from '../ask.service';
import { currentOwner } from '../cache/own-records';
import type { Payload } from '../queue/offline-request';
import { failureOf, FormServerSilent, Interrupted, Refused, Unanswered } from '../replay/outcome';

const KEY = 'formio_config';

/** Milliseconds without a sign of the form service before a request ends. In a replay other work waits behind it. */
const LONGEST_WAIT = 30_000;

/**
 * The company's form service, which keeps the definitions of its forms and what was filled in. It is another server: it
 * gets its own token and never the company's, so no request to it passes the interceptors that add or renew that one.
 */
@Service()
export class FormServerService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly network = inject(NetworkService);
  private readonly ask = inject(AskService);
  private readonly backend = inject(HttpBackend);
  private readonly limits = inject(TimeLimitInterceptor);

  private readonly current = signal<FormServiceConfig | null>(null);
  /** Address and token of the form service. Null until they are known, and while nobody is signed in. */
  readonly config = this.current.asReadonly();
  private readonly kept = this.readKept();
  private renewal?: Promise<void>;

  constructor() {
    this.core.on('logout').subscribe(() => this.current.set(null));
  }

  /** Sets the form service's address and token, and stores them for work without network until the user signs out. */
  use(config: FormServiceConfig): void {
    this.current.set(config);
    void this.store.setJson(KEY, config);
  }

  definition(formId: string): Promise<Answer<FormDefinition>> {
    return this.read(`/form/${encodeURIComponent(formId)}`);
  }

  submission(formId: string, id: string): Promise<Answer<FormSubmission>> {
    return this.read(submissionPath(formId, id));
  }

  /** The answers that the form service has now. Fails as `Refused` or `Unanswered`. */
  async answersOf(formId: string, id: string, isReplay: boolean): Promise<Payload> {
    const path = submissionPath(formId, id);
    const { data } = await this.send<FormSubmission>('GET', path, undefined, isReplay);
    if (!isRecord(data)) throw new FormServerSilent();
    return data;
  }

  /**
   * Sends what was filled in: a new submission, or another version of the one with this id. Fails as `Refused` or
   * `Unanswered`.
   */
  async submit(
    formId: string,
    id: string,
    body: Payload,
    isReplay: boolean,
  ): Promise<FormSubmission> {
    const method = id ? 'PUT' : 'POST';
    const kept = await this.send<FormSubmission>(
      method,
      submissionPath(formId, id),
      body,
      isReplay,
    );
    if (!kept._id) throw new FormServerSilent();
    return kept;
  }

  /** Reads from the form service. Always resolves. */
  private async read<T>(path: string): Promise<Answer<T>> {
    const owner = currentOwner(this.http);
    const isThere = () => !!owner && owner === currentOwner(this.http);
    if (!isThere()) return { failure: 'left' };
    if (!this.network.isOnline()) return { failure: 'offline' };
    try {
      const data = await this.send<T>('GET', path);
      return isThere() ? { data, reply: data } : { failure: 'left' };
    } catch (failure) {
      if (!isThere()) return { failure: 'left' };
      return answerAfter(failure);
    }
  }

  /** Sends a request to the form service. A missing or refused token is first renewed. */
  private async send<T>(
    method: string,
    path: string,
    body?: Payload,
    isReplay = false,
  ): Promise<T> {
    const owner = currentOwner(this.http);
    await this.kept;
    for (let isRenewed = false; ; isRenewed = true) {
      if (!owner || owner !== currentOwner(this.http) || !this.network.isOnline())
        throw new Unanswered();
      const config = this.current();
      const reply = config && (await this.sendOnce<T>(method, path, config, body, isReplay));
      if (reply) return reply;
      if (isRenewed) throw new FormServerSilent();
      await this.renew();
    }
  }

  /** Sends a request to the form service once. Undefined when the token isn't taken. */
  private async sendOnce<T>(
    method: string,
    path: string,
    { projectUrl, token }: FormServiceConfig,
    body: Payload | undefined,
    isReplay: boolean,
  ): Promise<T | undefined> {
    const request = new HttpRequest<unknown>(method, projectUrl + path, body ?? null, {
      headers: new HttpHeaders({ 'x-jwt-token': token }),
      context: new HttpContext().set(IS_REPLAY, isReplay),
      timeout: LONGEST_WAIT + timeToCarry(JSON.stringify(body ?? '').length),
    });
    // a phone that has lost its network may leave the request hanging
    const cutOff = merge(
      this.network.isOnline$.pipe(filter(() => !this.network.isConnected())),
      this.core.on('logout'),
    );
    const response = this.limits
      .intercept(request, (sent) => this.backend.handle(sent))
      .pipe(
        filter((event) => event instanceof HttpResponse),
        takeUntil(cutOff),
      );
    try {
      const reply = (await firstValueFrom(response)).body;
      if (isRecord(reply)) return reply as T;
    } catch (failure) {
      if (!(failure instanceof HttpErrorResponse)) throw new Unanswered();
      if (failure.status === 401) return undefined;
      const reason = failureOf(failure);
      if (reason instanceof Refused || reason instanceof Interrupted) throw reason;
    }
    throw new FormServerSilent();
  }

  /** Asks the company's server for the form service's address and token. Calls at the same time share one request. */
  private renew(): Promise<void> {
    const renewal = async () => {
      const owner = currentOwner(this.http);
      const { reply, failure } = await this.ask.get('/formio_config');
      const isUsable = !failure && isRecord(reply) && !!reply.projectUrl;
      if (isUsable && owner === currentOwner(this.http)) this.use(reply as never);
    };
    return (this.renewal ??= renewal().finally(() => (this.renewal = undefined)));
  }

  private async readKept(): Promise<void> {
    const kept = await this.store.getJsonAsync<FormServiceConfig>(KEY);
    if (kept && currentOwner(this.http) && !this.current()) this.current.set(kept);
  }
}

const submissionPath = (formId: string, id: string) =>
  `/form/${encodeURIComponent(formId)}/submission${id && `/${encodeURIComponent(id)}`}`;
