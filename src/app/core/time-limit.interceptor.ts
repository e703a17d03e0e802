import {
  HttpContextToken,
  HttpErrorResponse,
  HttpEvent,
  HttpEventType,
  HttpHandlerFn,
  HttpInterceptorFn,
  HttpRequest,
} from '@angular/common/http';
import { inject, Service } from '@angular/core';
import {
  catchError,
  combineLatest,
  defer,
  exhaustMap,
  filter,
  map,
  merge,
  NEVER,
  Observable,
  startWith,
  Subject,
  switchMap,
  takeUntil,
  tap,
  throwError,
  timer,
} from 'rxjs';
import { timeToCarry } from './bytes';
import { HttpService } from './http.service';
import { ServerProbeService } from './server-probe.service';

// All times are milliseconds in which no byte is seen to move. A request that moves may take as long as it needs.

/** Milliseconds without a byte after which the server is probed. */
const DOUBT = 8000;
/**
 * Milliseconds without a byte after which a request that the user waits for is aborted, an upload too: its file can be
 * sent later.
 */
const LONGEST_WAIT = 30_000;
/** Milliseconds without a byte after which a request that the queue sends again is aborted. */
const LONGEST_SILENCE = 2 * 60_000;
/** Milliseconds without a byte after which `endHangingTries` and `endHangingUploads` abort a request. */
const HANGING = 2000;

/** Marks the requests that the queue sends: nobody waits for them, and they can be repeated without harm. */
export const IS_REPLAY = new HttpContextToken(() => false);

/** Error of an aborted request that isn't worth repeating at once. The server may have carried it out. */
export class GivenUp extends HttpErrorResponse {
  constructor(
    url: string,
    readonly reason: 'time limit' | 'offline' | 'new try',
  ) {
    // as `fetch` reports it
    const error = new DOMException(reason, reason === 'time limit' ? 'TimeoutError' : 'AbortError');
    super({ url, status: 0, statusText: reason, error });
  }
}

/**
 * Whether a status means that the server wasn't reached: no answer, a public network's sign-in page, or a gateway's
 * error.
 */
const isUnreached = (status: number) => status < 300 || status > 500;

/**
 * Aborts every request at its time limit, and sooner when the server doesn't answer a probe either. By the time that a
 * caller gets the error, `NetworkService` knows whether the app is offline.
 */
@Service()
export class TimeLimitInterceptor {
  private readonly http = inject(HttpService);
  private readonly probe = inject(ServerProbeService);
  private readonly newTry = new Subject<void>();
  private readonly hold = new Subject<void>();

  /** Aborts the queue's requests that hang, so that they can be sent again. One that makes progress goes on. */
  endHangingTries(): void {
    this.newTry.next();
  }

  /** Aborts the uploads on their first try that hang, so that they can be held for the queue. */
  endHangingUploads(): void {
    this.hold.next();
  }

  intercept(request: HttpRequest<unknown>, next: HttpHandlerFn): Observable<HttpEvent<unknown>> {
    const isProbed = this.http.isCompanyServer(request.url) && !!this.http.header('authorization');
    const moved = new Subject<void>();
    const end = moved.pipe(
      startWith(undefined),
      switchMap(() => this.reasonToEnd(request, isProbed)),
      switchMap((reason) => throwError(() => new GivenUp(request.url, reason))),
    );
    return defer(() => next(request.clone({ reportDownloadProgress: true }))).pipe(
      tap(({ type }) => {
        if (type === HttpEventType.Sent) return;
        moved.next();
        if (isProbed) this.probe.noteSignOfLife();
      }),
      takeUntil(end),
      catchError((failure: HttpErrorResponse) => {
        const isWanted = failure instanceof GivenUp && failure.reason === 'new try';
        if (!isProbed || isWanted || !isUnreached(failure.status)) throw failure;
        return this.probe.check().then((isThere) => {
          throw isThere ? failure : new GivenUp(request.url, 'offline');
        });
      }),
    );
  }

  private reasonToEnd(request: HttpRequest<unknown>, isProbed: boolean) {
    const { doubt, limit } = patienceFor(request);
    const dead = timer(doubt, DOUBT).pipe(
      exhaustMap(() => this.probe.check()),
      filter((isThere) => !isThere),
    );
    const isReplay = request.context.get(IS_REPLAY);
    const wanted = isReplay ? this.newTry : request.reportUploadProgress ? this.hold : NEVER;
    const replaced = combineLatest([wanted, timer(HANGING)]);
    return merge(
      timer(limit).pipe(map(() => 'time limit' as const)),
      isProbed ? dead.pipe(map(() => 'offline' as const)) : NEVER,
      replaced.pipe(map(() => 'new try' as const)),
    );
  }
}

export const timeLimitInterceptor: HttpInterceptorFn = (request, next) =>
  inject(TimeLimitInterceptor).intercept(request, next);

function patienceFor({ body, context, reportUploadProgress, timeout }: HttpRequest<unknown>) {
  const isReplay = context.get(IS_REPLAY);
  // `fetch` shows nothing of a body on its way, and an upload nothing of what lies in the system's buffers
  const sending = timeToCarry(sizeOf(body));
  // a first try is better held soon; the replay's must get through however slow the line is
  if (reportUploadProgress && !isReplay) return { doubt: DOUBT, limit: LONGEST_WAIT };
  if (reportUploadProgress) return { doubt: DOUBT + sending, limit: LONGEST_SILENCE };
  const limit = (isReplay ? LONGEST_SILENCE : LONGEST_WAIT) + sending;
  return { doubt: DOUBT + sending, limit: timeout ?? limit };
}

function sizeOf(body: unknown): number {
  if (body instanceof Blob) return body.size;
  if (!(body instanceof FormData)) return JSON.stringify(body ?? '').length;
  let size = 0;
  body.forEach((part) => (size += typeof part === 'string' ? part.length : part.size));
  return size;
}
