import { inject, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { DataStoreService } from '../../core/data-store.service';
import { PLATFORM } from '../../core/platform/platform';
import { TextsService } from '../../core/language/texts.service';
import { ConfigService } from '../../company/config.service';
import { LOCATION_CONSENT_KEY, ONBOARDING_KEY } from './store-keys';

/**
 * Finds what a new user sees before the sign-in form, in order. Each component calls its input `actionsCompleted` when
 * the user is done with it. What can't be loaded waits for the next visit, so that the user can sign in.
 */
export async function resolveWelcome(): Promise<Type<unknown>[]> {
  const { onboardingPassed } = inject(ConfigService);
  const store = inject(DataStoreService);
  const texts = inject(TextsService);
  const translate = inject(TranslateService);
  const isPhone = inject(PLATFORM) !== 'web';

  if ((await store.getJson(ONBOARDING_KEY)) === true) onboardingPassed.set(true);
  const needsOnboarding = !onboardingPassed();
  const needsConsent = isPhone && typeof (await store.getJson(LOCATION_CONSENT_KEY)) !== 'boolean';
  if (!needsOnboarding && !needsConsent) return [];
  try {
    const [onboarding, consent] = await Promise.all([
      needsOnboarding && import('./onboarding.component'),
      needsConsent && import('./location-permission.component'),
      texts.load(),
    ]);
    if (translate.instant('lg.continue') === 'lg.continue') return [];
    return [
      ...(onboarding ? [onboarding.OnboardingComponent] : []),
      ...(consent ? [consent.LocationPermissionComponent] : []),
    ];
  } catch (error) {
    console.error(error);
    return [];
  }
}
