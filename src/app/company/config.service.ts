import { inject, Service, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Router } from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import type { Configuration } from '../../../server/company/records';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { firstScreenShown } from '../core/first-screen';
import { HttpService } from '../core/http.service';
import { injectLazy } from '../core/inject-lazy';
import { LocalStorageService } from '../core/local-storage.service';
import { NetworkService } from '../core/network.service';
import { isNative, platformName } from '../core/platform/platform';
import { convertAddress } from '../core/text';
import { UiService } from '../core/ui/ui.service';
import { TextsService } from '../core/language/texts.service';
import { ConfigurationLookups } from './configuration-lookups';
import { configurationDefaults } from './configuration.model';
import {
  isRightToLeft,
  Language,
  languageOfDevice,
  languages,
  languageTags,
} from '../core/language/language';
import { FrameService } from '../core/frame.service';
import { SessionReaderService } from '../signin/session-reader.service';
import { readClaims } from '../signin/token';
import { PermissionCodes, userFromClaims } from '../signin/user.model';
import { UserService } from '../signin/user.service';

export type { Language } from '../core/language/language';

interface StreetAddress {
  street: string;
  city?: string;
  state?: string;
  zip?: string;
}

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

/** The company's configuration. The members for the frame lead to `FrameService`. */
@Service()
export class ConfigService extends ConfigurationLookups {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  // the map's services inject this one
  private readonly geocoding = injectLazy(
    async () => (await import('../maps/geocoding.service')).GeocodingService,
  );
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly network = inject(NetworkService);
  private readonly router = inject(Router);
  private readonly texts = inject(TextsService);
  private readonly ui = inject(UiService);
  private readonly frame = inject(FrameService);
  private readonly users = inject(UserService);
  private readonly reader = inject(SessionReaderService);

  readonly platform = platformName;
  readonly online = this.network.isOnline;
  readonly online$ = this.network.isOnline$;

  /** Whether a configuration has been applied. */
  readonly done = signal(false);
  readonly onboardingPassed = signal(false);

  readonly lang = signal(languageOfDevice());
  readonly languages = languages;

  readonly contact = this.frame.contact;
  readonly contactPhone = this.frame.contactPhone.bind(this.frame);
  readonly contactEmail = this.frame.contactEmail.bind(this.frame);
  readonly contactLink = this.frame.contactLink.bind(this.frame);
  readonly contactAddress = this.frame.contactAddress.bind(this.frame);
  readonly menu = this.frame.menu;
  readonly openMenu = this.frame.openMenu.bind(this.frame);
  readonly modalSpinner = this.frame.modalSpinner;
  readonly selectLoadMore = this.frame.selectLoadMore;
  readonly showSpinner = this.frame.showSpinner;
  readonly addSpinner = this.frame.addSpinner.bind(this.frame);
  readonly resetSpins = this.frame.resetSpins.bind(this.frame);

  private gmapsKeyIndex = -1;
  private loading?: Promise<boolean>;
  /** Whether the server has sent the configuration since the app or the session started. */
  private isFresh = false;
  private isLoadingUsers = false;
  private readonly restored: Promise<void>;
  /** Resolves when the app uses the language that the user has chosen. */
  readonly languageRestored: Promise<void>;

  constructor() {
    super();
    for (const [name, key] of KEPT_VALUES) this[name].set(localStorage.getItem(key) ?? '');
    this.core.on('logout').subscribe(() => this.forget());
    // the office gives and takes rights while a session lasts
    this.core.on('tokenRenewed').subscribe(() => void this.takeRights());
    this.online$.pipe(takeUntilDestroyed()).subscribe((online) => {
      this.storage.setUnprefixed('network_status', online ? 'online' : 'offline');
      this.core.emit('online', online);
      // the first load may have failed for want of a network
      if (online && !this.isFresh) void this.loadConfigurations();
      else if (online) this.loadMissingUsers();
    });
    const first = this.lang();
    this.languageRestored = this.store.get('lang').then(async (kept) => {
      if (this.lang() === first) await this.set((kept as Language) || first);
    });
    this.restored = firstValueFrom(this.store.dbReady$.pipe(filter(Boolean)))
      .then(() => this.restore())
      .catch((error) => console.error('Error while reading the stored configuration', error));
    void this.loadConfigurations();
  }

  isOnline(): boolean {
    return this.online();
  }

  // ── the configuration ──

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

  /** Removes everything about the company when the user signs out. */
  private forget(): void {
    this.assign(configurationDefaults);
    for (const [, key] of KEPT_VALUES) localStorage.removeItem(key);
    this.isFresh = false;
    this.done.set(false);
    this.core.clearCompleted('taskCategories');
    this.core.clearCompleted('config');
  }

  // ── language ──

  async set(language: Language): Promise<void> {
    this.lang.set(language);
    void this.store.set('lang', language);
    await this.texts.use(language);
    if (this.lang() !== language) return void this.texts.use(this.lang()); // switched again meanwhile
    this.ui.translating.set(true);
    setTimeout(() => this.ui.translating.set(false), 10);
    const isRtl = isRightToLeft(language);
    document.body.classList.toggle('rtl', isRtl);
    document.documentElement.dir = isRtl ? 'rtl' : 'ltr';
    document.documentElement.lang = languageTags[language];
  }

  // ── map services and documents ──

  /** Returns one of the company's map keys, each in turn. */
  getKey(): string {
    this.gmapsKeyIndex = (this.gmapsKeyIndex + 1) % this.gmapsKeys().length;
    return this.gmapsKeys()[this.gmapsKeyIndex];
  }

  /** Finds the position of an address; 0, 0 when it is unknown. With `isExact`, only the position of a house counts. */
  geocodeAddress({ street, city, state, zip }: StreetAddress, isExact = false) {
    const text = convertAddress(street, city, state, zip);
    return this.geocoding().then(
      (geocoding) => geocoding.getPosition(text, isExact),
      () => ({ lat: 0, lng: 0 }), // not to be fetched without network
    );
  }

  /** Opens the PDF of an estimate. */
  async showPdf(estimate: { leadId: number; clientId: number }, isEstimate = true): Promise<void> {
    const { md5 } = await import('../core/md5');
    const digest = md5(estimate.leadId + (isEstimate ? '-E' : '') + estimate.clientId);
    const url = `${this.url()}payments/estimate/${digest}`;
    await this.router.navigate(['/pdf'], { queryParams: { url } });
  }

  // Part of the service's interface, not used by the app's screens.

  spinnerOn(): void {
    this.frame.spinner.set(true);
  }

  spinnerOff(): void {
    this.frame.spinner.set(false);
  }
}
