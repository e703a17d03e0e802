/** The most pixels that a photo's longer side keeps. */
export const LARGEST_PHOTO_SIDE = 1920;

export const imageExtensions = ['jpg', 'jpeg', 'png', 'heic'];
export const audioExtensions = 'aac alac aiff dsd flac mp3 mqa ogg wav m4a webm'.split(' ');
export const videoExtensions = (
  'mp4 mkv flv vob ogv drc gif gifv mng avi mov qt wmv yuv rm rmvb viv asf amv m4p m4v ' +
  'mpg mp2 mpeg mpe mpv svi 3gp 3g2 mxf roq nsv f4v f4p f4a f4b'
).split(' ');
export const docExtensions = ['doc', 'docx'];
export const slideExtensions = ['ppt', 'pptx'];
export const archiveExtensions = ['zip', 'rar', '7z'];
export const excelExtensions = ['csv', 'xls', 'xlsx'];
export const pdfExtensions = ['pdf'];
export const txtExtensions = ['txt', 'html'];

/** File extensions by kind. An extension in several lists counts for the first one: "webm" is a voice note. */
const kinds = {
  image: imageExtensions,
  audio: audioExtensions,
  video: videoExtensions,
  document: docExtensions,
  presentation: slideExtensions,
  archive: archiveExtensions,
  spreadsheet: excelExtensions,
  pdf: pdfExtensions,
  text: txtExtensions,
};

/** Kind of a file; "file" is any unknown kind, "" means that there is no extension. */
export type FileKind = keyof typeof kinds | 'file' | '';

/** Finds the kind of a file by its name, path, address or extension. */
export function fileType(name: string | null | undefined): FileKind {
  const extension = extensionOfName(name) || fileNameOf(name).toLowerCase();
  if (extension.length < 3) return '';
  const kind = Object.entries(kinds).find(([, extensions]) => extensions.includes(extension));
  return (kind?.[0] as FileKind | undefined) ?? 'file';
}

/** The text after the last point of a name, in lower case; "" without one. */
export function extensionOfName(name: string | null | undefined): string {
  return /\.([^.]*)$/.exec(fileNameOf(name))?.[1].toLowerCase() ?? '';
}

/** The last part of a path or an address. */
export function fileNameOf(path: string | null | undefined): string {
  return (path ?? '').split('?')[0].split(/[/\\]/).at(-1)!;
}

/** The name of a file on the company's server; any other file gets a name made from the time. */
export function getActualFileName(path: string | null | undefined): string {
  return path?.includes('uploads') ? fileNameOf(path).toLowerCase() : String(Date.now());
}

/** Makes a random key that tells the files on a screen apart. */
export const newFileKey = () => String(Math.random() * Date.now());

/** The server's path in an address: from "uploads" on, without a query. For any other address it is the last part. */
export function cutUrlToServerPath(url: string | null | undefined): string {
  const parts = (url ?? '').split('?')[0].split('/');
  return parts.slice(parts.indexOf('uploads')).join('/');
}

/** Whether an address is that of a file on the company's server, and not one that only the device has. */
export function isOnServer(address: string | null | undefined, companyUrl: string): boolean {
  return !!companyUrl && !!address?.startsWith(companyUrl);
}
