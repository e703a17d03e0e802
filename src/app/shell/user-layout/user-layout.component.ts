import { Component, computed, inject, linkedSignal } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, NavigationError, Router, RouterLink, RouterOutlet } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, map } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { FrameService } from '../../core/frame.service';
import { firstScreenShown } from '../../core/first-screen';
import { prefetch, whenIdle } from '../../core/idle';
import { injectLazy } from '../../core/inject-lazy';
import type { DialogKey } from '../../core/modal/dialog-options';
import { ModalService } from '../../core/modal/modal.service';
import { isNative } from '../../core/platform/platform';
import { IconComponent } from '../../core/ui/icon.component';
import { AppFormsService } from '../../fieldwork/forms/app-forms.service';
import { FormsService } from '../../fieldwork/forms/forms.service';
import { PhoneViewService } from '../../formengine/controls/phone/phone-view.service';
import { WFormService } from '../../formengine/wform.service';
import { TrackerService } from '../../fieldwork/tracker/tracker.service';
import { GpsService } from '../../maps/gps.service';
import { SwipeDirectivesService } from '../../media/swipe/swipe-directives.service';
import { SwipeDirective } from '../../media/swipe/swipe.directive';
import { ChatDraftsService } from '../../messaging/chat-drafts.service';
import { ChatSocketService } from '../../messaging/chat-socket.service';
import { MessagesAfterSave } from '../../messaging/messages-after-save.service';
import { ReplayService } from '../../offline/replay/replay.service';
import { WaitingSignComponent } from '../../offline/waiting/waiting-sign.component';
import { CompanyZoneService } from '../../company/company-zone.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { homeUrl } from '../../signin/home-url';
import { TextsService } from '../../core/language/texts.service';
import { OverlayDirective } from '../../core/ui/overlay.directive';
import { ignoreSecondTap } from '../../core/ui/second-tap';
import '../dialog-registry';
import { Audience, currentFor, menusFor } from './menu';
import { fetchLazyParts } from './lazy-parts';
import { SideMenuComponent } from './side-menu.component';
import { TrackButtonComponent } from './track-button.component';
import { UploadFilesAmountMonitorComponent } from './upload-files-amount-monitor.component';
import { WithdrawnRecords } from './withdrawn-records.service';

/** The layout for signed-in users: top bar, tabs, side menu, and the menu of what can be created. */
@Component({
  selector: 'app-user',
  imports: [
    IconComponent,
    OverlayDirective,
    RouterLink,
    RouterOutlet,
    SideMenuComponent,
    TrackButtonComponent,
    TranslatePipe,
    UploadFilesAmountMonitorComponent,
    WaitingSignComponent,
  ],
  hostDirectives: [SwipeDirective],
  templateUrl: './user-layout.component.html',
  host: { '(window:resize)': 'closeDrawerIfWide()' },
})
export class UserLayoutComponent {
  private readonly router = inject(Router);
  private readonly modal = inject(ModalService);
  private readonly users = inject(UserService);
  protected readonly config = inject(ConfigService);
  protected readonly frame = inject(FrameService);
  private readonly ux = inject(UxService);
  protected readonly tracker = inject(TrackerService);
  protected readonly chat = inject(ChatSocketService);
  protected readonly forms = inject(FormsService);
  protected readonly timePassed = this.tracker.getTimeTracked('hh:mm');
  protected readonly isClockedOut = computed(
    () => this.users.role() === 'fieldworker' && this.tracker.isClockedOut(),
  );

  protected readonly currentFor = currentFor;
  protected readonly url = toSignal(
    this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      map((event) => event.urlAfterRedirects),
    ),
    { initialValue: this.router.url },
  );
  private readonly path = computed(() => this.url().split('?')[0]);
  /** Whether the drawer of the side menu is open. A new screen closes it, also one that a push message opens. */
  protected readonly show = linkedSignal({ source: this.path, computation: () => false });
  protected readonly showPlusMenu = linkedSignal({ source: this.path, computation: () => false });
  protected readonly isHome = computed(() => {
    const role = this.users.role();
    const user = { isEstimator: role === 'estimator', isFieldworker: role === 'fieldworker' };
    return this.path() === homeUrl(user);
  });

  protected readonly menus = computed(() => {
    const role = this.users.role();
    const audiences: Audience[] = ['everybody'];
    if (role) audiences.push(role);
    if (role === 'estimator' && this.config.permissions().CL) audiences.push('office');
    return menusFor(audiences);
  });

  constructor() {
    inject(ChatDraftsService); // notes the addresses of attachments that the replay uploads
    inject(ReplayService); // sends what waits for the network
    inject(MessagesAfterSave); // opens e-mails to be worded once their estimate is saved
    inject(CompanyZoneService);
    inject(WithdrawnRecords); // follows the user's right to see clients
    inject(AppFormsService); // opens the forms that are due when the app starts
    void firstScreenShown().then(() => this.chat.getUnreadMessagesCount());
    const companyData = injectLazy(
      async () => (await import('../company-data.service')).CompanyDataService,
    );
    void prefetch(companyData);
    const wforms = inject(WFormService);
    void prefetch(() => wforms.fetchKinds()); // every form must open without network
    const drafts = injectLazy(
      async () => (await import('../../estimates/drafts/estimate-drafts.service')).EstimateDrafts,
    );
    void prefetch(async () => (await drafts()).sendLeft());
    const moves = injectLazy(
      async () => (await import('../../clients/moved-projects.service')).MovedProjects,
    );
    void prefetch(async () => (await moves()).followSent());
    const clockOuts = injectLazy(
      async () =>
        (await import('../../fieldwork/dashboard/forgotten-clock-outs.service')).ForgottenClockOuts,
    );
    void prefetch(async () => (await clockOuts()).followSent());
    const payments = injectLazy(
      async () =>
        (await import('../../clients/payments/unanswered-payments.service')).UnansweredPayments,
    );
    void prefetch(async () => (await payments()).tell());
    const phones = inject(PhoneViewService);
    void whenIdle().then(() => phones.load()); // must be available without network
    const texts = inject(TextsService);
    void whenIdle().then(() => texts.loadAll());
    // a map must open without network too
    void prefetch(async () => (await import('../../maps/view/library')).loadMapLibrary());
    if (!isNative) {
      // the app on a phone includes all files
      void prefetch(fetchLazyParts);
      void prefetch(async () => (await import('../../media/pdf/pdf-renderer')).prefetchRenderer());
    }
    this.frame.allow_back.set(true);
    inject(SwipeDirectivesService).setDirective(inject(SwipeDirective));
    // In a browser too: the service takes a tracked user's first position, which clocking in and the maps start from.
    inject(GpsService).requestPermission().catch(console.error);
    const alert = inject(AlertService);
    const translate = inject(TranslateService);
    // a screen that was never loaded may not be available now
    this.router.events
      .pipe(
        filter((event) => event instanceof NavigationError),
        takeUntilDestroyed(),
      )
      .subscribe(() => alert.error(translate.instant('a.somethingWrongNoInternet')));
  }

  /** Closes the drawer when the menu stands beside the screen. A phone's keyboard resizes the window as well. */
  protected closeDrawerIfWide(): void {
    if (matchMedia('(min-width: 900px)').matches) this.show.set(false);
  }

  /** Goes back one screen. The second tap of a double tap is ignored, as it would leave the next screen too. */
  protected goBack(): void {
    ignoreSecondTap();
    this.ux.historyBack();
  }

  protected togglePlusMenu(): void {
    ignoreSecondTap();
    this.showPlusMenu.update((isShown) => !isShown);
  }

  protected openDialog(key: DialogKey): void {
    this.showPlusMenu.set(false);
    this.modal.show(key);
  }
}
