import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { environment } from '../core/environment';
import { PLATFORM } from '../core/platform/platform';
import { IconComponent } from '../core/ui/icon.component';

/** Covers everything, and stays: the company's server needs a newer app. */
@Component({
  selector: 'app-update-banner',
  imports: [IconComponent, TranslatePipe],
  template: `<div class="cover _update" role="alertdialog" aria-modal="true">
    <div class="empty">
      <app-icon name="update" />
      <strong>{{ 's.sureLastAppVersion' | translate }}</strong>
      <a class="btn" target="_blank" [href]="store.url">{{ store.name }}</a>
    </div>
  </div>`,
})
export class UpdateBannerComponent {
  protected readonly store =
    inject(PLATFORM) === 'android'
      ? { name: 'Google Play', url: environment.androidAppStoreUrl }
      : { name: 'App Store', url: environment.iosAppStoreUrl };
}
