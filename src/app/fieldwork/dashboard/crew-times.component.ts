/*
 * Merges the times that the data input holds with what the user has typed, and shows both as rows.
 * Typed input lives in one record, by the key of its entry, and goes through edit and forget;
 * KeptInput stores it by day and restores it. Saving and deleting go through FwDashboardService,
 * and ForgottenClockOuts is told each outcome. Input is dropped only when the attempt hasn't
 * failed, the user removes it or another day is shown.
 */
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
import { AlertService } from '../../core/alert/alert.service';
import { newTemporaryId } from '../../core/records';
import { questionAbout } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { KeptInput } from '../../formengine/kept-input.effect';
import { ConfigService } from '../../company/config.service';
import { UserService } from '../../signin/user.service';
import { wallClock } from '../tracker/tracker.model';
import {
  CrewMember,
  faultOf,
  FwDashboardData,
  isLeader,
  leaderFirst,
  TimeEntry,
} from './dashboard.model';
import { ForgottenClockOuts } from './forgotten-clock-outs.service';
import { FwDashboardService } from './fw-dashboard.service';

/** What the user has typed into a time entry, new or existing. The input stays until the server has accepted it. */
interface Typed extends Partial<TimeEntry> {
  /**
   * Needed for new entries, which aren't yet among any member's times: members uses it to put them
   * under the right person.
   */
  member: number;
  /** The entry's times when the user began to type. */
  seen?: Partial<TimeEntry>;
  /** Whether the user has typed since the last attempt to save the entry. */
  updated: boolean;
  /**
   * While set, a second save is ignored, the input isn't stored for later, and a known entry with
   * the same times is hidden if this one is new.
   */
  isSaving?: boolean;
}

/**
 * Stands for the time of each new row. removeTime recognises such a row by this very object, so
 * pass it on and don't copy it.
 */
const noTime: TimeEntry = { login: '', logout: '' };

const nameOf = ({ id, name }: CrewMember) => ({ id, name });

/**
 * Compares the times alone, as a new entry has no id to compare.
 */
const isSame = (one: Partial<TimeEntry>, other: Partial<TimeEntry>) =>
  one.login === other.login && one.logout === other.logout;

/**
 * Member 7 with login_id 52 gives "7 52", which stays the same when the times change. A queued
 * entry has no id, so its times take that place: "7 08:00 16:30". Keys of new rows start with
 * "new" instead, which tells the two kinds apart.
 */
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
  private readonly forgotten = inject(ForgottenClockOuts);

  readonly data = input.required<FwDashboardData>();
  /**
   * A separate signal, so that fresh data for the same day leaves the date equal and doesn't clear
   * the typed times.
   */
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
      // Members without the lead may still edit their own times.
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
          const isWaiting = !time.login_id;
          const isOnlyHere = isWaiting && this.crew.isOnlyHere(member.id, time);
          return { key: keyOf(member, time), time, isClosed, isWaiting, isOnlyHere };
        });
      // Hours are rounded to two decimals, so 7.456 becomes 7.46, and a missing total shows as 0.
      // On a locked day only the leader can add a time, and only an own one.
      return {
        member,
        isLeader: isLeader(data, member.id),
        hours: Math.round((Number(member.total_hrs) || 0) * 100) / 100,
        canAdd: mayEdit && (!data.lock || (leads && isMine)),
        isPaid: data.lock && Number(member.total_hrs) > 0,
        rows: [...known, ...added].map((row) => {
          const typedRow = typed[row.key];
          // Typed fields win over the known ones; a field that wasn't typed keeps showing the
          // known value.
          const { login, logout } = { ...row.time, ...typedRow };
          // A row without typed input passes the first test. After a refused or finished attempt
          // updated is false, so the row can't be saved until the user types again.
          const canSave = (typedRow?.updated ?? true) && !!login && !!logout;
          return {
            isClosed: false,
            isWaiting: false,
            isOnlyHere: false,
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
    // Empty new rows aren't worth keeping, and a row that is being saved could be entered twice if
    // it were restored.
    const isTyped = ({ login, logout, isSaving }: Typed) => !isSaving && !!(login || logout);
    const kept = new KeptInput({
      name: () => `crew_times ${this.date()}`,
      values: () => ({
        times: Object.fromEntries(Object.entries(this.typed()).filter(([, time]) => isTyped(time))),
      }),
      // What has been typed by the time the stored input arrives wins over it.
      restore: ({ times }) =>
        this.typed.update((typed) => ({ ...(times as Record<string, Typed>), ...typed })),
    });
    // Runs for each new date. Signals read inside open() must not trigger it again, hence
    // untracked.
    effect(() => {
      this.date();
      untracked(() => void kept.open());
    });
  }

  /**
   * With updated false the row can't be saved until something is typed.
   */
  protected addTime({ id }: CrewMember): void {
    const time = { member: id, login: '', logout: '', updated: false };
    this.typed.update((all) => ({ ...all, [`new ${newTemporaryId()}`]: time }));
  }

  protected edit(member: CrewMember, key: string, change: Partial<Typed>): void {
    const { login, logout } = member.times.find((time) => keyOf(member, time) === key) ?? noTime;
    // Picks the current value of just those fields that this change touches.
    const shown = { ...('login' in change && { login }), ...('logout' in change && { logout }) };
    this.typed.update((all) => {
      const before = all[key] ?? { member: member.id };
      // The earlier seen comes last, so the first value wins. If the entry showed 08:00 when the
      // user began and the office then sets 08:15, seen.login remains 08:00 however often the user
      // types.
      const seen = { ...shown, ...before.seen };
      // updated stands before the change, so that callers such as updateTime can set it to false.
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
    // Taken before the wait, as the page may show another day when the answer comes.
    const date = this.date();
    // Puts the times into the record before they are checked, so a refused entry keeps its input.
    this.edit(member, key, { login, logout, updated: false });
    const fault = faultOf(typed, date, wallClock(Date.now(), this.config.timezone()));
    if (fault) return this.alert.error(this.translate.instant(fault));

    this.edit(member, key, { updated: false, isSaving: true });
    const { login_id } = known;
    // The id is sent only for an existing entry; a new one goes without it.
    const time = { login, logout, ...(login_id && { login_id }) };
    // Times that the user saw when beginning to type replace those known now.
    const seen = { ...known, ...this.typed()[key].seen };
    const outcome = await this.crew.saveTime(member.id, time, seen);
    void this.forgotten.follow(
      { member: nameOf(member), date, before: known, start: login, end: logout },
      outcome,
    );
    if (!this.typed()[key]) return; // the user has opened another day meanwhile
    // The input stays, and updated is true again so that the user can retry at once.
    if (outcome === 'failed') return this.edit(member, key, { updated: true, isSaving: false });
    this.forget(key);
    // Read anew, because member dates from before the save.
    const saved = this.data().members.find(({ id }) => id === member.id);
    // The id of a new entry isn't known here, so it is found by its times.
    const entry = saved?.times.find((one) =>
      login_id ? one.login_id === login_id : isSame(one, typed),
    );
    // Leaves the saved row with nothing to save until the user types again.
    if (entry) this.edit(member, keyOf(member, entry), { updated: false });
  }

  protected async removeTime(member: CrewMember, key: string, time: TimeEntry): Promise<void> {
    // A new row was never sent, so it goes without a question.
    if (time === noTime) return this.forget(key);
    const question = questionAbout(this.translate.instant('a.removeSelectedTime'), member.name);
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return;
    // An entry without an id is taken back instead of deleted, as there is no id to delete it by.
    if (!time.login_id) {
      this.forget(key);
      return this.crew.takeBackTime(member.id, time);
    }
    const date = this.date();
    const outcome = await this.crew.deleteTime(member.id, time, date);
    void this.forgotten.follow({ member: nameOf(member), date, before: time, end: '' }, outcome);
    // After a failure the entry remains, and so does what was typed into it.
    if (outcome !== 'failed') this.forget(key);
  }

  /**
   * Builds a new record without the key, as the signal wouldn't notify if the same object were
   * changed in place.
   */
  private forget(key: string): void {
    this.typed.update(({ [key]: _, ...others }) => others);
  }
}
