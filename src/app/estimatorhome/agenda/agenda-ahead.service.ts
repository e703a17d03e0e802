import { inject, Service } from '@angular/core';
import { filter, merge } from 'rxjs';
import { ConfigService } from '../../company/config.service';
import { CoreService } from '../../core/core.service';
import { DateTz } from '../../core/dates';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { UserService } from '../../signin/user.service';
import { TaskService } from '../task/task.service';
import { AgendaTasksService } from './agenda-tasks.service';

/** Milliseconds for which the loaded tasks count as new, while nothing speaks against it. */
const FRESH_TIME = 5 * 60_000;

/**
 * Keeps an estimator's tasks of today and tomorrow on the device, on whichever screen they are: they may set out without
 * having opened the agenda, and have no network on the road. One request brings both days when the app has started, after
 * the user's own changes, and when the network is back. While the app is open, it is repeated now and then, as the office
 * books visits all day.
 */
@Service()
export class AgendaAheadService {
  private readonly agenda = inject(AgendaTasksService);
  private readonly config = inject(ConfigService);
  private readonly core = inject(CoreService);
  private readonly users = inject(UserService);

  /** When the tasks were loaded last. */
  private loadedAt = -Infinity;

  constructor() {
    const isBack$ = this.core.on('online').pipe(filter(Boolean));
    merge(isBack$, this.core.on('sync'), inject(TaskService).taken$).subscribe(() => {
      this.loadedAt = -Infinity;
      void this.load();
    });
    this.core.on('config').subscribe(() => void this.load());
    this.core.on('logout').subscribe(() => (this.loadedAt = -Infinity));
    refreshOnReturn(() => this.load(), { whileOpen: true });
    void this.load();
  }

  private async load(): Promise<void> {
    if (this.users.role() !== 'estimator' || !this.core.completed('config')) return;
    const now = Date.now();
    if (Math.abs(now - this.loadedAt) < FRESH_TIME) return;
    this.loadedAt = now;
    const today = DateTz.getDateInTz(this.config.timezone());
    if (!(await this.agenda.loadAhead(today))) this.loadedAt = -Infinity;
  }
}
