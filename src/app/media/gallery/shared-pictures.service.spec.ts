/*
 * Runs queued drawings through a replay against a scripted server, to check when one may replace
 * the picture there. Each test queues a drawing while the device is offline, sets the server's
 * answers, then goes online and syncs. The requests sent and, in the first test, the entries still
 * waiting show the outcome.
 */
import { TestBed } from '@angular/core/testing';
import { FileUploadService } from '../../offline/files/file-upload.service';
import { paintRequest } from '../../offline/files/held-file';
import { HeldFilesService } from '../../offline/files/held-files.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { pickedFile } from '../../offline/files/uploads.testing';
import { SHARED_RECORDS } from '../../offline/merge/shared-record';
import { Answer, Device } from '../../offline/offline.testing';
import { SharedPictures } from './shared-pictures.service';

const shared = { '/paint/save': async () => SharedPictures };
const providers = [{ provide: SHARED_RECORDS, useValue: () => Promise.resolve(shared) }];
/**
 * Has no updated_at or paint_source_path, so only the drawing tells this version from the one
 * seen.
 */
const theirs = { data: { paint_source_data: '{"objects":[{"type":"line"}]}' } };

afterEach(() => vi.restoreAllMocks());

it.each<[string, Answer[], string[]]>([
  ["waits for the user where a colleague's can be read only later", [500, 200], []],
  ['is saved where the server knows no other', [404], ['mine']],
])('a drawing %s', async (_, codes, saved) => {
  const device = new Device(providers);
  await device.online(false);
  const file = 'uploads/a.png';
  // The seen version has no madeOn, so isStill returns false without fetching bytes and the
  // drawing's digest alone decides.
  await TestBed.inject(HeldFilesService).hold(
    pickedFile('a.png', { serverUrl: file }),
    { uploadRequest: paintRequest, directory: '', key: '' },
    { bytes: new Blob(['mine']), painting: {} },
    undefined,
    { seen: [{ file, drawing: 'before' }] },
  );
  device.server.answer = (path) => {
    // Only reads of the source use up codes. With [500, 200] the first read fails and the next
    // returns the colleague's drawing; a failed read must not let the drawing through.
    const code = path === '/paint/source' ? codes.shift() : undefined;
    return code === 200 ? theirs : (code ?? { status: true, data: { filepath: file } });
  };
  await device.online(true);
  await device.replay.sync();
  expect(device.server.bodiesOf('/paint/save').map((body) => body.file)).toEqual(saved);
  // A clash stays queued with its mark, while a saved drawing leaves nothing waiting.
  expect(device.replay.waiting().map(({ note }) => note.isClash)).toEqual(
    saved.length ? [] : [true],
  );
});

it("a drawing on a picture of an estimate that this device has made doesn't replace a colleague's", async () => {
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:shown');
  const device = new Device(providers);
  await device.online(false);
  const record = {
    ...paintRequest,
    requestUrl: '/estimates/upload' as const,
    requestPayload: { estimate_id: 30001 },
  };
  const [file, key] = ['uploads/a.png', '/estimates/upload_20001'];
  const image = () => pickedFile('a.png', { fileName: 'a.png', serverUrl: file });
  const backups = TestBed.inject(ImageBackupService);
  // the photos that were added with the estimate
  await backups.addNewOfflineStoredImagesNamesBranch(key, record, 'estimate');
  await backups.saveTmpImageState(image(), key);
  const seen = [{ file, drawing: 'before' }];
  const files = TestBed.inject(FileUploadService);
  // The record gives the drawing another destination: after the clash it goes to the estimate as a
  // further picture.
  await files.addFiles({ files: [image()], uploadRequest: paintRequest, seen, record });

  device.server.answer = (path) =>
    path === '/paint/source' ? theirs : { data: [{ filepath: 'uploads/b.png' }] };
  await device.online(true);
  await device.replay.sync();
  // The exact list also proves that /paint/save was never called.
  expect(device.server.paths).toEqual(['/paint/source', '/estimates/upload']);
});
