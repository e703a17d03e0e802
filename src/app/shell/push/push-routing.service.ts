import { inject, Injector, Service } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import { LocalStorageService } from '../../core/local-storage.service';
import { ModalService } from '../../core/modal/modal.service';
import type { PushNotification } from '../../core/platform/push';
import { LAST_PAGE_KEY, UserService } from '../../signin/user.service';
import { TextsService } from '../../core/language/texts.service';
import '../dialog-registry';
import {
  getQuorvDataNotification,
  isAskedInForeground,
  PushRecord,
  pushTarget,
} from './push-record';

/** Opens the screen that a push message is about. */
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

  /** Number of push messages since the user has answered one. */
  private unanswered = 0;

  /**
   * Asks the user whether to open a message that arrives while the app is open. A newer message replaces the question.
   */
  async received(notification: PushNotification): Promise<void> {
    const record = getQuorvDataNotification(notification);
    if (!record || !isAskedInForeground(record)) return;
    await Promise.all([this.users.restored, this.texts.load()]);
    // after a sign-out without network the server goes on sending
    if (!this.users.isAuthorized()) return;
    const go = () => void this.open(record).catch(console.error);
    const count = ++this.unanswered > 1 ? ` (${this.unanswered})` : '';
    await this.alert.show({
      type: 'question',
      text: String(record.message?.body ?? '') + count,
      timeout: 0,
      unique: 'push',
      buttons: [{ text: this.translate.instant('c.go'), callback: go }],
      onClose: () => (this.unanswered = 0),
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
   * Opens a URL, and stores it as the last page. The app starts there if the message was tapped before the first
   * navigation, or if it restarts after a long pause.
   */
  private async navigate(url: string): Promise<void> {
    if (this.users.isAuthorized()) this.storage.setUnprefixed(LAST_PAGE_KEY, url);
    const hasStarted = this.router.navigated || this.router.currentNavigation();
    const isLeft =
      !hasStarted || ((await this.modal.leaveAll()) && (await this.router.navigateByUrl(url)));
    // the next user must not be led to the screen of this message
    if (!this.users.isAuthorized()) localStorage.removeItem(LAST_PAGE_KEY);
    else if (!isLeft) this.storage.setUnprefixed(LAST_PAGE_KEY, this.router.url);
  }

  private async makeCurrentJob(id: string): Promise<void> {
    const { EventsService } = await import('../../fieldwork/events.service');
    await this.injector.get(EventsService).loadOne(Number(id));
  }
}
