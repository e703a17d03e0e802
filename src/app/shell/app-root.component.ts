import { NgComponentOutlet } from '@angular/common';
import { afterNextRender, Component, inject, Injector, Signal, Type } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, NavigationError, ResolveEnd, Router, RouterOutlet } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { firstScreenShown } from '../core/first-screen';
import { HttpService } from '../core/http.service';
import { prefetch } from '../core/idle';
import { LocalStorageService } from '../core/local-storage.service';
import { APP_LIFE } from '../core/platform/app-life';
import { KEYBOARD } from '../core/platform/keyboard';
import { overRestart } from '../core/over-restart';
import { PLATFORM } from '../core/platform/platform';
import { loadWhen } from '../core/ui/load-when';
import { ignoreSecondTap } from '../core/ui/second-tap';
import { ConfigService } from '../company/config.service';
import { LAST_PAGE_KEY } from '../signin/user.service';
import { FrameService } from '../core/frame.service';
import { BuildInfoService } from './build-info.service';
import { injectAnalytics, injectUpdates } from './optional-services';
import { placesNow, returnTo } from './places';
import { restartAfterLongPause } from './resume';
import { endStart, failStart } from './start';

/** Selector for overlays that handle the phone's back button themselves, by closing or staying open. */
const OVERLAYS =
  '.modal, .popmenu, .w-select-popup, .side._ok, .plus, .cover, .camera, .company-form._mandatory';

const loadActionMenu = async () =>
  (await import('./action-menu/action-menu.component')).ActionMenuComponent;
const loadContact = async () =>
  (await import('./contact/contact-popup.component')).ContactPopupComponent;
const loadFileLibrary = async () =>
  (await import('../media/library/file-library.component')).FileLibraryComponent;
const loadSpinner = async () => (await import('./spinner.component')).SpinnerComponent;
const loadUpdateBanner = async () =>
  (await import('./update-banner.component')).UpdateBannerComponent;

/**
 * The root component, which exists as long as the page. It contains the current screen and the overlays that can appear
 * on every screen.
 */
@Component({
  selector: 'app-root',
  imports: [NgComponentOutlet, RouterOutlet],
  template: `
    <router-outlet />
    @for (overlay of overlays; track overlay) {
      <ng-container [ngComponentOutlet]="overlay()" />
    }
    @if (frame.modalSpinner()) {
      <div class="cover"><img src="assets/img/loading.svg" alt="" /></div>
    }
  `,
})
export class AppRootComponent {
  private readonly alert = inject(AlertService);
  private readonly router = inject(Router);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly storage = inject(LocalStorageService);
  private readonly updates = injectUpdates();
  private readonly analytics = injectAnalytics();
  protected readonly frame = inject(FrameService);
  private readonly config = inject(ConfigService);

  protected readonly overlays: Signal<Type<unknown> | null>[] = [
    loadWhen(() => this.frame.menu().length, loadActionMenu),
    loadWhen(toSignal(this.frame.showContact), loadContact),
    loadWhen(this.frame.showUploadAlert, loadFileLibrary),
    loadWhen(this.frame.showSpinner, loadSpinner),
    loadWhen(this.config.updateAvailable, loadUpdateBanner),
  ];
  /** Applies the stored interface size. The first screen waits for it, so that it doesn't grow visibly. */
  private readonly sized = this.store.get('bigMode', (big) =>
    document.documentElement.classList.toggle('bigMode', !!big),
  );
  private started = false;
  private openPath = '';
  /** Ends what belongs to the old screen, once a navigation has shown the new one. */
  private leaveScreen?: () => void;
  private readonly places = overRestart('places', placesNow);

  constructor() {
    const injector = inject(Injector);
    const appLife = inject(APP_LIFE);
    const platform = inject(PLATFORM);

    const build = inject(BuildInfoService);
    void firstScreenShown().then(() => build.loadInfo());
    restartAfterLongPause(appLife.onActive, this.storage);
    if (platform === 'ios') {
      const { onChange } = inject(KEYBOARD);
      void import('./focused-field').then((field) => field.keepFocusedFieldVisible(onChange));
    }
    appLife.onBackButton(() => {
      if (!document.querySelector(OVERLAYS)) history.back();
    });

    this.router.events.subscribe((event) => {
      if (event instanceof ResolveEnd) {
        const isSame = this.isSameScreen(event.urlAfterRedirects);
        this.leaveScreen = isSame ? undefined : this.frame.leaveScreen();
      } else if (event instanceof NavigationEnd) {
        this.beginScreen(event.urlAfterRedirects);
        this.remember(event.urlAfterRedirects);
        if (!this.started) afterNextRender(() => this.start(), { injector });
      } else if (event instanceof NavigationError && !this.started) {
        failStart(event.error);
      }
    });
    const translate = inject(TranslateService);
    inject(CoreService)
      .on('sessionEnded')
      .subscribe(() =>
        this.alert.warning({ text: translate.instant('x.sessionEnded'), timeout: 10_000 }),
      );
    if (platform !== 'web') this.returnToLastPage();
  }

  /**
   * Ignores a second tap after a new screen has opened, and closes the sheets of the old one, but not after a screen has
   * only replaced its own URL, as the schedule does for each day.
   */
  private beginScreen(url: string): void {
    const isSame = this.isSameScreen(url);
    this.openPath = pathOf(url);
    if (isSame) return;
    ignoreSecondTap();
    // what belongs to the old screen would lie above the one that a push message has opened
    this.frame.menu.set([]);
    this.frame.showContact.next(false);
    this.alert.destroyLoading();
    this.leaveScreen?.();
  }

  private isSameScreen(url: string): boolean {
    const { extras } = this.router.currentNavigation() ?? {};
    return pathOf(url) === this.openPath && !!extras?.replaceUrl;
  }

  private start(): void {
    this.started = true;
    if (this.places) returnTo(this.places);
    void this.sized.then(endStart);
    // not earlier: the phone must return to the old bundle if this one can't show its first screen
    this.updates()
      .then((updates) => updates?.init())
      .catch(console.error);
    this.analytics()
      .then((analytics) => analytics?.mixpanelInit())
      .catch(console.error);
    // they must be there without network as well
    void prefetch(() =>
      Promise.all([
        loadActionMenu(),
        loadContact(),
        loadFileLibrary(),
        loadSpinner(),
        loadUpdateBanner(),
      ]),
    );
  }

  /** Opens the stored last page instead of the first navigation. */
  private returnToLastPage(): void {
    const url = localStorage.getItem(LAST_PAGE_KEY);
    if (!url || !this.http.header('authorization')) return;
    localStorage.removeItem(LAST_PAGE_KEY);
    void this.router.navigateByUrl(url);
  }

  private remember(url: string): void {
    if (this.http.header('authorization')) this.storage.setUnprefixed(LAST_PAGE_KEY, url);
    if (this.started) void this.store.set('page', url);
  }
}

const pathOf = (url: string) => url.split('?')[0];
