/*
 * Runs the settings screen on signals that the constructor fills and that event handlers change.
 * The open guide is kept in the `view` query parameter, so handlers navigate instead of setting a
 * field, and an empty value means the list. Switches change at once and are rolled back if storing
 * them fails. Effects carry the state outwards: to a class on the root element, to keyboard focus
 * and to the calendar service. Clearing the cache is a longer sequence that signs the user out
 * first and ends in a restart of the app.
 */
import {
  afterRenderEffect,
  ApplicationRef,
  Component,
  computed,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { firstValueFrom, map, timer } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { environment } from '../../core/environment';
import { PLATFORM } from '../../core/platform/platform';
import { reloadIfReachable } from '../../core/reload';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { ChatDraftsService } from '../../messaging/chat-drafts.service';
import { ConfigService } from '../../company/config.service';
import { LanguageListComponent } from '../../signin/language-list.component';
import { ClearCacheService } from '../../signin/sign-in/clear-cache.service';
import { UserService } from '../../signin/user.service';
import { BuildInfoService } from '../build-info.service';
import { TimezonePipe } from '../../company/format/timezone.pipe';
import type { Language } from '../../core/language/language';
import { TextsService } from '../../core/language/texts.service';
import { GoogleOAuth2Service } from './google-oauth2.service';
import { GuideComponent } from './guide.component';
import { guidesFor } from './guides';

/** Keys of the settings that are stored as "on" or empty. */
type Switch = 'bigMode' | 'showTrackerOnDashboard';

/** Milliseconds that the sign-out has to reach the server before the app restarts. */
const SIGN_OUT_TIME = 3000;

/** Shows information about the app, guides, and the user's settings on this device. */
@Component({
  selector: 'app-settings',
  imports: [GuideComponent, IconComponent, LanguageListComponent, TimezonePipe, TranslatePipe],
  templateUrl: './settings.screen.html',
  styleUrl: './settings.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class SettingsComponent {
  private readonly alert = inject(AlertService);
  private readonly app = inject(ApplicationRef);
  private readonly cache = inject(ClearCacheService);
  private readonly core = inject(CoreService);
  private readonly messages = inject(ChatDraftsService);
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);
  private readonly texts = inject(TextsService);
  private readonly translate = inject(TranslateService);
  protected readonly build = inject(BuildInfoService);
  protected readonly calendar = inject(GoogleOAuth2Service);
  protected readonly config = inject(ConfigService);
  protected readonly users = inject(UserService);

  protected readonly guides = guidesFor(inject(PLATFORM));
  /** Name of the open guide. It is part of the URL, so that going back always leads to the list. */
  protected readonly viewTab = toSignal(
    inject(ActivatedRoute).queryParamMap.pipe(map((query) => query.get('view') ?? '')),
    { requireSync: true },
  );
  /**
   * The element that opened the guide. It gets the focus back when the list returns, and is
   * undefined until a guide has been opened from the list.
   */
  private opener?: HTMLElement;

  /**
   * Starts from the class on the root element, because the effect in the constructor writes this
   * value back to it. Starting empty would switch a big mode that is already active off.
   */
  protected readonly bigMode = signal(
    document.documentElement.classList.contains('bigMode') ? 'on' : '',
  );
  protected readonly showTrackerOnDashboard = signal('');
  protected readonly hasCalendar = computed(
    () => this.users.isAuthorized() && this.users.role() !== 'fieldworker',
  );

  /**
   * `split(' ', 2)` keeps the first two words of the build date: web version "1.2" and build date
   * "a b c" give "1.2 a b".
   */
  protected readonly version = computed(() =>
    [environment.web_version, ...this.build.buildInfo().buildDate.split(' ', 2)].join(' '),
  );
  protected readonly pages = [
    { label: 'st.privacyPolicy', icon: 'shield', url: environment.privacyPolicy },
    { label: 'st.termsConditions', icon: 'file', url: environment.terms },
  ];
  /**
   * The language that was asked for last; `chooseLanguage` compares with it after waiting.
   */
  private wantedLanguage?: Language;

  constructor() {
    const { pageTitle } = inject(FrameService);
    // `stream` emits again when the language changes, so the page title follows a choice made on
    // this very screen.
    this.translate
      .stream('st.appSettings')
      .pipe(takeUntilDestroyed())
      .subscribe((title) => pageTitle.set(title));

    // a guide that is reached from elsewhere has no list behind it to go back to
    if (this.viewTab() && !history.state?.fromList) {
      // Navigating without query parameters drops `view`, which shows the list, and `replaceUrl`
      // puts it in place of the guide's history entry.
      void this.router.navigate([], { replaceUrl: true });
    }
    // Waits for the render because the list has to be in the page again before its element can
    // take the focus. Nothing happens while a guide is open.
    afterRenderEffect(() => this.viewTab() || this.opener?.focus());

    void this.store.get('showTrackerOnDashboard', (kept) =>
      this.showTrackerOnDashboard.set(kept ? 'on' : ''),
    );
    effect(() => document.documentElement.classList.toggle('bigMode', !!this.bigMode()));
    void this.texts.loadAll();

    // Runs again when the user's right to a calendar or the network state changes. The function
    // that `addGoogleAuthListener` returns is run before the next pass and on destroy, so
    // listeners don't pile up.
    effect((onCleanup) => {
      if (!this.hasCalendar()) return;
      this.config.online(); // again when the network comes or goes
      // Signals read during the refresh would otherwise become dependencies, and the effect could
      // restart itself.
      untracked(() => void this.calendar.refreshGoogleSynchronization());
      onCleanup(this.calendar.addGoogleAuthListener());
    });
  }

  /**
   * `fromList` in the history state tells the constructor that the list lies behind this guide, so
   * it lets the guide stay open.
   */
  protected show(view: string, { currentTarget }: Event): void {
    this.opener = currentTarget as HTMLElement;
    void this.router.navigate([], { queryParams: { view }, state: { fromList: true } });
  }

  /**
   * Flips the signal before the storage answers, so the screen reacts at once. From "on", for
   * example, the signal becomes empty; if storing fails, it returns to "on", the box is ticked
   * again and an error is shown.
   */
  protected async toggleSignalProp(name: Switch, box: HTMLInputElement): Promise<void> {
    const before = this[name]();
    const value = before ? '' : 'on';
    this[name].set(value);
    // Switching off stores an empty value for `bigMode`, but removes the entry of the other
    // switch.
    const kept =
      value || name === 'bigMode' ? this.store.set(name, value) : this.store.remove(name);
    if (await kept) return;
    this[name].set(before);
    box.checked = !!before; // the binding may not have noticed a change
    this.tell('a.somethingWrong');
  }

  /**
   * Checks that the language's texts can be shown before switching to it. If A and then B are
   * chosen while A is still being checked, the answer for A is dropped, even if it comes last.
   */
  protected async chooseLanguage(language: Language): Promise<void> {
    this.wantedLanguage = language;
    const isThere = await this.texts.canShow(language);
    if (language !== this.wantedLanguage) return; // chosen again meanwhile
    if (isThere) return this.config.set(language);
    this.tell('a.somethingWrongNoInternet');
  }

  protected changeGoogleOAuth(tap: Event): void {
    tap.preventDefault(); // the switch moves when the server says so
    void this.calendar.changeGoogleOAuth();
  }

  protected clearCache(): void {
    this.cache.ask(() => void this.signOutAndClear());
  }

  /**
   * Signs out, clears the cache and restarts, in this order. If clearing fails, the user gets an
   * error and stays signed out without a restart.
   */
  private async signOutAndClear(): Promise<void> {
    // Subscribes before `logout` is emitted; a completion that is announced during the emit would
    // be missed otherwise.
    const signedOut = firstValueFrom(this.core.on('logout_complete'));
    this.messages.discard();
    this.core.emit('logout');
    await signedOut;
    try {
      await this.cache.clear();
    } catch (error) {
      console.error(error);
      return this.tell('a.somethingWrong');
    }
    // Gives requests that are still under way time to finish, since a restart would cut them off.
    // The timer limits this to `SIGN_OUT_TIME`.
    await Promise.race([this.app.whenStable(), firstValueFrom(timer(SIGN_OUT_TIME))]);
    await reloadIfReachable();
  }

  private tell(key: string): void {
    this.alert.error(this.translate.instant(key));
  }
}
