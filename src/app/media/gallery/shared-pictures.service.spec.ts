import { TestBed } from '@angular/core/testing';
import { paintRequest } from '../../offline/files/held-file';
import { HeldFilesService } from '../../offline/files/held-files.service';
import { pickedFile } from '../../offline/files/uploads.testing';
import { SHARED_RECORDS } from '../../offline/merge/shared-record';
import { Answer, Device } from '../../offline/offline.testing';
import { SharedPictures } from './shared-pictures.service';

it.each<[string, Answer[], string[]]>([
  ["waits for the user where a colleague's can be read only later", [500, 200], []],
  ['is saved where the server knows no other', [404], ['mine']],
])('a drawing %s', async (_, codes, saved) => {
  const shared = { '/paint/save': async () => SharedPictures };
  const device = new Device([{ provide: SHARED_RECORDS, useValue: () => Promise.resolve(shared) }]);
  await device.online(false);
  const file = 'uploads/a.png';
  await TestBed.inject(HeldFilesService).hold(
    pickedFile('a.png', { serverUrl: file }),
    { uploadRequest: paintRequest, directory: '', key: '' },
    { bytes: new Blob(['mine']), painting: {} },
    undefined,
    { seen: [{ file, drawing: 'before' }] },
  );
  const theirs = { data: { paint_source_data: '{"objects":[{"type":"line"}]}' } };
  device.server.answer = (path) => {
    const code = path === '/paint/source' ? codes.shift() : undefined;
    return code === 200 ? theirs : (code ?? { status: true, data: { filepath: file } });
  };
  await device.online(true);
  await device.replay.sync();
  expect(device.server.bodiesOf('/paint/save').map((body) => body.file)).toEqual(saved);
  expect(device.replay.waiting().map(({ note }) => note.isClash)).toEqual(
    saved.length ? [] : [true],
  );
});
