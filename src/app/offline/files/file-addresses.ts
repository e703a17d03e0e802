import { fetchBytes, readFileAsDataURL } from '../../core/bytes';
import { isOnServer } from '../../core/files';

/** Loads the picture at an address as a data URL; "" when that fails. */
export async function getSchemeAsDataUrl(address: string): Promise<string> {
  const dataUrl = await fetchBytes(address)
    .then(readFileAsDataURL)
    .catch(logged('Error while getting scheme as data url: '));
  return dataUrl ?? '';
}

/** Address to show a file by. A server address bears the time, as the picture may have been edited. */
export function displayAddress(file: string, companyUrl: string): string {
  if (isOnServer(file, companyUrl)) return `${file}?${Date.now()}`;
  return /^(quorvin|data|blob:)/.test(file) ? file : `${companyUrl}${file}?${Date.now()}`;
}

function logged(words: string): (error: unknown) => undefined {
  return (error) => void console.error(words, error);
}

// Part of this file's interface, not used by the app's screens.

/** Loads the bytes at an address; undefined when that fails. */
export function retrieveBlobbedImage(address: string): Promise<Blob | undefined> {
  return fetchBytes(address).catch(logged('Error while retrieving blobbed image: '));
}

/** The content of an object URL as a data URL; nothing when it is gone. */
export function retrieveBlobCreateDataUrl(objectUrl: string): Promise<string | undefined> {
  return fetchBytes(objectUrl)
    .then(readFileAsDataURL)
    .catch(logged('Error while recreating dataUrl from blob: '));
}

/** Object URL of the file at an address; "" when that can't be loaded. */
export async function objectUrlOf(address: string): Promise<string> {
  const bytes = await fetchBytes(address).catch(logged('Error while object url create: '));
  return bytes ? URL.createObjectURL(bytes) : '';
}
