import { provideHttpClient, withInterceptors } from '@angular/common/http';
import {
  ApplicationConfig,
  provideAppInitializer,
  provideBrowserGlobalErrorListeners,
} from '@angular/core';
import { provideRouter, withInMemoryScrolling, withPreloading } from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreModule } from '../core/core-config';
import { MODAL_CONFIG, ModalConfig } from '../core/modal/modal-config';
import { authRefreshInterceptor } from '../signin/auth-refresh.interceptor';
import { appInitializer } from './app.initializer';
import { appRoutes } from './app.routes';
import { IdlePreloadingService } from './idle-preloading.service';

/** Dialogs by the keys that open them; each is loaded on first use. */
const modals: ModalConfig['modals'] = {
  calendar: async () =>
    (await import('../formengine/controls/date/calendar.dialog')).DatePickerCalendarComponent,
  changeEstimator: async () =>
    (await import('../formengine/controls/estimator/change-estimator.dialog'))
      .ChangeEstimatorModalComponent,
  changeJobStatus: async () =>
    (await import('../fieldwork/job-items/change-job-status.dialog')).ChangeJobStatusComponent,
  gallery: async () => (await import('../media/gallery/gallery.dialog')).GalleryComponent,
  lastEmail: async () =>
    (await import('../messaging/last-email/last-email.dialog')).LastEmailModalComponent,
  listFilters: async () =>
    (await import('../formengine/filters/list-filters.dialog')).ListFiltersModalComponent,
  servicesSelect: async () =>
    (await import('../formengine/controls/catalogue/services-select.dialog'))
      .ServicesSelectComponent,
  tagsSelect: async () =>
    (await import('../formengine/controls/tags/tags.dialog')).TagsSelectModalComponent,
  waitingWork: async () =>
    (await import('../offline/waiting/waiting-work.dialog')).WaitingWorkModalComponent,
  wform: async () => (await import('../formengine/wform/wform.dialog')).WFormModalComponent,
};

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
    provideHttpClient(withInterceptors([authRefreshInterceptor])),
    { provide: MODAL_CONFIG, useValue: { modals } },
    provideRouter(
      appRoutes,
      withInMemoryScrolling({ scrollPositionRestoration: 'enabled' }),
      withPreloading(IdlePreloadingService),
    ),
  ],
};
