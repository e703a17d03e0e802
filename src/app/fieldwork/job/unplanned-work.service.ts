import { inject, Service } from '@angular/core';
import { DateTz } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import { ConfigService } from '../../company/config.service';
import { isNeedless, PlannedJobs } from '../../workorders/planned-jobs.service';
import { AddedWorkService } from '../added-work.service';
import { EventsService } from '../events.service';
import { type LinesJob, NEW } from '../job-items/job-line';
import { FINISHED, type JobRecord, type JobService } from '../job.model';
import { addDays } from '../tracker/tracker.model';

/** How many days ahead to look for the crew's next jobs at the same work order. */
const DAYS_AHEAD = 14;

/** Tells a crew whose work goes on another day what doesn't fit its jobs there any more. */
@Service()
export class UnplannedWorkService {
  private readonly addedWork = inject(AddedWorkService);
  private readonly config = inject(ConfigService);
  private readonly events = inject(EventsService);
  private readonly planned = inject(PlannedJobs);

  /**
   * Names the lines of a job that aren't completed, and that the next jobs lack. Diego adds a stump on the first of three days: it
   * is only in that day's job, and "Work is done" on the third day wouldn't complete it. Or he has trimmed the hedge, as planned for
   * the first day, and not marked it as completed.
   */
  async tell({ id, woId, client }: JobRecord, lines: JobService[]): Promise<void> {
    const left = lines.filter(({ service_status }) => Number(service_status) === NEW);
    if (!left.length) return;
    const next = await this.nextJobs({ id, woId });
    const planned = new Set(next.flatMap(({ services }) => services.map((line) => line.id)));
    const missing = left.filter((line) => !planned.has(line.id));
    if (next.length && missing.length) this.addedWork.tell('a.notInNextJobs', client.name, missing);
  }

  /**
   * Names the days on which the crew would come for nothing. The client tells Diego at the job that they no longer want the
   * hedge trimmed, and that was all that was planned for tomorrow. A crew can't see the jobs of the other ones.
   */
  async tellNeedless(job: LinesJob): Promise<void> {
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    const needless = (await this.nextJobs(job)).filter(({ start, state, services }) => {
      const statuses = services.map((line) => Number(line.service_status));
      return statuses.length && isNeedless({ start, state, statuses }, now);
    });
    const days = needless.map(({ start }) => ({ event_date_time: start }));
    this.planned.tell('a.crewsStillPlanned', days);
  }

  /** The crew's other jobs at a work order that it hasn't finished. */
  private async nextJobs({ id, woId }: LinesJob): Promise<JobRecord[]> {
    // some may see the plan of today only
    if (!woId || this.config.permissions().RVCRO) return [];
    const today = DateTz.getDateInTz(this.config.timezone());
    const jobs = await this.events.loadMany(today, addDays(today, DAYS_AHEAD));
    return jobs.filter(
      (job) => job.id !== id && areIdsEqual(job.woId, woId) && job.state !== FINISHED,
    );
  }
}
