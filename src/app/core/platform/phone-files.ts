import { registerPlugin } from '@capacitor/core';
import { Directory, Filesystem } from '@capacitor/filesystem';
import { base64Of, base64StringToBlobConversion, readFileAsDataURL } from '../bytes';
import { platformName } from './platform';

/** The plugin that opens a file in another app; its native side is @capacitor-community/file-opener. */
const FileOpener = registerPlugin<{
  open(file: { filePath: string; contentType?: string; openWithDefault: boolean }): Promise<void>;
}>('FileOpener');

/** Bytes that are passed to the phone's side at once. They go as text, and a whole video would be too much. */
const PIECE = 3 * 256 * 1024;

const NO_SUCH_FILE = 'OS-PLUG-FILE-0008';

const place = (path: string) =>
  path.startsWith('file:') ? { path } : { path, directory: Directory.Data };

function unlessMissing(error: unknown): null {
  if ((error as { code?: string } | null)?.code === NO_SUCH_FILE) return null;
  throw error;
}

export async function readFile(path: string, type = ''): Promise<Blob | null> {
  const file = await Filesystem.readFile(place(path)).catch(unlessMissing);
  return file && base64StringToBlobConversion(file.data as string, type);
}

/** Writes a file. It gets its name only when it is complete, as the app may be ended at any moment. */
export async function writeFile(path: string, bytes: Blob): Promise<void> {
  const move = { from: `${path}.part`, to: path, directory: Directory.Data };
  await writeInPieces(move.from, Directory.Data, bytes);
  await Filesystem.rename(move).catch(async () => {
    await removeFile(path); // not every system moves one file over another
    await Filesystem.rename(move);
  });
}

export async function removeFile(path: string): Promise<void> {
  await Filesystem.deleteFile(place(path)).catch(unlessMissing);
}

export async function removeFolder(path: string): Promise<void> {
  await Filesystem.rmdir({ ...place(path), recursive: true }).catch(unlessMissing);
}

export async function permitDownloads(): Promise<boolean> {
  if ((await Filesystem.checkPermissions()).publicStorage === 'granted') return true;
  return (await Filesystem.requestPermissions()).publicStorage !== 'denied';
}

export async function saveAndOpen(
  name: string,
  bytes: Blob,
  openWithDefault: boolean,
): Promise<void> {
  const filePath = await (platformName === 'ios'
    ? writeInPieces(`Quorvin/${name}`, Directory.Documents, bytes)
    : // Android 10 keeps apps out of that folder, later ones from the files of a former installation
      writeInPieces(`Download/Quorvin/${name}`, Directory.ExternalStorage, bytes).catch(() =>
        writeInPieces(name, Directory.Cache, bytes),
      ));
  await FileOpener.open({ filePath, contentType: bytes.type || undefined, openWithDefault });
}

/**
 * Saves a PDF for printing and returns its path. Removes the copy of the last print only now, as the system reads it
 * long after the call has ended.
 */
export async function writePrintCopy(pdf: Blob): Promise<string> {
  const directory = platformName === 'ios' ? Directory.Documents : Directory.Cache;
  const { files } = await Filesystem.readdir({ path: '', directory }).catch(() => ({ files: [] }));
  const old = files.filter(({ name }) => /^tmp_\d+\.pdf$/.test(name));
  await Promise.allSettled(old.map(({ name }) => Filesystem.deleteFile({ path: name, directory })));
  const uri = await writeInPieces(`tmp_${Date.now()}.pdf`, directory, pdf);
  return uri.replace(/^file:\/\/|\/$/g, '');
}

/** Writes a file piece by piece, and returns its address. */
async function writeInPieces(path: string, directory: Directory, bytes: Blob): Promise<string> {
  const piece = async (start: number) => ({
    path,
    directory,
    data: base64Of(await readFileAsDataURL(bytes.slice(start, start + PIECE))),
  });
  const { uri } = await Filesystem.writeFile({ ...(await piece(0)), recursive: true });
  for (let start = PIECE; start < bytes.size; start += PIECE) {
    await Filesystem.appendFile(await piece(start));
  }
  return uri;
}
