import { bootstrapApplication } from '@angular/platform-browser';
import { AppRootComponent } from './app/shell/app-root.component';
import { appConfig } from './app/shell/app.config';
import { failStart } from './app/shell/start';

bootstrapApplication(AppRootComponent, appConfig).catch(failStart);
