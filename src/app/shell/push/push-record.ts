import type { PushNotification } from '../../core/platform/push';
import { isRecord } from '../../core/records';
import type { Role } from '../../signin/user.service';

/**
 * What a push message can be about. A new kind also needs its screen in `pushTarget`, and a place in `isAskedInForeground`
 * if it may interrupt the user. `leadMap`, `user` and `web` open no screen. The values are the server's names, as which a
 * task is "Agenda/est".
 */
export const PushNotificationAction = Object.freeze({
  chat: 'Chat/message',
  estimate: 'Estimate/profile',
  emailFail: 'Email/fail',
  task: 'Agenda/est',
  leadMap: 'Lead/map',
  user: 'User/profile',
  web: 'Web/site',
});

/** The data that the company's server puts into a push message. It comes from outside, so it may contain anything. */
export interface PushRecord {
  action: unknown;
  message?: { body?: unknown };
  params?: unknown;
}

/** The screen to which a push message leads. */
export interface PushTarget {
  /**
   * Path for the router. It splits the first element at its slashes, and encodes each further one as a single segment.
   */
  path?: string[];
  queryParams?: Record<string, string | undefined>;
  queryParamsHandling?: 'merge';
  /** Id of the job that becomes the field worker's current one. */
  jobId?: string;
}

type Values = Record<string, string | undefined>;

const { chat, estimate, emailFail, task } = PushNotificationAction;

/** Reads the company's record from a push message; null if it has none. */
export function getQuorvDataNotification({ data }: PushNotification): PushRecord | null {
  const text = data?.['quorvin_data'];
  if (typeof text !== 'string') return null;
  try {
    const record: unknown = JSON.parse(text);
    return objIsQuorvData(record) ? record : null;
  } catch (error) {
    console.error('Error while get notification data: ', error);
    return null;
  }
}

/** Whether a push message may interrupt a user who is working in the app. */
export function isAskedInForeground(record: PushRecord): boolean {
  return [estimate, emailFail, task].some((action) => isAbout(record, action));
}

/** The screen to which a push message leads; an empty object if there is none. */
export function pushTarget(record: PushRecord, role: Role): PushTarget {
  const { from, lead_id, task_id } = valuesOf(record.params);
  if (isAbout(record, chat) && from) {
    // part of a chat's address, which the screen doesn't read: it loads the chat again after each connection
    return { path: ['/chat', from], queryParams: { getUnread: '1' }, queryParamsHandling: 'merge' };
  }
  if (isAbout(record, estimate) && lead_id) {
    return { path: ['/estimator/client/project/estimate', lead_id] };
  }
  if (isAbout(record, task)) {
    return { path: task_id ? ['/estimator/task', task_id] : ['/estimator/agenda'] };
  }
  if (isAbout(record, emailFail) && isRecord(record.params)) {
    return handleEmailFailNotifications(valuesOf(record.params['mail']), role);
  }
  return {};
}

/** The screen from which an undelivered e-mail was sent. */
function handleEmailFailNotifications(mail: Values, role: Role): PushTarget {
  const { entityId, clientId, leadId, invoiceId, jobId, jobDate, leaderId } = mail;
  switch (mail['entityType']) {
    case 'client':
      return clientId ? { path: ['/estimator/client/profile', clientId] } : {};
    case 'estimate':
      return leadId ? { path: ['/estimator/client/project/estimate', leadId] } : {};
    case 'invoice':
      if (!leadId) return {};
      return { path: ['/estimator/client/project/invoice', leadId].concat(invoiceId ?? []) };
    case 'task': {
      const id = mail['taskId'] ?? entityId;
      return id && role === 'estimator' ? { path: ['/estimator/task', id] } : {};
    }
    case 'job':
      if (!leaderId || !jobId) return {};
      return jobDate ? { jobId, path: ['/fieldworker/job', jobId, jobDate] } : { jobId };
    case 'workorder': {
      const { teamId: team_id, date, workorderId: workorder_id, startTime: start_time } = mail;
      if (!team_id || !date || !workorder_id || !start_time) return {};
      return {
        path: ['/estimator/workorder/appointment'],
        queryParams: { team_id, date, workorder_id, start_time, event_id: entityId },
      };
    }
    default:
      return {};
  }
}

/** Whether a value is the record of a push message. */
function objIsQuorvData(value: unknown): value is PushRecord {
  return isRecord(value) && 'action' in value;
}

function isAbout({ action }: PushRecord, name: string): boolean {
  return typeof action === 'string' && action.toLowerCase() === name.toLowerCase();
}

/**
 * The values that can be used in a URL, as text. Others are dropped, as an object would change the router's command,
 * and ".." the path.
 */
function valuesOf(members: unknown): Values {
  const fits = (value: unknown) =>
    typeof value === 'string' ? !/^\.*$/.test(value) : typeof value === 'number' && value !== 0;
  return Object.fromEntries(
    Object.entries(isRecord(members) ? members : {})
      .filter(([, value]) => fits(value))
      .map(([name, value]) => [name, String(value)]),
  );
}
