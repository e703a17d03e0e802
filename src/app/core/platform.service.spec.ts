/*
 * Runs the real `PlatformService` against fake phone abilities and checks what it leaves on the
 * page, in its signals and in localStorage. `start` keeps the listeners that the service registers
 * while it is built. The tests then set off events through `happen` or, for Android's shell, as
 * custom events on the window. They share one page and storage, which are reset before each test.
 */
import { TestBed } from '@angular/core/testing';
import { AlertService } from './alert/alert.service';
import { PlatformService } from './platform.service';
import { APP_LIFE } from './platform/app-life';
import { KEYBOARD } from './platform/keyboard';
import { PLATFORM, PlatformName } from './platform/platform';
import { SCREEN_ORIENTATION } from './platform/screen-orientation';

/** Starts the service on a platform, and returns what makes its events happen. */
function start(platform: PlatformName) {
  // Filled while the service is built; `keyboard` stays absent on the web, where the service
  // doesn't listen to it.
  const listeners: Record<string, (value?: unknown) => void> = {};
  const on = (name: string) => (listener: (value: never) => void) => {
    listeners[name] = listener as (value?: unknown) => void;
    return () => undefined;
  };
  const error = vi.fn();
  TestBed.configureTestingModule({
    providers: [
      { provide: PLATFORM, useValue: platform },
      {
        provide: APP_LIFE,
        useValue: {
          onActive: on('active'),
          onBackButton: on('back'),
          onRestoredResult: on('restored'),
        },
      },
      { provide: KEYBOARD, useValue: { onChange: on('keyboard') } },
      {
        provide: SCREEN_ORIENTATION,
        useValue: { type: () => 'portrait-primary', onChange: on('orientation') },
      },
      { provide: AlertService, useValue: { error } },
    ],
  });
  return { service: TestBed.inject(PlatformService), happen: listeners, error };
}

const shell = (name: string, detail: unknown) =>
  window.dispatchEvent(new CustomEvent(name, { detail }));

const property = async (name: string, element = document.documentElement) => {
  await Promise.resolve();
  return element.style.getPropertyValue(name);
};

describe('PlatformService', () => {
  beforeEach(() => {
    // The service starts from the stored insets and only lets them grow, so values left by one
    // test would raise those of the next.
    localStorage.clear();
    document.body.removeAttribute('class');
    document.body.removeAttribute('style');
    document.documentElement.removeAttribute('style');
  });

  it("keeps clear of Android's bars, by the largest insets it was ever told", async () => {
    const { service, happen } = start('android');
    expect(document.body.className).toBe('platform-native platform-android');
    expect(await property('--android-safe-area-top')).toBe('28px');
    shell('edgeToEdgeInsets', { top: 24, bottom: 48, left: 0, right: 0 });
    // The larger value wins on each side: top max(28, 24) stays 28, bottom max(0, 48) becomes 48.
    const insets = { top: 28, bottom: 48, left: 0, right: 0 };
    expect(service.appInsets()).toEqual(insets);
    expect(JSON.parse(localStorage.getItem('quorv_app_insets')!)).toEqual(insets);

    // The insets themselves don't change any more, so only the forced write on becoming active can
    // bring the property back.
    document.documentElement.removeAttribute('style');
    happen['active'](true);
    expect(await property('--android-safe-area-bottom')).toBe('48px');
  });

  it('tells the styles what the keyboard covers, also after the phone was turned', async () => {
    const { service, happen } = start('android');
    const covered = () => property('--qvn-keyboard-overflow-height', document.body);
    // With the keyboard still closed this gives 0px; opening it then gives innerHeight + 300 -
    // viewportHeight, which is 300.
    shell('keyboardHeightChange', { keyboardHeight: 300 });
    happen['keyboard'](true);
    expect([service.isKeyboardOpened(), await covered()]).toEqual([true, '300px']);
    happen['keyboard'](false);
    expect(await covered()).toBe('0px');

    const { innerHeight, innerWidth } = window;
    Object.assign(window, { innerHeight: innerWidth, innerWidth: innerHeight });
    // Leaving portrait swaps the height and width that the service remembers. If the window was
    // 768 high and 1024 wide, the height is now 1024, and 1024 + 300 - 1024 is 300; with the old
    // 768 it would be 556.
    happen['orientation']('landscape-primary');
    happen['keyboard'](true);
    expect(await covered()).toBe('300px');
    Object.assign(window, { innerHeight, innerWidth });
  });

  it('hands back what a plugin had been asked for, or says that it failed', () => {
    const { service, happen, error } = start('ios');
    const heard = vi.fn();
    service.restoredResult$.subscribe(heard);
    happen['restored']({ pluginId: 'Camera', success: true });
    // An error without a message gets the fallback text, and without success nothing reaches
    // `restoredResult$`.
    happen['restored']({ pluginId: 'Camera', success: false, error: {} });
    expect(heard).toHaveBeenCalledOnce();
    expect(error).toHaveBeenCalledExactlyOnceWith({
      text: 'An error occurred while restoring the app',
    });
  });

  it('leaves the page alone in a browser', async () => {
    const { happen } = start('web');
    happen['active'](true);
    shell('keyboardHeightChange', { keyboardHeight: 300 });
    // A top of 90 exceeds the starting 28, so it would show in the styles if the service listened.
    shell('edgeToEdgeInsets', { top: 90, bottom: 48, left: 0, right: 0 });
    await Promise.resolve();
    expect([document.body, document.documentElement].map((e) => e.getAttribute('style'))).toEqual([
      null,
      null,
    ]);
    expect(document.body.className).toBe('');
  });
});
