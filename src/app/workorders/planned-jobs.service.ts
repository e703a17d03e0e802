import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { ScheduleEvent, Team } from '../../../server/workorders/records';
import { READING_TIME } from '../core/alert/alert.model';
import { AlertService } from '../core/alert/alert.service';
import { DateTz, formatDate } from '../core/dates';
import { inOrder } from '../core/language/language';
import { areIdsEqual } from '../core/records';
import { briefNames, questionAbout, type RecordNames } from '../core/text';
import { AskService } from '../offline/ask.service';
import { LastingAlertsService } from '../offline/lasting-alerts.service';
import { ConfigService } from '../company/config.service';
import { toArray } from '../company/models/raw';
import type { ServiceModel } from '../company/models/service.model';
import type { RawWorkorder } from '../company/models/workorder.model';
import { FINISHED, IN_PROGRESS } from '../fieldwork/job.model';
import { COMPLETED } from '../fieldwork/job-items/job-line';

/**
 * Whether a crew would come for nothing, as none of its job's lines is left to do. `statuses` are those of the lines, `now` is
 * "YYYY-MM-DD HH:mm:ss".
 */
export function isNeedless(
  { start, state, statuses }: { start: string; state: number; statuses: number[] },
  now: string,
): boolean {
  // many a crew taps "Start work" only at the end of its job, or not at all
  const isDone = start <= now && statuses.includes(COMPLETED);
  return state < IN_PROGRESS && statuses.every(Boolean) && !isDone;
}

/**
 * Finds the jobs for which crews are planned, and tells whoever changes, finishes or puts off a work order that these don't fit
 * it any more.
 */
@Service()
export class PlannedJobs {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly lastingAlerts = inject(LastingAlertsService);
  private readonly translate = inject(TranslateService);

  /**
   * Names the days for which crews are still planned. A client calls that it doesn't suit them this week: the work order
   * goes on hold, but its job stays in the crew's day until somebody takes it off the schedule.
   */
  async tellPlanned(workorderId: number): Promise<void> {
    this.tell('a.crewsStillPlanned', await this.jobsOf(workorderId));
  }

  /**
   * Names the days on which a crew would come for nothing, as no line of its job is left to do. A client calls that they
   * no longer want their roots fed, and that was all that was planned for Tuesday; or a crew has done the work of two
   * days in one. Lines that were deleted are still named by `event_services`. `client`: whose work it is, or "", if the change has
   * waited for the network. The message then names them, and stays until the user closes it.
   */
  async tellNeedless(workorderId: number, client?: string): Promise<void> {
    const jobs = await this.jobsOf(workorderId);
    const now = DateTz.getDateTimeInTz(this.config.timezone());
    const hasNoWork = (job: ScheduleEvent) => {
      const statuses = (job.schedule_event_service ?? []).map((line) => line.service_status);
      const hadLines = !!statuses.length || !!toArray(job.event_services).length;
      const { event_date_time: start, event_state: state } = job;
      return hadLines && isNeedless({ start, state, statuses }, now);
    };
    this.tell('a.crewsStillPlanned', jobs.filter(hasNoWork), [], client);
  }

  /**
   * Names lines of a work order that are new, or wanted after all, and in none of its planned jobs. A client calls that they want
   * the stump ground, too: a crew sees only the lines of its job, and would leave without having done it. `client`: see
   * `tellNeedless`.
   */
  async tellMissing(
    workorderId: number,
    lines: Pick<ServiceModel, '_id' | 'parentId' | 'items' | 'name'>[],
    client?: string,
  ): Promise<void> {
    if (!lines.length) return;
    const jobs = await this.jobsOf(workorderId);
    const planned = new Set(jobs.flatMap((job) => toArray(job.event_services).map(Number)));
    const isPlanned = ({ _id = 0, parentId = 0, items = [] }: (typeof lines)[number]): boolean =>
      planned.has(_id) || planned.has(parentId) || items.some(isPlanned);
    const missing = lines.filter((line) => !isPlanned(line)).map(({ name }) => name ?? '');
    if (missing.length) this.tell('a.notInPlannedJobs', jobs, briefNames(missing), client);
  }

  /** The days on which crews are still to come for lines of a work order, by the lines' ids. `job` doesn't count. */
  async daysOfLines(workorderId: number, job?: number | null): Promise<Map<number, string[]>> {
    const days = new Map<number, string[]>();
    for (const { id, event_date_time: start, event_services: lines } of await this.jobsOf(
      workorderId,
    )) {
      if (id === job) continue;
      for (const line of toArray(lines).map(Number))
        days.set(line, [...new Set([...(days.get(line) ?? []), start.slice(0, 10)])]);
    }
    return days;
  }

  /** Whether a crew is still to come for a work order. */
  async hasPlanned(workorderId: number): Promise<boolean> {
    return (await this.jobsOf(workorderId)).length > 0;
  }

  /** The days from today on for which crews are planned for a work order. */
  async daysOf(workorderId: number): Promise<string[]> {
    const { data } = await this.ask.get<RawWorkorder>(`/workorders/fetch/${workorderId}`);
    const today = DateTz.getDateInTz(this.config.timezone());
    const days = (data?.schedules ?? []).map((job) => (job.event_date_time ?? '').slice(0, 10));
    return [...new Set(days)].filter((day) => day >= today);
  }

  /** The jobs of a work order on these days whose crews haven't finished. */
  async jobsOn(workorderId: number, days: string[]): Promise<ScheduleEvent[]> {
    const answers = await Promise.all(
      days.map((day) => this.ask.get(`/schedule/teams/get/${day}`)),
    );
    return answers
      .flatMap(({ reply }) => toArray((reply as { teams?: Team[] } | undefined)?.teams))
      .flatMap(({ events }) => toArray(events))
      .filter((job) => areIdsEqual(job.event_wo_id, workorderId) && job.event_state !== FINISHED);
  }

  private async jobsOf(workorderId: number): Promise<ScheduleEvent[]> {
    return this.jobsOn(workorderId, await this.daysOf(workorderId));
  }

  /** Tells something about planned jobs, and names their days. */
  tell(
    key: string,
    jobs: Pick<ScheduleEvent, 'event_date_time'>[],
    lines: RecordNames = [],
    client?: string,
  ): void {
    if (!jobs.length) return;
    const days = new Set(jobs.map(({ event_date_time: time }) => time.slice(0, 10)));
    const dates = [...days].map((day) =>
      inOrder(formatDate(this.config, day, 'date'), this.config.lang()),
    );
    const about = lines.length ? `${lines.join(', ')} (${dates.join(', ')})` : dates.join(', ');
    const text = questionAbout(`${this.translate.instant(key)} ${about}`, client);
    if (client === undefined) this.alert.warning({ text, timeout: READING_TIME });
    else this.lastingAlerts.show({ type: 'warning', text, unique: text, timeout: 0 });
  }
}
