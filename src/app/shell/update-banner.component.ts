/*
 * Puts a modal notice with a link to the app store over the app while `updateAvailable()` is true.
 * The template has no button to close it, so it goes when that signal turns false. Which store the
 * link opens is settled once, when the component is created.
 */
import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { environment } from '../core/environment';
import { PLATFORM } from '../core/platform/platform';
import { IconComponent } from '../core/ui/icon.component';
import { ConfigService } from '../company/config.service';
import { OverlayDirective } from '../core/ui/overlay.directive';

/** Covers the whole app permanently when the company's server requires a newer version. */
@Component({
  selector: 'app-update-banner',
  imports: [IconComponent, OverlayDirective, TranslatePipe],
  template: `@if (config.updateAvailable()) {
    <div class="cover _update" [overlay]="true">
      <div
        class="empty"
        role="dialog"
        aria-modal="true"
        tabindex="-1"
        [attr.aria-label]="'s.sureLastAppVersion' | translate"
      >
        <app-icon name="update" />
        <strong>{{ 's.sureLastAppVersion' | translate }}</strong>
        <a class="btn" target="_blank" [href]="store.url">{{ store.name }}</a>
      </div>
    </div>
  }`,
})
export class UpdateBannerComponent {
  protected readonly config = inject(ConfigService);
  /**
   * Every platform other than "android" gets the App Store, so a further platform would need a
   * case of its own.
   */
  protected readonly store =
    inject(PLATFORM) === 'android'
      ? { name: 'Google Play', url: environment.androidAppStoreUrl }
      : { name: 'App Store', url: environment.iosAppStoreUrl };
}
