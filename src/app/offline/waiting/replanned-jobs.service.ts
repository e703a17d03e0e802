import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { DateTz, formatDate, parseDate, toTzDate } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import { questionAbout } from '../../core/text';
import { AskService } from '../ask.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { ServerIdsService } from '../replay/server-ids.service';
import { madeAt } from '../queue/waiting-work';
import type { LostJob } from './lost-jobs';

/** How many days ahead to look for the job that the office has planned in the place of a deleted one. */
const DAYS_AHEAD = 7;

/** Directs the work on a deleted job to the one that the office has planned in its place, which has another id. */
@Service()
export class ReplannedJobsService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly serverIds = inject(ServerIdsService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** Looks for the new jobs, and asks the user whether each is the same work: there may be a second visit to a client. */
  async take(lost: LostJob[]): Promise<void> {
    const taken: number[] = [];
    for (const work of lost) {
      const next = work.isOffPlan && (await this.find(work, taken));
      if (!next || !(await this.isSameWork(next))) continue;
      taken.push(next.id);
      await this.serverIds.redirect(`job_${work.id}`, next.id);
    }
  }

  private isSameWork(next: AgendaEntry): Promise<boolean> {
    return this.alert.confirm(this.questionOf(next), undefined, undefined, READING_TIME);
  }

  /**
   * Finds the job that takes the place of a deleted one: of the same work order, led by the user, and closest in time. A
   * work order that was deleted, too, and made anew has another id, but its former number. The crew may have begun or finished
   * the job already. But if the work on the deleted job began at 13:05, a job that was finished at 12:30 was another visit. And
   * tomorrow's job is still needed, unless the crew has reported that the work is done.
   */
  private async find({ job, entries }: LostJob, taken: number[]): Promise<AgendaEntry | undefined> {
    if (!job) return undefined;
    const [first] = entries;
    const isDone = entries.some(({ body }) => body.work_done === 'yes');
    const { workorder, workorderNo, start } = job;
    const begun = DateTz.getDateTime(toTzDate(this.config.timezone())(madeAt(first.note)));
    const isOver = ({ event_report: { ev_end_work } }: AgendaEntry) =>
      !!ev_end_work && ev_end_work < begun;
    const isNeeded = ({ formatted_event_start }: AgendaEntry) =>
      !isDone && formatted_event_start.slice(0, 10) > begun.slice(0, 10);
    const last = new Date(Date.now() + DAYS_AHEAD * 24 * 3600_000).toISOString().slice(0, 10);
    const { data } = await this.ask.get<{ jobs?: { events?: AgendaEntry[] } }>(
      `/jobs/agenda/${start.slice(0, 10)}/${last}`,
    );
    const isSameOrder = ({ event_wo_id, workorder_no }: AgendaEntry) =>
      areIdsEqual(event_wo_id, workorder) || (!!workorderNo && workorder_no === workorderNo);
    const distance = (entry: AgendaEntry) =>
      Math.abs(+parseDate(entry.formatted_event_start) - +parseDate(start));
    return (data?.jobs?.events ?? [])
      .filter(
        (entry) =>
          isSameOrder(entry) &&
          areIdsEqual(entry.team_leader_user_id, this.users.user().id) &&
          !isOver(entry) &&
          !isNeeded(entry) &&
          !taken.includes(entry.id),
      )
      .sort((a, b) => distance(a) - distance(b))[0];
  }

  private questionOf({ client_name, formatted_event_start, workorder_no }: AgendaEntry): string {
    const client = this.config.permissions().SCPI ? client_name : '';
    const time = formatDate(this.config, formatted_event_start);
    return questionAbout(
      this.translate.instant('x.handInForNewJob'),
      ...[client, time, workorder_no && `#${workorder_no}`],
    );
  }
}
