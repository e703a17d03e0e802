/*
 * Puts together the providers with which the application starts: the initializer, the core module,
 * texts, HTTP, dialogs and the router. Angular waits for the promise of `appInitializer` before it
 * creates the root component, so on a phone nothing is shown until the store is open. Screens,
 * texts and dialogs are defined elsewhere and only plugged in here by their tokens.
 */
import { provideHttpClient, withInterceptors, withXhr } from '@angular/common/http';
import {
  ApplicationConfig,
  provideAppInitializer,
  provideBrowserGlobalErrorListeners,
} from '@angular/core';
import {
  provideRouter,
  withInMemoryScrolling,
  withPreloading,
  withRouterConfig,
} from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreModule } from '../core/core-config';
import { TEXTS } from '../core/language/texts.service';
import { appDialogs, MODAL_CONFIG } from '../core/modal/modal-config';
import { timeLimitInterceptor } from '../core/time-limit.interceptor';
import { unplacedAddressInterceptor } from '../signin/unplaced-address.interceptor';
import { authRefreshInterceptor } from '../signin/auth-refresh.interceptor';
import { appInitializer } from './app.initializer';
import { SHARED_RECORDS } from '../offline/merge/shared-record';
import { appTexts } from './i18n/app-texts';
import { appRoutes } from './routes/app.routes';
import { IdlePreloadingService } from './routes/idle-preloading.service';

/**
 * The order of the interceptors matters: a request passes them from first to last, and its answer
 * comes back from last to first. The time limit is innermost, so it applies to the request as the
 * other two pass it on.
 */
export const appConfig: ApplicationConfig = {
  providers: [
    provideBrowserGlobalErrorListeners(),
    provideAppInitializer(appInitializer),
    CoreModule.forRoot({
      store: { prefix: 'quorv_' },
      meta: {
        warnMissingGuard: false, // frames and redirects have no title of their own
        useTitleSuffix: true,
        defaults: { title: 'Quorvin', titleSuffix: ' | Quorvin' },
      },
    }),
    provideTranslateService({ fallbackLang: 'en' }),
    { provide: TEXTS, useValue: appTexts },
    provideHttpClient(
      // fetch doesn't report the progress of an upload, and decodes a long answer only after it has arrived completely
      withXhr(),
      withInterceptors([unplacedAddressInterceptor, authRefreshInterceptor, timeLimitInterceptor]),
    ),
    { provide: MODAL_CONFIG, useValue: { modals: appDialogs } },
    {
      provide: SHARED_RECORDS,
      // A function instead of the records themselves, so that their code is loaded only when it is
      // first called.
      useValue: async () => (await import('./shared-records')).sharedRecords,
    },
    provideRouter(
      appRoutes,
      withInMemoryScrolling({ scrollPositionRestoration: 'enabled' }),
      withPreloading(IdlePreloadingService),
      // if the user cancels a step back, the browser's history stays as it was
      withRouterConfig({ canceledNavigationResolution: 'computed' }),
    ),
  ],
};
