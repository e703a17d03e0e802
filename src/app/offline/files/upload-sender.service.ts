import {
  HttpBackend,
  HttpContext,
  HttpErrorResponse,
  HttpEvent,
  HttpEventType,
  HttpHeaders,
  HttpRequest,
  HttpResponse,
} from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { filter, lastValueFrom, merge, takeUntil, tap } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { HttpService, Reply } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import { isRecord } from '../../core/records';
import { TimeLimitInterceptor } from '../../core/time-limit.interceptor';
import { AuthRefreshInterceptor } from '../../signin/auth-refresh.interceptor';
import { isRefusal, isSilence } from '../replay/outcome';
import type { UploadedFile, UploadOutcome, UploadReply } from './upload.model';

/**
 * Sends one upload as the user who is signed in, and says how it ended. Alerts, progress and the queue are the business of
 * `FileUploadService`.
 */
@Service()
export class UploadSenderService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly session = inject(AuthRefreshInterceptor);
  private readonly limits = inject(TimeLimitInterceptor);
  private readonly translate = inject(TranslateService);
  private readonly backend = inject(HttpBackend);

  /** Sends an upload to a path below the server's app path. An expired token is renewed on the way. */
  async send<T = UploadedFile[]>(
    path: string,
    body: FormData | object,
    onProgress?: (percent: number) => void,
    context?: HttpContext,
  ): Promise<UploadOutcome<T>> {
    const url = this.http.url + path;
    const unreached = (error: unknown): UploadOutcome<T> => ({
      end: 'unreached',
      failure: new HttpErrorResponse({ status: 0, url, error }),
    });
    const Authorization = this.http.header('authorization');
    if (!Authorization) return unreached('Signed out');
    if (!this.network.isOnline()) return unreached('Offline');

    const headers = new HttpHeaders({ Authorization, role: this.http.header('role') ?? '' });
    // A phone that has lost its network may leave the request hanging. While there is network, an upload that still moves
    // goes on, though the server answers nothing else.
    const cutOff = merge(
      this.network.isOnline$.pipe(filter(() => !this.network.isConnected())),
      this.core.on('logout'),
    );
    const request = new HttpRequest('POST', url, body, {
      headers,
      context,
      reportUploadProgress: true,
    });
    const events = this.session
      .intercept(request, (tried) =>
        this.limits.intercept(tried, (sent) => this.backend.handle(sent)),
      )
      .pipe(
        takeUntil(cutOff),
        tap((event) => reportProgress(event, onProgress)),
        filter((event) => event instanceof HttpResponse),
      );

    try {
      const { status, body } = await lastValueFrom(events);
      // the sign-in page of a public network comes with the status 200 too
      if (!isRecord(body)) return unreached('Not an answer of the server');
      const reply = withRefusal(body as unknown as UploadReply<T>);
      if (!isRefusal(reply)) return { end: 'answered', reply };
      const failure = new HttpErrorResponse({ status, url, error: reply });
      return { end: 'refused', failure, message: reply.message, reply };
    } catch (failure) {
      if (!(failure instanceof HttpErrorResponse)) return unreached(failure);
      // A 2xx error is a body that isn't JSON, such as a captive portal's page.
      if (isSilence(failure.status)) return { end: 'unreached', failure };
      // after a fault of the server, the same file may be taken at the next try
      if (failure.status === 500) return unreached(failure);
      const message = (failure.error as Reply | null)?.message;
      // a gateway in front of the server refuses large files, with no message for the user
      const isTooLarge = failure.status === 413 && typeof message !== 'string';
      const text = isTooLarge ? this.translate.instant('x.fileTooLarge') : message;
      return { end: 'refused', failure, message: text };
    }
  }
}

/** Turns a reply in which every file was refused into a refusal. */
function withRefusal<T>(reply: UploadReply<T>): UploadReply<T> {
  const files = [reply.data].flat() as (UploadedFile | undefined)[];
  if (!files.length || files.some((file) => !file?.error)) return reply;
  return { ...reply, status: false, message: files[0]!.error };
}

function reportProgress(event: HttpEvent<unknown>, report?: (percent: number) => void): void {
  if (event.type !== HttpEventType.UploadProgress) return;
  report?.(event.total ? Math.round((100 * event.loaded) / event.total) : 0);
}
