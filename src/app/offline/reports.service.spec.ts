/*
 * Runs reports with photos against a simulated device and server, and judges them by the requests
 * that the server got and by what the device still stores. Each test scripts the answers it needs,
 * sends, and ends by waiting until neither queued work nor photo files are left.
 */
import { TestBed } from '@angular/core/testing';
import type { MediaFile } from '../core/media-file';
import { FileUploadService } from './files/file-upload.service';
import { photoRequestOf } from './files/held-file';
import { pickedFile } from './files/uploads.testing';
import { Answer, Device, Server, stored } from './offline.testing';
import { ReportsService } from './reports.service';

const [INCIDENT, UPLOAD] = ['/safety/incident', '/safety/upload'] as const;

describe('a report with photos', () => {
  let device: Device;
  let server: Server;
  // Scripted answers by path, used up one per request. A path with none left gets the default
  // success from `beforeEach`.
  let answers: Record<string, Answer[]>;
  const [a, b] = [pickedFile('a.png'), pickedFile('b.png')];
  // The server has this one already: the report should name it `uploads/c.png`, without host and
  // query.
  const known = pickedFile('c.png', { serverUrl: 'https://oak.example/uploads/c.png?17' });
  const send = (...files: MediaFile[]) =>
    TestBed.inject(ReportsService).send(INCIDENT, { injury: 'None' }, files);
  const sentPhotos = () => server.bodiesOf(INCIDENT).map(({ uploads }) => uploads);
  // Polls, because the work can go on after `send` has resolved, as with a report that is sent
  // again.
  const nothingHeld = () =>
    vi.waitFor(() => {
      expect([stored('post_requests'), stored('uploadRequests')]).toEqual([null, null]);
      expect([...device.files.keys()].filter((it) => it.startsWith('quorvin/'))).toEqual([]);
    });

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    server = device.server;
    answers = {};
    server.answer = (path, body) => {
      const data = [{ id: 8, filepath: `uploads/${body?.['files[0]']}` }];
      return answers[path]?.shift() ?? { status: true, data };
    };
  });
  afterEach(() => vi.restoreAllMocks());

  it('names them by their paths, and uploads only those that the server lacks', async () => {
    expect(await send(known, a)).toBe('taken');
    expect(server.paths).toEqual([UPLOAD, INCIDENT]);
    expect(sentPhotos()).toEqual([['uploads/c.png', 'uploads/a.png']]);
    await nothingHeld();
  });

  it('waits for them, also for one that the picker has held, and outlasts the app', async () => {
    await device.online(false);
    // a photo that was picked in a form counts only once that is sent
    const options = { files: [a], uploadRequest: photoRequestOf(INCIDENT) };
    await TestBed.inject(FileUploadService).addFiles(options);
    expect(await send(a, b)).toBe('waiting');
    answers[UPLOAD] = [{ status: false, message: 'Too large' }];
    device.start();
    await device.online(true);
    // `a` was held twice but goes up once, so there is one upload for each photo. The first is
    // refused, and the report stays back until the user has decided about it.
    expect([server.paths, device.replay.refused().length]).toEqual([[UPLOAD, UPLOAD], 1]);

    await device.replay.discard(device.replay.refused()[0]);
    await device.replay.sync();
    expect(sentPhotos()).toEqual([['uploads/b.png']]);
    await nothingHeld();
  });

  it.each([UPLOAD, INCIDENT])('is given back when the server refuses %s', async (path) => {
    answers[path] = [400];
    expect(await send(a)).toBe('failed');
    expect([stored('post_requests'), device.told]).toEqual([null, ['a.weCanNotProcess']]);
    expect(await send(a)).toBe('taken');
    // A refused photo must go up again, which makes 2. If only the report was refused, the photo
    // has its path already, so 1 is enough.
    expect(server.bodiesOf(UPLOAD).length).toBe(path === UPLOAD ? 2 : 1);
    await nothingHeld();
  });

  it('that hangs at its first try goes again with the paths that it has got', async () => {
    answers[INCIDENT] = [0];
    expect(await send(a)).toBe('waiting');
    // One entry from the first try and one from the replay, both with the same path.
    await vi.waitFor(() => expect(sentPhotos()).toEqual([['uploads/a.png'], ['uploads/a.png']]));
    expect(server.bodiesOf(UPLOAD)).toHaveLength(1);
    await nothingHeld();
  });

  it('takes its photos with it when the user gives it up', async () => {
    await device.online(false);
    await send(a);
    // The photo goes up, but the report is refused, so discarding the report must also clear a
    // photo that was already uploaded.
    answers[INCIDENT] = [400];
    await device.online(true);
    await device.replay.discard(device.replay.refused()[0]);
    await nothingHeld();
  });
});
