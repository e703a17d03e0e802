/*
 * Shows the tasks of the client in the profile, narrowed by a status that the user selects. The
 * client comes from `ClientProfileService` as a signal, and the lists are computed from it, so a
 * change to the client there reaches the screen without a reload here. The menu of a task is left
 * to `TaskMenuService`.
 */
import { Component, computed, inject, signal, ViewEncapsulation } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import { IconComponent } from '../../../core/ui/icon.component';
import { ViewAddressComponent } from '../../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../../formengine/controls/list/item.directive';
import { listPlace } from '../../../formengine/controls/list/list-place';
import { ListComponent } from '../../../formengine/controls/list/list.component';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { EditFontPipe } from '../../../formengine/controls/textarea/edit-font.pipe';
import { ConfigService } from '../../../company/config.service';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { type TaskModel, tasksAtLeads } from '../../../company/models/task.model';
import { UserService } from '../../../signin/user.service';
import { ClientProfileService } from '../client-profile.service';
import { TaskMenuService } from './task-menu.service';

/**
 * Apart from "all", the ids are compared with a task's `status` as they are, so they must be
 * spelled like the statuses.
 */
const FILTERS = [
  { id: 'all', label: 'cl.allTasks' },
  { id: 'new', label: 'cl.newTasks' },
  { id: 'cancelled', label: 'cl.canceledTasks' },
  { id: 'done', label: 'cl.doneTasks' },
];

/**
 * Keyed by task status; `stateOf` looks up the icon, colour class and label here.
 */
const STATES = {
  new: { icon: 'plus-circle', tone: 'cl-orange', label: 'e.new' },
  done: { icon: 'check-circle', tone: 'cl-green', label: 'c.done' },
  cancelled: { icon: 'x-circle', tone: 'cl-red', label: 'c.canceled' },
};

/** The profile's tab with the client's tasks. */
@Component({
  selector: 'client-profile-tasks',
  imports: [
    AvatarComponent,
    DateFormatPipe,
    EditFontPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
    PullToRefreshDirective,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
    WSelectComponent,
  ],
  templateUrl: './client-profile-tasks.component.html',
  styleUrl: './client-profile-tasks.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProfileTasksComponent {
  private readonly config = inject(ConfigService);
  protected readonly menu = inject(TaskMenuService);
  private readonly translate = inject(TranslateService);
  protected readonly profile = inject(ClientProfileService);
  protected readonly users = inject(UserService);

  /**
   * The labels are translated once, when the component is made, so a later change of language
   * doesn't alter them.
   */
  protected readonly filters = FILTERS.map(({ id, label }) => ({
    id,
    name: this.translate.instant(label),
  }));
  protected readonly filter = signal('all');
  /**
   * Until there is a client, both values are undefined and are passed on like that.
   */
  protected readonly all = computed(() => {
    const { tasks, leads } = this.profile.client() ?? {};
    return tasksAtLeads(tasks, leads);
  });
  protected readonly tasks = computed(() => {
    const filter = this.filter();
    return filter === 'all' ? this.all() : this.all().filter(({ status }) => status === filter);
  });
  /**
   * Made from the client and the filter, so it is worked out anew when either changes.
   */
  protected readonly place = computed(() =>
    listPlace('clientTasks', this.profile.clientId(), this.filter()),
  );
  protected readonly idOf = ({ _id }: TaskModel) => _id;

  /**
   * An empty selection is ignored and the last filter stays.
   */
  protected onChangeType(filter: unknown): void {
    if (filter) this.filter.set(String(filter));
  }

  protected stateOf({ status }: TaskModel) {
    // A task without a status is shown as new.
    return STATES[status ?? 'new'];
  }

  protected category({ category }: TaskModel): string {
    // A category that the company's list doesn't have, or none at all, gives the translated text
    // for "not selected".
    const found = this.config.taskCategories().find(({ id }) => id === category);
    return found?.name ?? this.translate.instant('c.notSelected');
  }

  protected showMenu(task: TaskModel): void {
    // The client is read when the menu is opened, and must be loaded by then.
    this.menu.showMenu(this.profile.client()!, task);
  }
}
