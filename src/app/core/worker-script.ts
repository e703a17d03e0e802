import { fetchBytes } from './bytes';

/**
 * Fetches a worker's script from the app's own files and returns an object URL of it. From memory the worker starts
 * without network, and whatever type the web server gives to ".mjs". Such a file's name has no hash, so `version`, the
 * library's, keeps a cached worker of another version away.
 */
export async function workerScriptUrl(path: string, version: string): Promise<string> {
  const script = await fetchBytes(new URL(`${path}?v=${version}`, document.baseURI).href);
  return URL.createObjectURL(new Blob([script], { type: 'text/javascript' }));
}
