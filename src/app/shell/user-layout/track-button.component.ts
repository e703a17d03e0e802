import { Component, inject, input, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { UserService } from '../../signin/user.service';

/** The user, and while his working time is tracked, how long he has worked today. */
@Component({
  selector: 'app-track-button',
  imports: [AvatarComponent, RouterLink, TranslatePipe],
  template: `<a
    class="track"
    id="trackProfileButton"
    routerLink="/profile"
    (click)="$event.stopPropagation()"
  >
    <span class="said">{{ 'c.userProfile' | translate }}&ngsp;</span>
    <ava
      aria-hidden="true"
      id="trackProfileLink"
      [avaImageUrl]="users.userPicture()"
      [avaShortName]="users.user().shortName"
      [avaBackground]="users.user().color"
    />
    @if (trackerState()) {
      <span class="num" id="trackProfileTime">{{ timePassed() }}</span>
    }
  </a>`,
  styleUrl: './track-button.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class TrackButtonComponent {
  /** "hh:mm" */
  readonly timePassed = input('00:00');
  readonly trackerState = input(false);

  protected readonly users = inject(UserService);
}
