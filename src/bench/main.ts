/** The app as it is, and under /bench the pages on which its building blocks are tried. No release holds them. */
import { bootstrapApplication } from '@angular/platform-browser';
import { AppRootComponent } from '../app/shell/app-root.component';
import { appConfig } from '../app/shell/app.config';
import { userScreens } from '../app/shell/routes/app.routes';
import { failStart } from '../app/shell/start';

userScreens.push({
  path: 'bench',
  loadChildren: async () => (await import('./bench.routes')).benchRoutes,
});

bootstrapApplication(AppRootComponent, appConfig).catch(failStart);
