/** The people of the company: who they are, what they may do, their passwords. */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';
import { forEverybody } from '../core/access.ts';
import { type Domain, type Reader, text } from '../core/domain.ts';
import type { Clock, Path } from '../core/records.ts';
import { type Row, type Store, table } from '../core/store.ts';
import { kindOf } from '../media/file-kinds.ts';
import { storedPath } from '../media/files.ts';
import { company } from '../company/company.ts';
import type { Permissions, Person, UserRow } from './records.ts';

/**
 * `picture` holds the stored path without the web address, which `userRow` puts in front; '' means
 * no picture.
 */
export interface User extends Row {
  firstname: string;
  lastname: string;
  email: string;
  phone: string;
  color: string;
  picture: Path | '';
  estimator: boolean;
  fieldworker: boolean;
  permissions: Permissions;
  /** Whether time before `startTime` isn't counted as worked. */
  checkWorkTime: boolean;
  startTime: Clock;
  inactive: boolean;
  /** Whether the user has to enter a passcode at sign-in. */
  passcode: boolean;
  /** The password's salt and hash. */
  password: string;
  googleSync: boolean;
}

export const users = table<User>('users');

/**
 * Builds the row member by member instead of spreading the user, so the password hash stays behind
 * and a new member of `User` goes out only once it is named here. An empty picture stays empty
 * rather than turning into the bare web address. Two of the flags go out as the strings '1' and
 * '0', the one for work time as a number.
 */
export function userRow(user: User, web: string): UserRow {
  const { id, firstname, lastname } = user;
  return {
    id,
    firstname,
    lastname,
    full_name: `${firstname} ${lastname}`,
    initials: `${firstname.charAt(0)}${lastname.charAt(0)}`,
    user_email: user.email,
    emp_phone: user.phone,
    picture: user.picture && web + user.picture,
    color: user.color,
    emp_field_estimator: user.estimator ? '1' : '0',
    emp_feild_worker: user.fieldworker ? '1' : '0',
    emp_check_work_time: user.checkWorkTime ? 1 : 0,
    emp_start_time: user.startTime,
    inactive: user.inactive,
  };
}

/** A user in the form in which other records contain them. */
export function personRow({ store, web }: Reader, user: number | null): Person | null {
  const found = store.get(users, user ?? 0);
  if (!found) return null;
  // Picks from the full row, so that e-mail and phone don't travel with each record that mentions
  // a user.
  const { id, firstname, lastname, full_name, initials, color, picture } = userRow(found, web);
  return { id, firstname, lastname, full_name, initials, color, picture };
}

/**
 * Gives 32 hex digits of salt, a blank and 64 hex digits of hash. The salt is new on each call, so
 * the same password gives a different string each time. `hasPassword` splits at the blank and has
 * to use the same key length.
 */
export function hashPassword(password: string): string {
  const salt = randomBytes(16);
  return `${salt.toString('hex')} ${scryptSync(password, salt, 32).toString('hex')}`;
}

// unknown users are compared with this, so that they take as long as known ones
const nobodysPassword = `${randomBytes(16).toString('hex')} ${randomBytes(32).toString('hex')}`;

/**
 * Hashes with the salt from the stored string and compares the results. The test for a user stands
 * last on purpose: put first, it would skip the slow hashing for unknown names. Both buffers must
 * be 32 bytes long, or `timingSafeEqual` throws.
 */
export function hasPassword(user: User | undefined, password: string): boolean {
  const [salt = '', hash = ''] = (user?.password ?? nobodysPassword).split(' ');
  const given = scryptSync(password, Buffer.from(salt, 'hex'), 32);
  return timingSafeEqual(given, Buffer.from(hash, 'hex')) && !!user;
}

export const usersDomain: Domain = {
  calls: {
    'GET /allUsers': forEverybody(({ store, web }) =>
      store.list(users).map((user) => userRow(user, web)),
    ),
    'GET /users': forEverybody(({ store, web }) =>
      store.list(users, { inactive: false }).map((user) => userRow(user, web)),
    ),
    'POST /users/picture': forEverybody(({ store, user, body }) => {
      // Cuts off a prefix such as "data:image/png;base64," so that only the encoded bytes are
      // left.
      const bytes = Buffer.from(text(body.dataUrl).replace(/^data:[^,]*,/, ''), 'base64');
      // The kind is found from the bytes themselves, whatever type the data URL claims.
      const kind = kindOf(bytes);
      if (kind?.extension !== 'jpg' && kind?.extension !== 'png') {
        return { error: 'Only JPEG and PNG pictures can be shown' };
      }
      // The limit is counted in units of 1024 bytes: a setting of 2048 allows 2,097,152 bytes.
      if (bytes.length > company(store).max_file_size * 1024) {
        return { error: 'This picture is too large' };
      }
      // an address of its own each time: the former picture may still be shown somewhere
      const picture = storedPath('users', 0, user.id, `picture.${kind.extension}`);
      // The contents are stored before the row points to them.
      store.setContents(picture, bytes);
      store.change(users, user.id, { picture });
      return { picture };
    }),
  },
  seed,
};

const nothing: Permissions = {
  CL: 0,
  GPS: 0,
  FWSS: 0,
  FWI: 0,
  TLCSTE: 0,
  RVCRO: 0,
  ATCPI: 0,
  ALCS: 0,
  isADPC: 0,
  CHNGESTS: 0,
  fwAdditionalWork: 0,
  SCPI: 0,
};
const everything: Permissions = {
  CL: 1,
  GPS: 1,
  FWSS: 1,
  FWI: 1,
  TLCSTE: 1,
  RVCRO: 0, // a restriction: today only
  ATCPI: 1,
  ALCS: 1,
  isADPC: 1,
  CHNGESTS: 1,
  fwAdditionalWork: 2,
  SCPI: 1,
};
/**
 * Later members win in a spread, so the three named here replace the zeros of `nothing`.
 */
const crewMember: Permissions = { ...nothing, GPS: 1, SCPI: 1, fwAdditionalWork: 1 };
const crewLeader: Permissions = { ...everything, CL: 0, isADPC: 0, CHNGESTS: 0 };

// hashed once: that is slow on purpose, and tests go back to the seed all the time
let seedPassword: string | undefined;

/**
 * Phone numbers count up in the order of the calls, from 7055550111 for the first user to
 * 7055550120 for the tenth. A user inserted in between shifts the numbers of those after them.
 */
function seed(store: Store): void {
  // The first seed in a process computes the hash, and later ones reuse it; all seeded users share
  // one password.
  const password = (seedPassword ??= hashPassword('fernhollow'));
  let extension = 111;
  const add = (name: string, color: string, permissions: Permissions, rest: Partial<User>) => {
    const [firstname = '', lastname = ''] = name.split(' ');
    // The e-mail is in lower case because the sign-in lowers what was typed before it searches.
    // `rest` is spread last, so it overrides the defaults above it.
    store.add(users, {
      firstname,
      lastname,
      email: `${firstname}.${lastname}@example.com`.toLowerCase(),
      phone: `7055550${extension++}`,
      color,
      picture: '',
      estimator: false,
      fieldworker: false,
      permissions,
      checkWorkTime: false,
      startTime: '07:00:00',
      inactive: false,
      passcode: false,
      password,
      googleSync: false,
      ...rest,
    });
  };
  const estimator = { estimator: true };
  const fieldworker = { fieldworker: true };

  add('Olivia Hart', '#2e7d4f', everything, estimator);
  add('Marcus Lind', '#2f6db5', { ...everything, CL: 2, isADPC: 0, CHNGESTS: 0 }, estimator);
  // The one seeded user who is asked for a passcode, and the only one who is both estimator and
  // fieldworker.
  add('Sana Okafor', '#8e44ad', everything, { ...estimator, ...fieldworker, passcode: true });
  add('Diego Ramos', '#c7672c', crewLeader, fieldworker);
  add('Nia Brooks', '#c2407e', { ...nothing, GPS: 1, RVCRO: 1 }, fieldworker);
  add('Tomasz Wolny', '#5f7a1f', { ...crewLeader, GPS: 0 }, fieldworker);
  // The tracker's test relies on this start: it expects no work of this user before 08:00:00.
  const lateStart = { checkWorkTime: true, startTime: '08:00:00' };
  add('Lea Martin', '#1f8a8a', crewMember, { ...fieldworker, ...lateStart });
  add('Amir Saleh', '#b8912f', crewMember, fieldworker);
  add('Hugo Berg', '#6b7280', nothing, {});
  // Can't sign in, and is listed by `GET /allUsers` but not by `GET /users`.
  add('Ines Costa', '#9a5b45', everything, { ...estimator, inactive: true });
}
