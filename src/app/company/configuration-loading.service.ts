import { inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { filter, firstValueFrom } from 'rxjs';
import type { Configuration } from '../../../server/company/records';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { firstScreenShown } from '../core/first-screen';
import { HttpService } from '../core/http.service';
import { LocalStorageService } from '../core/local-storage.service';
import { NetworkService } from '../core/network.service';
import { isNative } from '../core/platform/platform';
import { SessionReaderService } from '../signin/session-reader.service';
import { readClaims } from '../signin/token';
import { PermissionCodes, userFromClaims } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { ConfigurationLookups } from './configuration-lookups';
import { configurationDefaults } from './configuration.model';

/**
 * Configuration values that are also kept in the web view's storage, where they can be read before the device's store
 * is open.
 */
const KEPT_VALUES = [
  ['url', 'base_url'],
  ['dateFormat', 'dateFormat'],
  ['timeFormat', 'timeFormat'],
] as const;

/** Milliseconds before a configuration or a list of users that couldn't be loaded is requested again. */
const RETRY_DELAY = 5000;
const LONGEST_RETRY_DELAY = 60_000;

/** Loads the company's configuration and its users, and keeps the configuration on the device for the next start. */
export class ConfigurationLoading extends ConfigurationLookups {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly network = inject(NetworkService);
  private readonly users = inject(UserService);
  private readonly reader = inject(SessionReaderService);

  readonly online = this.network.isOnline;

  /** Whether a configuration has been applied. */
  readonly done = signal(false);

  private loading?: Promise<boolean>;
  /** Whether the server has sent the configuration since the app or the session started. */
  private isFresh = false;
  private isLoadingUsers = false;
  private readonly restored: Promise<void>;

  constructor() {
    super();
    for (const [name, key] of KEPT_VALUES) this[name].set(localStorage.getItem(key) ?? '');
    this.core.on('logout').subscribe(() => this.forget());
    // the office gives and takes rights while a session lasts
    this.core.on('tokenRenewed').subscribe(() => void this.takeRights());
    this.network.isOnline$.pipe(takeUntilDestroyed()).subscribe((online) => {
      this.storage.setUnprefixed('network_status', online ? 'online' : 'offline');
      this.core.emit('online', online);
      // the first load may have failed for want of a network
      if (online && !this.isFresh) void this.loadConfigurations();
      else if (online) this.loadMissingUsers();
    });
    this.restored = firstValueFrom(this.store.dbReady$.pipe(filter(Boolean)))
      .then(() => this.restore())
      .catch((error) => console.error('Error while reading the stored configuration', error));
    void this.loadConfigurations();
  }

  isOnline(): boolean {
    return this.online();
  }

  /**
   * Loads the configuration and applies it; waits for a sign-in first. Simultaneous calls share one request. Resolves
   * with false when it couldn't be loaded; the callback only runs after a load.
   */
  async loadConfigurations(callback?: () => void): Promise<boolean> {
    this.loading ??= this.load()
      .catch((error) => {
        console.error('Error while loading the configuration', error);
        return false;
      })
      .finally(() => {
        this.loading = undefined;
        // with a network and a user, it's the server that has to come back
        if (this.isFresh || !this.isOnline() || !this.http.header('authorization')) return;
        const again = () => this.isFresh || void this.loadConfigurations();
        this.core.afterWhile('configurations', again, RETRY_DELAY);
      });
    const loaded = await this.loading;
    if (loaded) callback?.();
    return loaded;
  }

  private async load(): Promise<boolean> {
    await this.restored;
    if (!this.http.header('authorization')) await firstValueFrom(this.core.on('login'));
    // what the last run left will do until then
    if (this.done()) await firstScreenShown();
    void this.loadUsers();
    const configuration = await this.reader.get<Configuration>('/configurations?app=plus');
    if (!configuration) return false;
    void this.store.setJson('configurations', configuration);
    return (this.isFresh = await this._set(configuration));
  }

  /** Loads the company's users. After a failure it tries again, and doubles the pause each time. */
  private async loadUsers(pause = RETRY_DELAY): Promise<void> {
    this.isLoadingUsers = true;
    await this.users.loadUsers().finally(() => (this.isLoadingUsers = false));
    const again = () => this.loadMissingUsers(Math.min(2 * pause, LONGEST_RETRY_DELAY));
    if (!this.core.completed('usersLoaded')) this.core.afterWhile('allUsers', again, pause);
  }

  private loadMissingUsers(pause?: number): void {
    const canAsk = !this.isLoadingUsers && this.isOnline() && this.http.header('authorization');
    if (canAsk && !this.core.completed('usersLoaded')) void this.loadUsers(pause);
  }

  /** Applies the configuration and the permissions that the device has kept from the last run. */
  private async restore(): Promise<void> {
    const [configuration, permissions] = await Promise.all([
      this.store.getJsonAsync<Configuration>('configurations'),
      this.store.getJsonAsync<PermissionCodes>('permissions'),
    ]);
    if (permissions) this.permissions.set(permissions);
    if (configuration) await this._set(configuration);
  }

  /** Applies a configuration, unless the user has signed out. */
  private async _set(configuration: Configuration): Promise<boolean> {
    const { readConfiguration } = await import('./configuration');
    if (!this.http.header('authorization')) return false;
    const values = readConfiguration(configuration, isNative);
    this.assign(values);
    for (const [name, key] of KEPT_VALUES) this.storage.setUnprefixed(key, this[name]());
    this.gmapsKeyIndex = Math.floor(Math.random() * this.gmapsKeys().length);
    this.core.complete('taskCategories');
    this.done.set(true);
    this.core.emit('config', true);
    this.core.complete('config');
    return true;
  }

  private async takeRights(): Promise<void> {
    // a token may be renewed while the device still reads what it knows of the user
    await Promise.all([this.restored, this.users.restored]);
    const claims = readClaims(this.http.header('authorization') ?? '');
    if (!claims) return;
    const { permissions, isEstimator, isFieldworker } = userFromClaims(claims);
    this.users.update({ permissions, isEstimator, isFieldworker });
    this.setPermissions(permissions);
  }

  setPermissions(permissions: PermissionCodes): void {
    this.permissions.set(permissions);
    void this.store.setJson('permissions', permissions);
  }

  /** Removes everything about the company when the user signs out. */
  private forget(): void {
    this.assign(configurationDefaults);
    for (const [, key] of KEPT_VALUES) localStorage.removeItem(key);
    this.isFresh = false;
    this.done.set(false);
    this.core.clearCompleted('taskCategories');
    this.core.clearCompleted('config');
  }
}
