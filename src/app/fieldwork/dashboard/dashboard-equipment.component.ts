import { Component, computed, input, model } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import type { FwDashboardData } from './dashboard.model';

/** Shows a machine of the crew and who drives it. A tap shows the driver's full name. */
@Component({
  selector: 'app-dashboard-equipment',
  imports: [IconComponent, TranslatePipe],
  template: `<button
    type="button"
    class="row"
    [id]="'dashEquipment' + index()"
    (click)="showFullDriver.set(index())"
  >
    <app-icon name="truck" />
    <span class="row-text">
      <span>
        <bdi>{{ eq().name }}</bdi>&ngsp;<bdi class="muted"
          >({{ driver() || ('w.na' | translate) }})</bdi
        >
      </span>
    </span>
  </button>`,
})
export class DashboardEquipmentComponent {
  readonly eq = input.required<FwDashboardData['equipment'][number]>();
  readonly data = input.required<FwDashboardData>();
  readonly index = input(0);
  readonly isHadDriver = input.required<(id: unknown) => boolean>();
  /** Index of the equipment row that shows its driver's full name; -1 for none. */
  readonly showFullDriver = model(-1);

  protected readonly driver = computed(() => {
    const id = this.eq().pivot?.equipment_driver_id;
    if (!this.isHadDriver()(id)) return '';
    const member = this.data().members.find(({ pivot }) => pivot.user_id === Number(id));
    if (this.showFullDriver() !== this.index()) return member?.initials;
    return member && `${member.firstname} ${member.lastname}`;
  });
}
