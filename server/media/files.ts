/** Files that users have sent, and the records to which they belong. Whoever knows a file's address may read it. */
import { randomInt } from 'node:crypto';
import { etag, RETAINED_304_HEADERS } from 'hono/etag';
import { now } from '../core/clock.ts';
import { type Actor, type Domain, Refusal, text } from '../core/domain.ts';
import { idOf, objectOf } from '../core/fields.ts';
import type { DateTime, JsonText, Path } from '../core/records.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { kindOf } from './file-kinds.ts';
import type { FileRow } from './records.ts';

/** The record that a file belongs to: `{ kind: 'lead', id: 20001 }`. */
export interface Owner {
  kind:
    | 'lead'
    | 'estimate'
    | 'line'
    | 'workorder'
    | 'invoice'
    | 'job'
    | 'incident'
    | 'repair'
    | 'payment'
    | 'scheme'
    | 'library'
    | 'chat'
    | 'note'
    | 'tree'
    | 'treeProject'
    | 'treeMap';
  /**
   * Id of the owner. For a scheme, and for a map of trees whose estimate isn't saved yet, it is the lead's; for a
   * chat's file that of the user who gets it.
   */
  id: number;
}

/** The owner of the company's own files, which are copied to records and never change. */
export const library: Owner = { kind: 'library', id: 0 };

export interface StoredFile extends Row {
  /** Kind of the record that owns the file. It is null, as is `ownerId`, until a save claims the file. */
  ownerKind: Owner['kind'] | null;
  ownerId: number | null;
  uploader: number;
  /** Id of the client; 0 without one. */
  client: number;
  path: Path;
  name: string;
  sentName: string;
  type: string;
  /** Whether the client sees the file. */
  shown: boolean;
  /** For a picture with a drawing: the path of the original, and the latest canvas. */
  paint: { source: Path; canvas: JsonText | null } | null;
  /** Id of the library file from which this one was copied. */
  copyOf?: number;
  created_at: DateTime;
  updated_at: DateTime;
}

export const files = table<StoredFile>('files', { firstId: 80001, indexes: ['ownerId'] });

const folders: Record<string, string> = { library: 'file_library', chat: 'chat' };

export interface NewFile {
  name: string;
  bytes: Uint8Array;
  uploader: number;
  client?: number;
  owner?: Owner;
  shown?: boolean;
  copyOf?: number;
  /** Whether the server has made the file (a scheme, a signature): only then the name may contain these words. */
  ours?: boolean;
}

export function addFile(store: Store, file: NewFile): StoredFile {
  const { bytes, uploader, client = 0, owner, shown = true } = file;
  const kind = kindOf(bytes);
  if (!kind) throw new Refusal(422, 'This kind of file cannot be uploaded');
  const name = file.ours ? file.name : cleanName(file.name, kind.extension);
  const added = store.add(files, {
    ownerKind: owner?.kind ?? null,
    ownerId: owner?.id ?? null,
    uploader,
    client,
    path: '',
    name,
    sentName: file.name,
    type: kind.type,
    shown,
    paint: null,
    copyOf: file.copyOf,
    created_at: now(),
    updated_at: now(),
  });
  const folder = folders[owner?.kind ?? ''] ?? 'clients_files';
  const path = storedPath(folder, client, added.id, name);
  store.change(files, added.id, { path });
  store.setContents(path, bytes);
  return { ...added, path };
}

// Without vowels, "m" and "p", a key can't spell a word that the app looks for in a path ("tmp", "pdf", those below).
const KEY_LETTERS = 'bcdfghjklnqrstvwxz';

/** Makes a new path for a file. Files are served without a token, so the path has a key that can't be guessed. */
export function storedPath(kind: string, client: number, id: number, name: string): Path {
  const key = Array.from({ length: 32 }, () => KEY_LETTERS[randomInt(KEY_LETTERS.length)]).join('');
  return `uploads/${kind}/${client}/${id}-${key}/${name}`;
}

/** Words by which the app recognises the server's own pictures. */
const reservedWords = /scheme|signature|tree_inventory_map/gi;

/** Cleans a file's name, so that it can end a path and an address: "?", "#" and "%" would be misread there. */
function cleanName(sent: string, extension: string): string {
  let name = sent.replace(/^.*[/\\]/s, '').replace(/[\p{Cc}?#%]/gu, '');
  // cutting one word may join the halves of another
  while (name.search(reservedWords) >= 0) name = name.replace(reservedWords, '');
  name = [...name].slice(-100).join('').trim();
  if (/^\.*$/.test(name)) return `file.${extension}`;
  return /^\.\w+$/.test(name) ? `file${name}` : name;
}

/** Finds the path in a request's field: a path, an address, or a record with `filepath` or `file`. */
export function pathOf(named: unknown): Path {
  const record = (named && typeof named === 'object' ? named : {}) as Record<string, unknown>;
  const address = text(record.filepath) || text(record.file) || text(named);
  return /(?:^|\/)(uploads\/[^?#]*)/.exec(address)?.[1] ?? '';
}

/**
 * Finds the file that a request names, see `pathOf`. The app keeps a copy under the library's address, so that address
 * means a copy: the one whose `id` is sent with it, else the user's latest that `fits` the request.
 */
export function fileAt(
  { store, user }: Actor,
  named: unknown,
  fits: (copy: StoredFile) => boolean = () => true,
): StoredFile | undefined {
  const file = storedAt(store, named);
  if (file?.ownerKind !== 'library') return file;
  const copies = store.list(files, { copyOf: file.id });
  return (
    copies.find(({ id }) => id === idOf(objectOf(named).id)) ??
    copies.findLast((copy) => copy.uploader === user.id && fits(copy))
  );
}

function storedAt(store: Store, named: unknown): StoredFile | undefined {
  const [, , , folder = ''] = pathOf(named).split('/');
  const file = store.get(files, parseInt(folder) || 0);
  // an address may have had its letters escaped on the way
  const spellings = file ? [file.path, encodeURI(file.path)] : [];
  return spellings.includes(pathOf(named)) ? file : undefined;
}

export function filesOf(store: Store, { kind, id }: Owner): StoredFile[] {
  return store.list(files, { ownerKind: kind, ownerId: id });
}

/**
 * Assigns the user's own pre-uploaded files to a record. `named` is a request's list, see `pathOf`; files that are
 * unknown, another user's or assigned already are skipped.
 */
export function claimFiles(
  actor: Actor,
  named: unknown,
  { owner, client }: { owner: Owner; client: number },
): void {
  const { store, user } = actor;
  for (const entry of Array.isArray(named) ? named : []) {
    const file = fileAt(actor, entry, (copy) => !copy.ownerKind && copy.client === client);
    if (!file || file.ownerKind || file.uploader !== user.id) continue;
    store.change(files, file.id, { ownerKind: owner.kind, ownerId: owner.id, client });
  }
}

export function showFile(store: Store, file: StoredFile, shown: boolean): void {
  if (file.shown !== shown) store.change(files, file.id, { shown, updated_at: now() });
}

export function removeFile(store: Store, file: StoredFile): void {
  store.remove(files, file.id);
  store.removeContents(file.path);
  if (file.paint) store.removeContents(file.paint.source);
}

export function removeFilesOf(store: Store, owner: Owner): void {
  for (const file of filesOf(store, owner)) removeFile(store, file);
}

export function fileRow(file: StoredFile, web: string): FileRow {
  const { id, path, name, type, paint, ownerKind } = file;
  return {
    id,
    filepath: path,
    full_path: path,
    url: web + path,
    message: web + path,
    name,
    filename: name,
    original_filename: file.sentName,
    extension: /\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? '',
    mime_type: type,
    type,
    checked: file.shown,
    client_id: file.client,
    group: 'clients_files',
    type_file:
      ownerKind === 'lead' || ownerKind === 'workorder' || ownerKind === 'invoice'
        ? ownerKind
        : 'estimate',
    paint_id: paint && id,
    paint_path: path,
    paint_source_path: paint?.source ?? null,
    paint_source_data: paint?.canvas ?? null,
    created_at: file.created_at,
    updated_at: file.updated_at,
  };
}

/** The files of a record as the server sends them. */
export function fileRows(store: Store, owner: Owner, web: string): FileRow[] {
  return filesOf(store, owner).map((file) => fileRow(file, web));
}

export const filesDomain: Domain = {
  routes(app, { store }) {
    // a picture may be edited under its address: browsers keep it, and ask whether it is still the same
    app.use(
      '/uploads/*',
      etag({ retainedHeaders: [...RETAINED_304_HEADERS, 'access-control-allow-origin'] }),
    );
    app.get('/uploads/:path{.+}', (c) => {
      const bytes = store.contents(`uploads/${c.req.param('path')}`);
      if (!bytes) throw new Refusal(404, 'There is no such file');
      const headers = {
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'no-cache',
        'Content-Type': kindOf(bytes)?.type ?? 'application/octet-stream',
        'X-Content-Type-Options': 'nosniff',
      };

      // players ask for a recording piece by piece: "from-to", "from-" or "-the last so many"
      const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(c.req.header('range') ?? '') ?? [];
      if (!from && !to) return c.body(bytes, 200, headers);
      const size = bytes.length;
      const first = from ? Number(from) : Math.max(0, size - Number(to));
      const last = from && to ? Math.min(Number(to), size - 1) : size - 1;
      if (first > last) return c.body(null, 416, { 'Content-Range': `bytes */${size}` });
      return c.body(bytes.subarray(first, last + 1), 206, {
        ...headers,
        'Content-Range': `bytes ${first}-${last}/${size}`,
      });
    });
  },
};
