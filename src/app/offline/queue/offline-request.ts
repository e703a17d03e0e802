import { isRecord } from '../../core/records';
import { rowOf } from '../calls';
import { SyncEndpoints } from './sync-endpoints';

export type Payload = Record<string, unknown>;

/** One step of a chain of requests. A request waits for the server's ids of the one before it. */
export interface SyncStep {
  type: 'client' | 'lead' | 'estimate' | 'workorder' | 'invoice';
  /** Storage keys that the device no longer needs once the server has the record. */
  clearOptions?: { holds: string[] };
  backupImagesKey?: string;
  /** Path of the request, if it is sent on its own. */
  singleUploadUrl?: string;
  currentId?: number;
  prevId?: number;
  nextId?: number;
  nextStep?: SyncStep;
}

/** A request that waits for the network. */
export interface OfflineRequest {
  id: number;
  created_at: string;
  /** Full address of the request. */
  url: string;
  /** HTTP method of the request, as the name of this member. */
  post: true;
  obj?: Payload;
  nextToSync?: SyncStep;
  syncSeparately?: true;
}

export interface OfflineQueue {
  /** The device's distance from universal time, such as "+0200". */
  gmt: string;
  /** The requests that wait, newest first. */
  requests: OfflineRequest[];
}

export const emptyStep = (type: SyncStep['type']): SyncStep => ({
  type,
  clearOptions: { holds: [] },
  backupImagesKey: '',
  singleUploadUrl: '',
});

// Callers of `OfflineCrudService` may name paths that have no row in `calls.ts`. What must never wait is known by its path.

/** Whether a path is the sign-in's. It carries a password, so it is never kept on the device. */
export const isSecret = (path: string) => /^\/auth\b/.test(path);

/** Whether a path is a payment's. A payment never waits: nobody expects a card to be charged hours later. */
export const isPayment = (path: string) =>
  /^\/(projects\/process-payment|creditcards)\b/.test(path);

/** Copy of a value as the server would get it. Later changes by the caller don't reach it. */
export const snapshot = <T>(value: T): T =>
  value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T);

const { clients, lead, estimates, workorders, invoices, tracker, allowedUrls } = SyncEndpoints;

/** Paths that save a whole project, which has one estimate, and so one work order and one invoice. */
const PROJECT_SAVES: string[] = [estimates.save, workorders.save, invoices.save];

export const savePath = (type: SyncStep['type']) =>
  type === 'workorder' ? workorders.save : type === 'invoice' ? invoices.save : estimates.save;

/** What the save of a project makes, by its path. */
export const saveTypeOf = (path: string): Exclude<SyncStep['type'], 'client' | 'lead'> =>
  path === workorders.save ? 'workorder' : path === invoices.save ? 'invoice' : 'estimate';

export const isProjectSave = (path: string) => PROJECT_SAVES.includes(path);

/** Whether requests of a path make records that others wait for. */
export const isChainable = (path: string) =>
  isProjectSave(path) || path === clients.create || path === lead.create;

/**
 * The least id that a request takes over from its record. Smaller ids come from the server, where a lead and a client
 * may both have the id 20001.
 */
const MIN_ID = 100_000_000;

/**
 * The id of the record that a request saves whole: a newer save of it takes the place of an older one. Nothing for any
 * other request, as each of those has an effect of its own.
 */
export function savedRecordId(path: string, payload: Payload = {}): number | undefined {
  if (!rowOf(path).replaces) return undefined;
  const { id, lead_id, tmp_lead_id, tmpEstId } = payload;
  const record = isProjectSave(path) ? undefined : id || lead_id || tmp_lead_id;
  const found = Number(tmpEstId || joinedId(payload) || record);
  return found >= MIN_ID && Number.isSafeInteger(found) ? found : undefined;
}

/** The digits of the client's and the lead's id as one number, unless that is too long to be exact. */
function joinedId({ client_id, lead_id }: Payload): number | undefined {
  const joined = client_id && lead_id ? Number(`${client_id}${lead_id}`) : NaN;
  return Number.isSafeInteger(joined) ? joined : undefined;
}

/** Path of a request, from its full address, whatever the server's name. */
export const pathOf = (url: string) => url.slice(url.lastIndexOf('/app/') + '/app'.length);

export const isPath = (url: string, path: string) => pathOf(url) === path;

/** Storage key and text by which the queued save of a project is found again; null when it needs none. */
export function projectHold({ id, url, obj = {} }: OfflineRequest) {
  const { client_id, lead_id, tmpEstId } = obj;
  if (!isProjectSave(pathOf(url)) || tmpEstId || !client_id || !lead_id) return null;
  return { key: `${client_id}_${lead_id}`, text: String(joinedId(obj) ?? id) };
}

export const isNewTask = ({ url }: OfflineRequest) => isPath(url, '/tasks/create_task');

/**
 * Whether the server knows a repeat of a request only by its mark, which a change renews. Neither a new task nor a clock-in
 * has a temporary id.
 */
export const isKnownByMark = (request: OfflineRequest) =>
  isNewTask(request) || isPath(request.url, tracker.timer);

/** Whether a request is about the lead that has this temporary id. */
export function isOfLead({ url, obj }: OfflineRequest, temporaryId: number): boolean {
  const isLeadSave = isPath(url, lead.create) || isPath(url, lead.update);
  return isLeadSave && Number(obj?.tmp_lead_id) === temporaryId;
}

const haveSame = (keys: string[], a: Payload, b: Payload) =>
  keys.every((key) => String(a[key] ?? '') === String(b[key] ?? ''));

/** Whether two saves are about the same project. Its lead may have got the server's id between them. */
export function payloadsAreEqual(queued: Payload, next: Payload): boolean {
  const isSameEstimate = !!next.tmpEstId && haveSame(['tmpEstId'], queued, next);
  return isSameEstimate || haveSame(['client_id', 'lead_id', 'tmp_lead_id'], queued, next);
}

/** Whether a new request saves the same record in the same way as a queued one. */
export function isReplacedBy(queued: OfflineRequest, path: string, next: Payload = {}): boolean {
  const { url, obj = {} } = queued;
  if (!isPath(url, path)) return false;
  if (isProjectSave(path)) return payloadsAreEqual(obj, next);
  // The server changes only what is sent: a change that lacks a member of the queued one doesn't replace it.
  if (rowOf(path).replaces === 'what it covers' && !Object.keys(obj).every((key) => key in next))
    return false;
  return !!savedRecordId(path, next) && haveSame(['id', 'lead_id', 'tmp_lead_id'], obj, next);
}

/** Whether a change of a client, a lead, a crew or a day's expenses says all that an earlier one says. */
export function coversChange(earlier: unknown, next: unknown): boolean {
  return (
    isRecord(earlier) &&
    isRecord(next) &&
    !!(next.client_id || next.lead_id || next.user_id || next.team_id) &&
    haveSame(['client_id', 'lead_id', 'id', 'team_id', 'user_id', 'date'], earlier, next) &&
    Object.keys(earlier).every((key) => key in next)
  );
}

/** Joins two steps of the same request. The storage keys that either has to clear are cleared. */
export function joinSteps(older?: SyncStep, newer?: SyncStep): SyncStep | undefined {
  if (!older || !newer) return older ?? newer;
  const holds = [older, newer].flatMap(({ clearOptions }) => clearOptions?.holds ?? []);
  return {
    ...older,
    ...newer,
    backupImagesKey: newer.backupImagesKey || older.backupImagesKey,
    clearOptions: { holds: [...new Set(holds)] },
  };
}

/** Whether the request is sent on its own, with the ids of the one before it. */
export function isChained({ syncSeparately, nextToSync }: OfflineRequest): boolean {
  return !!syncSeparately && !!nextToSync?.singleUploadUrl;
}

/** Local time as the server takes it, without leading zeros: "2024-3-5 9:7". */
export function createdAt(date: Date): string {
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-');
  return `${day} ${date.getHours()}:${date.getMinutes()}`;
}

/**
 * Distance from universal time, such as "+0200". `offset`: what `Date` gives as `getTimezoneOffset`, which is -120
 * there.
 */
export function gmt(offset = new Date().getTimezoneOffset()): string {
  const minutes = Math.abs(offset);
  const digits = [Math.floor(minutes / 60), minutes % 60].map((n) => String(n).padStart(2, '0'));
  return (offset > 0 ? '-' : '+') + digits.join('');
}

/** Whether `getStoredRequestsByURL` finds the queued requests of a path. */
export function isAllowedUrl(path: string): boolean {
  return (allowedUrls as readonly string[]).includes(path);
}
