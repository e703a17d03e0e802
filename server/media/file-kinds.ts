/** The kinds of files that are accepted. The content decides on the kind, whatever the file's name. */

export interface FileKind {
  extension: string;
  type: string;
}

/** Accepted kinds of files. `start` is tested on the first bytes, read as Latin-1. */
const kinds: (FileKind & { start: RegExp; holds?: string })[] = [
  { extension: 'jpg', type: 'image/jpeg', start: /^\xff\xd8\xff/ },
  { extension: 'png', type: 'image/png', start: /^\x89PNG\r\n/ },
  { extension: 'gif', type: 'image/gif', start: /^GIF8[79]a/ },
  { extension: 'heic', type: 'image/heic', start: /^.{4}ftyp(hei[cxms]|hev[cx]|m[is]f1)/s },
  { extension: 'pdf', type: 'application/pdf', start: /^%PDF-/ },
  { extension: 'mov', type: 'video/quicktime', start: /^.{4}ftypqt/s },
  { extension: 'm4a', type: 'audio/mp4', start: /^.{4}ftypM4A/s },
  { extension: 'mp4', type: 'video/mp4', start: /^.{4}ftyp/s },
  { extension: 'aac', type: 'audio/aac', start: /^\xff[\xf0\xf1\xf8\xf9]/ },
  { extension: 'mp3', type: 'audio/mpeg', start: /^(ID3|\xff[\xe2\xe3\xf2\xf3\xfa\xfb])/ },
  { extension: 'wav', type: 'audio/wav', start: /^RIFF.{4}WAVE/s },
  { extension: 'webm', type: 'video/webm', start: /^.E\xdf\xa3/s },
  { extension: 'doc', type: 'application/msword', start: /^\xd0\xcf.\xe0\xa1\xb1/s },
  {
    extension: 'docx',
    type: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    start: /^PK/,
    holds: 'word/document.xml',
  },
];

export function kindOf(bytes: Uint8Array): FileKind | undefined {
  const content = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const start = content.toString('latin1', 0, 16);
  return (
    kinds.find((kind) => kind.start.test(start) && (!kind.holds || content.includes(kind.holds))) ??
    (isText(content) ? { extension: 'txt', type: 'text/plain' } : undefined)
  );
}

/** Decodes the content of a data URL. */
export const bytesOf = (dataUrl: string): Buffer =>
  Buffer.from(dataUrl.replace(/^data:[^,]*,/, ''), 'base64');

/** Whether a file is text: it has no control characters but tabs and the ends of lines and pages. */
function isText(content: Buffer): boolean {
  return content.length > 0 && content.every((byte) => byte >= 32 || (byte >= 9 && byte <= 13));
}
