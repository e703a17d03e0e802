/*
 * Checks which components `resolveWelcome` returns for a platform and the answers the device has
 * stored. `start()` fills `localStorage` and sets up the injector, so it has to run before
 * `welcome()`. The last test clicks through the real question and then resolves again in the same
 * injector, to show that the answer was stored.
 */
import { inputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { TEXTS } from '../../core/language/texts.service';
import { PLATFORM, PlatformName } from '../../core/platform/platform';
import { appTexts } from '../../shell/i18n/app-texts';
import { LocationPermissionComponent } from './location-permission.component';
import { OnboardingComponent } from './onboarding.component';
import { resolveWelcome } from './welcome.resolver';

const welcome = () => TestBed.runInInjectionContext(resolveWelcome);

function start(platform: PlatformName, hasPassed: boolean): void {
  localStorage.clear();
  // The store's key with its prefix. The text 'true' is read as JSON, so the resolver gets the
  // boolean it compares with.
  if (hasPassed) localStorage.setItem('quorvin_onboarding_passed', 'true');
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService({ fallbackLang: 'en' }),
      { provide: TEXTS, useValue: appTexts },
      { provide: PLATFORM, useValue: platform },
    ],
  });
}

it('a browser is never asked for its position', async () => {
  start('web', false);
  expect(await welcome()).toEqual([OnboardingComponent]);
});

it('a new phone is asked after the onboarding', async () => {
  start('ios', false);
  expect(await welcome()).toEqual([OnboardingComponent, LocationPermissionComponent]);
});

it.each([
  ['#loginLocationAccept', 'true'],
  ['#loginLocationDeny', 'false'],
])('the answer %s is kept, and the question does not come again', async (button, kept) => {
  start('android', true);
  // With the onboarding passed, the location question is the only entry, hence the first.
  const [question] = await welcome();
  const done = vi.fn();
  const fixture = TestBed.createComponent(question, {
    bindings: [inputBinding('actionsCompleted', () => done)],
  });
  await fixture.whenStable();
  fixture.nativeElement.querySelector(button).click();

  expect(done).toHaveBeenCalledOnce();
  expect(localStorage.getItem('quorvin_allow_getting_my_location')).toBe(kept);
  // 'false' ends the question as well, because the resolver looks for a stored boolean, not for
  // consent.
  expect(await welcome()).toEqual([]);
});
