import { Component, inject } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { UiService } from '../../core/ui/ui.service';
import { UserService } from '../../signin/user.service';

/** Who is signed in. */
@Component({
  selector: 'app-profile',
  imports: [AvatarComponent, IconComponent, TranslatePipe],
  template: `<div class="scroll-box">
    <div class="pad cols">
      <section class="card">
        <div class="row">
          <ava
            class="_big"
            [avaImageUrl]="users.userPicture()"
            [avaShortName]="users.user().shortName"
            [avaBackground]="users.user().color"
          />
          <h2 class="head">{{ users.user().name }}</h2>
        </div>
        @if (users.user().isEstimator && users.user().isFieldworker) {
          <p class="row">
            <app-icon name="tag" />{{ 'c.fieldWorker' | translate }},
            {{ 'c.estimator' | translate }}
          </p>
        }
        <p class="row">
          <app-icon name="mail" />
          @if (users.user().email; as email) {
            <bdi class="cut">{{ email }}</bdi>
          } @else {
            <span class="muted">{{ 'c.notAdded' | translate }}</span>
          }
        </p>
        <p class="row">
          <app-icon name="phone" /><bdi class="num">{{ users.user().phone }}</bdi>
        </p>
      </section>
    </div>
  </div>`,
})
export class ProfilePageComponent {
  protected readonly users = inject(UserService);

  constructor() {
    inject(UiService).pageTitle.set(inject(TranslateService).instant('c.userProfile'));
  }
}
