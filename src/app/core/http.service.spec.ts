/*
 * Drives the HTTP service against Angular's fake server, which records each request and lets a
 * test answer it by hand. Each test starts with empty storage and a fresh service. Building the
 * service again on the same storage plays an app restart or a second tab. The tests follow
 * address, token, callbacks and stream through success, failure and the lock.
 */
import { HttpErrorResponse, provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { HttpService, Reply, RequestOptions } from './http.service';

const COMPANY = 'https://oak.example/app';

describe('HttpService', () => {
  let http: HttpService;
  let server: HttpTestingController;

  // Resetting the test bed discards the old service but leaves localStorage alone, so the new one
  // has only what was saved to begin with.
  const start = () => {
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({
      providers: [provideHttpClient(), provideHttpClientTesting()],
    });
    http = TestBed.inject(HttpService);
    server = TestBed.inject(HttpTestingController);
  };

  beforeEach(() => {
    // Must come before `start`, because the service reads its saved address and headers in its
    // constructor.
    localStorage.clear();
    start();
  });
  afterEach(() => {
    vi.restoreAllMocks();
    // Fails a test that leaves a request unclaimed, so a request that should not have been sent is
    // noticed even without an `expectNone`.
    server.verify();
  });

  it('reaches the company with its headers, after a restart too', () => {
    http.setUrl(COMPANY);
    http.set('authorization', 'token');
    http.set('role', 'worker');
    start();
    const heard: unknown[] = [];
    const result = http.post('/leads', { id: 1 }, (reply) => heard.push(reply));
    const call = server.expectOne(COMPANY + '/leads');
    const { body, headers } = call.request;
    expect([body, headers.get('authorization'), headers.get('role')]).toEqual([
      { id: 1 },
      'token',
      'worker',
    ]);
    call.flush({ status: true });
    result.subscribe((reply) => heard.push(reply)); // late, and answered all the same
    expect(heard).toEqual([{ status: true }, { status: true }]);
  });

  // Origins must match in full: the first host merely begins like the company's, the second
  // differs only in its scheme, the third is unrelated.
  it.each(['https://oak.example.evil.test/app', 'http://oak.example/app', 'https://maps.test'])(
    'keeps the token from %s',
    (url) => {
      http.setUrl(COMPANY);
      http.set('authorization', 'token');
      http.set('version', '2');
      http.get('/x', undefined, { url });
      const { headers } = server.expectOne(url + '/x').request;
      expect([headers.has('authorization'), headers.get('version')]).toEqual([false, '2']);
    },
  );

  it('keeps a token with its own address, whatever another tab stores', () => {
    // Keeps the first service alive as the other tab, since `start` replaces `http`.
    const tab = http;
    tab.setUrl(COMPANY);
    tab.set('authorization', 'token');
    start();
    http.setUrl('https://elm.example/app');
    expect(http.header('authorization')).toBeUndefined();

    // Saving one header stores this tab's address too. Otherwise its token would lie beside the
    // elm address after the restart.
    tab.set('role', 'worker');
    start();
    expect([http.url, http.header('authorization')]).toEqual([COMPANY, 'token']);
  });

  it('tells a failure to the caller, to the hooks and to the stream, and sends again on demand', () => {
    const heard: string[] = [];
    let again!: () => void;
    http.errors.push((error, retry) => {
      heard.push(`hook ${error.status}`);
      again = retry;
    });
    http
      .get(
        '/a',
        () => heard.push('success'),
        (error) => heard.push(`caller ${error.status}`),
      )
      .subscribe({ error: (error: HttpErrorResponse) => heard.push(`stream ${error.status}`) });
    server.expectOne('/a').flush('', { status: 500, statusText: 'broken' });
    // The stream comes last because it is failed in a `finally`, after the caller's own handler
    // and the hooks.
    expect(heard).toEqual(['caller 500', 'hook 500', 'stream 500']);
    again();
    server.expectOne('/a').flush({});
    // The retry reaches the callback but not the first stream, which has already ended with its
    // error.
    expect(heard.slice(3)).toEqual(['success']);
  });

  it('settles its stream when the callback of the caller breaks', () => {
    vi.useFakeTimers(); // holds back the report of the broken callback
    const heard = vi.fn();
    http
      .get('/a', () => {
        throw new Error('broken');
      })
      .subscribe(heard);
    server.expectOne('/a').flush({ status: true });
    expect(heard).toHaveBeenCalledOnce();
    // RxJS rethrows an error from a subscriber in a timer, so it surfaces only once the fake
    // timers run.
    expect(() => vi.runAllTimers()).toThrow('broken');
    vi.useRealTimers();
  });

  it.each<[string, RequestOptions]>([
    ['is not accepted', { acceptance: () => false }],
    ['cannot be read', { replace: (reply) => (reply as Reply<string>).data.trim() }],
  ])('counts a reply that %s as a failure', (_, options) => {
    vi.spyOn(console, 'error').mockReturnValue();
    const [success, err] = [vi.fn(), vi.fn()];
    http.get('/a', success, { err, ...options });
    // The empty reply has no `data`, so `trim` throws inside `replace` and ends in the same
    // refusal as a false `acceptance`.
    server.expectOne('/a').flush({});
    expect(success).not.toHaveBeenCalled();
    expect(err.mock.calls[0][0]).toMatchObject({ status: 400, error: 'Acceptance failed' });
  });

  it.each([
    ['a list', 'data', { data: [{ _id: 1, x: 2 }] }, { data: [{ _id: 1, name: 'n' }] }],
    ['a record', 'data', { data: { _id: 1, x: 2 } }, { data: { _id: 1, name: 'n' } }],
    ['the reply', '', { _id: 1, x: 2 }, { _id: 1, name: 'n' }],
    ['nothing', 'data', null, null],
  ])('reduces %s to the wanted fields', (_, data, reply, expected) => {
    const heard = vi.fn();
    // Runs before the reduction to `fields`, so the added `name` is kept while `x` is dropped.
    const replace = (record: unknown) => Object.assign(record as object, { name: 'n' });
    http.get('/a', heard, { data, replace, fields: ['_id', 'name'] });
    server.expectOne('/a').flush(reply);
    expect(heard).toHaveBeenCalledExactlyOnceWith(expected);
  });

  describe('while locked', () => {
    beforeEach(() => http.lock());

    it('sends later, once for all who subscribe, and not what nobody subscribes to', () => {
      const heard = vi.fn();
      const result = http.post('/a', {});
      result.subscribe(heard);
      result.subscribe(heard);
      // Without a subscriber this never joins the held requests; the final `verify` would report
      // it if it were sent.
      http.post('/b', {});
      const late = http.post('/late', {});
      http.get('/now', undefined, { skipLock: true });
      server.expectOne('/now');
      server.expectNone('/a');
      // Held requests build their address on sending, so `/a` goes to an address set after the
      // call.
      http.setUrl(COMPANY);
      http.unlock();
      server.expectOne(COMPANY + '/a').flush({});
      expect(heard).toHaveBeenCalledTimes(2);
      // The lock is already open, so subscribing sends at once.
      late.subscribe();
      server.expectOne(COMPANY + '/late');
    });

    it('never sends what was dropped', () => {
      http.get('/a').subscribe();
      http.clearLocked();
      http.unlock();
      server.expectNone('/a');
    });
  });
});
