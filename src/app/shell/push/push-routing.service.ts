import { inject, Injector, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { ModalService } from '../../core/modal/modal.service';
import type { PushNotification } from '../../core/platform/push';
import { LAST_PAGE_KEY, UserService } from '../../signin/user.service';
import { TextsService } from '../i18n/texts.service';
import {
  getQuorvDataNotification,
  isAskedInForeground,
  PushRecord,
  pushTarget,
} from './push-record';

/** Takes the user to the screen that a message is about. */
@Service()
export class PushRoutingService {
  private readonly injector = inject(Injector);
  private readonly router = inject(Router);
  private readonly alert = inject(AlertService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);
  private readonly texts = inject(TextsService);
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly users = inject(UserService);

  /** Messages since the user has last answered one. */
  private unread = 0;

  /** A message that comes while the app is open asks first, and waits for its answer. The newest takes the place of the others. */
  async received(notification: PushNotification): Promise<void> {
    const record = getQuorvDataNotification(notification);
    if (!record || !isAskedInForeground(record)) return;
    await Promise.all([this.users.restored, this.texts.load()]);
    // after a sign-out without network the server goes on sending
    if (!this.users.isAuthorized()) return;
    const go = () => void this.open(record).catch(console.error);
    const count = ++this.unread > 1 ? ` (${this.unread})` : '';
    await this.alert.show({
      type: 'question',
      text: String(record.message?.body ?? '') + count,
      timeout: 0,
      unique: 'push',
      buttons: [{ text: this.translate.instant('c.go'), callback: go }],
      onClose: () => (this.unread = 0),
    });
  }

  async tapped(notification: PushNotification): Promise<void> {
    void this.store.remove('page');
    localStorage.removeItem(LAST_PAGE_KEY);
    const record = getQuorvDataNotification(notification);
    if (record) await this.open(record);
  }

  private async open(record: PushRecord): Promise<void> {
    await this.users.restored;
    const { path, jobId, ...query } = pushTarget(record, this.users.role());
    await Promise.all([
      path && this.navigate(this.router.serializeUrl(this.router.createUrlTree(path, query))),
      jobId && this.makeCurrentJob(jobId),
    ]);
  }

  /**
   * The address becomes the last page at once. The app starts there when the tap has come before its first navigation,
   * and when it restarts after a long pause, right behind the tap that woke it.
   */
  private async navigate(url: string): Promise<void> {
    if (this.users.isAuthorized()) this.storage.setUnprefixed(LAST_PAGE_KEY, url);
    const hasStarted = this.router.navigated || this.router.currentNavigation();
    if (hasStarted && (await this.modal.leaveAll())) await this.router.navigateByUrl(url);
    // a message to one user leads the next one nowhere
    if (!this.users.isAuthorized()) localStorage.removeItem(LAST_PAGE_KEY);
  }

  private async makeCurrentJob(id: string): Promise<void> {
    const { EventsService } = await import('../../fieldwork/events.service');
    await this.injector.get(EventsService).loadOne(Number(id));
  }
}
