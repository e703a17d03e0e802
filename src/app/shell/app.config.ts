import { provideHttpClient, withInterceptors } from '@angular/common/http';
import { ApplicationConfig, provideBrowserGlobalErrorListeners } from '@angular/core';
import { provideRouter } from '@angular/router';
import { provideTranslateService } from '@ngx-translate/core';
import { CoreModule } from '../core/core-config';
import { authRefreshInterceptor } from '../signin/auth-refresh.interceptor';
import { appRoutes } from './app.routes';

export const appConfig: ApplicationConfig = {
  providers: [
    provideBrowserGlobalErrorListeners(),
    CoreModule.forRoot({
      store: { prefix: 'quorv_' },
      meta: {
        useTitleSuffix: true,
        defaults: { title: 'Quorvin', titleSuffix: ' | Quorvin' },
      },
    }),
    provideHttpClient(withInterceptors([authRefreshInterceptor])),
    provideTranslateService({ fallbackLang: 'en' }),
    provideRouter(appRoutes),
  ],
};
