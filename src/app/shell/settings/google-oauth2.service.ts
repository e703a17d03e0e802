import { HttpErrorResponse } from '@angular/common/http';
import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, takeUntil, timeout } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { BrowserService } from '../../core/browser.service';
import { CoreService } from '../../core/core.service';
import { HttpService, Reply } from '../../core/http.service';
import { NetworkService } from '../../core/network.service';
import { APP_LIFE } from '../../core/platform/app-life';
import { PopUpBlockedError } from '../../core/platform/site-window';
import { StoreService } from '../../core/store.service';
import { CALENDAR_KEY } from '../../signin/user.service';
import { SyncStatus, syncStatusOf } from './sync-status';

/**
 * Milliseconds before the status is requested again, as the server may not have heard from the calendar's provider yet.
 */
const SECOND_LOOK = 2000;
/** Milliseconds to wait for an answer about the calendar. */
const PATIENCE = 20_000;

/**
 * Whether the office's schedule is synchronised with the user's own calendar. The user switches it on the provider's
 * page, and the app reads the result from the server.
 */
@Service()
export class GoogleOAuth2Service {
  private readonly alert = inject(AlertService);
  private readonly appLife = inject(APP_LIFE);
  private readonly browser = inject(BrowserService);
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly store = inject(StoreService);
  private readonly translate = inject(TranslateService);

  private readonly current = signal<SyncStatus>('pending');
  readonly status = this.current.asReadonly();

  /** The last status that the server reported, which is shown again after a failure. */
  private lastKnown: SyncStatus = 'false';
  /** Number of the latest request or sign-out; answers to earlier requests are ignored. */
  private turn = 0;
  private isOpening = false;

  constructor() {
    this.store.getJson(CALENDAR_KEY, (kept) => this.setGoogleSynchronization(kept));
    this.core.on('logout').subscribe(() => this.forget());
  }

  setGoogleSynchronization(value?: unknown): void {
    const status = syncStatusOf(value);
    this.current.set(status);
    if (status !== 'pending') this.lastKnown = status;
    this.store.setJson(CALENDAR_KEY, status);
  }

  /**
   * Reads the status from the server. The status "pending" always ends, and if the user was waiting for it, they are
   * told of a failure.
   */
  async refreshGoogleSynchronization(): Promise<void> {
    if (this.isOpening || !this.http.header('authorization')) return;
    const turn = ++this.turn;
    if (!this.network.isOnline()) return this.setGoogleSynchronization(this.lastKnown);
    try {
      const reply = await this.ask('/users/getGoogleSyncStatus', 'google_synchronisation');
      if (turn === this.turn) this.setGoogleSynchronization(reply);
    } catch (error) {
      if (turn !== this.turn) return;
      console.error('Error while google auth check: ', error);
      if (this.status() === 'pending') this.giveUp(error);
    }
  }

  /** Switches the synchronisation on or off. Call it directly in the click handler, as it opens a window. */
  async changeGoogleOAuth(): Promise<void> {
    const earlier = this.status();
    if (earlier === 'pending') return this.refreshGoogleSynchronization();
    const turn = ++this.turn;
    this.setGoogleSynchronization('pending');
    this.isOpening = true;
    try {
      await this.browser.openSite(
        async () => String((await this.ask('/users/getGoogleAuthUrl', 'url')).url),
        () => void this.readBack(earlier),
      );
    } catch (error) {
      if (turn !== this.turn) return;
      console.error('Error while changing Google OAuth:', error);
      this.giveUp(error);
    } finally {
      this.isOpening = false;
    }
  }

  /**
   * Reads the status whenever the user returns to the app, as they may leave the provider's page open. Returns a
   * function that stops this.
   */
  addGoogleAuthListener(): () => void {
    const refresh = () => void this.refreshGoogleSynchronization();
    const endActive = this.appLife.onActive((isActive) => isActive && refresh());
    addEventListener('focus', refresh);
    return () => {
      endActive();
      removeEventListener('focus', refresh);
    };
  }

  private async readBack(earlier: SyncStatus): Promise<void> {
    this.setGoogleSynchronization('pending');
    await this.refreshGoogleSynchronization();
    await new Promise((resolve) => setTimeout(resolve, SECOND_LOOK));
    if (this.status() === earlier) await this.refreshGoogleSynchronization();
  }

  /** Sends a request. A reply without the expected member counts as a refusal. */
  private async ask<Member extends string>(path: string, member: Member) {
    const reply = await firstValueFrom(
      this.http
        .get<Record<Member, unknown> | null>(path)
        .pipe(timeout(PATIENCE), takeUntil(this.core.on('logout'))),
    );
    if (reply?.[member] === undefined) throw new HttpErrorResponse({ error: reply, status: 400 });
    return reply;
  }

  private giveUp(error: unknown): void {
    this.setGoogleSynchronization(this.lastKnown);
    const answer = error instanceof HttpErrorResponse && error.status ? error : null;
    const key = error instanceof PopUpBlockedError ? 'x.popUpBlocked' : 'a.somethingWrong';
    const text = (answer?.error as Reply | null)?.message || this.translate.instant(key);
    this.alert.error({ text, unique: 'calendar' });
  }

  private forget(): void {
    this.turn++;
    this.current.set('pending');
    this.lastKnown = 'false';
    this.browser.closeBrowser().catch(console.error);
  }
}
