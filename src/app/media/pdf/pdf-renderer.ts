import type { PDFDocumentProxy } from 'pdfjs-dist';
import { fetchBytes } from '../../core/bytes';
import { workerScriptUrl } from '../../core/worker-script';

/** Folder to which the build copies the renderer's own files (see angular.json). */
const FOLDER = 'pdfjs';

/** Fonts that a document may use without containing them, and decoders for scanned pages. */
const SUPPORT_FILES = [
  ...['Regular', 'Bold', 'Italic', 'BoldItalic'].map((style) => `LiberationSans-${style}.ttf`),
  ...['', 'Bold', 'Italic', 'BoldItalic'].flatMap((style) => [
    `FoxitSerif${style}.pfb`,
    `FoxitFixed${style}.pfb`,
  ]),
  'FoxitSymbol.pfb',
  'FoxitDingbats.pfb',
  'jbig2.wasm',
  'openjpeg.wasm',
];

const loads = new Map<string, Promise<unknown>>();

/**
 * Loads something once and keeps it, so that it is there without network. After a failure the next call tries again.
 */
function loadOnce<T>(key: string, load: () => Promise<T>): Promise<T> {
  if (!loads.has(key)) {
    const loading = load();
    loads.set(key, loading);
    loading.catch(() => loads.delete(key));
  }
  return loads.get(key) as Promise<T>;
}

export const loadRenderer = () =>
  loadOnce('renderer', async () => {
    // the other build needs newer JavaScript than iOS 17 has
    const renderer = await import('pdfjs-dist/legacy/build/pdf.mjs');
    const worker = await workerScriptUrl(`${FOLDER}/pdf.worker.min.mjs`, renderer.version);
    renderer.GlobalWorkerOptions.workerSrc = worker;
    return renderer;
  });

const loadSupportFile = (name: string) =>
  loadOnce(name, async () => fetchBytes(`${FOLDER}/${name}?v=${(await loadRenderer()).version}`));

/** Gives the renderer its fonts and decoders. */
class BinaryDataFactory {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    return new Uint8Array(await (await loadSupportFile(filename)).arrayBuffer());
  }
}

/** Loads all that drawing needs, one file at a time, so that the user's own requests aren't slowed down. */
export async function prefetchRenderer(): Promise<void> {
  for (const name of SUPPORT_FILES) await loadSupportFile(name);
}

/**
 * Opens a PDF. The worker starts while the bytes are still being loaded. It and the document live until `signal`
 * aborts. Fails for bytes that are no PDF. For a document with a password it calls `askPassword`, again after a wrong
 * one.
 */
export async function openPdf(
  bytes: Promise<Blob>,
  signal: AbortSignal,
  askPassword: (enter: (password: string) => void, isWrong: boolean) => void,
): Promise<PDFDocumentProxy> {
  let closeDocument = () => Promise.resolve();
  const starting = loadRenderer().then((renderer) => {
    const { getDocument, PasswordResponses, PDFWorker, VerbosityLevel } = renderer;
    signal.throwIfAborted();
    // it would warn of what it can't finish when the user leaves
    const worker = new PDFWorker({ verbosity: VerbosityLevel.ERRORS });
    worker.promise.catch(() => undefined); // the user may leave before it has started
    // the document needs its worker to give its fonts back
    signal.addEventListener('abort', () => void closeDocument().finally(() => worker.destroy()));
    return { getDocument, worker, wrongPassword: PasswordResponses.INCORRECT_PASSWORD };
  });
  const reading = bytes.then((blob) => blob.arrayBuffer());
  const [{ getDocument, worker, wrongPassword }, data] = await Promise.all([starting, reading]);
  signal.throwIfAborted();
  // with the device's fonts the same document would look different on each
  const task = getDocument({ data, worker, BinaryDataFactory, useSystemFonts: false });
  closeDocument = () => task.destroy();
  task.onPassword = (enter: (password: string) => void, reason: number) =>
    askPassword(enter, reason === wrongPassword);
  return task.promise;
}
