import type { Day } from '../../../../server/core/records';
import type { FwDashboard, FwMember } from '../../../../server/fieldwork/records';
import { isRecord } from '../../core/records';
import { keyOf } from '../../offline/calls';
import type { Call } from '../../offline/queue/temporary-ids';
import { type Raw, toArray } from '../../company/models/raw';

export const DEFAULT_TEAM_ID = -1;
export const DEFAULT_CLIENT_ID = -1;
export const DEFAULT_EXPENSE_ID = -1;
export const DEFAULT_TEAM_LEADER_ID = -1;

type SentExpenses = Exclude<FwMember['expenses'], unknown[]>;

export interface MemberExpenses extends Pick<SentExpenses, 'user_id' | 'lunch' | 'extra' | 'note'> {
  /** Id of the saved expenses; -1 while the member has none. */
  expense_id: number;
  lunch_approved: SentExpenses['lunch_approved'] | null;
  lunch_date: Day | null;
  extra_approved: SentExpenses['extra_approved'] | null;
  extra_expense_date: Day | null;
}

/** A period between clocking in and clocking out, as "HH:mm". An entry that isn't sent yet has no `login_id`. */
export interface TimeEntry {
  login: string;
  logout: string;
  login_id?: number;
}

export interface CrewMember extends Omit<FwMember, 'times' | 'expenses' | 'employee_worked'> {
  times: TimeEntry[];
  expenses: MemberExpenses;
  employee_worked?: Exclude<FwMember['employee_worked'], unknown[]>;
}

export type CrewJob = FwDashboard['events'][number];

/** The crew of the signed-in user on one day. */
export interface FwDashboardData extends Omit<FwDashboard, 'members'> {
  dashboardDate: Day;
  members: CrewMember[];
  /** Whether the day is paid, so that its times can't be changed. */
  lock: boolean;
}

export function getDefaultFwDashboardData(date: Day): FwDashboardData {
  return {
    id: Date.now(),
    dashboardDate: date,
    client_id: DEFAULT_CLIENT_ID,
    teamId: DEFAULT_TEAM_ID,
    events: [],
    tags: [],
    payday: '',
    team: { team_note: '', team_leader_user_id: DEFAULT_TEAM_LEADER_ID },
    members: [],
    equipment: [],
    tools: [],
    suggested_tools: [],
    addons: [],
    lock: false,
  };
}

/**
 * Converts the `data` of a reply to the dashboard's record. The server sends a list when the user has no crew that day.
 */
export function toFwDashboardData(data: unknown, date: Day): FwDashboardData {
  const known = getDefaultFwDashboardData(date);
  if (!isRecord(data)) return known;
  const sent = data as Raw<FwDashboard>;
  const teamId = Number(sent.teamId) || DEFAULT_TEAM_ID;
  return {
    ...known,
    ...(data as object),
    dashboardDate: date,
    teamId,
    team: { ...known.team, ...(sent.team as FwDashboard['team']) },
    events: toArray(sent.events).map((event) => ({
      ...(event as CrewJob),
      suggested_tools: toArray(event.suggested_tools) as CrewJob['suggested_tools'],
      tags: toArray(event.tags) as CrewJob['tags'],
      addons: toArray(event.addons) as CrewJob['addons'],
    })),
    tags: namesOfTags(sent.tags),
    equipment: toArray(sent.equipment) as FwDashboard['equipment'],
    tools: toArray(sent.tools) as FwDashboard['tools'],
    suggested_tools: toArray(sent.suggested_tools) as FwDashboard['suggested_tools'],
    addons: toArray(sent.addons) as FwDashboard['addons'],
    members: toArray(sent.members).map((member, place) =>
      memberOf(member as FwMember, teamId, place),
    ),
    payday: sent.payday ?? '',
    lock: !!sent.payday && sent.payday < date,
  };
}

/** Returns the names of a job's tags, which the server sends as texts or as lists of tags. */
function namesOfTags(tags: unknown): string[] {
  const all = Array.isArray(tags) ? (tags as unknown[]).flat() : [];
  return all.map((tag) => (isRecord(tag) ? String(tag.name ?? '') : String(tag))).filter(Boolean);
}

function memberOf(sent: FwMember, teamId: number, place: number): CrewMember {
  const { employee_worked, ...member } = sent;
  const pivot = { employee_team_id: teamId, user_id: sent.id, weight: place };
  return {
    ...member,
    pivot: sent.pivot ?? pivot,
    times: toArray(sent.times),
    expenses: expensesOf(sent),
    ...(isRecord(employee_worked) && { employee_worked }),
  };
}

function expensesOf({ id, expenses }: FwMember): MemberExpenses {
  const none: MemberExpenses = {
    user_id: id,
    lunch: 0,
    extra: 0,
    note: '',
    expense_id: DEFAULT_EXPENSE_ID,
    lunch_approved: null,
    lunch_date: null,
    extra_approved: null,
    extra_expense_date: null,
  };
  if (!isRecord(expenses)) return none;
  const { lunch, extra, note } = expenses;
  return {
    ...none,
    ...expenses,
    lunch: Number(lunch) || 0,
    extra: Number(extra) || 0,
    note: note ?? '',
  };
}

// ── what is shown ──

export const isLeader = ({ team }: FwDashboardData, userId: number | undefined) =>
  !!userId && Number(team.team_leader_user_id) === userId;

/** The crew's members with the leader first; the others keep their order. */
export const leaderFirst = (data: FwDashboardData): CrewMember[] =>
  [...data.members].sort(
    (one, other) => Number(isLeader(data, other.id)) - Number(isLeader(data, one.id)),
  );

export const sortByStart = (events: readonly CrewJob[] | null | undefined): CrewJob[] =>
  [...(events ?? [])].sort((one, other) =>
    one.start_formatted.localeCompare(other.start_formatted),
  );

/** The translation key of what is wrong with a time entry, or "". `now` is "YYYY-MM-DDTHH:mm:ss". */
export function faultOf({ login, logout }: TimeEntry, date: Day, now: string): string {
  if (login >= logout) return 'a.clockInGreaterThanOut';
  if (date !== now.slice(0, 10)) return '';
  const clock = now.slice(11, 16);
  if (login > clock) return 'a.clockInGreaterThanNow';
  return logout > clock ? 'a.clockOutGreaterThanNow' : '';
}

// ── changes ──

export const SAVE_EXPENSES = '/jobs/save_expenses';
export const SAVE_TIME = '/payroll/setTeamMemberTime';
export const DELETE_TIME = '/payroll/delTeamMemberTime';

const isExpenses = (path: string) => keyOf(path) === '/jobs/save_expenses/:expense';

export const isCrewChange = (path: string) =>
  isExpenses(path) || path === SAVE_TIME || path === DELETE_TIME;

/** Id of the time entry that a call changes or deletes. */
export const changedTime = ({ path, body }: Call): unknown =>
  path === SAVE_TIME ? (body.data as TimeEntry).login_id : path === DELETE_TIME && body.login_id;

/** The fields that the app uses from replies to saved expenses, and to saved or deleted times. */
export interface CrewReply {
  data?: { expense_id?: number };
  login_id?: number;
  total_hrs?: number;
}

/**
 * Applies a change to the crew's day, which may include it already. Without a `reply` the change isn't accepted yet.
 */
export function withChange(
  day: FwDashboardData,
  { path, body }: Call,
  reply?: CrewReply,
): FwDashboardData {
  if (body.date !== day.dashboardDate) return day;
  const areExpenses = isExpenses(path);
  if (areExpenses && body.team_id !== day.teamId) return day;
  const changed = (member: CrewMember): CrewMember => {
    if (member.id !== Number(areExpenses ? body.user_id : body.member)) return member;
    return areExpenses
      ? { ...member, expenses: expensesAfter(member.expenses, body, reply) }
      : { ...member, ...timesAfter(member, { path, body }, reply) };
  };
  return { ...day, members: day.members.map(changed) };
}

function expensesAfter(
  expenses: MemberExpenses,
  { lunch, extra, note }: Call['body'],
  reply?: CrewReply,
): MemberExpenses {
  return {
    ...expenses,
    lunch: Number(lunch),
    extra: Number(extra),
    note: String(note),
    expense_id: Number(reply?.data?.expense_id) || expenses.expense_id,
  };
}

function timesAfter(
  { times, total_hrs }: CrewMember,
  { path, body }: Call,
  reply?: CrewReply,
): Pick<CrewMember, 'times' | 'total_hrs'> {
  const isDeletion = path === DELETE_TIME;
  const sent = (isDeletion ? body : body.data) as unknown as TimeEntry;
  const isIt = ({ login, logout, login_id }: TimeEntry) =>
    sent.login_id ? login_id === sent.login_id : login === sent.login && logout === sent.logout;
  const before = times.find(isIt);
  const others = times.filter((time) => time !== before);
  if (isDeletion) {
    return {
      times: others,
      total_hrs: reply ? Number(reply.total_hrs) || 0 : total_hrs - hoursOf(before),
    };
  }
  const entry: TimeEntry = {
    login: sent.login,
    logout: sent.logout,
    login_id: reply?.login_id ?? before?.login_id ?? sent.login_id,
  };
  return {
    times: before ? times.map((time) => (time === before ? entry : time)) : [...times, entry],
    total_hrs: reply ? Number(reply.total_hrs) || 0 : total_hrs + hoursOf(entry) - hoursOf(before),
  };
}

function hoursOf(time: TimeEntry | undefined): number {
  if (!time?.login || !time.logout) return 0;
  const [from, to] = [time.login, time.logout].map((clock) => {
    const [hours, minutes] = clock.split(':').map(Number);
    return hours + minutes / 60;
  });
  // an end at 00:00 is the midnight after the start
  return (to || 24) - from;
}
