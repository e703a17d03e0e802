import { DestroyRef, inject, Service, signal } from '@angular/core';
import { BehaviorSubject, combineLatest, Subject } from 'rxjs';
import { AlertService } from './alert/alert.service';
import { CssProperty, setCssProperties } from './css';
import { LocalStorageService } from './local-storage.service';
import { APP_LIFE, RestoredResult } from './platform/app-life';
import { DEVICE, DeviceInfo } from './platform/device';
import { KEYBOARD } from './platform/keyboard';
import { PLATFORM } from './platform/platform';
import { SCREEN_ORIENTATION } from './platform/screen-orientation';

/** Pixels at each side of the screen that the phone's bars cover. */
export interface Insets {
  top: number;
  bottom: number;
  left: number;
  right: number;
}

/**
 * What screens need to know about the phone. Marks the page with the platform, and tells the styles how much the
 * keyboard and the phone's bars cover.
 */
@Service()
export class PlatformService {
  private readonly storage = inject(LocalStorageService);
  private readonly alerts = inject(AlertService);
  private readonly appLife = inject(APP_LIFE);
  private readonly device = inject(DEVICE);
  private readonly keyboard = inject(KEYBOARD);
  private readonly orientation = inject(SCREEN_ORIENTATION);

  readonly platform = inject(PLATFORM);
  readonly isAndroid = this.platform === 'android';
  readonly isWeb = this.platform === 'web';
  readonly isNative = !this.isWeb;

  readonly screenOrientation = signal(this.orientation.type());
  readonly backBtn$ = new Subject<void>();
  readonly isKeyboardOpened = signal(false);
  readonly isKeyboardOpened$ = new BehaviorSubject(false);
  readonly deviceInfo = signal<DeviceInfo | undefined>(undefined);
  /** Whether the app is in the foreground; a browser may open it in a background tab. */
  readonly isAppActive$ = new BehaviorSubject(
    this.isNative || document.visibilityState !== 'hidden',
  );
  readonly appInsets = signal(
    this.storage.get<Insets>('app_insets') ?? { top: 28, bottom: 0, left: 0, right: 0 },
  );
  /** Heights of the keyboard in pixels, as Android reports them. */
  readonly layoutChange$ = new Subject<{ keyboardHeight: number }>();
  /** Height of the page in pixels without a keyboard. */
  viewportHeight = window.innerHeight;
  private viewportWidth = window.innerWidth;

  constructor() {
    this.init();
  }

  private init(): void {
    const { appLife } = this;
    const ends = [
      this.orientation.onChange((type) => this.turned(type)),
      appLife.onBackButton(() => this.backBtn$.next()),
      appLife.onRestoredResult((result) => this.restored(result)),
      appLife.onActive((isActive) => {
        this.isAppActive$.next(isActive);
        if (isActive && this.isAndroid) this.applyInsets();
      }),
    ];
    if (this.isNative) {
      document.body.classList.add('platform-native', `platform-${this.platform}`);
      ends.push(this.keyboard.onChange((isOpened) => this.onKeyboardStateChange(isOpened)));
    }
    if (this.isAndroid) {
      this.applyInsets();
      ends.push(...this.followShell());
    }
    inject(DestroyRef).onDestroy(() => ends.forEach((end) => end()));
    void this.device.info().then((info) => this.deviceInfo.set(info));
  }

  onKeyboardStateChange(isOpened: boolean): void {
    this.isKeyboardOpened.set(isOpened);
    this.isKeyboardOpened$.next(isOpened);
  }

  /** Takes over the phone's insets. They only grow: a smaller report changes nothing. */
  handleInsetsChange(page: Document, insets: Insets, force = false): void {
    const now = this.appInsets();
    const merged = {
      top: Math.max(now.top, insets.top),
      bottom: Math.max(now.bottom, insets.bottom),
      left: Math.max(now.left, insets.left),
      right: Math.max(now.right, insets.right),
    };
    const sides = Object.keys(merged) as (keyof Insets)[];
    if (!force && sides.every((side) => merged[side] === now[side])) return;
    setCssProperties({
      element: page.documentElement,
      properties: sides.map((side): CssProperty => [
        `--android-safe-area-${side}`,
        `${merged[side]}px`,
      ]),
    });
    this.appInsets.set(merged);
    this.storage.set('app_insets', merged);
  }

  private turned(type: string): void {
    const isUpright = (name: string) => name.startsWith('portrait');
    if (isUpright(type) !== isUpright(this.screenOrientation())) {
      [this.viewportHeight, this.viewportWidth] = [this.viewportWidth, this.viewportHeight];
    }
    this.screenOrientation.set(type);
    this.screenOrientation$.next(type);
  }

  private applyInsets(): void {
    this.handleInsetsChange(document, this.appInsets(), true);
  }

  private restored(result: RestoredResult): void {
    if (result.error) {
      const text = result.error.message || 'An error occurred while restoring the app';
      this.alerts.error({ text });
    }
    if (result.success) this.restoredResult$.next(result);
  }

  /** Listens to the keyboard's and the bars' events of Android's shell. Returns the functions that end this. */
  private followShell(): (() => void)[] {
    // what of the keyboard the web view's own resizing did not take away already
    combineLatest([this.isKeyboardOpened$, this.layoutChange$]).subscribe(
      ([isOpened, { keyboardHeight }]) => {
        const covered = window.innerHeight + keyboardHeight - this.viewportHeight;
        const height = isOpened ? Math.max(0, covered) : 0;
        setCssProperties({
          element: document.body,
          properties: ['--qvn-keyboard-overflow-height', `${height}px`],
        });
      },
    );
    return [
      onDetail<{ keyboardHeight: number }>('keyboardHeightChange', (height) =>
        this.layoutChange$.next(height),
      ),
      onDetail<Insets>('edgeToEdgeInsets', (insets) => this.handleInsetsChange(document, insets)),
    ];
  }

  // Part of the service's interface, not used by the app's screens.

  readonly screenOrientation$ = new BehaviorSubject(this.orientation.type());
  /** Results of plugin calls that arrive after Android has ended the app and started it again. */
  readonly restoredResult$ = new Subject<RestoredResult>();

  readonly isIOS = this.platform === 'ios';
}

/** Listens to a custom event with a `detail`. Returns the function that ends the listening. */
function onDetail<T>(name: string, listener: (detail: T) => void): () => void {
  const hear = (event: Event) => listener((event as CustomEvent<T>).detail);
  addEventListener(name, hear);
  return () => removeEventListener(name, hear);
}
