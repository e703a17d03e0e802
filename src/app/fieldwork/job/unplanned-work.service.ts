import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { DateTz } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import { questionAbout } from '../../core/text';
import { ConfigService } from '../../company/config.service';
import { EventsService } from '../events.service';
import { NEW, titleOf } from '../job-items/job-line';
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
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly events = inject(EventsService);
  private readonly translate = inject(TranslateService);

  /**
   * Names the lines of a job that aren't completed, and that the next jobs lack; and the client, as the crew may have opened another
   * job by then.
   */
  async tell({ id, woId, client }: JobRecord, lines: JobService[]): Promise<void> {
    const left = lines.filter(({ service_status }) => Number(service_status) === NEW);
    // some may see the plan of today only
    const { RVCRO, SCPI } = this.config.permissions();
    if (!left.length || RVCRO) return;
    const today = DateTz.getDateInTz(this.config.timezone());
    const next = (await this.events.loadMany(today, addDays(today, DAYS_AHEAD))).filter(
      (job) => job.id !== id && areIdsEqual(job.woId, woId) && job.state !== FINISHED,
    );
    const planned = new Set(next.flatMap(({ services }) => services.map((line) => line.id)));
    const missing = left.filter((line) => !planned.has(line.id)).map(titleOf);
    if (!next.length || !missing.length) return;
    const names = [SCPI ? client.name : '', ...missing];
    const text = questionAbout(this.translate.instant('a.notInNextJobs'), ...names);
    this.alert.warning({ text, timeout: READING_TIME });
  }
}
