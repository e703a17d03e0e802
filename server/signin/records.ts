/** Users and the claims of their tokens, as the server sends them. Types only: see core/records.ts. */
import type { Clock, Flag, TextFlag, Url } from '../core/records.ts';

export interface UserRow {
  // GET /allUsers, /users, /users/chat
  id: number;
  firstname: string;
  lastname: string;
  full_name: string;
  initials: string;
  user_email: string;
  emp_phone: string;
  picture: Url | ''; // full address: it is loaded as it stands
  color: string; // "#rrggbb"
  emp_field_estimator: TextFlag;
  emp_feild_worker: TextFlag; // spelt so
  emp_check_work_time: Flag; // 1: time before emp_start_time is not counted
  emp_start_time: Clock;
  inactive: boolean;
}

export interface Permissions {
  // token claim
  CL: 0 | 1 | 2;
  GPS: Flag;
  FWSS: Flag;
  FWI: Flag;
  TLCSTE: Flag;
  RVCRO: Flag;
  ATCPI: Flag;
  ALCS: Flag;
  isADPC: Flag;
  CHNGESTS: Flag;
  fwAdditionalWork: 0 | 1 | 2;
  SCPI: Flag;
}

export interface TokenClaims {
  // payload of the access token
  exp: number; // seconds since 1970
  user_id: number;
  chatusername: string;
  user_pic: Url | '';
  firstname: string;
  lastname: string;
  user_email: string;
  emp_phone: string;
  color: string;
  emp_check_work_time: Flag;
  emp_start_time: Clock;
  permissions: Permissions;
  roles: { estimator: boolean; fieldworker: boolean };
}

export interface Person {
  id: number;
  firstname: string;
  lastname: string;
  full_name: string;
  initials: string;
  color: string;
  picture: Url | '';
}
