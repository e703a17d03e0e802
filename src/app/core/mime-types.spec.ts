/*
 * Checks the table of MIME types in both directions. `MimeTypes` is read by extension, with its
 * leading point, while `keyOf` and `extensionOf` go from a type back to one extension. Several
 * extensions can share a type, so the order of the rows matters as well as their contents, and the
 * tests fix both.
 */
import { extensionOf, MimeTypes } from './mime-types';
import { keyOf } from './records';

/**
 * Turned round against the table: each type is listed once, with its extensions separated by
 * spaces.
 */
const KNOWN: Record<string, string> = {
  'video/3gpp2': '3g2',
  'video/3gpp': '3gp',
  'audio/aac': 'aac',
  'audio/x-aiff': 'aiff',
  'video/x-ms-asf': 'asf',
  'video/x-msvideo': 'avi',
  'image/bmp': 'bmp',
  'text/csv': 'csv',
  'application/msword': 'doc',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'video/x-f4v': 'f4v',
  'video/x-flv': 'flv',
  'image/gif': 'gif',
  'text/html': 'htm html',
  'image/jpeg': 'jpe jpeg jpg',
  'application/json': 'json',
  'video/mpeg': 'm1v m2v mpe mpeg mpg',
  'audio/mpeg': 'm2a m3a mp2 mp2a mp3 mpga',
  'video/x-m4v': 'm4v',
  'video/vnd.vivo': 'viv',
  'video/x-ms-wmv': 'wmv',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'application/zip': 'zip',
  'video/mp4': 'mp4',
  'audio/mp4': 'mp4a',
  'application/mxf': 'mxf',
  'audio/ogg': 'oga ogg',
  'video/ogg': 'ogv',
  'application/pdf': 'pdf',
  'image/png': 'png',
  'application/vnd.ms-powerpoint': 'ppt',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
  'video/quicktime': 'mov qt',
  'application/x-rar-compressed': 'rar',
  'application/vnd.rn-realmedia': 'rm',
  'application/rtf': 'rtf',
  'image/svg+xml': 'svg',
  'image/tiff': 'tif tiff',
  'text/plain': 'txt',
  'audio/x-wav': 'wav',
  'application/vnd.ms-excel': 'xls',
  'application/xml': 'xml',
  'audio/webm;codecs=opus': 'webm',
};

describe('MimeTypes', () => {
  it('knows the kinds of files that the app meets', () => {
    // "image/jpeg" with "jpe jpeg jpg" becomes three rows, `.jpe`, `.jpeg` and `.jpg`, each with
    // that type. `toMatchObject` accepts the table's further rows.
    const rows = Object.entries(KNOWN).flatMap(([type, extensions]) =>
      extensions.split(' ').map((extension) => ['.' + extension, type]),
    );
    expect(MimeTypes).toMatchObject(Object.fromEntries(rows));
  });

  it('has its rows in order, the recorder’s own last', () => {
    const extensions = Object.keys(MimeTypes);
    // A row added to the table changes this count and the two indexes below, which are those of
    // the last two rows.
    expect(extensions.length).toBe(818);
    expect([extensions[0], extensions[816], extensions[817]]).toEqual(['.123', '.zmm', '.webm']);
    // The last row, `.webm`, is left out because it stands outside the alphabetical order. Each
    // `slice` makes a copy, so `sort` doesn't reorder the list that it is compared with.
    expect(extensions.slice(0, -1)).toEqual(extensions.slice(0, -1).sort());
  });

  // Where a type has several extensions, the one expected is the first in the table's order:
  // `.jpe` comes before `.jpeg` and `.jpg`. A reordered table would therefore give files other
  // names. A type without a row gives undefined.
  it.each([
    ['image/jpeg', '.jpe'],
    ['audio/mpeg', '.m2a'],
    ['video/mpeg', '.m1v'],
    ['video/mp4', '.mp4'],
    ['audio/ogg', '.oga'],
    ['audio/x-aiff', '.aif'],
    ['video/quicktime', '.mov'],
    ['text/html', '.htm'],
    ['text/plain', '.conf'],
    ['application/msword', '.doc'],
    ['application/vnd.ms-powerpoint', '.pot'],
    ['application/vnd.ms-excel', '.xla'],
    ['application/octet-stream', '.a'],
    ['image/tiff', '.tif'],
    ['image/svg+xml', '.svg'],
    ['application/xml', '.xml'],
    ['image/heic', undefined],
  ])('names a file of the type %s %s', (type, extension) =>
    expect(keyOf(MimeTypes, type)).toBe(extension),
  );

  // The table lists `.webm` under "audio/webm;codecs=opus", yet the plain "audio/webm" has to find
  // it too. The result keeps its leading point, and an unlisted type gives undefined.
  it.each([
    ['audio/aac', '.aac'],
    ['audio/mp4', '.mp4a'],
    ['audio/webm', '.webm'],
    ['audio/mpeg', '.m2a'],
    ['audio/flac', undefined],
  ])('names a recording of the type %s %s', (type, extension) =>
    expect(extensionOf(type)).toBe(extension),
  );
});
