import type { Domain } from '../core/domain.ts';
import { calendarDomain } from './calendar.ts';
import { captchaDomain } from './captcha.ts';
import { passwordDomain } from './password.ts';
import { sessionDomain } from './session.ts';
import { siteDomain } from './site.ts';
import { usersDomain } from './users.ts';

/** The domains of this folder, in the order in which their seeds build on one another. */
export const signinDomains: Domain[] = [
  usersDomain,
  sessionDomain,
  passwordDomain,
  captchaDomain,
  calendarDomain,
  siteDomain,
];
