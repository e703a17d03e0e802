import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { inject, Injectable, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { environment } from '../../core/environment';
import { BROWSER } from '../../core/platform/browser';
import { LONGEST_WAIT } from '../auth-refresh.interceptor';
import { ConfigService } from '../../company/config.service';
import { companyAddress } from './company-address';
import { isWebAddress } from '../../core/text';

/** Result of the company check. It is empty before a check, and when the company uses another build of the app. */
export type CompanyStatus = '' | 'connected' | 'unknown' | 'failed';

/**
 * Finds a company's server by the company ID. It stores nothing: the app's address changes only with a sign-in. Lives
 * as long as the sign-in screen.
 */
@Injectable()
export class CompanyCheckService {
  private readonly browser = inject(BROWSER);
  private readonly client = inject(HttpClient);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly store = inject(DataStoreService);

  /** Id of the company that the check has found. */
  readonly _companyId = signal('');
  /**
   * Id of the last company that was refused. One whose server couldn't be reached isn't kept here, and may be tried
   * again.
   */
  readonly _errCompanyId = signal('');
  private asked?: { company: string; answer: Promise<CompanyStatus> };

  /** Checks a company ID. Simultaneous calls for the same company share one request. */
  async check(company: string): Promise<CompanyStatus> {
    if (company === this._companyId()) {
      this.asked = undefined;
      return 'connected';
    }
    if (this.asked?.company !== company) this.asked = { company, answer: this.ask(company) };
    return this.asked.answer;
  }

  private async ask(company: string): Promise<CompanyStatus> {
    const url = companyAddress(company, environment);
    const refusal = await (url ? this.refusalOf(url) : new HttpErrorResponse({ status: 404 }));
    if (this.asked?.company !== company) return ''; // late: another one counts now
    this.asked = undefined;
    if (refusal) {
      this._companyId.set('');
      if (this.openOtherBuild(refusal)) return '';
      if (refusal.status >= 500 || refusal.error?.name === 'TimeoutError') return 'failed';
      // without an answer of the server's it may be the name or the network
      if (refusal.status >= 400) this._errCompanyId.set(company);
      return 'unknown';
    }
    this._companyId.set(company);
    this._errCompanyId.set('');
    return 'connected';
  }

  private async refusalOf(url: string): Promise<HttpErrorResponse | undefined> {
    const params = {
      app: environment.app,
      device: this.config.platform,
      base: (await this.store.get('appBase')) ?? 'production',
    };
    const headers = { version: this.core.version };
    try {
      await firstValueFrom(
        this.client.get(url + '/settings/online', { params, headers, timeout: LONGEST_WAIT }),
      );
      return undefined;
    } catch (error) {
      return error as HttpErrorResponse;
    }
  }

  /**
   * Opens another build of the app if the company uses one: on a phone in its store, in a browser at the address that
   * the server sent.
   */
  private openOtherBuild({ status, error }: HttpErrorResponse): boolean {
    if (status !== 301) return false;
    if (this.config.platform !== 'web') {
      const { androidAppStoreUrl, iosAppStoreUrl } = environment;
      const isAndroid = this.config.platform === 'android';
      void this.browser.openPage(isAndroid ? androidAppStoreUrl : iosAppStoreUrl);
      return true;
    }
    // it comes from outside: only a page, nothing that would run in this one
    if (!isWebAddress(error?.url)) return false;
    location.assign(error.url);
    return true;
  }
}
