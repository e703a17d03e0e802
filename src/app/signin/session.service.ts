import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { LocalStorageService } from '../core/local-storage.service';
import { homeUrl } from './home-url';
import { injectPush } from '../shell/optional-services';
import { ConfigService } from '../company/config.service';
import { DeviceRegistrationService } from './device-registration.service';
import { readClaims } from './token';
import { userFromClaims } from './user.model';
import { LAST_PAGE_KEY, USER_ID_KEY, UserService } from './user.service';

/** Starts the session of a user who signs in. */
@Service()
export class SessionService {
  private readonly http = inject(HttpService);
  private readonly core = inject(CoreService);
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);
  private readonly push = injectPush();
  private readonly registration = inject(DeviceRegistrationService);
  private readonly router = inject(Router);

  /**
   * Starts a session from an access token and the address of the server that issued it, and opens the user's first
   * screen. Returns false when the token can't be read, the device can't be registered or the session can't be stored;
   * nothing of the session is kept then.
   */
  async start(token: string, address: string): Promise<boolean> {
    const claims = readClaims(token);
    if (!claims || !(await this.registerDevice(token, address))) return false;

    const user = { ...userFromClaims(claims), authorized: true };
    const stored = await Promise.all([
      this.store.set('authorization', token),
      this.store.set('token_expire', String(claims.exp)),
      this.store.setJson('user', user),
    ]);
    if (stored.includes(false) || !this.storage.setUnprefixed(USER_ID_KEY, user.id)) {
      ['authorization', 'token_expire', 'user'].forEach((key) => void this.store.remove(key));
      return false;
    }

    this.http.setUrl(address);
    this.http.set('authorization', token);
    this.http.set('version', this.core.version);
    // what was held back since the last sign-out isn't this user's
    this.http.clearLocked();
    this.http.unlock();
    this.users.setAuthorizedUser(user);
    this.config.setPermissions(user.permissions);
    const configured = this.config.loadConfigurations();
    this.core.emit('online', true);
    this.core.emit('login', true);

    const lastPage = localStorage.getItem(LAST_PAGE_KEY);
    localStorage.removeItem(LAST_PAGE_KEY);
    // the guard of an estimator's screen signs out a user without a role
    const mayOpen = user.isEstimator || user.isFieldworker || !lastPage?.startsWith('/estimator');
    await this.router.navigateByUrl((mayOpen && lastPage) || homeUrl(user));
    void configured.finally(this.config.addSpinner());
    return true;
  }

  /** Tells the server which device the session belongs to. */
  private async registerDevice(token: string, address: string): Promise<boolean> {
    try {
      await (await this.push())?.registerDeviceForPushNotifications();
      await this.registration.register(token, address);
      return true;
    } catch {
      return false;
    }
  }
}
