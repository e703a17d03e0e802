/*
 * Checks how a downloaded file gets its name, and then the course of a download from the
 * permission to the delivery. The device and the alerts are mocks, and the reply is a stream that
 * each test feeds, ends or leaves silent by hand. Timers are fake, so that a long silence passes
 * at once.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { AlertOptions, AlertService } from '../../core/alert/alert.service';
import { DOWNLOADS } from '../../core/platform/downloads';
import { downloadName } from './download';
import { FileDownloadService } from './file-download.service';

const PLAN = 'https://oak.example/uploads/1/site plan.pdf?1700';

describe('downloadName', () => {
  // Spaces go only from a name taken from the address: "site plan.pdf" turns into "siteplan.pdf",
  // while "Our plan.PDF" keeps its space. An extension is added only where the name has none and
  // the type is known.
  it.each([
    [PLAN, undefined, 'application/pdf', 'siteplan.pdf'],
    [PLAN, 'Our plan.PDF?1700', 'application/pdf', 'Our plan.PDF'],
    [PLAN, '../../plan.pdf', 'application/pdf', 'plan.pdf'],
    ['data:…', 'estimate', 'application/pdf', 'estimate.pdf'],
    ['blob:…', 'notes', 'text/plain', 'notes.txt'],
    ['blob:…', 'voice', 'audio/webm;codecs=opus', 'voice.webm'],
    ['blob:…', 'thing', 'application/x-unheard-of', 'thing'],
    ['blob:…', 'thing', '', 'thing'],
  ])('of %s, called %s, of the type %s is %s', (address, given, type, name) => {
    expect(downloadName(address, given, type)).toBe(name);
  });
});

describe('a download', () => {
  const device = { permit: vi.fn(), deliver: vi.fn() };
  const alert = { open: vi.fn(), warning: vi.fn(), error: vi.fn() };
  const close = vi.fn();
  let percents: number[];
  let downloads: FileDownloadService;

  /** The server begins to send four bytes. */
  function answer(headers: HeadersInit = { 'Content-Length': '4' }) {
    let body!: ReadableStreamDefaultController;
    const stream = new ReadableStream({ start: (controller) => void (body = controller) });
    vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => {
      // A real `fetch` also breaks its body off on abort. Without this the pending read would
      // never end when the server falls silent.
      signal?.addEventListener('abort', () => body.error(signal.reason));
      return new Response(stream, { headers });
    });
    body.enqueue(new Uint8Array(1));
    return body;
  }

  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    percents = [];
    device.permit.mockResolvedValue(true);
    // The service closes its notice through the `close` that opening puts into the options. The
    // progress subject hands its starting 0 to a new subscriber, so each list of percentages
    // begins with 0.
    alert.open.mockImplementation((options: AlertOptions) => {
      options.close = close;
      options.progressConfig?.subscribe((percent) => percents.push(percent));
    });
    TestBed.configureTestingModule({
      providers: [
        provideTranslateService(),
        { provide: DOWNLOADS, useValue: device },
        { provide: AlertService, useValue: alert },
      ],
    });
    downloads = TestBed.inject(FileDownloadService);
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.resetAllMocks();
    vi.restoreAllMocks();
  });

  // One byte of four gives 25, and the other three give 100. Without a length each piece reports
  // 0.
  it.each([
    [{ 'Content-Length': '4' }, [0, 25, 100]],
    [{}, [0, 0, 0]],
  ])('with the headers %j shows %j, and lets no second one start', async (headers, shown) => {
    const body = answer(headers);
    const first = downloads.downloadFile(PLAN);
    // The first call marks the service as busy before it first waits, so this one ends with the
    // warning.
    await downloads.downloadFile(PLAN);
    body.enqueue(new Uint8Array(3));
    body.close();
    await first;
    expect(percents).toEqual(shown);
    expect(alert.warning).toHaveBeenCalledOnce();
    expect(device.deliver.mock.calls.map(([name, bytes]) => [name, bytes.size])).toEqual([
      ['siteplan.pdf', 4],
    ]);
  });

  const missing = async () => Response.json({ message: 'No such file' }, { status: 404 });
  // Only the refusal shows the server's words. The other errors have no text code, so the user
  // gets the general message, here as its bare key because no translations are loaded.
  it.each<[string, () => unknown, string]>([
    ['is refused', () => vi.stubGlobal('fetch', missing), 'No such file'],
    ['is cut off', () => answer().error(new TypeError('network error')), 'a.somethingWrong'],
    ['stands still', () => answer(), 'a.somethingWrong'],
  ])('that %s saves nothing, says so, and allows the next', async (_, serve, text) => {
    serve();
    void downloads.downloadFile(PLAN);
    // Longer than the 30 seconds of silence after which a download is aborted. The promises
    // between the timers are run too.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(alert.error).toHaveBeenCalledWith(expect.objectContaining({ text }));
    expect(device.deliver).not.toHaveBeenCalled();
    expect([close.mock.calls.length, downloads.downloading()]).toEqual([1, false]);
  });

  it('ends quietly when the user does not permit it', async () => {
    // The refusal comes before the notice is opened, so there is nothing to close, but the service
    // must still become free.
    device.permit.mockResolvedValue(false);
    await downloads.downloadFile('data:text/plain;base64,AA==');
    expect([...device.deliver.mock.calls, ...alert.error.mock.calls]).toEqual([]);
    expect(downloads.downloading()).toBe(false);
  });
});
