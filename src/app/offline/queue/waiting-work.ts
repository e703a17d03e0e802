import type { QueuedFormSubmission } from '../forms/form-submission';
import { deepEqual, isRecord } from '../../core/records';
import { saysSame } from '../merge/three-way';
import type { OfflineRequest, Payload } from './offline-request';
import type { UploadRequest } from './sync-endpoints';
import type { WORK_LISTS } from './waiting-lists';

export interface HeldCall<Path extends string = string> {
  /** Path on the company's server. */
  url: Path;
  doc?: unknown;
}

export interface HeldFile {
  /** Path on the device, by which the screens know the file. */
  filepath: string;
  type: string;
  /** Name of the file as it was picked, and as it is sent. */
  name: string;
  /** Name that no other file has. */
  fileName: string;
  uuid: string;
  show_client: boolean;
  directory: string;
}

/** Queued upload. Each file has one of its own, so that it is sent, refused and tied to its record by itself. */
export interface HeldUploadRequest {
  uploadRequest: UploadRequest;
  directory: string;
  files: [HeldFile];
}

/** An estimate that the client has signed. A save that waits carries these members too: `signSave` picks them. */
export interface EstimateConfirmation {
  /** The signature, as a data URL. */
  data: string;
  lead_id?: number;
  is_email: 0 | 1;
  emails?: string[];
}

/** An estimate that was confirmed to become a work order, while the confirmation waits. */
export interface StatusChangeHold {
  clientId: number;
  leadId: number;
  projectId: number;
  /** Temporary id of the work order that stands in until the server has made one. */
  workorderId?: number;
  updateStatusPayload: { estimate_id: number; status_id: number };
}

export interface KnownId {
  /** Kind and temporary id, such as "lead_1709629200000". */
  name: string;
  /** The server's id, once it has answered. */
  id?: number;
  /** The server's id of the lead that an estimate was made for. */
  lead?: number;
  /** Digest of the creation that was sent; "" when it was sent in more than one version. */
  sent?: string;
  /** Whether the user has given up the request that was to make the record. */
  isGivenUp?: boolean;
}

/** Items of the queue's lists, by the lists' storage keys. */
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

/** What tells a crew, and the office, which job it is. */
export interface HeldJob {
  client: string;
  /** Start in the company's time zone, "YYYY-MM-DD HH:mm:ss". */
  start: string;
  workorder: number;
  workorderNo: string;
}

/** What the device knows about an entry. Notes stand beside the list, whose shape is the server's and the screens'. */
export interface Note {
  owner: string;
  /** Place of the entry in the one order of all lists. No two entries have the same. Not a time: it never goes back. */
  at: number;
  /** Time at which the entry was made, by the device's clock. Read it with `madeAt`. */
  made?: number;
  /** Idempotency key of this version of the entry: a change gives the entry another. */
  mark: string;
  /** Why the entry wasn't taken, in the server's words; "" when the server has said nothing. */
  refusal?: string;
  /**
   * HTTP status of the refusal, if there is one. For a job, 404 says that it is off the plan, and 403 that the user no longer
   * leads its crew. For other records the status doesn't tell whether they are gone.
   */
  status?: number;
  /** Whether the refusal is the device's own: a colleague has changed the same, and the user has to say what counts. */
  isClash?: boolean;
  /**
   * For a change that is merged: its members as the server may have them although no colleague has changed them, the
   * oldest version first. Olivia saw the price 100, set it to 200 without an answer, and now sets it to 250: the
   * versions say 100 and 200 (`seenSince`). For a creation: its earlier versions.
   */
  seen?: Payload[];
  /**
   * Value that the app has proposed for the call's `unique` member, such as the number of a new tree. If the body still
   * has it, and the server refuses it, the next free value takes its place.
   */
  proposed?: string;
  /** Whether the entry has failed without any answer, although the server was there. */
  unanswered?: boolean;
  /** Whether the server may have this post, save or file: it was stored for its first try, or has left the device. */
  isTried?: boolean;

  /**
   * The job that the entry is about. When the office takes the job off the plan, the caches lose it, and its client and
   * time stand only here.
   */
  job?: HeldJob;
  /**
   * For a message that follows the save of an estimate, and is given up with it: whether the message is sent by itself
   * after the save, or the user words it first.
   */
  followsSave?: 'by itself' | 'by the user';
  /** Whether this status of a job's line comes of the job's summary. */
  isOfSummary?: boolean;
  /**
   * For a signature: whether the user has given up the save that was signed. The signature is never sent then, as it
   * would confirm another version of the estimate.
   */
  isVoid?: boolean;
  /**
   * For the confirmation of an estimate: what is also stored under the key in `item`. Another user or company on the
   * device may write under the same key.
   */
  hold?: StatusChangeHold;

  /** Key of the `ImageBackupBranch` of the picker that a file comes from. */
  key?: string;
  /** Digest of the bytes of a file that have left the device. */
  sent?: string;
  /** Mark of the first try of a file or form, and the digest of what was sent under it. */
  firstTry?: { mark: string; sent: string };
  /** Path at which the server has stored a file. */
  path?: string;
  /**
   * For an edited picture: the upload that adds it to its record anew if a colleague has deleted the picture meanwhile.
   */
  record?: UploadRequest;
  /** Whether the user has deleted this file after it had left the device: what the server has of it is deleted. */
  isDeleted?: boolean;
  /**
   * For a deleted file: the server's paths of other files of its record. They stay, even if one of them is the same
   * photo.
   */
  kept?: string[];

  /** Id under which the form service has a form, with the digest of the version that it has. */
  submitted?: { id: string; sent: string };
  /** Whether the user has sent this form again after it was refused. */
  isCorrection?: boolean;
}

/** Whether an entry was refused, so that only the user can decide what becomes of it. */
export const isRefused = ({ refusal, unanswered }: Note) => refusal !== undefined && !unanswered;

/** Time at which an entry was made. Notes of older app versions have only its place, which was close to the time. */
export const madeAt = ({ made, at }: Note) => made ?? at;

export interface Noted<T> {
  item: T;
  note: Note;
}

/** An entry to be stored. It then gets what its note lacks: the last place in the order, a new mark. */
export interface Draft<T> {
  item: T;
  note?: Partial<Note>;
}

/** Makes another version of an entry, at the same place. Whether the server takes this one is still open. */
export function revised<T>({ note }: Noted<T>, item: T): Draft<T> {
  const isNew = { mark: undefined, refusal: undefined, isClash: undefined, unanswered: undefined };
  return { item, note: { ...note, ...isNew } };
}

/** How many versions of an estimate a note keeps, as each is as large as the save. */
const VERSIONS = 4;
/**
 * How many versions of any other record a note keeps. The server has one of them: if that one were missing, the user's own
 * change would pass for a colleague's.
 */
const SMALL_VERSIONS = 30;

/** The first version, which the user began with, and the latest ones. */
export const briefVersions = ([first, ...others]: Payload[], most = VERSIONS): Payload[] => [
  first,
  ...others.slice(1 - most),
];

/**
 * Changes a queued creation. Its note keeps the earlier versions: the server may have got one of them, and ignores this one
 * then, so that the difference has to follow as a change (`laterChanges`).
 */
export function changedCreation(
  older: Noted<OfflineRequest>,
  item: OfflineRequest,
): Draft<OfflineRequest> {
  const { obj = {} } = older.item;
  const draft = revised(older, item);
  if (deepEqual(obj, item.obj)) return draft;
  const seen = briefVersions([...(older.note.seen ?? []), obj], SMALL_VERSIONS);
  return { ...draft, note: { ...draft.note, seen } };
}

/**
 * What the user has seen before a change (`next`) that takes the place of a queued one (`item`). Olivia has changed a
 * price from 100 to 200, and changes it to 250 now. The server may still have the 100, or the 200 if the first change
 * has left the device without an answer. Neither is a colleague's price, so both are kept.
 */
export function seenSince(
  { item, note }: Noted<OfflineRequest | HeldCall>,
  next: Pick<Note, 'seen'> = {},
): Pick<Note, 'seen'> {
  if (!note.seen || !next.seen) return {};
  const body = 'obj' in item ? item.obj : (item as HeldCall).doc;
  const sent = note.isTried && isRecord(body) ? [body] : [];
  const latest = next.seen.at(-1)!;
  const untouched = untouchedValues(isRecord(body) ? body : {}, note.seen, latest);
  const versions = [
    ...[...note.seen, ...sent].map((version) => ({ ...version, ...untouched })),
    ...next.seen,
  ].map((version) => wholeVersion(version, latest));
  const isNew = (version: Payload, place: number) =>
    versions.findIndex((earlier) => deepEqual(earlier, version)) === place;
  const most = latest.estimates_service ? VERSIONS : SMALL_VERSIONS;
  return { seen: briefVersions([...versions.slice(0, -1).filter(isNew), latest], most) };
}

/**
 * The values that the user has left alone in an earlier change, as they have seen them last (`latest`). Olivia changed
 * only the price, while Marcus changed the tax from 5 to 7. Then she saw his 7, and changed the price again. So her
 * earlier versions get the 7 too. If the server has 5 later, that is Marcus's doing again, and not an old value of
 * hers.
 */
function untouchedValues(body: Payload, seen: Payload[], latest: Payload): Payload {
  // A change names only what the user has changed, so they have left alone what it doesn't name. The save of a whole
  // estimate names all: if it has no discount, the user may have removed that.
  const isUntouched = (name: string) =>
    (!body.estimates_service && !(name in body)) ||
    seen.every((version) => saysSame(version[name], body[name]));
  return Object.fromEntries(Object.entries(latest).filter(([name]) => isUntouched(name)));
}

/** A version with the members that it doesn't name, as the user has seen them last. A whole estimate lacks none. */
const wholeVersion = (version: Payload, latest: Payload): Payload =>
  version.estimates_service ? version : { ...latest, ...version };

/** An entry of any list, with the call that it stands for. */
export type Entry<L extends WorkList = WorkList> = {
  [List in L]: Noted<Items[List]> & { list: List; path: string; body: Payload };
}[L];

/** The server's ids by the names that the records had on the device, such as 20001 for "lead_1709629200000". */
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

/** Whether an entry is the user's work. A queued GET request only reads something, unless it deletes. */
export const isUsersWork = ({ list, path }: Entry) => list !== 'get_requests' || isDeletion(path);

export const isDeletion = (path: string) => path.endsWith('/delete');

/**
 * Milliseconds for which the device remembers temporary ids, and keeps the files of forms that were never saved. What a
 * draft names stays as long as the draft.
 */
export const KEEP_TIME = 30 * 24 * 3600_000;
