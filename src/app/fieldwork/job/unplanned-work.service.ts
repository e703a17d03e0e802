import { inject, Service } from '@angular/core';
import { DateTz } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import { ConfigService } from '../../company/config.service';
import { AddedWorkService } from '../added-work.service';
import { EventsService } from '../events.service';
import { NEW } from '../job-items/job-line';
import { FINISHED, type JobRecord, type JobService } from '../job.model';
import { addDays } from '../tracker/tracker.model';

/** How many days ahead to look for the crew's next jobs at the same work order. */
const DAYS_AHEAD = 14;

/**
 * Tells a crew that goes on another day which work isn't in its jobs there. Diego adds a stump on the first of three days: it is
 * only in that day's job, and "Work is done" on the third day wouldn't complete it. Or he has trimmed the hedge, as planned for the
 * first day, and not marked it as completed.
 */
@Service()
export class UnplannedWorkService {
  private readonly addedWork = inject(AddedWorkService);
  private readonly config = inject(ConfigService);
  private readonly events = inject(EventsService);

  /** Names the lines of a job that aren't completed, and that the next jobs lack. */
  async tell({ id, woId, client }: JobRecord, lines: JobService[]): Promise<void> {
    const left = lines.filter(({ service_status }) => Number(service_status) === NEW);
    // some may see the plan of today only
    if (!left.length || this.config.permissions().RVCRO) return;
    const today = DateTz.getDateInTz(this.config.timezone());
    const next = (await this.events.loadMany(today, addDays(today, DAYS_AHEAD))).filter(
      (job) => job.id !== id && areIdsEqual(job.woId, woId) && job.state !== FINISHED,
    );
    const planned = new Set(next.flatMap(({ services }) => services.map((line) => line.id)));
    const missing = left.filter((line) => !planned.has(line.id));
    if (next.length && missing.length) this.addedWork.tell('a.notInNextJobs', client.name, missing);
  }
}
