/*
 * Checks what happens to requests whose token the server refuses: renewal, repetition, sign-out or
 * plain failure. Each test signs in first, as that sets the address and token for its requests,
 * then plays the server's part by answering them. Between answers it advances fake timers, which
 * lets the refresh and the repeated requests go out. The server, the HTTP service and the count of
 * sign-outs are set up anew for each test.
 */
import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { COMPANY, startApp, tokenOf } from './session.testing';

/**
 * The expiry counts seconds since 1970, so 1000 is long past and 4_100_000_000 is far ahead.
 */
const EXPIRED = tokenOf({ exp: 1000 });
const VALID = tokenOf();
const RENEWED = tokenOf({ exp: 4_100_000_000 });
const REFRESH = `${COMPANY}/token/refresh`;

describe('AuthRefreshInterceptor', () => {
  let server: HttpTestingController;
  let http: HttpService;
  let signOuts: number;

  /** Advances the timers, and so sends what waits for the token refresh or for a retry. */
  const wait = (time = 0) => vi.advanceTimersByTimeAsync(time);
  // Unlike expectOne, match doesn't fail when no request is open. It also takes all matches off
  // the open list, so any beyond count would stay unanswered unnoticed.
  const refuse = (path: string, message: string, count = 1) =>
    server
      .match(COMPANY + path)
      .slice(0, count)
      .forEach((call) => call.flush({ message }, { status: 401, statusText: 'Unauthorized' }));
  // Returns at once with an empty object, which the reply or failure fills in later. Read it only
  // after the answer has been given.
  const ask = (path: string) => {
    const result: { reply?: unknown; failure?: HttpErrorResponse } = {};
    http.get(path).subscribe({
      next: (reply) => (result.reply = reply),
      error: (failure) => (result.failure = failure),
    });
    return result;
  };
  const signIn = (token: string) => {
    http.setUrl(COMPANY);
    http.set('authorization', token);
  };

  beforeEach(() => {
    // Comes before the app starts, so that timers set during the start are fake as well.
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockReturnValue();
    localStorage.clear();
    server = startApp();
    http = TestBed.inject(HttpService);
    signOuts = 0;
    // Takes the token away at a sign-out, so that a test sees the state a signed-out user leaves
    // behind.
    TestBed.inject(CoreService)
      .on('logout')
      .subscribe(() => {
        signOuts++;
        http.remove('authorization');
      });
  });
  afterEach(() => {
    // Fails on a request that is still open. This is how the tests notice a second renewal or an
    // unwanted repetition without looking for it.
    server.verify();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('renews the token once for five requests, and answers all of them', async () => {
    signIn(EXPIRED);
    const results = [1, 2, 3, 4, 5].map((id) => ask(`/leads/${id}`));
    [1, 2, 3, 4].forEach((id) => refuse(`/leads/${id}`, 'Expired Token'));
    await wait();
    // Four refusals have come in by now; expectOne fails if they caused more than one refresh.
    const refresh = server.expectOne(REFRESH);
    expect(refresh.request.headers.get('Authorization')).toBe(EXPIRED);
    refresh.flush({ status: true, data: { Token: RENEWED } });
    await wait();
    refuse('/leads/5', 'Expired Token'); // the last refusal comes when the token is new already
    await wait();
    for (const id of [1, 2, 3, 4, 5]) {
      // The fifth request is repeated with the new token too, though it was refused after the
      // renewal had ended.
      const call = server.expectOne(`${COMPANY}/leads/${id}`);
      expect(call.request.headers.get('authorization')).toBe(RENEWED);
      call.flush(id);
    }
    expect(results.map(({ reply }) => reply)).toEqual([1, 2, 3, 4, 5]);
    expect(localStorage.getItem('quorvin_authorization')).toBe(RENEWED);
    expect(localStorage.getItem('quorvin_token_expire')).toBe('4100000000');
  });

  it.each(['Expired Token', 'Incorrect Token'])(
    'renews a token that looks valid after "%s"',
    async (message) => {
      // The expiry gives no reason to renew here, so the server's message alone must do it.
      signIn(VALID);
      ask('/tags');
      refuse('/tags', message);
      await wait();
      // This reply brings no new token, and the request is repeated all the same.
      server.expectOne(REFRESH).flush({ status: true });
      await wait();
      server.expectOne(COMPANY + '/tags').flush({});
    },
  );

  it('does not renew again when the repeated request is refused as well', async () => {
    signIn(EXPIRED);
    const result = ask('/tags');
    refuse('/tags', 'Expired Token');
    await wait();
    server.expectOne(REFRESH).flush({ status: true, data: { Token: RENEWED } });
    await wait();
    refuse('/tags', 'Expired Token');
    // Leaves time for a second renewal, which would stay open and fail the check after the test.
    await wait(5000);
    expect(result.failure?.status).toBe(401);
  });

  it('gives every waiting caller the whole failure when the renewal fails', async () => {
    signIn(EXPIRED);
    const results = [ask('/a'), ask('/b')];
    refuse('/a', 'Expired Token');
    refuse('/b', 'Expired Token');
    await wait();
    // The refresh itself is tried three times, with less than a second before each repetition.
    for (let attempt = 0; attempt < 3; attempt++) {
      server.expectOne(REFRESH).error(new ProgressEvent('error'));
      await wait(1000);
    }
    for (const { failure } of results) expect(failure).toBeInstanceOf(HttpErrorResponse);
    // A renewal that fails on the way says nothing against the session, so the user stays signed
    // in.
    expect(signOuts).toBe(0);
    ask('/c'); // and the next request may try again
    refuse('/c', 'Expired Token');
    await wait();
    server.expectOne(REFRESH).flush({ status: false });
    await wait();
  });

  it('neither keeps a token nor repeats anything when the user signs out during the renewal', async () => {
    signIn(EXPIRED);
    const result = ask('/tags');
    refuse('/tags', 'Expired Token');
    await wait();
    const refresh = server.expectOne(REFRESH);
    TestBed.inject(CoreService).emit('logout');
    signIn(VALID); // somebody else
    await wait();
    expect(refresh.cancelled).toBe(true);
    // The caller gets the original refusal, not an error about the cancelled refresh.
    expect(result.failure?.status).toBe(401);
    expect(http.header('authorization')).toBe(VALID);
  });

  // "Incorrect Token" leads to a renewal when it comes from /tags, but ends the session when the
  // refresh itself is refused with it.
  it.each([
    ['/tags', 'Unregistered Token'],
    ['/token/refresh', 'Incorrect Token'],
  ])('signs out once when %s answers "%s"', async (path, message) => {
    signIn(VALID);
    const results = [ask(path), ask(path)];
    refuse(path, message, 2);
    await wait(5000);
    expect(signOuts).toBe(1);
    expect(results.map(({ failure }) => failure?.error)).toEqual([{ message }, { message }]);
  });

  it('leaves a new session alone when a request of the former one is refused', async () => {
    signIn(EXPIRED);
    ask('/tags');
    TestBed.inject(CoreService).emit('logout');
    signIn(VALID);
    refuse('/tags', 'Unregistered Token');
    await wait(5000);
    // The one sign-out is the test's own; the late refusal belongs to the old token and must not
    // add another.
    expect([signOuts, http.header('authorization')]).toEqual([1, VALID]);
  });

  it('reads again twice after a failure on the way, but never writes again', async () => {
    signIn(VALID);
    const result = ask('/tags');
    // One first try and two repetitions make three requests.
    for (let attempt = 0; attempt < 3; attempt++) {
      server.expectOne(COMPANY + '/tags').error(new ProgressEvent('error'));
      await wait(1000);
    }
    expect(result.failure).toMatchObject({ status: 0, url: COMPANY + '/tags' });

    const failed = vi.fn();
    http.post('/projects/process-payment', {}, undefined, failed);
    server.expectOne(COMPANY + '/projects/process-payment').error(new ProgressEvent('error'));
    await wait(5000);
    // The write has failed for good after one request; a repeated one would still be open at the
    // end.
    expect(failed).toHaveBeenCalledOnce();
  });

  it.each([
    ['another host', 'https://maps.example/app/tags', 401, 'Unregistered Token'],
    ['another host that begins alike', 'https://oak.example.net/app/tags', 401, 'Expired Token'],
    ['sign-in', `${COMPANY}/auth`, 401, 'Unregistered Token'],
    ['a server error', `${COMPANY}/tags`, 500, 'Expired Token'],
  ])('hands on at once what %s answers', async (_, url, status, message) => {
    signIn(EXPIRED);
    const failed = vi.fn();
    // Uses HttpClient directly, because these are whole addresses and not paths below COMPANY.
    TestBed.inject(HttpClient).get(url).subscribe({ error: failed });
    server.expectOne(url).flush({ message }, { status, statusText: 'Refused' });
    // Looked at before any timer runs, so a failure held back for a renewal or a retry would be
    // missed here.
    expect(failed.mock.calls[0][0]).toMatchObject({ status, error: { message } });
    await wait(5000);
    expect(signOuts).toBe(0);
  });
});
