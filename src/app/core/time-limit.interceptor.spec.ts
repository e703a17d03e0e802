/*
 * Plays silent, failing and moving requests through the interceptor on a fake clock, and checks
 * when each is aborted and whether the app then counts as offline. A test sets `line` to choose
 * how the server answers probes, sends requests with `post`, and lets time run with `pass`, which
 * also answers and counts the probes. Time must therefore advance through `pass`, or probes stay
 * unanswered.
 */
import {
  HttpClient,
  HttpContext,
  HttpEventType,
  provideHttpClient,
  withInterceptors,
} from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { CoreService } from './core.service';
import { HttpService } from './http.service';
import { NetworkService } from './network.service';
import { ServerProbeService } from './server-probe.service';
import { IS_REPLAY, TimeLimitInterceptor, timeLimitInterceptor } from './time-limit.interceptor';

const COMPANY = 'https://oak.example/app';

describe('a request without an answer', () => {
  let server: HttpTestingController;
  let network: NetworkService;
  /** The status that a probe gets, or "hangs" for none. */
  let line: number | 'hangs';
  let probes: number;

  // Advances the clock in steps of 100 ms, so that a probe is answered at most one step after it
  // was sent. The first step is 0 ms long, which lets `pass(0)` answer a probe that is already
  // out. `match` takes a probe off the open requests, so each is counted once, also one that is
  // left hanging.
  async function pass(seconds: number): Promise<void> {
    for (let step = 0; step <= seconds * 10; step++) {
      await vi.advanceTimersByTimeAsync(step && 100);
      for (const probe of server.match(`${COMPANY}/settings/online`)) {
        probes++;
        if (line === 0) probe.error(new ProgressEvent('error'));
        else if (line !== 'hangs') probe.flush({ status: true }, { status: line, statusText: '-' });
      }
      // Lets the code that waits for the probe's answer run before the next step.
      await vi.advanceTimersByTimeAsync(0);
    }
  }

  // Sends a request and returns its test handle. `heard` stays empty until the request fails, and
  // then holds what the network service said at that very moment.
  function post(body: unknown = {}, options: object = {}, url = `${COMPANY}/a`) {
    const heard: { isOnline?: boolean } = {};
    TestBed.inject(HttpClient)
      .post(url, body, options)
      .subscribe({ error: () => (heard.isOnline = network.isOnline()) });
    return Object.assign(server.expectOne(url), { heard });
  }

  // Takes the app offline: the failed request has status 0, which calls for a probe, and that
  // fails too. `line` stays 0 afterwards, and the count starts anew.
  async function fallSilent(): Promise<void> {
    line = 0;
    post().error(new ProgressEvent('error'));
    await pass(0);
    probes = 0;
  }

  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(true);
    localStorage.clear();
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(withInterceptors([timeLimitInterceptor])),
        provideHttpClientTesting(),
      ],
    });
    // Only requests to the company's server with an authorization header are probed, so both must
    // be set.
    TestBed.inject(HttpService).setUrl(COMPANY);
    TestBed.inject(HttpService).set('authorization', 'ann');
    server = TestBed.inject(HttpTestingController);
    network = TestBed.inject(NetworkService);
    probes = 0;
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    localStorage.clear();
  });

  // Doubt begins after 8 s. A probe that fails at once ends the request there, and one that hangs
  // takes 5 s more, hence 13. Status 404 still proves that the server is there, so the request
  // runs to its limit of 30 s, as an upload on its first try does.
  it.each<{ probe: typeof line; seconds: number; isOnline: boolean; isUpload?: boolean }>([
    { probe: 'hangs', seconds: 13, isOnline: false },
    { probe: 0, seconds: 8, isOnline: false },
    { probe: 502, seconds: 8, isOnline: false },
    { probe: 404, seconds: 30, isOnline: true },
    { probe: 200, seconds: 30, isOnline: true },
    { probe: 200, seconds: 30, isOnline: true, isUpload: true },
  ])('is aborted after $seconds s when the probe gives $probe', async (expected) => {
    line = expected.probe;
    const request = post({}, { reportUploadProgress: expected.isUpload });
    await pass(expected.seconds - 1);
    expect(request.cancelled).toBe(false);
    await pass(1);
    expect([request.cancelled, request.heard]).toEqual([true, { isOnline: expected.isOnline }]);
  });

  it('leaves the app offline until a probe is answered, whatever the device says', async () => {
    const heard: boolean[] = [];
    network.isOnline$.subscribe((online) => heard.push(online));
    await pass(1);
    await fallSilent();
    for (const connected of [false, true]) {
      network.handleStatusChange({ connected });
      await pass(1);
    }
    line = 'hangs';
    await pass(60);
    // The list has no repeats: neither the device's reports nor the hanging probes changed the
    // state.
    expect([heard, document.body.classList.contains('qvn-offline')]).toEqual([[true, false], true]);
    line = 200;
    await pass(15);
    expect([heard, document.body.classList.contains('qvn-offline')]).toEqual([
      [true, false, true],
      false,
    ]);
    probes = 0;
    await pass(60);
    expect(probes).toBe(0);
  });

  const hide = (hasWork: boolean) => () => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    TestBed.inject(ServerProbeService).hasWork = () => hasWork;
  };
  // The changes are functions because the table is built before `beforeEach` has assigned
  // `network`.
  it.each<[string, boolean, () => unknown]>([
    ['after a sign-out', false, () => TestBed.inject(CoreService).emit('logout')],
    ['in flight mode', false, () => network.handleStatusChange({ connected: false })],
    ['in the background', false, hide(false)],
    ['in the background with waiting work', true, hide(true)],
  ])('%s is followed by probes: %s', async (_, isProbed, change) => {
    await fallSilent();
    change();
    await pass(60);
    expect(probes > 0).toBe(isProbed);
  });

  it('is not ended while it moves on a line that has no room for a probe', async () => {
    line = 'hangs';
    const context = new HttpContext().set(IS_REPLAY, true);
    const [upload, read] = [post({}, { reportUploadProgress: true, context }), post()];
    // The loop lasts 199 s, longer than the 120 s of silence that a replay is allowed. Each
    // progress event restarts the 2 s after which `endHangingTries` may abort, so its call every
    // second finds nothing hanging.
    for (let loaded = 1; loaded < 200; loaded++) {
      await pass(1);
      TestBed.inject(TimeLimitInterceptor).endHangingTries();
      upload.event({ type: HttpEventType.UploadProgress, loaded, total: 200 });
    }
    // The read got no byte and has failed, yet it found the app online: the upload's progress
    // counts as a sign of life from the server.
    expect([upload.cancelled, read.heard]).toEqual([false, { isOnline: true }]);
  });

  it('has time for a large body, whose progress cannot be seen', async () => {
    line = 'hangs';
    const save = post({ signature: 'x'.repeat(400_000) });
    // The time to carry 400,000 characters is added before the first doubt. The abort follows 13 s
    // after that time, 8 for the doubt and 5 for the hanging probe, which falls between 100 and
    // 115 s.
    await pass(100);
    expect(save.cancelled).toBe(false);
    await pass(15);
    expect(save.cancelled).toBe(true);
  });

  it('says nothing about the network when it went to another server', async () => {
    const request = post({}, {}, 'https://maps.example/a');
    // Without probes, only the time limit of 30 s ends the request.
    await pass(30);
    expect([request.heard, probes]).toEqual([{ isOnline: true }, 0]);
  });
});
