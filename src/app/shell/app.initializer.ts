import { inject, Injector } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { CoreService } from '../core/core.service';
import { DataStoreService } from '../core/data-store.service';
import { injectLazy } from '../core/inject-lazy';
import { PLATFORM } from '../core/platform/platform';
import { TEXT_ZOOM } from '../core/platform/text-zoom';
import { ConfigService } from '../company/config.service';
import { UserService } from '../signin/user.service';
import { injectCrashReports, injectPush } from './optional-services';

/**
 * Runs before the root component is created. On a phone, the app waits until the store is open, and doesn't start
 * without it.
 */
export async function appInitializer(): Promise<void> {
  const isPhone = inject(PLATFORM) !== 'web';
  const injector = inject(Injector);
  const store = inject(DataStoreService);
  // With this mark, `inputmask` leaves the browser's `FormData` in place. It is loaded late, and a form that was made before it
  // would be sent as "{}".
  Object.assign(FormData, { Inputmask: true });
  // restores the company's configuration and the language once the store is open
  inject(ConfigService);

  startPush().catch(console.error);
  startCrashReports().catch(console.error);
  inject(TEXT_ZOOM).reset().catch(console.error);
  const opened = store.init();
  if (!isPhone) return;
  stopTrackerWithoutUser().catch(console.error);
  // sets the CSS values for the areas that the phone's bars and keyboard cover, before the first screen
  const marked = import('../core/platform.service').then(({ PlatformService }) =>
    injector.get(PlatformService),
  );
  await Promise.all([opened, marked]);
}

async function startPush(): Promise<void> {
  const push = injectPush();
  await (await push())?.initPushNotifications();
}

/**
 * Stops a position tracker that still runs from the app's last run although nobody is signed in. The layout for
 * signed-in users would take it over, but never opens then. `PositionReportingService` stops such a tracker as soon as
 * it is created.
 */
async function stopTrackerWithoutUser(): Promise<void> {
  const core = inject(CoreService);
  const users = inject(UserService);
  const createReporting = injectLazy(
    async () => (await import('../maps/position-reporting.service')).PositionReportingService,
  );
  await users.restored;
  if (users.isAuthorized()) await firstValueFrom(core.on('logout'));
  await createReporting();
}

async function startCrashReports(): Promise<void> {
  const crashReports = injectCrashReports();
  const config = inject(ConfigService);
  const users = inject(UserService);
  // a crash of the last run is reported with its user
  const [crashes] = await Promise.all([crashReports(), users.restored]);
  crashes?.initCrashLytics(() => {
    const { name, email, isEstimator: estimator, isFieldworker: fieldworker } = users.user();
    return { companyUrl: config.url(), name, email, roles: { estimator, fieldworker } };
  });
}
