/*
 * Holds an editable copy of a crew in one signal, `edit`, which the handlers replace by way of the
 * pure functions of `team-edit`. Rows and choices are computed from that signal, so a handler has
 * nothing else to update. Saving runs in order: questions to the user, a check that the result is
 * still wanted, then the request, while `isAsking` and `isTeamSaving` shut out a second start. The
 * lists of who and what is free travel inside `edit`, but are left out of what is kept or sent,
 * and are renewed separately.
 */
import {
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  linkedSignal,
  OnInit,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../../core/alert/alert.model';
import { AlertService } from '../../../core/alert/alert.service';
import { injectIsWanted } from '../../../core/modal/open-dialog';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import { ClickOutsideDirective } from '../../../core/ui/click-outside.directive';
import { ColonPipe } from '../../../core/ui/colon.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { moveRow, RowMove, SortRowsDirective } from '../../../core/ui/sort-rows.directive';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { WTextareaComponent } from '../../../formengine/controls/textarea/wtextarea.component';
import { IncompleteDirective } from '../../../formengine/incomplete.directive';
import { AskService } from '../../../offline/ask.service';
import { ConfigService } from '../../../company/config.service';
import type { EquipmentModel } from '../../../company/models/equipment.model';
import type { MemberModel } from '../../../company/models/member.model';
import type { TeamModel, TeamTool } from '../../../company/models/schedule.model';
import { UserService } from '../../../signin/user.service';
import { ScheduleService } from '../schedule.service';
import { RemovedMembersService } from './removed-members.service';
import {
  addEquipment,
  addMember,
  chooseDriver,
  chooseLeader,
  crewColors,
  driverChoices,
  EditedItem,
  editOf,
  initialsOf,
  lacksLeader,
  leaderChoices,
  removeItem,
  TeamEdit,
  withFree,
} from './team-edit';
import { keepInput } from '../../../formengine/kept-input.effect';

/** Creates or changes a crew for a day. */
@Component({
  selector: 'team-edit-modal',
  imports: [
    AvatarComponent,
    ClickOutsideDirective,
    ColonPipe,
    IconComponent,
    IncompleteDirective,
    SortRowsDirective,
    TranslatePipe,
    WSelectComponent,
    WTextareaComponent,
  ],
  templateUrl: './team-edit.dialog.html',
  styleUrl: './team-edit.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class TeamEditModalComponent implements OnInit {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly isWanted = injectIsWanted();
  private readonly removals = inject(RemovedMembersService);
  private readonly schedule = inject(ScheduleService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  protected readonly config = inject(ConfigService);

  readonly date = input.required<string>();
  /** The crew to change; without it a new one is created. */
  readonly team = input<TeamModel>();
  /** Members who may join the crew; by default those who are free on the day that the schedule shows. */
  readonly freeMembers = input<MemberModel[]>();
  /**
   * Equipment that may join the crew; by default the schedule's free equipment.
   */
  readonly freeEquipments = input<EquipmentModel[]>();
  readonly close = input.required<() => void>();

  /**
   * Begins anew when `team` changes and stays writable in between. Signals read in the computation
   * would be tracked like the source, so without `untracked` a refresh of the schedule's free
   * lists would discard the user's changes.
   */
  protected readonly edit = linkedSignal<TeamModel | undefined, TeamEdit>({
    source: this.team,
    // nothing else may begin it anew: the user has changed it
    computation: (team) =>
      untracked(() => {
        // A new crew starts with the first crew type and its colour. If there are no types,
        // `editOf` gets undefined for both and makes them no type and an empty colour.
        const [type] = this.config.crewTypes();
        return editOf(team ?? { crewId: type?._id, color: type?.color }, {
          freeMembers: this.freeMembers() ?? this.schedule.freeMembers(),
          freeEquipments: this.freeEquipments() ?? this.schedule.freeEquipments(),
        });
      }),
  });
  protected readonly days = computed(() => {
    const team = this.team();
    return team && this.schedule.daysOf(team);
  });
  /**
   * Read once when the dialog is created, so later changes of the schedule's free tools don't
   * reach an open dialog.
   */
  protected readonly freeTools = untracked(this.schedule.freeTools);
  /** Ids of the machines and tools that can't be used until they are repaired. */
  protected readonly inRepair = computed(() => {
    // The crew's own machines are added below because the free list needn't contain them.
    const free = this.freeEquipments() ?? this.schedule.freeEquipments();
    const known = [...(this.team()?.equipments ?? []), ...free, ...this.freeTools];
    return new Set(known.filter(({ isRepair }) => isRepair).map(({ _id }) => _id));
  });
  protected readonly leaders = computed(() => leaderChoices(this.edit(), this.nameOf));
  protected readonly drivers = computed(() => driverChoices(this.edit(), this.nameOf));
  /**
   * Members and machines are numbered separately, so both the user lookup and `isLeader` check the
   * type first. Otherwise a machine with id 7 would be shown as the leader when member 7 leads.
   */
  protected readonly rows = computed(() =>
    this.edit().items.map((item) => {
      const isMember = item.type === 'user';
      const { picture = '', color = '' } = isMember ? this.users.getUser(item._id) : {};
      return {
        item,
        isMember,
        picture,
        color,
        initials: initialsOf(item.name),
        isLeader: isMember && item._id === this.edit().leaderId,
      };
    }),
  );

  protected readonly crewColors = crewColors;
  protected readonly editColor = signal(false);
  protected readonly showMembers = signal(false);
  protected readonly showEqp = signal(false);
  protected readonly showTools = signal(false);
  protected readonly isTeamSaving = signal(false);
  /**
   * The name separates kept input by crew, as in `crew 7`, or for a new crew by day, as in `crew
   * on 2026-03-05`.
   */
  private readonly kept = keepInput({
    name: () => `crew ${this.team()?._id ?? `on ${this.date()}`}`,
    values: () => {
      // The free lists may be outdated when the input comes back, so they aren't kept with it.
      const { freeMembers: _, freeEquipments: __, ...edited } = this.edit();
      return edited;
    },
    restore: (edited) => {
      // The input goes in before the lists are renewed, because `withFree` filters them by the
      // items in the edit and marks items that are taken.
      this.change(edited);
      void this.renewFree();
    },
    seen: this.team,
    isSending: this.isTeamSaving,
  });
  /** Whether the user is being asked before the crew is saved or deleted. */
  private isAsking = false;

  /**
   * Finds people who are no longer in the edited items: first among the crew's original leader and
   * members, then among the users. It is an arrow function because it is handed to `leaderChoices`
   * and `driverChoices` without its object.
   */
  private readonly nameOf = (id: number) => {
    const { leader, members = [] } = this.team() ?? {};
    const member = [leader, ...members].find((one) => one?._id === id);
    return member?.fullName || this.users.getUser(id).name;
  };

  /**
   * The refresh has to end first, because for a new crew `renewFree` reads the schedule's own
   * lists and would otherwise apply the old ones.
   */
  ngOnInit(): void {
    // the day may have been open for a while; for an existing crew the opener has reloaded it
    if (!this.team()) void this.schedule.refresh().then(() => this.renewFree());
  }

  /**
   * Merges one level deep: fields that aren't named stay, while a given `items` or `tools`
   * replaces the whole list.
   */
  protected change(change: Partial<TeamEdit>): void {
    this.edit.update((edit) => ({ ...edit, ...change }));
  }

  /**
   * Replaces the colour too, even one that the user has picked before.
   */
  protected crewTypeChanged(crewId: number): void {
    this.change({ crewId, color: this.config.crew(crewId).color });
  }

  /**
   * A cleared choice comes as null, which `Number` turns into 0, the id for no leader.
   */
  protected onChangeLeader(id: number | null): void {
    this.edit.update((edit) => chooseLeader(edit, Number(id)));
  }

  protected addMember(member: MemberModel): void {
    this.edit.update((edit) => addMember(edit, member));
  }

  protected addEquipment(equipment: EquipmentModel): void {
    this.edit.update((edit) => addEquipment(edit, equipment));
  }

  protected addDriver(machine: EditedItem, driverId: number | null): void {
    this.edit.update((edit) => chooseDriver(edit, machine, driverId ?? undefined));
  }

  protected removeMember(item: EditedItem): void {
    this.edit.update((edit) => removeItem(edit, item));
  }

  /**
   * Tools have no list of their own among the free ones in `edit`, so `freeTools` isn't shortened
   * here.
   */
  protected addTool({ _id, name }: EquipmentModel): void {
    this.change({ tools: [...this.edit().tools, { _id, name }] });
  }

  /**
   * Compares by reference, so the caller has to pass the very object from `edit().tools`.
   */
  protected removeTool(tool: TeamTool): void {
    this.change({ tools: this.edit().tools.filter((one) => one !== tool) });
  }

  protected moveItem(move: RowMove): void {
    this.change({ items: moveRow(this.edit().items, move) });
  }

  protected moveTool(move: RowMove): void {
    this.change({ tools: moveRow(this.edit().tools, move) });
  }

  /** Whether a click isn't the second one of a double tap, which would hit the row that has moved up. */
  protected isFirstTap({ detail }: MouseEvent): boolean {
    // `detail` counts the clicks: 1 for the first tap, 2 for the second of a double tap. A click
    // made with the keyboard has 0 and therefore counts as well.
    return detail < 2;
  }

  /**
   * Does nothing during a save, which may fail and then needs the dialog with its input.
   */
  protected closeDialog(): void {
    if (!this.isTeamSaving()) this.close()();
  }

  /** Saves the crew. After a refusal the dialog stays open with the user's input. */
  protected async save(): Promise<void> {
    // `isAsking` covers the time of the questions and `isTeamSaving` that of the request, so a
    // second tap during either starts nothing.
    if (this.isTeamSaving() || this.isAsking) return;
    this.alert.destroy();
    const team = this.team();
    this.isAsking = true;
    // restored input may lack a member whom a colleague has added since
    const seen = team && { ...team, items: this.kept.seen<TeamModel>().items };
    // The leader question follows only if the removals were agreed to. A new crew has nobody to
    // remove and skips the first question.
    const isSure =
      (!seen || (await this.removals.confirm(seen, this.edit().items))) &&
      (await this.isSureOfLeader());
    this.isAsking = false;
    if (!isSure) return;
    // Checked again after the questions, as the wait for an answer can be long. If the result
    // isn't wanted any more, nothing is sent and the user is told.
    if (!this.isWanted()) return this.ask.tellCancelled('c.crew');
    this.isTeamSaving.set(true);
    this.config.modalSpinner.set(true);
    const outcome = await this.schedule
      .saveTeam(this.record(), this.date(), this.kept.seen(), this.isWanted)
      .finally(() => {
        // Reset even if the request rejects, because the dialog could otherwise be neither closed
        // nor saved again.
        this.isTeamSaving.set(false);
        this.config.modalSpinner.set(false);
      });
    // Each outcome but `failed` closes the dialog. After a failure, renewed lists mark the items
    // that another crew has got meanwhile.
    if (outcome === 'failed') await this.renewFree();
    else this.close()();
  }

  /** Asks about a missing leader, but not at each change of a crew that has had none before. */
  private async isSureOfLeader(): Promise<boolean> {
    const team = this.team();
    // A crew without any members doesn't lack a leader either, so it is saved without this
    // question.
    if (!lacksLeader(this.edit()) || (team && lacksLeader(team))) return true;
    const question: string = this.translate.instant('a.crewLacksLeader');
    return this.alert.confirm(question, undefined, undefined, READING_TIME);
  }

  /**
   * `isAsking` stays set until `deleteTeam` has ended, which also keeps `save` from starting. The
   * dialog closes only if the crew is gone.
   */
  protected async delete(id: number): Promise<void> {
    if (this.isAsking || this.isTeamSaving()) return;
    this.isAsking = true;
    const isGone = await this.schedule.deleteTeam(id).finally(() => (this.isAsking = false));
    if (isGone) this.close()();
  }

  /**
   * Builds what is sent: the edit without its free lists and, for an existing crew, the id and
   * dates it was opened with.
   */
  private record(): Partial<TeamModel> {
    const { freeMembers: _, freeEquipments: __, ...edited } = this.edit();
    const team = this.team();
    if (!team) return edited;
    const { _id, dateStart, dateEnd } = team;
    // The leader's record has to follow the id. An unchanged id keeps the crew's record, a new id
    // such as 8 gets one with the name from the choices, and 0 gives undefined.
    const { leaderId } = edited;
    const leader =
      leaderId === team.leaderId
        ? team.leader
        : leaderId
          ? { _id: leaderId, fullName: this.leaders().find((one) => one._id === leaderId)?.name }
          : undefined;
    return { ...edited, _id, dateStart, dateEnd, leader };
  }

  /** Updates the lists of free members and equipment, as a colleague may have taken some. */
  private async renewFree(): Promise<void> {
    // Offline, or once the dialog is destroyed, the present lists stay as they are.
    if (this.destroyRef.destroyed || !this.config.online()) return;
    const { _id, items = [] } = this.team() ?? {};
    const free = _id
      ? await this.schedule.getTeamFreeMembers(_id)
      : { freeMembers: this.schedule.freeMembers(), freeItems: this.schedule.freeEquipments() };
    if (!free) return;
    const { freeMembers, freeItems: freeEquipments } = free;
    // `update` takes the edit as it is after the wait, so changes made during the request survive.
    // `items` are those the crew was opened with, which `withFree` doesn't mark as taken.
    this.edit.update((edit) => withFree(edit, { freeMembers, freeEquipments }, items));
  }
}
