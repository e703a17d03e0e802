import type { Clock, Flag } from '../../../server/core/records';
import type { TokenClaims, UserRow } from '../../../server/signin/records';

export type PermissionCode =
  | 'CL'
  | 'GPS'
  | 'FWSS'
  | 'FWI'
  | 'TLCSTE'
  | 'RVCRO'
  | 'ATCPI'
  | 'ALCS'
  | 'isADPC'
  | 'CHNGESTS'
  | 'fwAdditionalWork'
  | 'SCPI';

export type PermissionCodes = Partial<Record<PermissionCode, number>>;

/** Stands for nobody in the lists in which an estimator is picked. */
export const NOT_ASSIGNED = 99999;

/** A person of the company. Kept on the device as JSON. */
export interface UserModel {
  id?: number;
  name: string;
  email: string;
  thumb: string;
  phone: string;
  color: string;
  shortName: string;
  permissions: PermissionCodes;
  isEstimator: boolean;
  isFieldworker: boolean;
  picture: string;
  inactive: boolean;
  /** Set on the signed-in user only. */
  authorized: boolean;
  /** On the signed-in user: whether time before `emp_start_time` isn't counted. */
  emp_check_work_time?: Flag;
  emp_start_time?: Clock;
  /** On the signed-in user: the picture that he sent from this device, which needs no network. */
  sentPicture?: { path: string; dataUrl: string };
}

export function newUser(): UserModel {
  return {
    name: '',
    email: '',
    thumb: '',
    phone: '',
    color: '',
    shortName: '',
    permissions: {},
    isEstimator: false,
    isFieldworker: false,
    picture: '',
    inactive: false,
    authorized: false,
  };
}

const initials = (...names: string[]) => names.map((name) => [...(name ?? '')][0] ?? '').join('');

/** A server may send the values as texts, and "0" would count as set. */
function readPermissions(sent: object | undefined): PermissionCodes {
  const given = Object.entries(sent ?? {}).filter(([, value]) => value !== null);
  return Object.fromEntries(given.map(([code, value]) => [code, Number(value) || 0]));
}

/** The signed-in user as his token describes him. */
export function userFromClaims(claims: TokenClaims): UserModel {
  return {
    ...newUser(),
    id: claims.user_id,
    name: claims.chatusername,
    email: claims.user_email ?? '',
    thumb: claims.user_pic ?? '',
    picture: claims.user_pic ?? '',
    phone: claims.emp_phone ?? '',
    color: claims.color ?? '',
    shortName: initials(claims.firstname, claims.lastname),
    permissions: readPermissions(claims.permissions),
    isEstimator: !!claims.roles?.estimator,
    isFieldworker: !!claims.roles?.fieldworker,
    emp_check_work_time: claims.emp_check_work_time,
    emp_start_time: claims.emp_start_time,
  };
}

/** One of the company's users; `permissions` are those of who is signed in. */
export function userFromRow(row: UserRow, permissions: PermissionCodes = {}): UserModel {
  return {
    ...newUser(),
    id: Number(row.id),
    name: `${row.firstname} ${row.lastname}`,
    email: row.user_email || '',
    thumb: row.picture || '',
    picture: row.picture || '',
    phone: row.emp_phone || '',
    color: row.color || '',
    shortName: initials(row.firstname, row.lastname),
    permissions,
    isEstimator: row.emp_field_estimator === '1',
    isFieldworker: row.emp_feild_worker === '1',
    inactive: !!row.inactive,
  };
}

/**
 * Joins the server's users with those that the device knows. Who is inactive when first seen stands apart; who became
 * inactive later stays, because older records name him.
 */
export function joinUsers(
  known: UserModel[],
  loaded: UserModel[],
): { users: UserModel[]; inactiveUsers: UserModel[] } {
  const users = new Map(known.map((user) => [user.id, user]));
  const inactiveUsers = new Map<number | undefined, UserModel>();
  for (const user of loaded) {
    (user.inactive && !users.has(user.id) ? inactiveUsers : users).set(user.id, user);
  }
  return { users: [...users.values()], inactiveUsers: [...inactiveUsers.values()] };
}
