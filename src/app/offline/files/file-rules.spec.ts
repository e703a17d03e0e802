/*
 * Checks, without Angular or a server, the rules by which picked files get names, types and sizes,
 * by which addresses are cut or displayed, and by which two images count as the same. Most cases
 * are rows of a table, with the input first and the expected result last. Only the round trip of a
 * file's bytes is asynchronous.
 */
import { dataUrlToBlobConversion } from '../../core/bytes';
import { cutUrlToServerPath } from '../../core/files';
import { displayAddress } from './file-addresses';
import { createNamesArrFromImages, imagesAreEqual } from './image-names';
import { describeFile, getFileExt, toMediaFile } from './picked-file';
import { fitWithin } from './pictures';

describe('a picked file', () => {
  it.each([
    ['scan', 'png'],
    ['a.PDF?x=1', 'pdf'],
    ['a.tar.gz', 'gz'],
  ])('called %s has the extension %s', (name, extension) => {
    // A name without a dot counts as png. Otherwise what follows the last dot decides, in lower
    // case and without the query.
    expect(getFileExt(name)).toBe(extension);
  });

  it('gets a name of its own, and the type that the phone has named', () => {
    // The file's own type is empty here, so the expected type can't come from it.
    const picked = Object.assign(new File([], 'Old.Oak.JPG'), { mimeType: 'image/jpeg' });
    expect(describeFile(picked, 'data:…', 'jpg', '1234.5678', 'folder')).toMatchObject({
      fileName: 'old.oak12345678.jpg',
      type: 'image/jpeg',
      storedUrl: 'folder/Old.Oak.JPG',
      editedUrl: 'data:…',
      notDownloaded: true,
    });
  });

  it('that is no picture keeps every byte', async () => {
    const bytes = Uint8Array.from({ length: 256 }, (_, i) => i);
    // A comma also ends the header of a data URL, so a type that kept its codecs could be cut in
    // the wrong place.
    const picked = new File([bytes], 'voice.m4a', { type: 'audio/mp4;codecs=a,b' });
    const file = await toMediaFile(picked, 'folder');
    const sent = dataUrlToBlobConversion(file.url!);
    expect([sent.type, ...new Uint8Array(await sent.arrayBuffer())]).toEqual([
      'audio/mp4',
      ...bytes,
    ]);
    expect(file.editedUrl).toBeUndefined();
  });

  it.each([
    [4000, 3000, 1920, 1440],
    [3000, 4000, 1440, 1920],
    [2500, 2500, 1920, 1920],
    [1000, 1000, 1000, 1000],
    [9000, 2, 1920, 1],
  ])('of %i × %i pixels becomes %i × %i', (width, height, ...scaled) => {
    // 4000 × 3000 shrinks by 0.48 to 1920 × 1440. Small pictures aren't enlarged, and a side that
    // would round to 0 stays 1.
    expect(Object.values(fitWithin({ width, height }, 1920))).toEqual(scaled);
  });
});

describe('addresses', () => {
  it.each([
    ['http://oak.example/uploads/1/uploads/a.png?17', 'uploads/1/uploads/a.png'],
    ['http://oak.example/myuploads/a.png', 'a.png'],
    ['', ''],
  ])('the path in "%s" is "%s"', (address, path) => {
    // The path starts at the first folder called exactly "uploads"; without one, only the file's
    // name is left.
    expect(cutUrlToServerPath(address)).toBe(path);
  });

  it.each([
    ['uploads/a.png', /^http:\/\/oak.example\/uploads\/a.png\?\d+$/],
    ['http://oak.example/uploads/a.png', /^http:\/\/oak.example\/uploads\/a.png\?\d+$/],
    ['quorvin/user_7/a.png', /^quorvin\/user_7\/a.png$/],
    ['blob:1', /^blob:1$/],
  ])('%s is shown as %s', (file, shown) => {
    expect(displayAddress(file, 'http://oak.example/')).toMatch(shown);
  });
});

describe('images', () => {
  it.each([
    [{ uuid: '1', name: 'A.jpg' }, { uuid: '2', name: 'a.jpg' }, false],
    [{ uuid: '1', name: 'A.jpg' }, { name: 'a.jpg' }, true],
    [{ id: 5, name: 'a' }, { id: '5', name: 'b' }, true],
    [{ id: 0, fileName: 'a', file: 'x' }, { id: 0, fileName: 'b', file: 'x' }, false],
    [{ fileName: 'a', file: 'X', name: 'a' }, { file: 'x', name: 'b' }, true],
  ])('%j and %j are the same: %s', (a, b, same) => {
    // Two uuids decide alone, and ids match as number or text. An id of 0 doesn't count, so the
    // fourth pair differs by fileName.
    expect(imagesAreEqual(a, b)).toBe(same);
  });

  it('are named once each, without a query', () => {
    const images = [{ fileName: 'x.png?t=1', name: 'y.png' }, { name: 'x.png' }];
    expect(createNamesArrFromImages(images)).toEqual(['x.png']);
  });
});
