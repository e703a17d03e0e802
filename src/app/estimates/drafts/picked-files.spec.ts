/*
 * Checks the list of picked files through adding, upload and removal; the functions change the
 * passed array in place.
 */
import type { MediaFile } from '../../core/media-file';
import type { FileModel } from '../../company/models/file.model';
import { addFiles, completeFile, removeFile } from './picked-files';

it('an estimate keeps its files without their content, and learns where the server has put them', () => {
  const list: FileModel[] = [];
  const content = 'data:image/png;base64,AAAA';
  const picked = { uuid: 'a', name: 'oak.png', fileName: 'oak1.png', ext: 'png', url: content };
  const files = [picked, { ...picked, uuid: 'b' }] as MediaFile[];
  addFiles(list, files);
  addFiles(list, files);
  const serverUrl = 'https://oak.example/uploads/lines/oak.png';
  const uploaded = { ...files[0], id: 7, serverUrl, fileName: 'oak.png' };
  expect(completeFile(list, uploaded)).toBe(true);
  // Record `b` matters here: its `url` still holds the content, but isn't enumerable, so JSON
  // skips it. Record `a` already has the server's address instead.
  expect(JSON.stringify(list)).not.toContain('AAAA');
  expect(list[0]).toMatchObject({ id: 7, filepath: 'uploads/lines/oak.png', isNew: true });
  // The upload renamed `a` to `oak.png`, while `b` still has the fileName `oak1.png`, so the name
  // removes `a` alone.
  for (const key of ['oak.png', 'b']) removeFile(list, key);
  expect([list, completeFile(list, uploaded)]).toEqual([[], false]);
});

it('of two photos with one name, the deleted one leaves the estimate', () => {
  const photos = ['a', 'b'].map((uuid) => ({ uuid, name: 'image.png' }) as MediaFile);
  const list: FileModel[] = [];
  addFiles(list, photos);
  // Without the third argument the name would match photo `a` first; the `uuid` takes precedence.
  removeFile(list, 'image.png', photos[1]);
  expect(list.map(({ uuid }) => uuid)).toEqual(['a']);
});
