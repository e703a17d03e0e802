import { afterNextRender, Component, inject, Injector, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, NavigationError, Router, RouterOutlet } from '@angular/router';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { APP_LIFE } from '../core/platform/app-life';
import { KEYBOARD } from '../core/platform/keyboard';
import { PLATFORM } from '../core/platform/platform';
import { ConfigService } from '../signin/config.service';
import { LAST_PAGE_KEY } from '../signin/user.service';
import { UxService } from '../signin/ux.service';
import { BuildInfoService } from './build-info.service';
import { ContactPopupComponent } from './contact/contact-popup.component';
import { keepFocusedFieldVisible } from './focused-field';
import { whenIdle } from '../core/idle';
import { restartAfterLongPause } from './resume';
import { SpinnerComponent } from './spinner.component';
import { endStart, failStart } from './start';
import { UpdateBannerComponent } from './update-banner.component';

/** What closes itself on the phone's back button. */
const OVERLAYS = '.modal, .popmenu, .w-select-popup, .side._ok, .plus';

/** The one screen that lives as long as the page: the routed screen, and what may lie over every one of them. */
@Component({
  selector: 'app-root',
  imports: [ContactPopupComponent, RouterOutlet, SpinnerComponent, UpdateBannerComponent],
  template: `
    <router-outlet />
    @defer (when showContact(); prefetch when idle()) {
      <core-contact />
    }
    @defer (when config.showSpinner(); prefetch when idle()) {
      <spinner />
    }
    @if (config.modalSpinner()) {
      <div class="cover"><img src="assets/img/loading.svg" alt="" /></div>
    }
    @defer (when config.updateAvailable(); prefetch when idle()) {
      <app-update-banner />
    }
  `,
})
export class AppRootComponent {
  private readonly router = inject(Router);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  protected readonly config = inject(ConfigService);

  protected readonly showContact = toSignal(inject(UxService).showContact);
  protected readonly idle = signal(false);
  private started = false;

  constructor() {
    const injector = inject(Injector);
    const appLife = inject(APP_LIFE);
    const platform = inject(PLATFORM);

    void this.store.get('bigMode', (big) =>
      document.documentElement.classList.toggle('bigMode', !!big),
    );
    inject(BuildInfoService).loadInfo();
    restartAfterLongPause(appLife.onActive);
    if (platform === 'ios') keepFocusedFieldVisible(inject(KEYBOARD).onChange);
    appLife.onBackButton(() => {
      if (!document.querySelector(OVERLAYS)) history.back();
    });

    this.router.events.subscribe((event) => {
      if (event instanceof NavigationEnd) {
        this.remember(event.urlAfterRedirects);
        if (!this.started) afterNextRender(() => this.start(), { injector });
      } else if (event instanceof NavigationError && !this.started) {
        failStart(event.error);
      }
    });
    if (platform !== 'web') this.returnToLastPage();
  }

  private start(): void {
    this.started = true;
    void endStart();
    void whenIdle().then(() => this.idle.set(true));
  }

  /** Takes the place of the first navigation. */
  private returnToLastPage(): void {
    const url = localStorage.getItem(LAST_PAGE_KEY);
    if (!url || !this.http.header('authorization')) return;
    localStorage.removeItem(LAST_PAGE_KEY);
    void this.router.navigateByUrl(url);
  }

  private remember(url: string): void {
    if (this.http.header('authorization')) localStorage.setItem(LAST_PAGE_KEY, url);
    if (this.started) void this.store.set('page', url);
  }
}
