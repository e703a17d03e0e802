import { Component, inject, input, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { UserService } from '../../signin/user.service';

/**
 * Shows the user's avatar, and today's working time while they are clocked in. A field worker who is clocked out is
 * offered to clock in.
 */
@Component({
  selector: 'app-track-button',
  imports: [AvatarComponent, IconComponent, RouterLink, TranslatePipe],
  template: `<a
    class="track"
    id="trackProfileButton"
    routerLink="/profile"
    (click)="$event.stopPropagation()"
  >
    <span class="said"
      >{{ 'c.userProfile' | translate
      }}{{ isClockedOut() ? ': ' + ('c.clockIn' | translate) : '' }}&ngsp;</span
    >
    <ava
      aria-hidden="true"
      id="trackProfileLink"
      [avaImageUrl]="users.userPicture()"
      [avaShortName]="users.user().shortName"
      [avaBackground]="users.user().color"
    />
    @if (trackerState()) {
      <span class="num" id="trackProfileTime">{{ timePassed() }}</span>
    } @else if (isClockedOut()) {
      <app-icon name="clock" />
      <span class="track-word" aria-hidden="true">{{ 'c.clockIn' | translate }}</span>
    }
  </a>`,
  styleUrl: './track-button.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class TrackButtonComponent {
  /** Today's working time, "hh:mm". */
  readonly timePassed = input('00:00');
  readonly trackerState = input(false);
  /** Whether the user is a field worker who could clock in now. */
  readonly isClockedOut = input(false);

  protected readonly users = inject(UserService);
}
