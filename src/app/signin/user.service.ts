import { computed, inject, Service, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import {
  BehaviorSubject,
  distinctUntilChanged,
  filter,
  firstValueFrom,
  map,
  shareReplay,
  switchMap,
} from 'rxjs';
import type { UserRow } from '../../../server/signin/records';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService, Reply } from '../core/http.service';
import { isRecord } from '../core/records';
import { reloadWhenReachable } from '../core/reload';
import { goesAtSignOut } from '../core/stored-keys';
import { UserDocumentsStore } from '../offline/cache/document-stores';
import { SessionReaderService } from './session-reader.service';
import { joinUsers, newUser, NOT_ASSIGNED, userFromRow, UserModel } from './user.model';

export type Role = 'estimator' | 'fieldworker' | '';

/** An entry of the lists in which an estimator is picked. */
export interface EstimatorOption {
  _id?: number;
  fullName: string;
  picture?: string;
  color?: string;
  initials?: string;
}

/** Key of the signed-in user's id in the web view's storage; it has no prefix. */
export const USER_ID_KEY = 'quorv_user_id';
/** Key of the address that opens after the next start or sign-in. Every sign-out removes it, also one that the server forces. */
export const LAST_PAGE_KEY = 'memorizeUrl';
/** Key of the role header in `sessionStorage`, followed by the user's id: each tab keeps its own over a reload. */
const ROLE_KEY = 'role_of_';
/** Key in `StoreService` that says whether the user's calendar is synchronised. */
export const CALENDAR_KEY = 'googleSynchronizationStatus';

/** Milliseconds that another tab may take to store the session of a user who signs in there. */
const SIGN_IN_TIME = 2000;

const HEADERS_KEY = 'quorv_http_headers';
/** The stored user id and headers, to notice a sign-in or sign-out in another tab. */
const storedSession = () =>
  [USER_ID_KEY, HEADERS_KEY].map((key) => localStorage.getItem(key)).join();

/** Knows who is signed in, and who works for the company. */
@Service()
export class UserService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly documents = inject(UserDocumentsStore);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);
  private readonly reader = inject(SessionReaderService);

  private readonly current = signal(newUser());
  readonly user = this.current.asReadonly();
  readonly UserId = computed(() => this.user().id);
  readonly userPicture = computed(() => {
    const { thumb, sentPicture } = this.user();
    return sentPicture && thumb.endsWith(sentPicture.path) ? sentPicture.dataUrl : thumb;
  });
  readonly isAuthorized = computed(() => this.user().authorized);
  /** The role in which the user works at present. */
  readonly role = signal<Role>('');
  /** Whether the time tracker runs. It is stored here for the maps and the forms, which can't import the tracker. */
  readonly isClockedIn = signal(false);

  /** The company's users, except those who were inactive when first loaded. Kept on the device. */
  readonly users = signal<UserModel[]>([]);
  readonly inactiveUsers = signal<UserModel[]>([]);

  private readonly active = signal<UserModel[]>([]);
  /** The active users who are estimators, also those who are field workers as well. */
  readonly estimators = computed(() => this.active().filter((user) => user.isEstimator));

  /** The active users as the server last sent them; `_susers` has them by id. */
  readonly susers = signal<UserRow[]>([]);
  readonly _susers = computed(() => new Map(this.susers().map((row) => [row.id, row])));

  private readonly loaded = new BehaviorSubject<UserModel[]>([]);

  /** Resolves when the user that the device has stored is restored. */
  readonly restored = firstValueFrom(this.store.dbReady$.pipe(filter(Boolean))).then(() =>
    this.restore(),
  );

  /** Whether another tab has signed in or out: what this tab shows and stores belongs to another user. */
  private isOutdated = false;

  constructor() {
    this.core.on('logout').subscribe(() => void this._logout());
    addEventListener('storage', ({ key }) => {
      if (key === USER_ID_KEY || key === null) this.giveUp();
    });
    // a page that comes back from the browser's back/forward cache has missed those events
    let left = '';
    addEventListener('pagehide', () => (left = storedSession()));
    addEventListener('pageshow', ({ persisted }) => {
      if (persisted && left !== storedSession()) this.giveUp();
    });
    this.store.keepCacheWhile(() => !this.isOutdated && !!localStorage.getItem(USER_ID_KEY));
  }

  /** Makes this user the signed-in one. */
  setAuthorizedUser(user: UserModel): void {
    const authorized = { ...user, authorized: true };
    this.current.set(authorized);
    this.user$.next(authorized);
    const { isEstimator: estimator, isFieldworker: fieldworker } = user;
    const role = this.role();
    if (role && { estimator, fieldworker }[role]) return; // the office may have taken it away
    // a new tab, and the app after a restart, begin with the role that was used last
    const last = sessionStorage.getItem(ROLE_KEY + user.id) ?? this.http.header('role');
    const isEstimator = user.isEstimator && !(user.isFieldworker && last === 'worker');
    this.useRole(isEstimator ? 'estimator' : user.isFieldworker ? 'fieldworker' : '');
  }

  /** Sets the role in which the user works in this tab. */
  useRole(role: Role): void {
    const header = role === 'fieldworker' ? 'worker' : role;
    this.role.set(role);
    this.http.set('role', header);
    try {
      sessionStorage.setItem(ROLE_KEY + this.UserId(), header);
    } catch (error) {
      console.error(error); // the device is full
    }
  }

  /** Changes the signed-in user, on the device too. */
  update(changes: Partial<UserModel>): void {
    this.setAuthorizedUser({ ...this.user(), ...changes });
    void this.store.setJson('user', this.user());
  }

  // ── the company's users ──

  /** Loads the company's users from the server. */
  async load(): Promise<UserRow[] | null> {
    const rows = (await this.reader.get<Reply<UserRow[]>>('/allUsers'))?.data;
    if (!rows) return null;
    this.susers.set(rows.filter((row) => !row.inactive));
    this.core.complete('usersLoaded');
    return rows;
  }

  /** Loads the users from the device, then from the server. */
  async loadUsers(): Promise<void> {
    await this.restored;
    const known = await this.documents.getAll();
    if (!this.isAuthorized()) return;
    this.users.set(known);
    this.active.set(known.filter((user) => !user.inactive));

    const { sentPicture } = this.user();
    const rows = await this.load();
    if (!rows) return;
    const loaded = rows.map((row) => userFromRow(row, this.user().permissions));
    const { users, inactiveUsers } = joinUsers(known, loaded);
    this.users.set(users);
    this.inactiveUsers.set(inactiveUsers);
    this.active.set(loaded.filter((user) => !user.inactive));
    this.loaded.next(loaded);
    const me = loaded.find(({ id }) => id === this.user().id);
    // an answer from before the user's new picture must not bring the old one back
    if (me && sentPicture === this.user().sentPicture) this.update(me);
    await this.documents.mutateMany(users);
  }

  /** Finds a user by their id; without one, or for an unknown id, an empty record. */
  getUser(id?: number, loadedOnly = false): UserModel {
    const users = loadedOnly ? this.loaded.value : this.users();
    return users.find((user) => user.id === id) ?? { ...newUser(), id };
  }

  /** Lists the estimators to choose from: nobody, the user, then all others. */
  getEstimators(): EstimatorOption[] {
    const me = this.user();
    return [
      { fullName: this.translate.instant('c.notAssigned'), _id: NOT_ASSIGNED },
      {
        ...toOption({ ...me, picture: this.getUser(me.id).picture }),
        fullName: this.translate.instant('c.assignToMe'),
      },
      ...this.estimators()
        .filter(({ id }) => id !== me.id)
        .map(toOption),
    ];
  }

  /** The user's access to clients and leads: 0 none, 1 all, 2 only their own. */
  get currentUserCRMAccessPermission(): number | null {
    const access: unknown = this.user().permissions.CL;
    return access === undefined || access === null ? null : Number(access);
  }

  // ── start and end ──

  private async restore(): Promise<void> {
    const [token, user] = await Promise.all([
      this.store.get('authorization'),
      this.store.getJsonAsync<UserModel>('user'),
    ]);
    const header = this.http.header('authorization');
    if (token && header && this.http.url && isRecord(user)) {
      this.setAuthorizedUser({ ...newUser(), ...user });
    } else if (token || header || user) {
      // another tab may be signing in right now
      await new Promise((resolve) => setTimeout(resolve, SIGN_IN_TIME));
      if (this.isOutdated) return;
      const isStored = !!localStorage.getItem(HEADERS_KEY)?.includes('"authorization"');
      if (isStored && !header) this.giveUp();
      else this.core.emit('logout'); // half a sign-in is none
    } else {
      // The app may have been killed during a sign-out, or another tab was still writing.
      void this.store.removeCached();
    }
  }

  /** Starts this tab anew, for the user whom another tab has signed in, or for nobody. */
  private giveUp(): void {
    this.isOutdated = true;
    this.http.lock();
    // whoever signs in next doesn't go on where this user was
    if (!localStorage.getItem(USER_ID_KEY)) history.replaceState(null, '', '/');
    void reloadWhenReachable(this.translate.instant('u.noInternetConnection'));
  }

  /** Signs out without waiting for the server. Runs on the signal `logout`. */
  private async _logout(): Promise<void> {
    if (this.http.header('authorization')) this.http.get('/auth/logout');
    this.http.lock();
    this.http.remove('authorization');
    this.http.remove('role');
    sessionStorage.removeItem(ROLE_KEY + this.UserId());
    this.http.removeUrl();
    for (const key of Object.keys(localStorage).filter(goesAtSignOut)) localStorage.removeItem(key);

    this.current.set(newUser());
    this.user$.next(this.user());
    this.role.set('');
    for (const list of [this.users, this.inactiveUsers, this.active, this.susers]) list.set([]);
    this.loaded.next([]);
    this.core.clearCompleted('usersLoaded');

    await this.store.removeWhere(goesAtSignOut);
    this.core.emit('logout_complete');
    await this.router.navigateByUrl('/');
  }

  // Part of the service's interface, not used by the app's screens.

  readonly user$ = new BehaviorSubject<UserModel | null>(null);

  readonly inactiveUsersIds = computed(() => new Set(this.inactiveUsers().map(({ id }) => id)));

  readonly fieldworkers = computed(() =>
    this.active().filter((user) => !user.isEstimator && user.isFieldworker),
  );

  readonly otherWorkers = computed(() =>
    this.active().filter((user) => !user.isEstimator && !user.isFieldworker),
  );

  /**
   * The users of the last load, without pictures that the browser can't load. The pictures are tested on the first
   * subscription.
   */
  readonly users$ = this.loaded.pipe(
    switchMap((users) => Promise.all(users.map(withShownPicture))),
    shareReplay(1),
  );

  readonly completedLoadUsers$ = this.users$.pipe(
    map((users) => users.length > 0),
    distinctUntilChanged(),
  );

  new(): UserModel {
    return newUser();
  }

  isInactiveUserId(id?: number): boolean {
    return !!id && this.inactiveUsersIds().has(id);
  }

  myUserToEstimator(): (EstimatorOption & { firstName: string; lastName: string }) | null {
    const me = this.users().find(({ id }) => id === this.user().id);
    if (!me) return null;
    const [firstName = '', lastName = ''] = me.name.split(' ');
    return { ...toOption(me), firstName, lastName };
  }
}

function toOption(user: UserModel): EstimatorOption {
  const { id, name, picture, color, shortName } = user;
  return { fullName: name, picture, color, _id: id, initials: shortName };
}

function withShownPicture(user: UserModel): Promise<UserModel> {
  return new Promise((resolve) => {
    const done = (picture: string) => resolve({ ...user, thumb: picture, picture });
    if (!user.picture) return done('');
    const image = new Image();
    image.onload = () => done(user.picture);
    image.onerror = () => done('');
    image.src = user.picture;
  });
}
