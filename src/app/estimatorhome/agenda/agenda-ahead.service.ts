import { inject, Service } from '@angular/core';
import { filter, merge } from 'rxjs';
import { ConfigService } from '../../company/config.service';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import { UserService } from '../../signin/user.service';
import { TaskService } from '../task/task.service';
import { AgendaTasksService } from './agenda-tasks.service';

/**
 * Keeps an estimator's tasks of today and tomorrow on the device: they may set out without having opened the agenda, and
 * have no network on the road. One request brings both days when the app has started, and again after the user's own
 * changes.
 */
@Service()
export class AgendaAheadService {
  private readonly agenda = inject(AgendaTasksService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly users = inject(UserService);

  /** The day on which the tasks were loaded last. */
  private loadedOn?: string;

  constructor() {
    const isBack$ = this.core.on('online').pipe(filter(Boolean));
    merge(this.core.on('config'), isBack$).subscribe(() => void this.load());
    merge(this.core.on('sync'), inject(TaskService).taken$).subscribe(() => {
      this.loadedOn = undefined;
      void this.load();
    });
    this.core.on('logout').subscribe(() => (this.loadedOn = undefined));
    void this.load();
  }

  private async load(): Promise<void> {
    if (this.users.role() !== 'estimator' || !this.core.completed('config')) return;
    const today = DateTz.getDateInTz(this.config.timezone());
    if (this.loadedOn === today) return;
    this.loadedOn = today;
    if (!(await this.agenda.loadAhead(today))) this.loadedOn = undefined;
  }
}
