import type { DataStoreService } from '../../core/data-store.service';
import type { HttpService } from '../../core/http.service';

const userId = () => localStorage.getItem('quorv_user_id') ?? '';

/**
 * Owner of queued work and cached records: the server's address and the id of the signed-in user. Empty while nobody is
 * signed in.
 */
export function currentOwner(http: HttpService): string {
  return http.header('authorization') ? `${http.url.toLowerCase()} ${userId()}` : '';
}

/** Id of the user in an owner's name. */
export const userOf = (owner: string) => owner.slice(owner.lastIndexOf(' ') + 1);

/** Prefix of the keys of cached documents. It names the company by the first part of its server's address. */
export function docsPrefix({ url }: HttpService): string {
  const [company] = url.replace(/^.*?\/\//, '').split(/[./]/);
  return `docs_${company.toLowerCase()}_`;
}

// Beside each list, its owner's id and server are stored; nobody else gets to see it. When another user writes a list
// of that name, the former one is put aside until its owner is back.

const ownerIdKey = (name: string) => `${name}_data_id`;
const ownerUrlKey = (name: string) => `${name}_data_url`;

const asideKey = (key: string, url: string | null, id: string | null) => `${key} ${url} ${id}`;

function isOwn(name: string, { url }: HttpService): boolean {
  const server = localStorage.getItem(ownerUrlKey(name)) ?? url; // older lists have no such key
  return (localStorage.getItem(ownerIdKey(name)) ?? '') === userId() && server === url;
}

export async function readUserList<T>(
  store: DataStoreService,
  http: HttpService,
  name: string,
  key = name,
): Promise<T[]> {
  const place = isOwn(name, http) ? key : asideKey(key, http.url, userId());
  const list = await store.getJsonAsync<T[]>(place);
  return Array.isArray(list) ? list : [];
}

/** Stores a list for the signed-in user. Resolves to false when it could not be stored. */
export async function writeUserList(
  store: DataStoreService,
  http: HttpService,
  list: unknown[],
  name: string,
  key = name,
): Promise<boolean> {
  const owner = currentOwner(http);
  if (owner && !isOwn(name, http) && !(await putAside(store, name, key))) return false;
  if (!owner || owner !== currentOwner(http)) return false; // the list's user has left
  try {
    localStorage.setItem(ownerIdKey(name), userId());
    localStorage.setItem(ownerUrlKey(name), http.url);
  } catch {
    return false; // storage full
  }
  return store.setJson(key, list);
}

async function putAside(store: DataStoreService, name: string, key: string): Promise<boolean> {
  const list = await store.get(key);
  const url = localStorage.getItem(ownerUrlKey(name));
  const id = localStorage.getItem(ownerIdKey(name));
  return !list || ((await store.set(asideKey(key, url, id), list)) && store.remove(key));
}
