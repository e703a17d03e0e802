/*
 * Helpers for tests that need a signed-in user or a running app. `tokenOf()` makes a token from
 * default claims, `signedIn()` wraps one in the values a device would have stored, and
 * `startApp()` puts such values into `localStorage` before it creates the services. It returns the
 * controller with which the test answers requests. User 7 at `COMPANY` is the same in the claims
 * and the stored values, so the two fit together.
 */
import { provideHttpClient, withInterceptors } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';
import { of } from 'rxjs';
import type { TokenClaims, UserRow } from '../../../server/signin/records';
import { DataStoreService } from '../core/data-store.service';
import { TEXTS } from '../core/language/texts.service';
import { PROBE } from '../core/server-probe.service';
import { timeLimitInterceptor } from '../core/time-limit.interceptor';
import { appTexts } from '../shell/i18n/app-texts';
import { authRefreshInterceptor } from './auth-refresh.interceptor';

export const COMPANY = 'https://oak.example/app';

/**
 * The expiry is in seconds and lies decades ahead, so the token counts as valid. The name has
 * letters outside Latin-1, which shows whether UTF-8 is decoded properly.
 */
const claims: TokenClaims = {
  exp: 4_000_000_000,
  user_id: 7,
  chatusername: 'Zoë Łęcka',
  user_pic: '',
  firstname: 'Zoë',
  lastname: 'Łęcka',
  user_email: 'zoe@oak.example',
  emp_phone: '4165550100',
  color: '#336699',
  emp_check_work_time: 0,
  emp_start_time: '07:00:00',
  permissions: {
    CL: 2,
    GPS: 1,
    FWSS: 0,
    FWI: 0,
    TLCSTE: 0,
    RVCRO: 0,
    ATCPI: 1,
    ALCS: 1,
    isADPC: 1,
    CHNGESTS: 1,
    fwAdditionalWork: 0,
    SCPI: 1,
  },
  roles: { estimator: true, fieldworker: false },
};

/** Makes an access token as the company's server does: UTF-8 in URL-safe Base64, without padding. */
export function tokenOf(changes: Partial<TokenClaims> = {}): string {
  // The merge is shallow: passing `roles` or `permissions` replaces that whole object. Encoding to
  // bytes comes first because `btoa` throws on characters above 255, such as "Ł".
  const bytes = new TextEncoder().encode(JSON.stringify({ ...claims, ...changes }));
  const base64 = btoa(String.fromCharCode(...bytes));
  return `head.${base64.replace(/\+/g, '-').replace(/\//g, '_').replace(/=/g, '')}.signature`;
}

export function userRow(id: number, changes: Partial<UserRow> = {}): UserRow {
  return {
    id,
    firstname: `First${id}`,
    lastname: 'Last',
    full_name: `First${id} Last`,
    initials: 'FL',
    user_email: `${id}@oak.example`,
    emp_phone: '',
    picture: '',
    color: '#000000',
    emp_field_estimator: '0',
    emp_feild_worker: '0',
    emp_check_work_time: 0,
    emp_start_time: '07:00:00',
    inactive: false,
    ...changes,
  };
}

/** Starts the app's services with a fake server, and with what the device has stored. */
export function startApp(
  kept: Record<string, string> = {},
  providers: unknown[] = [],
): HttpTestingController {
  // Lets a test call this again to imitate a restart. `localStorage` isn't cleared here, so
  // earlier values remain beside `kept`.
  TestBed.resetTestingModule();
  for (const [key, value] of Object.entries(kept)) localStorage.setItem(key, value);
  // The caller's providers come last and so win over those above. The catch-all route lets any
  // address be opened without loading a screen.
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(withInterceptors([authRefreshInterceptor, timeLimitInterceptor])),
      provideHttpClientTesting(),
      { provide: PROBE, useValue: () => of(true) },
      provideTranslateService({ fallbackLang: 'en' }),
      { provide: TEXTS, useValue: appTexts },
      provideRouter([{ path: '**', children: [] }]),
      ...providers,
    ],
  });
  // Not awaited, so the store may still be opening when the test gets the controller.
  void TestBed.inject(DataStoreService).init();
  return TestBed.inject(HttpTestingController);
}

/** The stored values of a device on which a user is signed in. */
export function signedIn(token = tokenOf(), user: object = { id: 7, isEstimator: true }) {
  // The token stands in both the headers and its own key, and the two must agree. The user ID at
  // the end stays 7 even if another `user` is passed.
  return {
    http_url: COMPANY,
    http_headers: JSON.stringify({ authorization: token, version: '2' }),
    quorvin_authorization: token,
    quorvin_user: JSON.stringify(user),
    quorv_user_id: '7',
  };
}
