/*
 * Checks how paths and addresses are cut down to a file's name, extension and kind, mostly by
 * tables of awkward inputs.
 */
import { extensionOfName, fileNameOf, fileType, getActualFileName } from './files';

describe('files', () => {
  // Query and folders are cut off first, so the points in "2.5" and "a.b" don't count. "jpg" has
  // no point and is itself taken as the extension.
  it.each([
    ['https://x.example/uploads/a.b/Photo.JPG?size=2.5', 'image'],
    ['jpg', 'image'],
    ['uploads/12/report.final.pdf', 'pdf'],
    ['film.gif', 'video'],
    ['note.webm', 'audio'],
    ['plan.dwg', 'file'],
    ['archive.7z', ''],
    ['', ''],
    [null, ''],
  ])('tells the kind of %s: %s', (name, kind) => {
    expect(fileType(name)).toBe(kind);
  });

  it.each([
    ['uploads/12/Oak.Tree.JPG?v=1', 'Oak.Tree.JPG', 'jpg'],
    ['../../etc/passwd', 'passwd', ''],
    ['C:\\photos\\oak.png', 'oak.png', 'png'],
  ])('takes the name %s apart', (path, name, extension) => {
    expect([fileNameOf(path), extensionOfName(path)]).toEqual([name, extension]);
  });

  it('names a file of the server by its path, any other by the time', () => {
    expect(getActualFileName('uploads/3/Oak.PNG')).toBe('oak.png');
    // The name is the present time in milliseconds, a number of 13 digits.
    expect(Number(getActualFileName('blob:1'))).toBeGreaterThan(1e12);
  });
});
