/*
 * Switches between three views of a crew's day by the number in `dashTab`. The views of expenses
 * and times get the whole `data` record, while the card joins one `user` with it to find out who
 * leads, and asks `UserService` for the colour and the signed-in user's id. The name on the card
 * links to a chat unless it is the user's own.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { TranslatePipe } from '@ngx-translate/core';
import { UserService } from '../../signin/user.service';
import { CrewExpensesComponent } from './crew-expenses.component';
import { CrewTimesComponent } from './crew-times.component';
import { CrewMember, FwDashboardData, isLeader } from './dashboard.model';

/** Shows, depending on `dashTab`, one member's card, or the whole crew's expenses or working times. */
@Component({
  selector: 'app-dashboard-user',
  imports: [
    AvatarComponent,
    CrewExpensesComponent,
    CrewTimesComponent,
    IconComponent,
    RouterLink,
    TranslatePipe,
  ],
  template: `@switch (dashTab()) {
    @case (2) {
      <crew-expenses [data]="data()" />
    }
    @case (3) {
      <crew-times [data]="data()" />
    }
    @default {
      @if (user(); as member) {
        <div class="crew-member" [class._leader]="leads()">
          <span class="crew-ava">
            <ava
              [avaImageUrl]="member.picture"
              [avaShortName]="member.initials"
              [avaBackground]="color()"
            />
            @if (leads()) {
              <app-icon name="star" />
            }
          </span>
          <span class="row-text">
            @if (isMe()) {
              <span
                ><bdi>{{ member.name }}</bdi></span
              >
            } @else {
              <a class="link-btn" [routerLink]="['/chat', member.id]">
                <bdi>{{ member.name }}</bdi>
              </a>
            }
            @if (leads()) {
              <span>{{ 'c.lader' | translate }}</span>
            }
          </span>
        </div>
      }
    }
  }`,
})
export class DashboardUserComponent {
  private readonly users = inject(UserService);

  /** The member whose card is shown; only the tab with the cards needs it. */
  readonly user = input<CrewMember>();
  /**
   * 2 shows the expenses and 3 the times; any other number, such as the initial 1, shows the card.
   */
  readonly dashTab = input(1);
  readonly data = input.required<FwDashboardData>();

  /**
   * Without a `user` this could compare two undefined ids, but the template reads it only where a
   * member is present.
   */
  protected readonly isMe = computed(() => this.user()?.id === this.users.UserId());
  /**
   * A missing id gives false, as `isLeader` checks it before comparing.
   */
  protected readonly leads = computed(() => isLeader(this.data(), this.user()?.id));
  /**
   * Computed signals run when they are first read, so `getUser` isn't called from here while no
   * member is shown.
   */
  protected readonly color = computed(() => this.users.getUser(this.user()?.id).color);
}
