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

/** The right `CL` of users who see all clients, leads and sales, and of those who see only their own leads and sales. */
export const ALL_RECORDS = 1;
export const OWN_RECORDS = 2;

/** Id that stands for "nobody" in the lists in which an estimator is picked. */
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
  /** Whether this is the signed-in user. */
  authorized: boolean;
  /** Whether working time before `emp_start_time` isn't counted. Only the signed-in user has this. */
  emp_check_work_time?: Flag;
  emp_start_time?: Clock;
  /** The picture that the signed-in user has uploaded from this device, which can be shown without network. */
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

/** Converts permissions to numbers, as the server may send texts, and "0" would count as set. */
function readPermissions(sent: object | undefined): PermissionCodes {
  const given = Object.entries(sent ?? {}).filter(([, value]) => value !== null);
  return Object.fromEntries(given.map(([code, value]) => [code, Number(value) || 0]));
}

/** Makes the signed-in user from their access token. */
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

/** Makes one of the company's users from the server's record. `permissions` are those of the signed-in user. */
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
 * Merges the server's users with those that the device knows. Users who are inactive when first loaded are listed
 * apart; those who became inactive later stay, because older records name them.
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
