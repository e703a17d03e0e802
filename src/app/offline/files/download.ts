import { extensionOfName, fileNameOf, fileType } from '../../core/files';
import { extensionOf, MimeTypes } from '../../core/mime-types';

/** Milliseconds without data after which a download is aborted. Until then the user can start no other. */
const LONGEST_SILENCE = 30_000;

/** Downloads a remote file. Fails when less than the whole file comes, or nothing for a long time. */
export async function fetchWithProgress(
  address: string,
  onProgress: (percent: number) => void,
): Promise<Blob> {
  const request = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waitAnew = () => {
    clearTimeout(timer);
    timer = setTimeout(() => request.abort(), LONGEST_SILENCE);
  };
  try {
    waitAnew();
    const response = await fetch(address, { signal: request.signal });
    if (!response.ok || !response.body) {
      const reply: { message?: string } | null = await response.json().catch(() => null);
      throw new DownloadRefused(reply?.message);
    }
    const length = Number(response.headers.get('Content-Length'));
    const reader = response.body.getReader();
    const pieces: BlobPart[] = [];
    let received = 0;
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      waitAnew();
      pieces.push(piece.value);
      received += piece.value.length;
      // the length of a compressed file is less than what arrives
      onProgress(length ? Math.min(100, Math.round((100 * received) / length)) : 0);
    }
    return new Blob(pieces, { type: response.headers.get('Content-Type') ?? '' });
  } finally {
    clearTimeout(timer);
  }
}

/** Failure of a download that the server has refused. Its message is the server's own, or "". */
export class DownloadRefused extends Error {}

/** Name of a downloaded file: the given one or that in its address, with an extension that fits its type. */
export function downloadName(address: string, given: string | undefined, type: string): string {
  const own = /^(data|blob):/.test(address) ? '' : fileNameOf(address).replace(/\s/g, '');
  const name = fileNameOf(given) || own || `quorvin_${Date.now()}`;
  const [kind] = type.split(';');
  if (extensionOfName(name) || !kind || kind === 'application/octet-stream') return name;
  // of a type's extensions the usual one: ".txt", not ".conf"
  const usual = Object.keys(MimeTypes).find(
    (extension) => MimeTypes[extension] === kind && !['file', ''].includes(fileType(extension)),
  );
  return name + (usual ?? extensionOf(kind) ?? '');
}
