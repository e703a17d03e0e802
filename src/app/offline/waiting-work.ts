import type { QueuedFormSubmission } from './forms/form-submission';
import { deepEqual, isRecord } from '../core/records';
import type { OfflineRequest, Payload } from './offline-request';
import type { UploadRequest } from './sync-endpoints';
import type { WORK_LISTS } from './waiting-lists';

export interface HeldCall {
  /** Path on the company's server. */
  url: string;
  doc?: unknown;
}

export interface HeldFile {
  /** Where the screens know it on the device. */
  filepath: string;
  type: string;
  /** As it was picked, and as it is sent. */
  name: string;
  /** No other file has it. */
  fileName: string;
  uuid: string;
  show_client: boolean;
  directory: string;
}

/** Each file has one of its own, so that it is sent, refused and tied to its record by itself. */
export interface HeldUploadRequest {
  uploadRequest: UploadRequest;
  directory: string;
  files: [HeldFile];
}

/** An estimate that the client has signed. */
export interface EstimateConfirmation {
  /** The signature, as a data URL. */
  data: string;
  lead_id?: number;
  is_email: 0 | 1;
  emails?: string[];
}

/** An estimate that was confirmed to become a work order. */
export interface StatusChangeHold {
  clientId: number;
  leadId: number;
  projectId: number;
  /** The temporary id of the work order that stands in for it. */
  workorderId?: number;
  updateStatusPayload: { estimate_id: number; status_id: number };
}

export interface KnownId {
  /** Kind and temporary id, such as "lead_1709629200000". */
  name: string;
  /** The server's, once it has answered. */
  id?: number;
  /** The server's id of the lead that an estimate was made for. */
  lead?: number;
  /** Digest of the creation that was sent; "" when it was sent in more than one version. */
  sent?: string;
  /** The user has given up the request that was to make the record. */
  isGivenUp?: boolean;
}

/** What the lists hold, by their store keys. */
export interface Items {
  requests: OfflineRequest;
  post_requests: HeldCall;
  get_requests: HeldCall;
  uploadRequests: HeldUploadRequest;
  estimatesConfirmed: EstimateConfirmation;
  /** Store keys of `StatusChangeHold`s. */
  wo_update_status_payload_holds: string;
  formSubmitted: QueuedFormSubmission;
  temporary_ids: KnownId;
}

export type WorkList = (typeof WORK_LISTS)[number];

/** What the device knows about an entry. It stands beside the list, whose shape is the server's and the screens'. */
export interface Note {
  owner: string;
  /** Its place in the one order of all lists. No two entries have the same. Not a time: it never goes back. */
  at: number;
  /** When it was made, by the device's clock. Read it with `madeAt`. */
  made?: number;
  /** Of this version of the entry: a change gives it another. */
  mark: string;
  /** Why it wasn't taken, in the server's words; "" when the server has said nothing. */
  refusal?: string;
  /** The refusal is the device's own: a colleague has changed the same, and the user has to say what counts. */
  isClash?: boolean;
  /**
   * Of a change that is merged: the members of its body as the user has seen them, and as earlier versions have left
   * the device without an answer. Of a creation: its earlier versions.
   */
  seen?: Payload[];
  /** It has failed without any answer, although the server was there. */
  unanswered?: boolean;
  /** Of a post or a file: it was stored for its first try, so the server may have it. */
  isTried?: boolean;

  /** Of the status of a job's line: it comes of the job's summary. */
  isOfSummary?: boolean;
  /** Of a signature: the save that it stands under was given up. It is never sent, for it would confirm another one. */
  isVoid?: boolean;
  /** Of a status: its own copy. Another user or company on the device may write under the same key. */
  hold?: StatusChangeHold;

  /** Of a file: the key of its picker's branch of held images. */
  key?: string;
  /** Digest of the bytes that have left the device. */
  sent?: string;
  /** Also of a form: the `request_mark` of its first try, and the digest of what went under it. */
  firstTry?: { mark: string; sent: string };
  /** Where the server has put them. */
  path?: string;

  /** Of a form: the form service has it under this id; with the digest of the version that it has. */
  submitted?: { id: string; sent: string };
}

/** By the server's word, which only the user can answer. */
export const isRefused = ({ refusal, unanswered }: Note) => refusal !== undefined && !unanswered;

/** The notes of older versions of the app have only their place, which was close to the time. */
export const madeAt = ({ made, at }: Note) => made ?? at;

export interface Noted<T> {
  item: T;
  note: Note;
}

/** What its note lacks, an entry gets when it is stored: the last place in the order, a new mark. */
export interface Draft<T> {
  item: T;
  note?: Partial<Note>;
}

/** Another version of an entry, at the same place. Whether the server takes this one is still open. */
export function revised<T>({ note }: Noted<T>, item: T): Draft<T> {
  const isNew = { mark: undefined, refusal: undefined, isClash: undefined, unanswered: undefined };
  return { item, note: { ...note, ...isNew } };
}

/** How many versions of a record a change remembers: each is as large as the change. */
const VERSIONS = 4;

/**
 * A creation that the user has changed. The server takes the first version that it gets, so this one remembers the others:
 * what has been changed since may have to follow.
 */
export function changedCreation(
  older: Noted<OfflineRequest>,
  item: OfflineRequest,
): Draft<OfflineRequest> {
  const { obj = {} } = older.item;
  const draft = revised(older, item);
  if (deepEqual(obj, item.obj)) return draft;
  const [first, ...others] = [...(older.note.seen ?? []), obj];
  return { ...draft, note: { ...draft.note, seen: [first, ...others.slice(1 - VERSIONS)] } };
}

/**
 * What is noted of a change that takes the place of one that waits: what the user saw before that one, and what the
 * server may have of it.
 */
export function seenSince(
  { item, note }: Noted<OfflineRequest | HeldCall>,
  next: Pick<Note, 'seen'> = {},
): Pick<Note, 'seen'> {
  if (!note.seen || !next.seen) return {};
  const body = 'url' in item && 'obj' in item ? item.obj : (item as HeldCall).doc;
  const sent = note.isTried && isRecord(body) ? [body] : [];
  const latest = next.seen.at(-1)!;
  const [first, ...others] = [...note.seen, ...sent, ...next.seen];
  return {
    seen: [first, ...others.slice(1 - VERSIONS)].map((version) => ({ ...latest, ...version })),
  };
}

/** An entry of any list, with the call that it stands for. */
export type Entry<L extends WorkList = WorkList> = {
  [List in L]: Noted<Items[List]> & { list: List; path: string; body: Payload };
}[L];

/** The server's ids by the names of the temporary ones. */
export type ServerIds = Record<string, number | undefined>;

/** All that waits for one user. */
export interface Waiting {
  entries: Entry[];
  ids: ServerIds;
  /** All that is known of the temporary ids. */
  known?: KnownId[];
  /** The marks of the entries that are on their first try, in any tab. */
  firstTries?: string[];
}

/** Services also hold what they only wanted to read: nothing is lost with that, and nobody needs to hear of it. */
export const isUsersWork = ({ list, path }: Entry) => list !== 'get_requests' || isDeletion(path);

export const isDeletion = (path: string) => path.endsWith('/delete');

/** How long the device remembers temporary ids, and keeps the files of forms that were never saved. */
export const KEEP_TIME = 30 * 24 * 3600_000;
