/*
 * Checks how picked files and edited pictures are kept on the device and brought to the server
 * across lost networks, restarts, refusals and changes of user. A test usually adds files through
 * the upload service or the picture backup, scripts the server's answers, then switches the
 * network on or restarts the device. What happened is read from three places: the server's log,
 * the stored upload entries together with the bytes on the device, and the rows handed to the
 * shared callback. Scripted answers have to be set before the step that sends, because coming
 * online starts the sending by itself.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import type { MediaFile } from '../../core/media-file';
import { ServerProbeService } from '../../core/server-probe.service';
import { ClearCacheService } from '../../signin/sign-in/clear-cache.service';
import type { UploadPath } from '../calls';
import type { Payload } from '../queue/offline-request';
import { Answer, Device, limitStorage, Server, stored } from '../offline.testing';
import { SyncService } from '../sync.service';
import { WaitingWorkService } from '../queue/waiting-work.service';
import { FileUploadService } from './file-upload.service';
import { provideUniqBackupMapKey } from './held-file';
import { HeldFilesService } from './held-files.service';
import { ImageBackupService } from './image-backup.service';
import { pickedFile } from './uploads.testing';

/**
 * Temporary ids that stand for a lead and an estimate until the server has given real ones; L
 * turns up both as tmp_lead_id and as the lead_id of uploads that must wait.
 */
const [L, E] = [1709629200002, 1709629200003];
const LEAD = { client_id: 10001, lead_id: 20001 };
const KEY = '/leads/upload_20001';

/**
 * The alias shapes the field names in the sent form: 'files' becomes 'files[0]'. Drawings posted
 * to /paint/save go under 'file' instead, although they use this same helper.
 */
const request = (requestUrl: UploadPath, requestPayload: Payload = {}) => ({
  requestUrl,
  requestPayload,
  filesAttachedAlias: 'files',
  parseFilesSeparately: true,
});
const dataUrl = (text: string) => `data:image/png;base64,${btoa(text)}`;
/**
 * The two contents differ so that a logged body tells which one was sent: 'plain' is the picture
 * before the drawing, 'drawn' the one after it.
 */
const picture = (changes: Partial<MediaFile>) =>
  pickedFile('a.png', {
    fileName: 'a1.png',
    url: dataUrl('plain'),
    editedUrl: dataUrl('drawn'),
    ...changes,
  });

/**
 * Form fields arrive as text, so numeric ids have to be compared as strings: 10001 becomes
 * '10001'.
 */
const asText = (ids: object) =>
  Object.fromEntries(Object.entries(ids).map(([name, id]) => [name, String(id)]));

describe('held files', () => {
  let device: Device;
  let server: Server;
  let answers: Record<string, Answer[]>;
  const cb = vi.fn();
  const backups = () => TestBed.inject(ImageBackupService);
  const sync = () => TestBed.inject(SyncService);
  const add = (
    files: MediaFile[],
    uploadRequest = request('/leads/upload', LEAD),
    directory = 'lead',
  ) => TestBed.inject(FileUploadService).addFiles({ files, uploadRequest, directory, cb });
  // The branch comes first because it holds the request and directory for the key; the picture is
  // then saved with nothing but that key to tie it to them.
  const edit = async (image: MediaFile) => {
    await backups().addNewOfflineStoredImagesNamesBranch(
      KEY,
      request('/leads/upload', LEAD),
      'lead',
    );
    await backups().saveTmpImageState(image, KEY);
  };
  // Drops the first element of a log entry, which leaves the path and, where there is one, the
  // body. Files in a body show as their text.
  const calls = () => server.log.map(([, ...call]) => call);
  const heldBytes = () => [...device.files.keys()].filter((path) => path.startsWith('quorvin/'));

  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:shown');
    device = new Device();
    server = device.server;
    answers = {};
    // A scripted answer is used up once, after which the default applies. The ?? matters: a
    // scripted 0, meaning no answer, must get through. By default an upload of 'a.pdf' yields the
    // path 'uploads/a.pdf', since a picked file's text is its name, and other calls yield the ids
    // of the lead and estimate.
    server.answer = (path, body) => {
      if (path.startsWith('/uploads/')) return answers[path]?.shift() ?? new Blob(['uploaded']);
      const rows = [{ id: 8, filepath: `uploads/${body?.['files[0]']}` }];
      const data = path.endsWith('upload') ? rows : { ...LEAD, estimate_id: 30001 };
      return answers[path]?.shift() ?? { status: true, data };
    };
    // Tests begin without network, so whatever they add is held until they go online themselves.
    await device.online(false);
  });
  // The callback is created once for the whole suite, so its calls would leak into the next test
  // unless cleared. Real timers have to come back because some tests fake them.
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    cb.mockClear();
  });

  it('go one by one; a failed one holds nothing back, a hidden one is hidden', async () => {
    const names = ['refused.pdf', 'silent.pdf', 'lost.pdf', 'hidden.pdf'];
    await add(names.map((name) => pickedFile(name)));
    expect(cb.mock.lastCall![0].data[0]).toEqual({ filepath: 'quorvin/user_ann/lead/refused.pdf' });
    // Hiding a file that is still held can't reach the server yet; it has to be remembered and
    // sent as a call of its own after the upload.
    await TestBed.inject(HeldFilesService).setShown('id hidden.pdf', false);
    device.files.delete('quorvin/user_ann/lead/lost.pdf');

    device.start();
    // The first upload gets an error row inside a successful answer and the second gets no answer.
    // The file without bytes makes no request, so the next upload in the log is already
    // hidden.pdf.
    answers['/leads/upload'] = [{ status: true, data: [{ error: 'Too large' }] }, 0];
    await device.online(true);
    expect(device.replay.refused().map(({ note }) => note.refusal)).toEqual([
      'Too large',
      '',
      'x.fileLost',
    ]);
    // Skipping the two failed uploads leaves the hidden file's upload and then its hide call,
    // which needs the path that the upload returned.
    expect(calls().slice(2)).toEqual([
      ['/leads/upload', { client_id: '10001', lead_id: '20001', 'files[0]': 'hidden.pdf' }],
      ['/leads/hide_photo', { lead_id: 20001, show: false, path: 'uploads/hidden.pdf' }],
    ]);
    // The refused and the silent file keep their bytes for another try; the lost one has none, and
    // those of the sent one are removed.
    expect(heldBytes()).toHaveLength(2);
  });

  // None of these statuses tells whether the file was taken, not even a bare 200 without rows, so
  // the entry must stay and be repeated.
  it.each([0, 200, 408, 500, 502])(
    'that get status %i with network go again under their mark',
    async (code) => {
      await device.online(true);
      const handle = vi.spyOn(server, 'handle');
      answers['/leads/upload'] = [code];
      await add([pickedFile('a.pdf')]);
      await device.replay.sync();
      // Requests without a form, such as fetching the record between the two tries, carry no mark
      // and are left out.
      const marks = handle.mock.calls.flatMap(([{ body }]) =>
        body instanceof FormData ? [body.get('request_mark')] : [],
      );
      // The repeat must carry the first mark, so that both tries can be recognised as one upload.
      // Asking for a string keeps two missing marks from passing as equal.
      expect(marks).toEqual([expect.any(String), marks[0]]);
      expect([device.told[0], stored('uploadRequests')]).toEqual([
        'a.yourDataWillSynchronized',
        null,
      ]);
    },
  );

  it.each([
    [{ status: true, data: [{ error: 'Too large' }] }, 'Too large'],
    [413, 'x.fileTooLarge'],
  ])(
    'that are refused for good (%j) stay with the reason, and let the others pass',
    async (no, why) => {
      await device.online(true);
      answers['/leads/upload'] = [no];
      await Promise.all([add([pickedFile('large.pdf')]), add([pickedFile('a.pdf')])]);
      // The refused file is still reported with its local path, so the screen can show it, while
      // the one after it already has its server path.
      expect(cb.mock.calls.map(([{ data }]) => data[0].filepath)).toEqual([
        'quorvin/user_ann/lead/large.pdf',
        'uploads/a.pdf',
      ]);
      expect(device.replay.refused().map(({ note }) => note.refusal)).toEqual([why]);
      // The scripted refusal is used up, so this sync gets the default answer and the file that
      // was refused before goes through.
      await device.replay.sync();
      expect(device.replay.waiting()).toEqual([]);
    },
  );

  // A refused document is not held, as the user still has the original, but a photo may exist
  // nowhere else. Here plan.pdf leaves no entry and the picture keeps one with its edited content.
  it('that the server refuses for an unsaved form stay with the form, if they are photos', async () => {
    await device.online(true);
    answers['/leads/preupload'] = [413, 413];
    for (const file of [
      pickedFile('plan.pdf'),
      picture({ notDownloaded: true, editedOffline: true }),
    ])
      await add([file], request('/leads/preupload'));
    const [held, ...others] = await TestBed.inject(HeldFilesService).uploadRequests();
    expect([held.files[0].name, others]).toEqual(['a.png', []]);
    // the form may have been discarded
    expect(device.replay.waiting()).toEqual([]);
    expect(await device.files.get(held.files[0].filepath)?.text()).toBe('drawn');

    // once the form is saved, the record may have them
    const files = [{ uuid: held.files[0].uuid }];
    await sync().storeRequestOffline('/leads/create_lead', 'post', { tmp_lead_id: L, files });
    // Storing the form does not wait for the sending that it sets off, so the upload has to be
    // waited for.
    await vi.waitFor(() => expect(server.bodiesOf('/leads/upload')).toHaveLength(1));
  });

  it('keep their order when one of them is cut off', async () => {
    await device.online(true);
    answers['/leads/upload'] = [503];
    await Promise.all(['1.pdf', '2.pdf', '3.pdf'].map((name) => add([pickedFile(name)])));
    await device.replay.sync();
    const sent = server.bodiesOf('/leads/upload').map((body) => body['files[0]']);
    // The first file appears twice, once for the 503 and once for the repeat. The other two wait
    // for it instead of overtaking it.
    expect(sent).toEqual(['1.pdf', '1.pdf', '2.pdf', '3.pdf']);
  });

  // A name in the record is not proof enough, so the listed file is downloaded and compared. The
  // counts include the upload that was cut off: 1 means that it was found there, 2 that it had to
  // be sent again.
  it.each([
    ['the same file', 'a.pdf', 1],
    ['another file of this name', 'other', 2],
    ['a file of this name that is gone', 404, 2],
  ])(
    'whose upload was cut off are uploaded again, unless they are there: the record lists %s',
    async (_, content, uploads) => {
      await device.online(true);
      server.waitWith('/leads/upload');
      const adding = add([pickedFile('a.pdf')]);
      await vi.waitFor(() => expect(server.paths).toEqual(['/leads/upload']));
      await device.online(false);
      await adding;

      const files = [{ original_filename: 'a.pdf', filepath: 'uploads/1' }];
      // The first download fails with 500, which says nothing about the content and must not
      // settle the matter. The second one decides: 'a.pdf' equals the held text, while 'other' or
      // a 404 leads to another upload.
      const downloads = [500, typeof content === 'number' ? content : new Blob([content])];
      server.answer = (path) =>
        path === '/uploads/1'
          ? downloads.shift()!
          : { data: path.endsWith('upload') ? files : { files } };
      await device.online(true);
      await device.replay.sync();
      expect([server.bodiesOf('/leads/upload').length, stored('uploadRequests')]).toEqual([
        uploads,
        null,
      ]);
      // The callback gets the same rows either way, whether they come from the record or from the
      // answer to a second upload.
      expect(cb.mock.lastCall![0].data).toEqual(files);
    },
  );

  it.each(['first try', 'replay'])(
    'that the user deletes while their %s has no answer are deleted on the server, but not those beside them',
    async (when) => {
      await device.online(when === 'first try');
      const answer = server.waitWith('/leads/upload');
      const adding = add([pickedFile('a.pdf')]);
      // In the replay case the file is added without network and sent on coming online. That
      // promise can't be awaited yet, because the server is still holding back its answer.
      const sending = when === 'replay' && adding.then(() => device.online(true));
      await vi.waitFor(() => expect(server.paths).toEqual(['/leads/upload']));
      if (!sending) await device.online(false);
      await adding;
      const held = TestBed.inject(HeldFilesService);
      const [own, twin] = [8, 9].map((id) => ({
        id,
        original_filename: 'a.pdf',
        filepath: `uploads/${id}`,
      }));
      // Both server files have the same name and the same text, so nothing but this list of paths
      // to spare tells the twin, 9, from the user's own upload, 8.
      await held.removeHeldFile('id a.pdf', [twin.filepath]);
      // For the user the file is gone at once, bytes included, though a stored entry must remain
      // until the copy on the server has been dealt with.
      expect([await held.uploadRequests(), heldBytes()]).toEqual([[], []]);

      answer({ data: [own] });
      server.answer = (path) =>
        path.startsWith('/uploads/') ? new Blob(['a.pdf']) : { data: { files: [own, twin] } };
      await (sending || device.online(true));
      await device.replay.sync();
      const [fetched, deleted] = ['/leads/fetch/20001', '/files/8/delete'];
      // Downloads are left out because they merely compare contents. What counts is one upload,
      // one look at the record and one deletion, of file 8.
      expect(server.paths.filter((path) => !path.startsWith('/uploads/'))).toEqual([
        ...['/leads/upload', fetched, deleted],
      ]);
      expect(stored('uploadRequests')).toBeNull();
    },
  );

  it('are sent anew if the user has seen one twice after a lost answer, and deleted that on the server', async () => {
    await device.online(true);
    const handle = vi.spyOn(server, 'handle');
    // The first upload has no answer; the repeat is answered with a path whose download gives 404,
    // so that mark now stands for a file that no longer exists.
    answers = { '/leads/upload': [0], '/uploads/a.pdf': [404] };
    await add([pickedFile('a.pdf')]);
    await device.replay.sync();
    const marks = handle.mock.calls.flatMap(([{ body }]) =>
      body instanceof FormData ? [body.get('request_mark')] : [],
    );
    // Three uploads with two different marks: the repeat reuses the first mark, and the last one
    // needs a fresh mark to count as a new upload.
    expect([marks.length, new Set(marks).size, stored('uploadRequests')]).toEqual([3, 2, null]);
  });

  it('whose record the server fails to give are sent again by themselves', async () => {
    await device.online(true);
    // Faking no more than these two timer functions lets the test jump over the retry delay while
    // promises and dates go on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    answers = { '/leads/upload': [0], '/leads/fetch/20001': [500] };
    await add([pickedFile('a.pdf')]);
    await vi.waitFor(() => expect(device.replay.refused()).toHaveLength(1));
    // An entry whose record can't be read counts as refused and not as unsent, yet it is still
    // work for the probe, which is what leads to another try without the user.
    const { hasWork } = TestBed.inject(ServerProbeService);
    // the screens go on loading anew meanwhile
    expect([device.replay.hasUnsent(), hasWork()]).toEqual([false, true]);
    await vi.waitFor(() => {
      // Moves the clock on a second per check, so the retry comes due without the test having to
      // know its delay.
      vi.advanceTimersByTime(1000);
      expect(stored('uploadRequests')).toBeNull();
    });
  });

  it.each(['an answer', 'the end of the app'])(
    'whose upload is slow are kept until %s',
    async (end) => {
      await device.online(true);
      const handle = vi.spyOn(server, 'handle');
      const answer = server.waitWith('/leads/upload');
      const adding = add([pickedFile('a.pdf')]);
      // The entry is written some time after the upload has begun, so this waits longer than the
      // default second.
      await vi.waitFor(() => expect(stored('uploadRequests')).toHaveLength(1), 5000);
      // A sync during the upload must not send the file a second time, and an upload on its way is
      // neither listed nor counted as unsent.
      await device.replay.sync();
      const shown = await TestBed.inject(HeldFilesService).uploadRequests();
      expect([server.paths, shown, device.replay.unsent()]).toEqual([['/leads/upload'], [], 0]);

      const taken = { status: true, data: [{ id: 8, filepath: 'uploads/a.pdf' }] };
      if (end === 'an answer') {
        answer(taken);
        await adding;
      } else {
        // The record stays empty until a second upload has come in. Otherwise the file would be
        // found there after the restart, and the repeat under the same mark would not be tested.
        const listed = () => (server.bodiesOf('/leads/upload').length > 1 ? taken.data : []);
        server.answer = (path) =>
          path === '/leads/upload' ? taken : { data: { files: listed() } };
        device.start();
      }
      await device.replay.sync();
      const marks = handle.mock.calls.flatMap(([{ body }]) =>
        body instanceof FormData ? [body.get('request_mark')] : [],
      );
      expect(marks).toEqual(end === 'an answer' ? [marks[0]] : [marks[0], marks[0]]);
      expect([stored('uploadRequests'), heldBytes()]).toEqual([null, []]);
    },
  );

  it('that have arrived just before the app ended are not missed on the device', async () => {
    await device.online(true);
    server.waitWith('/leads/upload');
    void add([pickedFile('a.pdf')]);
    await vi.waitFor(() => expect(stored('uploadRequests')).toHaveLength(1), 5000);
    // after the answer, the content is removed before the entry
    for (const path of heldBytes()) device.files.delete(path);
    // The record has the file, so the entry can be closed without its bytes. Judging by the
    // missing bytes alone would report it as lost, as happens to lost.pdf in the first test.
    const files = [{ original_filename: 'a.pdf', filepath: 'uploads/1' }];
    server.answer = (path) => (path === '/uploads/1' ? new Blob(['a.pdf']) : { data: { files } });
    device.start();
    await device.replay.sync();
    expect([device.replay.refused(), stored('uploadRequests')]).toEqual([[], null]);
  });

  // A session that ends by itself must cost the user nothing, so the four files stay. Signing out
  // on purpose keeps just the one that belongs to a draft.
  it.each([
    ['by itself', ['a.pdf', 'b.pdf', 'of a draft.pdf', 'of a message.pdf']],
    ['by the user', ['of a draft.pdf']],
  ])('that are on their way when the session is ended %s: %o outlast it', async (how, kept) => {
    await device.online(true);
    server.waitWith('/leads/upload');
    server.waitWith('/estimates/preupload');
    const adding = Promise.all([
      ...['a.pdf', 'b.pdf'].map((name) => add([pickedFile(name)])),
      add([pickedFile('of a draft.pdf')], request('/estimates/preupload', LEAD)),
      add([pickedFile('of a message.pdf')], request('/chat/attachment', { to: 4 })),
    ]);
    // Two requests are out and the remaining files are still queued, so the session ends with
    // files at different stages.
    await vi.waitFor(() => expect(server.paths).toHaveLength(2));
    device.signOut();
    if (how === 'by itself') TestBed.inject(CoreService).emit('sessionEnded');
    await adding;
    device.signIn('ann');
    const waiting = await TestBed.inject(HeldFilesService).waiting();
    expect(waiting.map(({ item }) => item.files[0].name).sort()).toEqual(kept);
    // Entries that are given up must take their bytes with them, or these would remain on the
    // device with nothing pointing to them.
    expect(heldBytes()).toHaveLength(kept.length);
  });

  it('are there again when the app ends while a drawing is on its way', async () => {
    await device.online(true);
    server.waitWith('/paint/save');
    const image = picture({ serverUrl: 'uploads/a.png' });
    // A form exists in memory alone and ends with the app. The second save must therefore be built
    // from the stored entry, with the same file_url.
    const form = new FormData();
    form.append('file', new Blob(['drawn']), 'a.png');
    const uploadRequest = request('/paint/save', { file_url: 'uploads/a.png' });
    void TestBed.inject(FileUploadService).addFiles({ files: [image], uploadRequest }, form, image);
    await vi.waitFor(() => expect(stored('uploadRequests')).toHaveLength(1), 5000);
    server.answer = () => ({ data: { filepath: 'uploads/a.png' } });
    device.start();
    await device.replay.sync();
    expect(server.bodiesOf('/paint/save')).toHaveLength(2);
    expect(server.bodiesOf('/paint/save')[1]).toMatchObject({ file_url: 'uploads/a.png' });
    expect(stored('uploadRequests')).toBeNull();
  });

  it('give the new path of a drawing if its picture has been deleted meanwhile', async () => {
    const image = picture({ serverUrl: 'uploads/a.png' });
    await add([image], request('/paint/save', {}));
    answers['/paint/save'] = [{ data: { filepath: 'uploads/new.png' } }];
    await device.online(true);
    expect(cb.mock.lastCall![0].data).toMatchObject({ filepath: 'uploads/new.png' });
  });

  // If the save answers with another path than the picture had, the drawing is a new file that the
  // record doesn't know, so it must be uploaded there too. The record's request is stored with the
  // entry to make this possible after a restart.
  it('bring a drawing to its record if the picture has been deleted meanwhile, also after a restart', async () => {
    const files = [picture({ serverUrl: 'uploads/a.png', show_client: false })];
    const [uploadRequest, record] = [request('/paint/save'), request('/leads/upload', LEAD)];
    await TestBed.inject(FileUploadService).addFiles({ files, uploadRequest, record });
    device.start();
    // Scripted twice because the save may be repeated after the broken upload, and the default
    // answer has no filepath.
    answers['/paint/save'] = Array(2).fill({ data: { filepath: 'uploads/new.png' } });
    answers['/leads/upload'] = [0];
    await device.online(true);
    await device.replay.sync();
    expect(server.bodiesOf('/leads/upload')).toMatchObject([LEAD, LEAD].map(asText));
    // The picture is hidden once, under the path that the record's upload returned: the text
    // 'drawn' gives 'uploads/drawn', not the path from the save.
    expect(server.bodiesOf('/leads/hide_photo')).toMatchObject([{ path: 'uploads/drawn' }]);
    expect(stored('uploadRequests')).toBeNull();
  });

  it('are sent or shown as refused although the device is full', async () => {
    await add(['refused.pdf', 'a.pdf'].map((name) => pickedFile(name)));
    // Comes after the files are held, so what has to work on the full device is the sending and
    // the noting of a refusal.
    limitStorage();
    answers['/leads/upload'] = [{ status: true, data: [{ error: 'Too large' }] }];
    await device.online(true);
    expect(server.bodiesOf('/leads/upload')).toHaveLength(2);
    expect(device.replay.waiting().map(({ note }) => note.refusal)).toEqual(['Too large']);
  });

  it('of a record that is not there yet wait for it, although there is network', async () => {
    await sync().storeRequestOffline('/leads/create_lead', 'post', { tmp_lead_id: L });
    const answer = server.waitWith('/leads/create_lead');
    const sending = device.online(true);
    await vi.waitFor(() => expect(server.paths).toEqual(['/leads/create_lead']));
    await add([pickedFile('a.pdf')], request('/leads/upload', { lead_id: L }));
    // the screen goes on: the record may never be made
    expect(cb.mock.calls).toMatchObject([
      [{ data: [{ filepath: 'quorvin/user_ann/lead/a.pdf' }] }],
    ]);
    // Cleared so that the last check sees just the second report, the one with the server path.
    cb.mockClear();
    answer({ data: LEAD });
    await sending;
    // The temporary id in the held request is replaced by the one from the lead's answer before
    // the upload goes out.
    expect(server.bodiesOf('/leads/upload')).toMatchObject([{ lead_id: '20001' }]);
    expect(cb.mock.calls).toMatchObject([[{ data: [{ filepath: 'uploads/a.pdf' }] }]]);
  });

  it('of a form go to the lead that it is saved as, and nowhere while it is not', async () => {
    for (const name of ['first', 'second', 'abandoned']) {
      const file = pickedFile(`${name}.pdf`);
      await add([file], request('/leads/preupload'));
      if (name === 'abandoned') break;
      // The uuid ties a held file to the form being saved. The name's length keeps the temporary
      // ids apart: 5 and 6 give L + 5 and L + 6. The third file's form is not saved, so nothing
      // claims it.
      await sync().storeRequestOffline('/leads/create_lead', 'post', {
        tmp_lead_id: L + name.length,
        files: [{ uuid: file.uuid }],
      });
    }
    device.start();
    answers['/leads/create_lead'] = [1, 2].map((lead_id) => ({ data: { lead_id } }));
    await device.online(true);
    expect(server.bodiesOf('/leads/upload')).toMatchObject([
      { lead_id: '1', 'files[0]': 'first.pdf' },
      { lead_id: '2', 'files[0]': 'second.pdf' },
    ]);
    // Two leads and two uploads make four calls. The abandoned file is neither sent nor shown as
    // waiting.
    expect([server.log.length, device.replay.waiting()]).toEqual([4, []]);
  });

  it('of a form stay while a draft names them, and so do the temporary ids in it', async () => {
    await sync().storeRequestOffline('/leads/create_lead', 'post', { tmp_lead_id: L });
    const upload = request('/estimates/services/preupload', { lead_id: L, serviceId: 4 });
    const files = ['kept.png', 'given-up.png'].map((name) => pickedFile(name));
    await add(files, upload, 'service4');
    // The draft names one of the two files, and its key contains the temporary lead id, so both
    // that file and the id are still needed.
    await TestBed.inject(DataStoreService).setJson(`estimateDraft_${L}_ann`, { files: [files[0]] });
    device.start();
    await device.online(true);
    const known = async () => Object.keys((await TestBed.inject(WaitingWorkService).readAll()).ids);

    // Jumps 31 days ahead, by which time held files that nothing names are cleared away. Just the
    // date is faked, so timers keep running.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 31 * 24 * 3600_000 });
    device.start();
    await device.replay.sync();
    expect([heldBytes(), await known()]).toEqual([
      ['quorvin/user_ann/service4/kept.png'],
      [`lead_${L}`],
    ]);
    // With the draft gone nothing refers to the file or the id any more, and the next start clears
    // both.
    await TestBed.inject(DataStoreService).remove(`estimateDraft_${L}_ann`);
    device.start();
    await device.replay.sync();
    expect([heldBytes(), await known()]).toEqual([[], []]);
  });

  it('of a form that is still open get their paths when the network is back', async () => {
    await add([pickedFile('a.pdf')], request('/leads/preupload'));
    await device.online(true);
    expect(cb.mock.lastCall![0].data).toEqual([{ id: 8, filepath: 'uploads/a.pdf' }]);
    await device.replay.sync();
    // Having its path, the file is not sent again by a later sync, nor does it wait for anything
    // while the form is open.
    expect([server.paths, device.replay.waiting()]).toEqual([['/leads/preupload'], []]);
  });

  it.each([
    ['the crew may not see its project', [403, 403]],
    ['the line breaks right after', [{ status: true, data: {} }, 0]],
  ])('of a draft count as sent although %s', async (_, replies) => {
    answers['/project/details/20001'] = replies;
    const upload = request('/estimates/services/preupload', { ...LEAD, serviceId: 4 });
    await add([pickedFile('a.png')], upload, 'service4');
    await device.online(true);
    // Proves that both replies were used up; otherwise the test could pass without the project
    // having been asked for twice.
    expect(answers['/project/details/20001']).toEqual([]);
    expect(server.bodiesOf('/estimates/services/preupload')).toHaveLength(1);
    // The entry stays because the draft still needs it, but it now carries the server path, which
    // is what marks it as sent.
    const [{ note }] = await TestBed.inject(HeldFilesService).waiting();
    expect(note).toMatchObject({ path: 'uploads/a.png' });
    expect(note).not.toHaveProperty('refusal');
  });

  // The save names files by path, so they have to be uploaded first for their local paths to be
  // replaced. A file that fails must not block the save; it is uploaded to the saved estimate
  // afterwards.
  it('of a line go ahead of its save, which names them; a failed one follows it', async () => {
    const upload = request('/estimates/services/preupload', { ...LEAD, serviceId: 4 });
    await add(
      ['late.pdf', 'hidden.pdf'].map((name) => pickedFile(name)),
      upload,
      'service4',
    );
    await backups().storePreuploadBackupImagesKey(provideUniqBackupMapKey(upload), 'firstLine');
    // The path under which the file is held, built from the user and the directory 'service4'. It
    // must match exactly to be recognised in the save.
    const local = ['quorvin/user_ann/service4/hidden.pdf'];
    const estimates_service = [{ tempId: 3, items: [{ tempId: 4, files: local }] }];
    const payload = { ...LEAD, estimates_service, hidden_files: local };
    await sync().processEstimateDraftSAveToSync(payload, { _id: E }, 'estimate');

    const files = [{ filepath: 'uploads/hidden.pdf', original_filename: 'hidden.pdf' }];
    const estimate = { data: { estimates_service: [{ files }] } };
    // The single 500 hits late.pdf, which is first in line, while hidden.pdf gets the default
    // answer. The estimate then lists hidden.pdf alone, so late.pdf is known to be missing.
    answers = {
      '/estimates/services/preupload': [500],
      '/estimates/fetch/30001': [estimate, estimate, estimate],
    };
    await device.online(true);
    const [save] = server.bodiesOf('/estimates/save');
    expect(save.hidden_files).toEqual(['uploads/hidden.pdf']);
    // The hidden file is replaced in the item as well as in the list of hidden files, and its row
    // says that the client may not see it.
    expect(save.estimates_service[0].items[0]).toMatchObject({
      files: ['uploads/hidden.pdf'],
      pre_uploaded_files: [{ filepath: 'uploads/hidden.pdf', show_client: false }],
    });
    expect(server.bodiesOf('/estimates/services/upload')).toMatchObject([
      { estimate_id: '30001', serviceId: '4', 'files[0]': 'late.pdf' },
    ]);
    expect([stored('uploadRequests'), heldBytes()]).toEqual([null, []]);
  });

  // The cases differ in what is already on the server. A new picture is uploaded with its drawing
  // in one go; a known one is painted over at its path, without origin and query; one with an
  // untouched original is uploaded plain first, and the drawing is then saved over
  // 'uploads/plain'.
  it.each<[string, Partial<MediaFile>, object[]]>([
    ['new', { notDownloaded: true }, [{ 'files[0]': 'drawn' }]],
    [
      'on the server',
      { serverUrl: 'https://oak.example/uploads/7/a1.png?1', paintId: 3 },
      [{ file_url: 'uploads/7/a1.png', file: 'drawn', paint_id: '3' }],
    ],
    [
      'with an origin of its own',
      { objects: { deg: 90 } },
      [
        { 'files[0]': 'plain' },
        { file_url: 'uploads/plain', file: 'drawn', objects: '{"deg":90}' },
      ],
    ],
  ])(
    'an edited picture, %s, outlasts a restart and the clearing of the cache',
    async (_, changes, sent) => {
      // Here the same drawing is held twice, as an upload and as a picture state, and must still
      // be sent once.
      if (changes.serverUrl) await add([picture(changes)], request('/paint/save'));
      await edit(picture(changes));
      device.start();
      // The lookup has to ignore a query after the name, as pictures are often shown with one.
      const name = changes.serverUrl ?? 'a1.png?x';
      expect(await backups().restoreTmpImageState(name)).toMatchObject({
        url: dataUrl('plain'),
        editedUrl: 'blob:shown',
      });
      // a file of the same name in another record
      expect(await backups().restoreTmpImageState('uploads/8/a1.png')).toEqual({});
      await TestBed.inject(ClearCacheService).clear();
      device.start();
      device.signIn('ann');
      // Clearing takes away what the editor could restore, but not the unsent work, which still
      // goes out below.
      expect(await backups().restoreTmpImageState(name)).toEqual({});
      await device.online(true);
      expect(server.log.map(([, , body]) => body)).toMatchObject(sent);
      expect(heldBytes()).toEqual([]);
    },
  );

  it('a picture that is edited again on its way is painted over, not sent twice', async () => {
    await edit(picture({ notDownloaded: true }));
    const answer = server.waitWith('/leads/upload');
    const sending = device.online(true);
    await vi.waitFor(() => expect(server.paths).toEqual(['/leads/upload']));
    await edit(picture({ notDownloaded: true, editedUrl: dataUrl('again') }));
    const files = [{ filepath: 'uploads/1' }];
    // Set before the answer is released, because the second drawing follows on by itself as soon
    // as the path is known.
    answers['/leads/fetch/20001'] = [{ data: { files } }];
    answer({ data: files });
    await sending;
    // The second edit becomes a save over 'uploads/1'. Uploading it as a new file would leave the
    // record with two versions of one picture.
    expect(calls().slice(1)).toEqual([
      ['/leads/fetch/20001'],
      ['/paint/save', { file_url: 'uploads/1', file: 'again' }],
    ]);
    expect(await backups().getTmpImageStatesFromBranch()).toEqual([]);
  });

  it("a picture is its user's alone, moves with its branch, and goes when they delete it", async () => {
    await edit(picture({ notDownloaded: true }));
    await edit(picture({ notDownloaded: true, uuid: 'b', fileName: 'b.png' }));
    device.signOut();
    device.signIn('bob');
    expect(await backups().restoreTmpImageState('a1.png')).toEqual({});
    // Bob uses the same key and name, yet this must not touch the other user's picture, which is
    // still sent at the end.
    await backups().removeTmpImageState(KEY, 'a1.png');
    device.signOut();
    device.signIn('ann');
    // Moving the branch also swaps its request, so the remaining picture goes to the estimate and
    // no longer to the lead it was made for.
    await backups().changeBackupImagesKey(
      KEY,
      'other',
      request('/estimates/upload', { estimate_id: 3 }),
    );
    await backups().removeTmpImageState('other', 'b.png');
    expect(await backups().getOfflineStoredImagesNamesByMapKey('other')).toEqual(['a1.png']);
    await device.online(true);
    expect(calls()).toEqual([['/estimates/upload', { estimate_id: '3', 'files[0]': 'drawn' }]]);
  });
});
