import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { AgendaEntry } from '../../../../server/fieldwork/records';
import { AlertService } from '../../core/alert/alert.service';
import { formatDate, parseDate } from '../../core/dates';
import { areIdsEqual } from '../../core/records';
import { questionAbout } from '../../core/text';
import { AskService } from '../../signin/ask.service';
import { ConfigService } from '../../signin/config.service';
import { UserService } from '../../signin/user.service';
import { ServerIdsService } from '../replay/server-ids.service';
import type { HeldJob } from '../waiting-work';
import type { LostJob } from './lost-jobs';

/** How many days ahead a job is looked for that the office has planned in the place of a deleted one. */
const DAYS_AHEAD = 7;
/** The state of a job whose work has begun. */
const IN_PROGRESS = 2;

/** Hands the work on a deleted job in for the one that the office has planned in its place, which has another id. */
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
    for (const { id, job, isOffPlan } of lost) {
      const next = job && isOffPlan && (await this.find(job, taken));
      if (!next || !(await this.alert.confirm(this.questionOf(next)))) continue;
      taken.push(next.id);
      await this.serverIds.redirect(`job_${id}`, next.id);
    }
  }

  /** Finds the job of the same work order, led by the user, that hasn't begun and is closest to the deleted one. */
  private async find(
    { workorder, start }: HeldJob,
    taken: number[],
  ): Promise<AgendaEntry | undefined> {
    const last = new Date(Date.now() + DAYS_AHEAD * 24 * 3600_000).toISOString().slice(0, 10);
    const { data } = await this.ask.get<{ jobs?: { events?: AgendaEntry[] } }>(
      `/jobs/agenda/${start.slice(0, 10)}/${last}`,
    );
    const distance = (entry: AgendaEntry) =>
      Math.abs(+parseDate(entry.formatted_event_start) - +parseDate(start));
    return (data?.jobs?.events ?? [])
      .filter(
        (entry) =>
          areIdsEqual(entry.event_wo_id, workorder) &&
          areIdsEqual(entry.team_leader_user_id, this.users.user().id) &&
          Number(entry.event_state) < IN_PROGRESS &&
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
