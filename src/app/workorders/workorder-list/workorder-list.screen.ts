/*
 * Shows work orders as a list, with actions to open the project or a menu for each row. The base
 * class supplies the records, which `show` connects to the work order service, and `rows` narrows
 * them to either queued or stored ones. The remaining methods turn a record into what a row
 * displays: its state, its assignment and a colour.
 */
import { Component, computed, inject, linkedSignal, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { ProjectService } from '../../clients/projects/project.service';
import { isTemporaryId } from '../../core/records';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { ListBarComponent } from '../../formengine/controls/list/list-bar.component';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { ListScreenBase } from '../../formengine/controls/list/list-screen.base';
import { PullToRefreshDirective } from '../../formengine/controls/list/pull-to-refresh.directive';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { ClientModel } from '../../company/models/client.model';
import type { WorkorderModel } from '../../company/models/workorder.model';
import { UserService } from '../../signin/user.service';
import { WorkorderMenuService } from '../workorder-menu.service';
import { workorderTone } from '../workorder-tone';
import { WorkorderService } from '../workorder.service';

const MAP = '/estimator/workorder/map';

/** Lists the company's work orders; without network, those on the device, or those that are queued. */
@Component({
  selector: 'workorder-list',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    ListBarComponent,
    ListComponent,
    MoneyPipe,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './workorder-list.screen.html',
  styleUrl: './workorder-list.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class WorkorderListComponent extends ListScreenBase<WorkorderModel> {
  private readonly menu = inject(WorkorderMenuService);
  private readonly projects = inject(ProjectService);
  private readonly users = inject(UserService);
  protected readonly workorders = inject(WorkorderService);

  protected readonly map = MAP;

  /** Whether the list shows queued work orders, which the user can choose only without network. */
  protected readonly showsPending = linkedSignal({
    source: this.config.online,
    // Runs again whenever the online state changes, so the user's choice lasts until then and the
    // list falls back to the work orders that aren't queued.
    computation: () => false,
  });

  /**
   * A temporary id marks a work order that is still queued. With `showsPending` false the rows are
   * those with a permanent id, with true those with a temporary one, so the two views never
   * overlap. Records without a client appear in neither.
   */
  protected readonly rows = computed(() =>
    this.records().filter(
      ({ _id, client }) => client && isTemporaryId(_id) === this.showsPending(),
    ),
  );

  constructor() {
    super();
    // Has to follow `super()`: field initialisers run once the base constructor has returned, so
    // `workorders` isn't set before that.
    this.show(this.workorders, 'c.workorders');
  }

  protected open({ _id, lead }: WorkorderModel): Promise<void> {
    // The profile belongs to the project, hence the lead's id comes first and the work order's id
    // second. Without a lead, undefined is passed on.
    return this.projects.openProfile('workorder', lead?._id, _id);
  }

  protected openMenu(workorder: WorkorderModel): void {
    const { client, lead, estimate } = workorder;
    // The cast holds for the listed work orders, because `rows` drops those without a client.
    // Passing `this` as `refresh` gives the menu this screen.
    this.menu.workorderMenu(client as ClientModel, lead, estimate, workorder, {
      editNotes: { hidden: true },
      refresh: this,
    });
  }

  protected stateOf({ statusId, status }: WorkorderModel) {
    // Also passes the status name that the record itself carries, or an empty string when it has
    // none.
    const known = this.config.workorderStatus(statusId, status.woStatusName ?? '');
    return { name: known.name, tone: workorderTone(known) };
  }

  protected isAssigned({ estimator }: WorkorderModel): boolean {
    // An unassigned work order may have no estimator at all or one with this text as its name, so
    // both are checked.
    return !!estimator && estimator.fullName !== 'Not assigned';
  }

  /** Colour of a work order's estimator, found by name, as the server doesn't send the id. */
  protected colorOf({ estimator }: WorkorderModel): string {
    // The whole name has to be equal. If two estimators share it, the first one's colour is used;
    // without a match the result is an empty string.
    return this.users.estimators().find(({ name }) => name === estimator?.fullName)?.color ?? '';
  }
}
