/*
 * Shows an estimator's name, preceded by an avatar if the estimator has an id. Without an id the
 * "not assigned" text stands there, even if a name came along.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import type { PersonModel } from '../../../company/models/person.model';
import { UserService } from '../../../signin/user.service';

/** The name of an estimate's estimator, with initials on the user's colour. */
@Component({
  selector: 'estimator-name',
  imports: [AvatarComponent, TranslatePipe],
  template: `
    @let estimator = this.estimator();
    @if (estimator?._id) {
      <ava
        aria-hidden="true"
        class="_small"
        [avaShortName]="estimator?.initials ?? ''"
        [avaBackground]="color()"
      />
    }
    <bdi>{{ (estimator?._id && estimator?.fullName) || ('c.notAssigned' | translate) }}</bdi>
  `,
})
export class EstimatorNameComponent {
  private readonly users = inject(UserService);

  readonly estimator = input<Partial<PersonModel>>();

  /**
   * The colour comes from the user list, not from the estimator that was passed in. The template
   * reads it only beside an id, so the lookup doesn't run for an unassigned estimate.
   */
  protected readonly color = computed(
    () => this.users.getUser(this.estimator()?._id ?? undefined).color ?? '',
  );
}
