import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Team } from '../../../../../server/workorders/records';
import { READING_TIME } from '../../../core/alert/alert.model';
import { AlertService } from '../../../core/alert/alert.service';
import { DateTz, formatDate } from '../../../core/dates';
import { questionAbout } from '../../../core/text';
import { addDays } from '../../../core/calendar';
import { AskService } from '../../../offline/ask.service';
import { ConfigService } from '../../../company/config.service';
import { toArray } from '../../../company/models/raw';
import type { TeamItem, TeamModel } from '../../../company/models/schedule.model';
import { wallClock } from '../../../fieldwork/tracker/tracker.model';

const HOUR = 3_600_000;

/**
 * Asks before somebody is taken off a crew that has been at work. A crew has one list of members for all of its days, and its leader
 * enters hours and expenses only for those on the list: Nia goes home at noon, is taken off, and can't be clocked out any more.
 */
@Service()
export class RemovedMembersService {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  /** Returns true if the crew may get these items in place of its own. */
  async confirm(team: TeamModel, items: TeamItem[]): Promise<boolean> {
    const isIn = ({ _id }: TeamItem) => items.some((one) => one.type === 'user' && one._id === _id);
    const removed = (team.items ?? []).filter((one) => one.type === 'user' && !isIn(one));
    const days = removed.length ? await this.daysAtWork(team) : [];
    if (!days.length) return true;
    const dates = [...new Set(days)].map((day) => formatDate(this.config, day, 'date'));
    const question = questionAbout(
      this.translate.instant('a.removeFromCrewAtWork'),
      ...removed.map(({ name }) => name),
      dates.join(' - '),
    );
    return this.alert.confirm(question, { class: '_danger' }, undefined, READING_TIME);
  }

  /** The first and last day on which a crew has been at work; none if it is still to begin. */
  private async daysAtWork(team: TeamModel): Promise<string[]> {
    const today = DateTz.getDateInTz(this.config.timezone());
    const first = team.dateStart || today;
    const last = team.dateEnd || first;
    if (last < today) return [first, last];
    if (first <= today && (await this.hasBegunOn(today, team))) return [first, today];
    return first < today ? [first, addDays(today, -1)] : [];
  }

  /**
   * Whether a crew is at work today. Many a crew taps "Start work" only at the end of its job, so one that should have begun an hour
   * ago counts too. Without network, what the schedule shows counts.
   */
  private async hasBegunOn(today: string, { _id, events }: TeamModel): Promise<boolean> {
    this.config.modalSpinner.set(true);
    const { reply } = await this.ask
      .get(`/schedule/teams/get/${today}`)
      .finally(() => this.config.modalSpinner.set(false));
    const crew = toArray((reply as { teams?: Team[] } | undefined)?.teams).find(
      ({ team_id }) => team_id === _id,
    );
    const jobs = crew
      ? toArray(crew.events).map((job) => ({ state: job.event_state, start: job.event_date_time }))
      : events.map(({ state, startDate }) => ({ state, start: startDate }));
    const anHourAgo = wallClock(Date.now() - HOUR, this.config.timezone()).replace('T', ' ');
    return jobs.some(({ state, start }) => !!state || (!!start && start <= anHourAgo));
  }
}
