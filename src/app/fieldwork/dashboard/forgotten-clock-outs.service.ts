import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Day } from '../../../../server/core/records';
import { READING_TIME, readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { formatDate } from '../../core/dates';
import { questionAbout } from '../../core/text';
import { AfterSending } from '../../offline/after-sending.store';
import type { ChangeOutcome } from '../../offline/changes.service';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { addDays, wallClock } from '../tracker/tracker.model';
import { changedTime, type CrewMember, type TimeEntry } from './dashboard.model';
import { FwDashboardService, type TimesOfDay } from './fw-dashboard.service';

/** A member's time entry that the user has changed or deleted. */
interface Correction {
  member: Pick<CrewMember, 'id' | 'name'>;
  date: Day;
  before: TimeEntry;
  /** The start that the user has entered; missing for a deletion. */
  start?: string;
  /** The end that the user has entered; "" for a deletion. */
  end: string;
}

interface NotedCorrection extends Correction {
  /** Whether the member had no time today when the user made the correction. */
  wasClockedOut: boolean;
}

const KEY = 'corrected_clock_outs';

/** The latest end that can be entered for a day, after which work may go on past midnight. */
const LAST_MINUTE = '23:59';

/** What still counts on a day of a night that is over. */
const nightIn = ({ times }: TimesOfDay) =>
  times?.find(({ login, logout }) => login === '00:00' && logout);

/** Whether a time has lost its beginning at midnight, up to which the day before may still count. */
const isCutOff = ({ before, start }: Correction) => before.login === '00:00' && start !== '00:00';

/**
 * Looks at what the correction of a day's last time has left on the days after it, if that time had no end on its day. Amir
 * forgot to clock out on Monday, and Diego enters the end on Tuesday. If Amir has clocked out in the morning, the night still
 * counts. If he hasn't, he is clocked out now, and may be at work.
 */
@Service()
export class ForgottenClockOuts {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly crew = inject(FwDashboardService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly waiting = new AfterSending<NotedCorrection>(
    KEY,
    (call, { date, before }) => call.body.date === date && changedTime(call) === before.login_id,
    (correction) => this.checkSent(correction),
  );

  /** Follows a correction, at once or when the server has it. */
  async follow(correction: Correction, outcome: ChangeOutcome): Promise<void> {
    const hadNoEnd = correction.before.logout === '00:00' || isCutOff(correction);
    if (outcome === 'failed' || !hadNoEnd) return;
    const wasClockedOut = await this.crew.hadNoTime(this.today(), correction.member.id);
    const noted = { ...correction, wasClockedOut };
    if (outcome === 'taken' && (await this.checkDaysAfter(noted))) return;
    await this.waiting.note(noted);
    void this.followSent(); // it may have been sent meanwhile
  }

  /** Follows the corrections that had to wait for the network, and have been sent. */
  followSent(): Promise<void> {
    return this.waiting.follow();
  }

  /** False if the server doesn't answer now. */
  private async checkSent(correction: NotedCorrection): Promise<boolean> {
    const { member, date, before } = correction;
    const seen = await this.crew.timesOn(date, member.id);
    if (!seen?.times) return !!seen;
    const { times } = seen;
    // the member has clocked in again, and needn't be told to
    const isBack = times.some(({ login_id, logout }) => !logout && login_id !== before.login_id);
    // the user has given the correction up
    const hasNoEnd = !isBack && times.some(({ logout }) => logout === before.logout);
    // the end may have been corrected once more while it waited
    const end = times.find(({ login_id }) => login_id === before.login_id)?.logout;
    return hasNoEnd || this.checkDaysAfter({ ...correction, end: end ?? correction.end }, isBack);
  }

  /** False if the server doesn't answer now. */
  private async checkDaysAfter(correction: NotedCorrection, isBack = false): Promise<boolean> {
    const { member, date, before, end, wasClockedOut } = correction;
    if (isCutOff(correction) && !(await this.checkDayBefore(member, addDays(date, -1))))
      return false;
    if (before.logout !== '00:00') {
      // today's part of a night without an end includes the morning, when the member may have come to work
      if (!before.logout && !end && !isBack) this.tellClockedOut(member);
      return true;
    }
    const [next, today] = [addDays(date, 1), this.today()];
    const seen = await this.crew.timesOn(next, member.id);
    if (!seen) return false;
    const hasWorkedOn = end === LAST_MINUTE;
    if (nightIn(seen)) {
      if (!hasWorkedOn) await this.askForNight(member, next, seen);
      return true;
    }
    const seenToday = next === today ? seen : await this.crew.timesOn(today, member.id);
    if (!seenToday) return false;
    if (!wasClockedOut && seenToday.times?.length === 0) this.tellClockedOut(member);
    else if (!seen.times && !hasWorkedOn) {
      // Amir forgot to clock out on Friday: on Monday the user can delete that day's part, but not the weekend's
      await this.askForNight(member, today, seenToday);
      this.tellToCheck(member, next);
    }
    return true;
  }

  /** Tells that too much may count on a day whose times the user can't correct. */
  private tellToCheck({ name }: Correction['member'], date: Day): void {
    const day = formatDate(this.config, date, 'date');
    const text = questionAbout(this.translate.instant('a.checkHoursOfDay'), name, day);
    // the day after the corrected one may be the day before a deleted one
    this.alert.warning({ ...readable(text), unique: text });
  }

  /**
   * Says if a day still counts until midnight. Diego forgot to clock out on Monday, and only corrects the time that he sees on
   * Tuesday. False if the server doesn't answer now.
   */
  private async checkDayBefore(member: Correction['member'], date: Day): Promise<boolean> {
    const seen = await this.crew.timesOn(date, member.id);
    if (!seen) return false;
    const last = seen.times?.find(({ logout }) => logout === '00:00');
    if (!seen.times || (last && !seen.canCorrect)) this.tellToCheck(member, date);
    else if (last)
      this.alert.warning(readable(this.textAbout('a.countsUntilMidnight', member, date, last)));
    return true;
  }

  private textAbout(key: string, { name }: Correction['member'], date: Day, time: TimeEntry) {
    const [day, from, to] = [
      formatDate(this.config, date, 'date'),
      ...[time.login, time.logout].map((clock) => formatDate(this.config, clock, 'time')),
    ];
    return questionAbout(this.translate.instant(key), name, `${day}, ${from} - ${to}`);
  }

  /** Asks whether the time after midnight, if it still counts, is to be deleted. */
  private async askForNight(member: Correction['member'], date: Day, seen: TimesOfDay) {
    const rest = nightIn(seen);
    if (!rest) return;
    // users may delete times of their own on any day
    if (!seen.canCorrect && member.id !== this.users.UserId())
      return this.tellToCheck(member, date);
    const text = this.textAbout('a.deleteTimeAfterMidnight', member, date, rest);
    const isWrong = await this.alert.confirm(text, { class: '_danger' }, undefined, READING_TIME);
    if (!isWrong) return;
    const outcome = await this.crew.deleteTime(member.id, rest, date);
    await this.follow({ member, date, before: rest, end: '' }, outcome);
  }

  private tellClockedOut({ id, name }: Correction['member']): void {
    if (id === this.users.UserId()) return; // the tracker tells users about their own time
    this.alert.warning(readable(questionAbout(this.translate.instant('a.memberClockedOut'), name)));
  }

  private today(): Day {
    return wallClock(Date.now(), this.config.timezone()).slice(0, 10);
  }
}
