/*
 * Turns the typed company into a server address, posts the credentials to that address and hands
 * the returned token to the session. `wSubmit` leads through these steps, and also runs the first
 * one alone when the company field loses focus or comes filled from storage. The typed values are
 * read from `submition`, which the check, the request and the clean-up share. A refusal prepares
 * the next try: status 419 brings up the passcode field, 422 the captcha, and others end in a
 * message. Since the user can type or leave during a request, the steps look again at the state
 * after waiting.
 */
import { NgComponentOutlet } from '@angular/common';
import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import {
  Component,
  computed,
  DestroyRef,
  inject,
  signal,
  Type,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { ActivatedRoute, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { environment } from '../../core/environment';
import type { Reply } from '../../core/http.service';
import { isRecord } from '../../core/records';
import { reloadIfReachable } from '../../core/reload';
import { IconComponent } from '../../core/ui/icon.component';
import { FormComponent } from '../../formengine/form.component';
import type { FormComponentSpec, FormFieldSetting, Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { reactiveSetting } from '../../formengine/reactive';
import { BuildInfoService } from '../../shell/build-info.service';
import { LONGEST_WAIT } from '../auth-refresh.interceptor';
import { ConfigService } from '../../company/config.service';
import { SessionService } from '../session.service';
import { FrameService } from '../../core/frame.service';
import type { CaptchaComponent } from './captcha.component';
import { ClearCacheService } from './clear-cache.service';
import { companyAddress } from './company-address';
import { CompanyCheckService } from './company-check.service';
import { LanguageSwitchComponent } from './language-switch.component';

/**
 * Fewest characters that a passcode must have before the form takes it; longer ones pass too.
 */
const PASSCODE_LENGTH = 6;

/** The first screen: finds the company's server, then signs the user in. */
@Component({
  selector: 'app-sign-in',
  imports: [
    FormComponent,
    IconComponent,
    LanguageSwitchComponent,
    NgComponentOutlet,
    RouterLink,
    TranslatePipe,
  ],
  providers: [CompanyCheckService],
  templateUrl: './sign-in.screen.html',
  styleUrls: ['../sign-page.css', './sign-in.screen.css'],
  encapsulation: ViewEncapsulation.None,
})
export class SignInComponent {
  private readonly alert = inject(AlertService);
  private readonly build = inject(BuildInfoService);
  private readonly cache = inject(ClearCacheService);
  private readonly client = inject(HttpClient);
  private readonly companies = inject(CompanyCheckService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly session = inject(SessionService);
  private readonly translate = inject(TranslateService);
  private readonly frame = inject(FrameService);

  /**
   * Whether the passcode is asked for. Status 419 sets it, and a change of company or username
   * resets it.
   */
  private readonly _needMFA = signal(false);
  /** Key that the server sent with the passcode, and that is sent back with it. */
  private ukey = '';
  /** The captcha component, once the server wants to know whether a person is signing in. */
  protected readonly captchaKind = signal<Type<CaptchaComponent> | null>(null);
  /**
   * The captcha's answer for the next sign-in; empty and null are both left out of the request. A
   * 419 keeps it, other refusals clear it.
   */
  private _recaptchaToken: string | null = '';
  /**
   * Reading this throws when the template has no such outlet, so the outlet must be rendered even
   * while `captchaKind` is null.
   */
  private readonly captchaOutlet =
    viewChild.required<NgComponentOutlet<CaptchaComponent>>(NgComponentOutlet);

  protected readonly isOnline = this.config.online;
  protected readonly version = environment.web_version;
  /**
   * Keeps the text before the first blank.
   */
  protected readonly buildDate = computed(() => this.build.buildInfo().buildDate.split(' ')[0]);

  /** The onboarding components that a new user still has to complete before the form is shown. */
  protected readonly welcome = signal<Type<unknown>[]>(
    inject(ActivatedRoute).snapshot.data['welcome'],
  );
  /**
   * Each component gets a function that drops it from the list: of [A, B], A's call leaves [B],
   * and B's call leaves none. The rest is captured beforehand, so calling the same function twice
   * doesn't skip a component.
   */
  protected readonly welcomeInputs = computed(() => {
    const [, ...rest] = this.welcome();
    return { actionsCompleted: () => this.welcome.set(rest) };
  });

  /**
   * The form's values by field key. The object is shared, so change its fields in place.
   */
  protected readonly submition: Submission = {};
  /**
   * Hides the passcode field when the user changes their input: the passcode belongs to one user, and the next one may
   * need none.
   */
  private readonly onChange: FormFieldSetting = {
    name: 'onChange',
    // While no passcode is asked for, typing has nothing to reset. Otherwise the passcode and its
    // key go together, as the key is of no use without the passcode it came with.
    value: () => {
      if (!this._needMFA()) return;
      this._needMFA.set(false);
      this.submition['mfa_key'] = this.ukey = '';
    },
  };
  /** The field for the company ID. Its class shows the result of the check: "connected", "unknown", or none yet. */
  private readonly company: FormComponentSpec = {
    name: 'Text',
    key: 'company',
    required: true,
    // A refused ID stays invalid even when it is typed again, until another check connects or
    // another ID is refused in its place.
    valid: () =>
      !!this.typed('company') && this.typed('company') !== this.companies._errCompanyId(),
    // Takes the mark away while the text may change; leaving the field checks again and sets it
    // anew. For a company that has already passed, this costs no request.
    onFocus: () => (this.company.class = ''),
    onBlur: () => {
      // A submission checks the company itself, so leaving the field needn't start a second check.
      if (!this.formConfig.isSubmitted) void this.wSubmit(false);
    },
    fields: [
      reactiveSetting(
        'InnerClass',
        () => '_company ' + (companyMarks[this.company.class ?? '']?.class ?? ''),
      ),
      reactiveSetting('EndIcon', () => companyMarks[this.company.class ?? '']?.icon),
      this.onChange,
      { name: 'Icon', value: 'building' },
      { name: 'Autocomplete', value: 'organization' },
      this.placeholder('lg.companyID'),
    ],
  };
  /**
   * The form stores its values, so that company and username can be there at the next visit. The
   * password and the passcode are excluded by their own `store: false`.
   */
  protected readonly formConfig = inject(WFormService).getForm('formCompany', {
    class: 'sign-form',
    store: true,
    components: [
      {
        class: 'stack',
        components: [
          this.company,
          {
            name: 'Text',
            key: 'username',
            required: true,
            fields: [
              this.onChange,
              { name: 'Icon', value: 'user' },
              { name: 'Autocomplete', value: 'username' },
              this.placeholder('lg.username'),
            ],
          },
          {
            name: 'Password',
            key: 'password',
            required: true,
            store: false,
            fields: [
              { name: 'Icon', value: 'key' },
              { name: 'Autocomplete', value: 'current-password' },
              this.placeholder('lg.password'),
            ],
          },
          {
            name: 'Text',
            key: 'mfa_key',
            required: true,
            // Counts without outer blanks: "12345 " has five characters and isn't enough.
            valid: () => this.typed('mfa_key').length >= PASSCODE_LENGTH,
            store: false,
            hidden: () => !this._needMFA(),
            focused: true,
            fields: [
              { name: 'Icon', value: 'lock' },
              { name: 'Autocomplete', value: 'one-time-code' },
              this.placeholder('lg.verificationPasscode'),
            ],
          },
        ],
      },
      {
        name: 'Button',
        key: 'companyButton',
        // `valid` may be missing, and the button is disabled then too, since `!undefined` is true.
        disabled: () => !this.formConfig.valid?.(),
        fields: [reactiveSetting('Label', () => this.translate.instant('lg.signIn'))],
      },
    ],
  });

  constructor() {
    // Covers leaving the screen without a sign-in, when nothing else would empty the password.
    this.destroyRef.onDestroy(() => this.forgetSecrets());
  }

  /** Called when the form is shown and has its stored values. */
  protected actionsCompleted(): void {
    // a user who has begun to type keeps the focus
    if (document.activeElement === document.body) this.company.focus?.();
    // Checks a company that was filled in from storage, so that its mark shows without any typing.
    if (this.typed('company')) void this.wSubmit(false);
  }

  /** Checks the company, and then signs the user in if `signIn` is true. */
  protected async wSubmit(signIn = true): Promise<void> {
    // Runs before each sign-in, even if the field was checked on leaving it. A company that has
    // passed is answered from `CompanyCheckService` without a request.
    const address = await this.checkCompany();
    if (!signIn) return;
    // A submission that fails has to be cleared on both paths: `_submitLogin` does so itself, and
    // without an address it is done here.
    if (address) await this._submitLogin(address);
    else this.formConfig.clearSubmition();
  }

  /**
   * An arrow function, so that `this` stays right when it is passed on as a plain function. An
   * empty answer resets the captcha, so that it can be solved again.
   */
  protected readonly resolved = (answer: string | null): void => {
    this._recaptchaToken = answer;
    if (!answer) this.captcha?.reset();
  };

  protected async forgotPassword(): Promise<void> {
    // The request goes to the company's own server, so the company has to be typed and checked
    // before the username matters.
    const company = this.typed('company');
    const address = company && (await this.checkCompany());
    if (company && !address) return; // it has said why
    const username = this.typed('username');
    if (!company) this.say('warning', 'a.selectCompanyFirst', 'reset');
    else if (!username) this.say('warning', 'a.fillYourUsernameFirst', 'reset');
    else {
      // Both outcomes end in a message. If the error carries no text, as when nobody answers,
      // `say` falls back to its general one.
      await this.post(`${address}/reset-request`, { username }).then(
        ({ message }) => this.say('info', message, 'reset'),
        ({ error }) => this.say('error', error?.error, 'reset'),
      );
    }
  }

  protected clearCache(): void {
    // `finally` reloads whether the clearing succeeds or not.
    this.cache.ask(() => void this.cache.clear().finally(reloadIfReachable));
  }

  protected showSupport(): void {
    this.frame.openContact({ name: 'support', value: '' });
  }

  protected showBuildInfo(): void {
    void this.build.showBuildInfo();
  }

  private get captcha(): CaptchaComponent | null {
    // Null until `captchaKind` is set and the outlet has created the component, so callers must
    // allow for that.
    return this.captchaOutlet().componentInstance;
  }

  /** Returns the address of the typed company's server; empty when the check fails. */
  private async checkCompany(): Promise<string> {
    // Has to come before the check: without network the request would fail with status 0, which
    // counts as "unknown", and the user would read that the company isn't recognised.
    if (!this.config.isOnline()) {
      this.say('warning', 'a.somethingWrongNoInternet', 'sign_offline');
      return '';
    }
    const company = this.typed('company');
    // Writes the trimmed text back, because the sign-in sends `submition` as a whole: " oak "
    // becomes "oak".
    if (company !== this.submition['company']) this.submition['company'] = company;
    if (!company) return '';
    const status = await this.companies.check(company);
    // Another ID may have been typed during the wait. The result belongs to the former one then,
    // and must neither mark the field nor lead to an address.
    if (this.typed('company') !== company) return '';
    // The status serves as a key of `companyMarks`; "failed" and the empty one have no entry
    // there, so the field shows no mark.
    this.company.class = status;
    if (status === 'unknown') this.say('warning', 'a.recogniseCompany');
    if (status === 'failed') this.say('error');
    // Built from the same ID and settings as in the check, so the credentials go to the server
    // that has answered it. An empty status gives no address and no message.
    return status === 'connected' ? companyAddress(company, environment) : '';
  }

  /** Sends a request without `HttpService`, which has no address before a sign-in. */
  private post<T>(url: string, body: object): Promise<Reply<T>> {
    const headers = { version: this.core.version };
    // Rejects for error statuses, a lost connection and a wait beyond `LONGEST_WAIT`; callers have
    // to handle that.
    return firstValueFrom(
      this.client.post<Reply<T>>(url, body, { headers, timeout: LONGEST_WAIT }),
    );
  }

  private async _submitLogin(address: string): Promise<void> {
    // The fields after the spread replace the raw ones. Those that are `undefined` drop out of the
    // JSON, so a first try sends neither `mfa_key` nor `ukey`. The password goes out as typed,
    // with its blanks.
    const body = {
      ...this.submition,
      // a phone's keyboard adds a blank to what it completes
      username: this.typed('username'),
      mfa_key: this.typed('mfa_key') || undefined,
      ukey: this.ukey || undefined,
      'g-recaptcha-response': this._recaptchaToken || undefined,
    };
    try {
      const { data } = await this.post<{ Token?: string }>(`${address}/auth`, body);
      // Whoever has left the screen during the request must not be signed in by its late answer.
      if (this.destroyRef.destroyed) return;
      if (data?.Token && (await this.session.start(data.Token, address)))
        return this.forgetSecrets();
      // Reached when the reply has no token and also when the session doesn't start with it.
      this.say('error');
    } catch (error) {
      if (this.destroyRef.destroyed) return;
      this.refuse(error as HttpErrorResponse);
    }
    // Reached only after a failed try, as a successful one has returned; it lets the user submit
    // again.
    this.formConfig.clearSubmition();
  }

  private refuse({ status, error }: HttpErrorResponse): void {
    if (status === 419) {
      // Each 419 brings the key for the next passcode, so the former one is replaced even when the
      // field is already shown.
      this.ukey = error?.data?.ukey ?? '';
      // The first 419 only asks for the passcode. One that comes while the field is shown means
      // that the passcode sent wasn't accepted.
      if (this._needMFA()) return this.say('error', 'a.invalidPasscode');
      this._needMFA.set(true);
      return this.say('info', 'a.verificationPasscode');
    }
    this._recaptchaToken = null; // an answer counts once
    if (status === 422) return void this.askCaptcha();
    // The answer has just been dropped, so a captcha on the screen must be solved anew.
    this.captcha?.reset();
    // what isn't a record comes from the browser: nobody has answered, or something else than the server
    const message = isRecord(error) ? (error as Partial<Reply>).message : '';
    // Only this exact text has a translation of its own. Other texts are shown as sent, and a
    // missing one becomes the general message.
    this.say('error', message === 'Incorrect Credentials' ? 'a.incorrectCredentials' : message);
  }

  private async askCaptcha(): Promise<void> {
    try {
      // The first time, the component is loaded on demand and created by the outlet; later the
      // existing one is asked again. The import can fail without network, which ends in the
      // general error.
      if (this.captcha) await this.captcha.ask();
      else this.captchaKind.set((await import('./captcha.component')).CaptchaComponent);
      this.say('warning', 'x.showPerson');
    } catch {
      this.say('error');
    }
  }

  /** Shows one message at a time, by its key or as the server's text. */
  private say(type: 'info' | 'warning' | 'error', text?: string, unique = 'sign'): void {
    // `instant` returns a key that it doesn't know unchanged, which is how a server's text passes
    // through.
    this.alert[type]({ text: this.translate.instant(text || 'a.somethingWrong'), unique });
  }

  private forgetSecrets(): void {
    // Company and username stay.
    this.submition['password'] = '';
    this.submition['mfa_key'] = '';
  }

  private typed(key: string): string {
    // A missing value becomes "", so callers can test and measure the result without a null check.
    return String(this.submition[key] ?? '').trim();
  }

  private placeholder(key: string): FormFieldSetting {
    return reactiveSetting('Placeholder', () => this.translate.instant(key));
  }
}

/** Class and icon of the company field for each result of the check. */
const companyMarks: Record<string, { class: string; icon: string } | undefined> = {
  connected: { class: '_ok', icon: 'check-circle' },
  unknown: { class: '_error', icon: 'alert-circle' },
};
