/*
 * Shows the form for requesting a company ID and posts what the user has typed. The form engine
 * and the validators share one object, `submition`, from which `submit()` builds the request body.
 * Success leads to the `/complete` page; a failed request, or a form whose field kinds can't be
 * loaded, ends in an alert through `fail()`. Labels, placeholders and fault texts are given as
 * translation keys, which `texts()` turns into field settings.
 */
import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { Component, DestroyRef, inject, ViewEncapsulation } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { LibAlertService } from '../../core/alert/lib-alert.service';
import { environment } from '../../core/environment';
import { PLATFORM } from '../../core/platform/platform';
import { isRecord } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { isEmail } from '../../core/value-checks';
import { FormComponent } from '../../formengine/form.component';
import type { FormFieldSetting } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { reactiveSetting } from '../../formengine/reactive';
import { LONGEST_WAIT } from '../auth-refresh.interceptor';

/**
 * Counted in characters, with the area code from `hasPhone()` but without the "+1" before it.
 */
const SHORTEST_PHONE = 9;

/** Form with which somebody without a company ID requests one from the product's makers. */
@Component({
  selector: 'app-request-id',
  imports: [FormComponent, IconComponent, RouterLink, TranslatePipe],
  template: `
    <main class="guest">
      <header>
        <p class="brand">
          <a class="ibtn" routerLink="/" [attr.aria-label]="'c.back' | translate">
            <app-icon name="chevron-left" [turn]="true" />
          </a>
          <img src="assets/img/logo-wide.svg" alt="Quorvin" />
        </p>
        <h1 class="head">{{ 'lg.fillInfoCompanyID' | translate }}</h1>
      </header>
      <div class="guest-sheet">
        <wnform [config]="formConfig" [submition]="submition" (wSubmit)="submit()" />
      </div>
    </main>
  `,
  styleUrls: ['../guest-page.css', './request-id.screen.css'],
  encapsulation: ViewEncapsulation.None,
})
export class RequestIdComponent {
  private readonly alert = inject(LibAlertService);
  private readonly client = inject(HttpClient);
  private readonly destroyRef = inject(DestroyRef);
  private readonly forms = inject(WFormService);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);

  /**
   * The template hands this very object to the form, while the validators and `submit()` read its
   * current values. Replacing it with a copy would separate what is checked and sent from what the
   * form was given.
   */
  protected readonly submition = {
    name: '',
    country_phone: { dial_code: '' },
    company_name: '',
    phone: '',
    email: '',
    message: '',
    utm_source: 'app',
    utm_medium: 'mobile',
    utm_campaign: 'form',
    utm_term: inject(PLATFORM),
  };

  /**
   * This and `hasEmail` must stay above `formConfig`: fields are initialized from top to bottom,
   * and the configuration reads both while it is built. A name of nothing but spaces counts as
   * empty.
   */
  private readonly hasName = () => !!this.submition.name.trim();
  private readonly hasEmail = () => isEmail(this.submition.email);

  protected readonly formConfig = this.forms.getForm('requestId', {
    class: 'guest-form',
    components: [
      {
        name: 'Text',
        key: 'name',
        required: true,
        valid: this.hasName,
        focused: true,
        fields: this.texts({
          Label: 'lg.contactName',
          Placeholder: 'lg.fullName',
          Fault: 'x.enterYourName',
        }),
      },
      {
        name: 'Text',
        key: 'company_name',
        fields: this.texts({ Label: 'lg.companyName', Placeholder: 'lg.yourCompanyName' }),
      },
      {
        class: 'form-row',
        components: [
          {
            name: 'Phone',
            key: 'phone',
            required: true,
            // Wrapped in an arrow function because `hasPhone` is a method; passed on its own, it
            // would lose `this`.
            valid: () => this.hasPhone(),
            fields: this.texts({
              Label: 's.phoneNumber',
              Placeholder: 'lg.internationalFormat',
              Fault: 'a.pleaseFillLeadPhoneField',
            }),
          },
          {
            name: 'Email',
            key: 'email',
            required: true,
            valid: this.hasEmail,
            fields: [
              { name: 'Placeholder', value: 'name@example.com' },
              { name: 'Autocomplete', value: 'email' },
              ...this.texts({ Label: 'c.email', Fault: 'a.fillLeadEmailField' }),
            ],
          },
        ],
      },
      {
        name: 'TextArea',
        key: 'message',
        fields: this.texts({
          Label: 'lg.messageOptional',
          Placeholder: 'lg.anyAdditionalComments',
        }),
      },
      {
        name: 'Button',
        key: 'sumbitButton',
        // Asks only that a phone number is there; its length is judged by the `valid` of the phone
        // field. The function is evaluated against the current `submition`, so its result follows
        // the input.
        disabled: () => !this.hasName() || !this.submition.phone || !this.hasEmail(),
        fields: this.texts({ Label: 'c.send' }),
      },
    ],
  });

  constructor() {
    // There may be no promise to wait for, hence the `?.`. A failed load has no message from the
    // server, so `fail()` falls back to its general text.
    this.forms.loadKinds(this.formConfig.components)?.catch(() => this.fail());
  }

  protected async submit(): Promise<void> {
    const { country_phone, phone, ...others } = this.submition;
    // The server gets one phone text instead of two parts: "+1416" and "5550100" become
    // "+14165550100". `country_phone` is taken out above, so it isn't sent itself.
    const body = { ...others, phone: country_phone.dial_code + phone };
    this.alert.destroy(); // what the last try has said
    try {
      await firstValueFrom(
        this.client.post(environment.site + '/pipedrive-app', body, { timeout: LONGEST_WAIT }),
      );
    } catch (failure) {
      // For an HTTP failure, `error` is the body of the answer. Its `message` is shown only if the
      // body is a record; otherwise the empty text makes `fail()` choose the general one.
      const { error } = failure as HttpErrorResponse;
      this.formConfig.clearSubmition();
      // what isn't a record comes from the browser, in words that aren't for users
      return this.fail(isRecord(error) ? error['message'] : '');
    }
    // The request goes on when the user leaves the page, so without this check a late answer would
    // pull them away from where they are now. `replaceUrl` keeps the sent form out of the history,
    // so that going back doesn't open it again.
    if (!this.destroyRef.destroyed) await this.router.navigate(['/complete'], { replaceUrl: true });
  }

  private fail(message?: unknown): void {
    // The message comes from outside and may be of any type. Whatever isn't a text, and the empty
    // text too, gives way to 'x.noServer'.
    const text = (typeof message === 'string' && message) || this.translate.instant('x.noServer');
    this.alert.error({ text });
  }

  /** Makes the settings of a field from the keys of their texts. */
  private texts(keys: Record<string, string>): FormFieldSetting[] {
    // Passes a function rather than a finished text, so that the lookup can be repeated; a plain
    // string would stay in the language in which the form was built.
    return Object.entries(keys).map(([name, key]) =>
      reactiveSetting(name, () => this.translate.instant(key)),
    );
  }

  /** Whether the phone number is long enough. An area code in the country's dial code counts as part of the number. */
  private hasPhone(): boolean {
    const { country_phone, phone } = this.submition;
    // Takes the digits after "+1": "+1416" gives "416", so "5550100" counts as 10 characters and
    // passes. Plain "+1" and codes such as "+44" give an empty text, and then the number has to
    // reach the minimum alone.
    const area = /^\+1(\d+)$/.exec(country_phone.dial_code)?.[1] ?? '';
    return (area + phone).length >= SHORTEST_PHONE;
  }
}
