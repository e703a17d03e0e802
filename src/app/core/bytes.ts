/** Reads the content of a file as a data URL. */
export function readFileAsDataURL(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

/** The base64 part of a data URL. It begins at the last comma, as the head may have several: "audio/mp4;codecs=a,b". */
export const base64Of = (dataUrl: string) => dataUrl.slice(dataUrl.lastIndexOf(',') + 1);

/** Makes a blob from a base64 text or from a whole data URL. */
export function base64StringToBlobConversion(text: string, type = ''): Blob {
  const characters = atob(base64Of(text));
  const bytes = new Uint8Array(characters.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = characters.charCodeAt(i);
  return new Blob([bytes], { type });
}

export function dataUrlToBlobConversion(dataUrl: string): Blob {
  const head = /^data:([^;,]*)(;.*)?;base64,/.exec(dataUrl.slice(0, 256));
  if (!head) throw new Error('Not a data URL');
  return base64StringToBlobConversion(dataUrl, head[1]);
}

export function stringIsObjectUrl(text: unknown): boolean {
  return typeof text === 'string' && text.startsWith('blob:');
}

/** Milliseconds that so many bytes take on the slowest line that is worth waiting for, 4 kB a second. */
export const timeToCarry = (bytes: number) => Math.floor(bytes / 4000) * 1000;

/**
 * Milliseconds until a download's first byte; `USUAL_LENGTH` is the size in bytes assumed for one that doesn't tell its
 * own.
 */
const LONGEST_WAIT = 30_000;
const USUAL_LENGTH = 1_000_000;

/** Downloads what lies at an address. Fails for an error page such as "not found", and for a download that hangs. */
export async function fetchBytes(address: string, cache?: RequestCache): Promise<Blob> {
  const request = new AbortController();
  let limit = setTimeout(() => request.abort(), LONGEST_WAIT);
  try {
    const response = await fetch(address, { signal: request.signal, cache });
    if (!response.ok) throw new Error(`${response.status} for ${address}`);
    const length = Number(response.headers.get('Content-Length')) || USUAL_LENGTH;
    clearTimeout(limit);
    limit = setTimeout(() => request.abort(), LONGEST_WAIT + timeToCarry(length));
    return await response.blob();
  } finally {
    clearTimeout(limit);
  }
}

const ownFiles = new Map<string, Blob>();

/**
 * Makes an object URL that `asyncUrlToBlob` reads without a request: on a busy page that would wait behind others. Release
 * it with `releaseFileUrl`.
 */
export function fileUrl(file: Blob): string {
  const url = URL.createObjectURL(file);
  ownFiles.set(url, file);
  return url;
}

export function releaseFileUrl(url: string): void {
  URL.revokeObjectURL(url);
  ownFiles.delete(url);
}

/** Reads the bytes behind an object URL or a data URL. */
export async function asyncUrlToBlob(address: string): Promise<Blob> {
  try {
    return stringIsObjectUrl(address)
      ? (ownFiles.get(address) ?? (await fetchBytes(address)))
      : dataUrlToBlobConversion(address);
  } catch (error) {
    console.error('DataUrl to Blob conversionError: ', error);
    throw error;
  }
}

// Part of this file's interface, not used by the app's screens.

export function base64ToDataUrl(text: string, type = 'image/png'): string {
  return `data:${type};base64,${text}`;
}
