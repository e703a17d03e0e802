import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import type { Day } from '../../../../server/core/records';
import { READING_TIME, readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { formatDate } from '../../core/dates';
import { newTemporaryId } from '../../core/records';
import { questionAbout } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { KeptInput } from '../../formengine/kept-input.effect';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { addDays, wallClock } from '../tracker/tracker.model';
import {
  CrewMember,
  faultOf,
  FwDashboardData,
  isLeader,
  leaderFirst,
  TimeEntry,
} from './dashboard.model';
import { FwDashboardService } from './fw-dashboard.service';

/** What the user has typed into a time entry, new or existing. The input stays until the server has accepted it. */
interface Typed extends Partial<TimeEntry> {
  member: number;
  /** The entry's times when the user began to type. */
  seen?: Partial<TimeEntry>;
  /** Whether the user has typed since the last attempt to save the entry. */
  updated: boolean;
  isSaving?: boolean;
}

/** The latest end that can be entered for a day, after which work may go on past midnight. */
const LAST_MINUTE = '23:59';

const noTime: TimeEntry = { login: '', logout: '' };

const isSame = (one: Partial<TimeEntry>, other: Partial<TimeEntry>) =>
  one.login === other.login && one.logout === other.logout;

const keyOf = (member: CrewMember, { login, logout, login_id }: TimeEntry) =>
  `${member.id} ${login_id ?? `${login} ${logout}`}`;

/** Shows when each member of the crew worked on a day. The leader adds, changes and deletes these times. */
@Component({
  selector: 'crew-times',
  imports: [IconComponent, TranslatePipe, WInputComponent],
  host: { class: 'pad form' },
  templateUrl: './crew-times.component.html',
  styleUrl: './crew-times.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class CrewTimesComponent {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly crew = inject(FwDashboardService);

  readonly data = input.required<FwDashboardData>();
  private readonly date = computed(() => this.data().dashboardDate);

  /** Typed times by the key of their entry; cleared when another day is shown. */
  private readonly typed = linkedSignal<string, Record<string, Typed>>({
    source: this.date,
    computation: () => ({}),
  });

  protected readonly members = computed(() => {
    const [data, typed, me] = [this.data(), this.typed(), this.users.UserId()];
    const leads = isLeader(data, me);
    return leaderFirst(data).map((member) => {
      const isMine = member.id === me;
      const mayEdit = leads || isMine;
      const added = Object.entries(typed)
        .filter(([key, time]) => key.startsWith('new') && time.member === member.id)
        .map(([key, time]) => ({ key, time: noTime, isSaving: time.isSaving }));
      // a new entry that is being saved is still shown where it was typed
      const isOnItsWay = (time: TimeEntry) =>
        added.some(({ key, isSaving }) => isSaving && isSame(typed[key], time));
      const known = member.times
        .filter((time) => !isOnItsWay(time))
        .map((time) => {
          // a queued entry has no id yet, so it can't be changed
          const isClosed = data.lock || !mayEdit || !time.login_id;
          return { key: keyOf(member, time), time, isClosed, isWaiting: !time.login_id };
        });
      return {
        member,
        isLeader: isLeader(data, member.id),
        hours: Math.round((Number(member.total_hrs) || 0) * 100) / 100,
        canAdd: mayEdit && (!data.lock || (leads && isMine)),
        isPaid: data.lock && Number(member.total_hrs) > 0,
        rows: [...known, ...added].map((row) => {
          const typedRow = typed[row.key];
          const { login, logout } = { ...row.time, ...typedRow };
          const canSave = (typedRow?.updated ?? true) && !!login && !!logout;
          return {
            isClosed: false,
            isWaiting: false,
            ...row,
            login,
            logout,
            canSave,
            isSaving: typedRow?.isSaving,
          };
        }),
      };
    });
  });

  constructor() {
    const isTyped = ({ login, logout, isSaving }: Typed) => !isSaving && !!(login || logout);
    const kept = new KeptInput({
      name: () => `crew_times ${this.date()}`,
      values: () => ({
        times: Object.fromEntries(Object.entries(this.typed()).filter(([, time]) => isTyped(time))),
      }),
      restore: ({ times }) =>
        this.typed.update((typed) => ({ ...(times as Record<string, Typed>), ...typed })),
    });
    effect(() => {
      this.date();
      untracked(() => void kept.open());
    });
  }

  protected addTime({ id }: CrewMember): void {
    const time = { member: id, login: '', logout: '', updated: false };
    this.typed.update((all) => ({ ...all, [`new ${newTemporaryId()}`]: time }));
  }

  protected edit(member: CrewMember, key: string, change: Partial<Typed>): void {
    const { login, logout } = member.times.find((time) => keyOf(member, time) === key) ?? noTime;
    const shown = { ...('login' in change && { login }), ...('logout' in change && { logout }) };
    this.typed.update((all) => {
      const before = all[key] ?? { member: member.id };
      const seen = { ...shown, ...before.seen };
      return { ...all, [key]: { ...before, updated: true, ...change, seen } };
    });
  }

  protected async updateTime(
    member: CrewMember,
    key: string,
    known: TimeEntry,
    typed: { login: string; logout: string },
  ): Promise<void> {
    if (this.typed()[key]?.isSaving) return; // a double tap
    const { login, logout } = typed;
    const date = this.date();
    this.edit(member, key, { login, logout, updated: false });
    const fault = faultOf(typed, date, wallClock(Date.now(), this.config.timezone()));
    if (fault) return this.alert.error(this.translate.instant(fault));

    this.edit(member, key, { updated: false, isSaving: true });
    const { login_id } = known;
    const time = { login, logout, ...(login_id && { login_id }) };
    const seen = { ...known, ...this.typed()[key].seen };
    const outcome = await this.crew.saveTime(member.id, time, seen);
    if (outcome === 'taken') void this.checkDaysAfter(member, date, known, logout);
    if (!this.typed()[key]) return; // the user has opened another day meanwhile
    if (outcome === 'failed') return this.edit(member, key, { updated: true, isSaving: false });
    this.forget(key);
    const saved = this.data().members.find(({ id }) => id === member.id);
    const entry = saved?.times.find((one) =>
      login_id ? one.login_id === login_id : isSame(one, typed),
    );
    if (entry) this.edit(member, keyOf(member, entry), { updated: false });
  }

  protected async removeTime(member: CrewMember, key: string, time: TimeEntry): Promise<void> {
    if (!time.login_id) return this.forget(key);
    const question = questionAbout(this.translate.instant('a.removeSelectedTime'), member.name);
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return;
    const date = this.date();
    const outcome = await this.crew.deleteTime(member.id, time, date);
    if (outcome === 'taken') void this.checkDaysAfter(member, date, time);
    if (outcome !== 'failed') this.forget(key);
  }

  /**
   * Looks at what the correction of a day's last time has left on the days after it, if that time had no end on its day. Amir
   * forgot to clock out on Monday, and Diego enters the end on Tuesday. If Amir has clocked out in the morning, the night still
   * counts. If he hasn't, he is clocked out now, and may be at work.
   */
  private async checkDaysAfter(
    member: CrewMember,
    date: Day,
    before: TimeEntry,
    end = '',
  ): Promise<void> {
    const { id, name } = member;
    // without an end, today's part of the night includes the morning, when the member may have come to work
    const isDeletedNight = before.login === '00:00' && !before.logout && !end;
    if (isDeletedNight) return this.tellClockedOut(member);
    if (before.logout !== '00:00') return;
    const next = addDays(date, 1);
    const today = wallClock(Date.now(), this.config.timezone()).slice(0, 10);
    const wasClockedOut = await this.crew.hadNoTime(today, id);
    const times = await this.crew.timesOn(next, id);
    const rest = times?.find(({ login, logout }) => login === '00:00' && logout);
    if (rest) {
      if (end === LAST_MINUTE) return; // the night was worked
      const [day, from, to] = [
        formatDate(this.config, next, 'date'),
        ...[rest.login, rest.logout].map((time) => formatDate(this.config, time, 'time')),
      ];
      const question = this.translate.instant('a.deleteTimeAfterMidnight');
      const text = questionAbout(question, name, `${day}, ${from} - ${to}`);
      const isWrong = await this.alert.confirm(text, { class: '_danger' }, undefined, READING_TIME);
      if (!isWrong || (await this.crew.deleteTime(id, rest, next)) !== 'taken') return;
      return this.checkDaysAfter(member, next, rest);
    }
    const timesToday = next === today ? times : await this.crew.timesOn(today, id);
    if (!wasClockedOut && timesToday?.length === 0) this.tellClockedOut(member);
  }

  private tellClockedOut({ id, name }: CrewMember): void {
    if (id === this.users.UserId()) return; // the tracker tells users about their own time
    this.alert.warning(readable(questionAbout(this.translate.instant('a.memberClockedOut'), name)));
  }

  private forget(key: string): void {
    this.typed.update(({ [key]: _, ...others }) => others);
  }
}
