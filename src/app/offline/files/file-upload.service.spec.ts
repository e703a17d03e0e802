/*
 * Runs the upload service against a fake server and a fake clock, to check what a request holds,
 * in which order uploads leave, and what callbacks, alerts and counts report when one succeeds, is
 * refused, hangs or loses the network. A typical test starts an upload without awaiting it, moves
 * the clock with `pass` so that pending promises run, and then answers the request that
 * `expectOne` finds. The counts and the two callback mocks are shared by the tests, so they are
 * reset around each one.
 */
import { HttpEventType } from '@angular/common/http';
import { HttpTestingController, TestRequest } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { FileUploadProgressService } from '../../core/file-upload-progress.service';
import { HttpService } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import type { MediaFile } from '../../core/media-file';
import { COMPANY, signedIn, startApp, tokenOf } from '../../signin/session.testing';
import type { UploadPath } from '../calls';
import { getUploadRequest } from '../queue/sync-endpoints';
import { setUploadedFilesAmount, uploadedFilesAmount } from '../queue/upload-amount';
import { FileUploadService } from './file-upload.service';
import { HeldFilesService } from './held-files.service';
import { ImageBackupService } from './image-backup.service';

import type { FileUploadOptions } from './upload.model';
import { pickedFile } from './uploads.testing';

const UPLOAD = `${COMPANY}/leads/upload`;
const none = { totalFilesToUpload: 0, uploadedFiles: 0 };

describe('uploads', () => {
  let server: HttpTestingController;
  let uploads: FileUploadService;
  let told: string[];
  const cb = vi.fn();
  const errorHandler = vi.fn();

  // Even with 0 this runs waiting promises and timers that are due, such as the one that stores a
  // record's file at once.
  const pass = (time = 0) => vi.advanceTimersByTimeAsync(time);
  const connect = (connected: boolean) =>
    TestBed.inject(NetworkService).handleStatusChange({ connected });

  // The promise of `addFiles` isn't awaited, as it settles only after the upload has ended, and
  // the test has yet to answer it.
  async function add(files: MediaFile[], more: Partial<FileUploadOptions> = {}) {
    const uploadRequest = { ...getUploadRequest('lead')!, requestPayload: { lead_id: 20001 } };
    void uploads.addFiles({ files, uploadRequest, cb, errorHandler, ...more });
    await pass();
  }

  beforeEach(async () => {
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    localStorage.clear();
    uploadedFilesAmount.set(none); // other tests leave uploads unanswered
    const kept = { ...signedIn(), base_url: 'https://oak.example/' };
    server = startApp(kept);
    uploads = TestBed.inject(FileUploadService);
    told = [];
    vi.spyOn(TestBed.inject(AlertService), 'error').mockImplementation((alert) => {
      told.push(typeof alert === 'string' ? alert : alert.text!);
    });
    await pass(1000);
  });
  // `cb` and `errorHandler` outlive a test, so their calls are cleared here; otherwise a check for
  // a single call could count those of an earlier test.
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.clearAllMocks();
    setUploadedFilesAmount(0);
  });

  it('sends each file under its own place, shows how far it is, and hands on the reply', async () => {
    const edited = pickedFile('c.png', { editedUrl: pickedFile('drawn').url });
    await add([pickedFile('a.png', { url: '' }), pickedFile('b.png'), edited]);
    const upload = server.expectOne(UPLOAD);
    const form: FormData = upload.request.body;
    // The first file has no address and is left out, but the others keep their places 1 and 2
    // instead of moving up.
    expect([...form.keys()]).toEqual(['files[1]', 'files[2]', 'lead_id', 'request_mark']);
    expect(await (form.get('files[2]') as File).text()).toBe('drawn');
    // No content type is set: the browser has to add it itself, with the boundary that separates
    // the parts of the form.
    expect(upload.request.headers.keys()).toEqual(['Authorization', 'role']);

    const progress = TestBed.inject(FileUploadProgressService);
    upload.event({ type: HttpEventType.UploadProgress, loaded: 2, total: 3 });
    expect(progress.getFileUploadState('id b.png')?.value).toBe(67);
    // The file without content counts too, as files are counted before the form is built.
    expect(uploadedFilesAmount().totalFilesToUpload).toBe(3);

    const reply = { status: true, data: [{ id: 1 }, { id: 2 }] };
    upload.flush(reply);
    // the copies on the device go first
    await vi.waitFor(() => expect(uploadedFilesAmount()).toEqual(none));
    expect(cb.mock.calls).toEqual([[reply]]);
    expect([progress.isFileInMap('id b.png'), told]).toEqual([false, []]);
  });

  const refusal = (body: object | null, status: number) => (upload: TestRequest) =>
    upload.flush(body, { status, statusText: 'No' });
  // An error event carries no status, so this is an upload without an answer, unlike a refusal.
  const cut = (upload: TestRequest) => upload.error(new ProgressEvent('error'));

  const ofForm = { ...getUploadRequest('lead')!, requestUrl: '/leads/preupload' as const };

  it.each([
    [{}, ['a.errorFileUploading a.pdf: Too large']],
    [{ dontShowAlert: true }, []],
  ])('drops a file that a form may not have, and says why (%o)', async (more, texts) => {
    // The file is a PDF on purpose. A refused photo of a form would go into the queue, and `cb`
    // would get its address on the device instead of `errorHandler` getting the failure.
    await add([pickedFile('a.pdf')], { uploadRequest: ofForm, ...more });
    refusal({ message: 'Too large' }, 413)(server.expectOne(`${COMPANY}/leads/preupload`));
    await pass();
    expect([told, errorHandler.mock.calls.length, cb.mock.calls]).toEqual([texts, 1, []]);
    expect(uploadedFilesAmount()).toEqual(none);
  });

  // The counts are the calls after 10 and after 1010 ms. A draft's or a record's file is stored at
  // once, a painting after the 1000 ms of a slow upload, and the file of any other form not at
  // all.
  it.each<[UploadPath, number[]]>([
    ['/estimates/services/preupload', [1, 1]],
    ['/leads/upload', [1, 1]],
    ['/paint/save', [0, 1]],
    ['/leads/preupload', [0, 0]],
  ])('keeps a file that is on its way to %s on the device', async (requestUrl, counts) => {
    const destination = { uploadRequest: ofForm, directory: '', key: '' };
    vi.spyOn(TestBed.inject(ImageBackupService), 'destinationOf').mockResolvedValue(destination);
    const hold = vi.spyOn(TestBed.inject(HeldFilesService), 'holdDuringTry');
    // The service calls the function it gets from here when the upload has ended, so the mock has
    // to resolve to one.
    hold.mockResolvedValue(() => Promise.resolve());
    const held: number[] = [];
    await add([pickedFile('a.pdf')], { uploadRequest: { ...ofForm, requestUrl } });
    for (const time of [10, 1000]) {
      await pass(time);
      held.push(hold.mock.calls.length);
    }
    expect(held).toEqual(counts);
  });

  it("sends a record's files one after the other, and lets those of a form go past them", async () => {
    for (const name of ['a.pdf', 'b.pdf']) await add([pickedFile(name)]);
    await add([pickedFile('c.pdf')], { uploadRequest: ofForm });
    // The second file is counted although it still waits, because counting happens before a file
    // joins its line.
    expect(uploadedFilesAmount().totalFilesToUpload).toBe(3);
    server.expectOne(`${COMPANY}/leads/preupload`);
    const nameIn = ({ request: { body } }: TestRequest) => (body.get('files[0]') as File).name;
    // `expectOne` fails if two requests match, so this also proves that the second file hasn't
    // left.
    const first = server.expectOne(UPLOAD);
    // the time limit of the second hasn't begun
    for (const loaded of [1, 2, 3]) {
      await pass(29_000);
      first.event({ type: HttpEventType.UploadProgress, loaded, total: 3 });
    }
    first.flush({ status: true, data: [{ id: 1 }] });
    // The line moves on only when the first job has settled its copy on the device, which may take
    // several turns, so this asks until the request appears.
    const second = await vi.waitFor(() => server.expectOne(UPLOAD));
    // The 87 seconds spent waiting in line aren't held against the second upload: after 29 seconds
    // of its own it is still open.
    await pass(29_000);
    expect([first, second].map(nameIn)).toEqual(['a.pdf', 'b.pdf']);
    expect(second.cancelled).toBe(false);
  });

  it('waits for a slow upload as long as it moves', async () => {
    await add([pickedFile('a.png')]);
    const upload = server.expectOne(UPLOAD);
    for (const loaded of [1, 2, 3]) {
      // What counts is the gap between two reports of progress, not the whole: three gaps add up
      // to nearly 90 seconds, and the upload still isn't cancelled.
      await pass(29_999);
      upload.event({ type: HttpEventType.UploadProgress, loaded, total: 3 });
    }
    expect(upload.cancelled).toBe(false);
  });

  it('says which file could not be read, and sends nothing when none could', async () => {
    // An address that can't be read is a failure to report, whereas a file with an empty address
    // is left out silently.
    const broken = pickedFile('a.png', { url: 'data:broken' });
    await add([broken]);
    server.expectNone(UPLOAD);
    expect([told.length, errorHandler.mock.calls.length]).toEqual([1, 1]);

    await add([broken, pickedFile('b.png')]);
    expect([...server.expectOne(UPLOAD).request.body.keys()]).toEqual([
      'files[1]',
      'lead_id',
      'request_mark',
    ]);
    // The readable file is sent, yet the user hears of the other one: one more alert, and no
    // second call of `errorHandler` is needed for that.
    expect(told).toHaveLength(2);
    expect(TestBed.inject(FileUploadProgressService).errorsUuids.value).toEqual(['id a.png']);
  });

  it('renews an expired token on the way', async () => {
    await add([pickedFile('a.png')]);
    refusal({ message: 'Expired Token' }, 401)(server.expectOne(UPLOAD));
    await pass();
    // The new token expires far in the future, so the repeated upload can go out with it.
    const Token = tokenOf({ exp: 4_000_000_001 });
    server.expectOne(`${COMPANY}/token/refresh`).flush({ status: true, data: { Token } });
    await pass();
    expect(server.expectOne(UPLOAD).request.headers.get('authorization')).toBe(Token);
  });

  it('ends without a word when its user signs out', async () => {
    await add([pickedFile('a.png')]);
    // Without the authorization the upload's owner is no longer signed in, so `report` still calls
    // `errorHandler` but shows no alert.
    TestBed.inject(HttpService).remove('authorization');
    TestBed.inject(CoreService).emit('logout');
    await vi.waitFor(() => expect(errorHandler).toHaveBeenCalledOnce());
    expect(server.expectOne(UPLOAD).cancelled).toBe(true);
    expect(told).toEqual([]);
  });

  it('announces the new address of an edited picture', async () => {
    const call = { url: '/paint/save', request: new FormData() };
    void uploads.uploadFile(call, pickedFile('a.png'));
    await pass();
    // The reply to a painting is a single object. Its `paint_path` is used as there is no
    // `filepath`, and the `base_url` of the session goes before it.
    const data = { paint_path: 'uploads/1/a.png' };
    server.expectOne(`${COMPANY}/paint/save`).flush({ status: true, data });
    await pass();
    const url = 'https://oak.example/uploads/1/a.png';
    expect(uploads.loadedEditedImageUrl$.value).toEqual({
      url,
      editedUrl: url,
      uuid: 'id a.png',
      fileName: 'a.png',
    });
  });

  describe('of one request that loses the network', () => {
    async function loseNetwork(end: (upload: TestRequest) => void) {
      void uploads.uploadFile({ url: '/leads/upload', request: {}, cb, errorHandler });
      await pass();
      const upload = server.expectOne(UPLOAD);
      end(upload);
      // A request fails a moment before the device reports the loss. The service has to wait for
      // that report, or it would take the failure as final and call `errorHandler`.
      await pass(100);
      connect(false);
      await pass(2000);
      // The testing backend sets `cancelled` whenever a subscription ends, also after an error, so
      // the same check fits a failed and a hanging upload.
      expect([upload.cancelled, told, errorHandler.mock.calls]).toEqual([true, [], []]);
    }

    it.each([
      ['failed', cut],
      ['was left hanging', () => undefined],
    ])('go once more when it is back, after the first %s', async (_, end) => {
      await loseNetwork(end);
      connect(true);
      await pass(2000);
      // Exactly one new request may be open, so this would also fail if the upload were sent
      // twice.
      server.expectOne(UPLOAD).flush({ status: true, data: [] });
      await pass();
      expect(cb).toHaveBeenCalledOnce();
    });

    it('end when their user signs out', async () => {
      await loseNetwork(cut);
      // The sign-out comes before the network does. It ends the wait with false, so the returning
      // network finds nothing left to send.
      TestBed.inject(CoreService).emit('logout');
      connect(true);
      await pass(2000);
      server.expectNone(UPLOAD);
      expect(errorHandler).toHaveBeenCalledOnce();
    });
  });

  it('are counted until all that were begun have ended', () => {
    // Each row continues from the state the last one left. Uploads without a total count for
    // nothing, -2 raises the total from 3 to 5, NaN changes nothing, and 2 + 9 exceeds 5, which
    // sets both counts back to 0.
    const steps = [
      [1, 'incrementUploaded', 0, 0],
      [3, 'incrementTotal', 3, 0],
      [2, 'incrementUploaded', 3, 2],
      [-2, 'incrementTotal', 5, 2],
      [NaN, 'set', 5, 2],
      [9, 'incrementUploaded', 0, 0],
    ] as const;
    for (const [count, action, totalFilesToUpload, uploadedFiles] of steps) {
      setUploadedFilesAmount(count, action);
      expect(uploadedFilesAmount()).toEqual({ totalFilesToUpload, uploadedFiles });
    }
  });
});
