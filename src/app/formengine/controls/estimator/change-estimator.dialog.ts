import { Component, computed, inject, Injector, input, linkedSignal, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { injectIsWanted } from '../../../core/modal/open-dialog';
import { hasAllWords } from '../../../core/text';
import { AvatarComponent } from '../../../core/ui/avatar.component';
import { IconComponent } from '../../../core/ui/icon.component';
import { PlannedVisits } from '../../../clients/planned-visits.service';
import { EstimateService } from '../../../estimates/estimate.service';
import { LeadService } from '../../../leads/lead.service';
import type { PersonModel } from '../../../company/models/person.model';
import { UserService } from '../../../signin/user.service';
import type { Choosing } from '../select/select-items';
import { SelectRowComponent } from '../select/select-row.component';
import { SelectSheetComponent } from '../select/select-sheet.component';
import { entryOf, EstimatorEntry, NotAssigned, personOf, usersFor } from './estimator-entries';
import { keepInput } from '../../kept-input.effect';

/** Chooses a user, who may be assigned to a lead or an estimate at once, or several users for a filter. */
@Component({
  selector: 'change-estimator-modal',
  imports: [
    AvatarComponent,
    IconComponent,
    SelectRowComponent,
    SelectSheetComponent,
    TranslatePipe,
  ],
  templateUrl: './change-estimator.dialog.html',
})
export class ChangeEstimatorModalComponent implements Choosing<EstimatorEntry> {
  private readonly injector = inject(Injector);
  private readonly isWanted = injectIsWanted();
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  readonly multiple = input(false);
  /** The type of record to which the chosen user is assigned; with null the choice is only reported. */
  readonly type = input<'lead' | 'estimate' | null>('lead');
  readonly entityId = input<number | null>();
  /** Ids of the users chosen at first; null for "Unassigned", undefined where it isn't known. */
  readonly estimatorId = input<readonly (number | null | undefined)[] | null>();
  /** Title of the dialog. By default it is "Select new assignee", and for an empty text "Estimators". */
  readonly title = input<string>();
  readonly useAssignToMe = input(true);
  readonly useNotAssigned = input(true);
  /** Whether all users are offered, not only estimators, and without "Assign to me" and "Unassigned". */
  readonly showAllUsers = input(false);
  /** Whether inactive users can be shown, if one of them is chosen at first. */
  readonly showInactiveUsersToggle = input(false);
  /** Called with the chosen user, or with a list when `multiple` is set. */
  readonly onEstimatorChange = input<
    ((choice: PersonModel) => void) | ((choice: (PersonModel | NotAssigned)[]) => void)
  >();
  readonly close = input.required<() => void>();
  /** Closes the dialog; if the user has entered something, it asks first. */
  readonly leave = input.required<() => void>();

  protected readonly heading = computed<string>(
    () =>
      (this.title() ?? this.translate.instant('e.selectNewAssignee')) ||
      this.translate.instant('c.estimators'),
  );
  protected readonly text = signal('');

  private readonly opening = computed(() =>
    (this.estimatorId() ?? []).filter((id) => id !== undefined).map((id) => Number(id) || null),
  );
  /** Ids of the chosen users, in the order in which they were chosen. */
  private readonly ids = linkedSignal(this.opening);

  /** All inactive users, including those among the normal users who became inactive later. */
  private readonly dismissed = computed(() => [
    ...this.users.inactiveUsers(),
    ...this.users.users().filter(({ inactive }) => inactive),
  ]);
  protected readonly hasToggle = computed(
    () =>
      this.showInactiveUsersToggle() &&
      this.dismissed().some(({ id }) => this.opening().includes(Number(id))),
  );
  protected readonly includeInactive = linkedSignal(this.hasToggle);

  private readonly entries = computed<EstimatorEntry[]>(() => {
    const access = this.users.currentUserCRMAccessPermission;
    if (access === null) return [];
    const me = this.users.user();
    const special: EstimatorEntry[] = [];
    if (this.useNotAssigned() && !this.showAllUsers()) {
      special.push({ id: null, name: this.translate.instant('c.notAssigned') });
    }
    if (this.useAssignToMe() && !this.showAllUsers()) {
      special.push(entryOf(me, this.translate.instant('c.assignToMe')));
    }
    const active = usersFor(access, me, this.users.users(), this.showAllUsers());
    const users = this.includeInactive()
      ? [...active, ...this.dismissed()].sort((one, other) => one.name.localeCompare(other.name))
      : active;
    const others = users.filter((user) => !special.some(({ id }) => id === user.id));
    return [...special, ...others.map((user) => entryOf(user))];
  });
  protected readonly lines = computed(() =>
    this.entries()
      .filter(({ name, user }) => hasAllWords([name, user?.name], this.text()))
      .map((item) => ({ item, level: 1 })),
  );

  private readonly isAsking = signal(!this.users.users().length);
  protected readonly isLoading = computed(() => this.isAsking() && !this.users.users().length);
  protected readonly isSaving = signal(false);

  readonly isDisabled = () => false;
  readonly nameOf = (entry: EstimatorEntry) => entry.name;

  constructor() {
    keepInput({ values: () => ({ ids: this.multiple() && [...this.ids()].sort() }) });
    if (this.isAsking()) void this.users.loadUsers().finally(() => this.isAsking.set(false));
  }

  isChosen({ id }: EstimatorEntry): boolean {
    return this.ids().includes(id);
  }

  item_onclick(entry: EstimatorEntry): void {
    if (!this.multiple()) return void this.submit(entry);
    const others = this.ids().filter((id) => id !== entry.id);
    this.ids.set(this.isChosen(entry) ? others : [...others, entry.id]);
  }

  protected selectAll(): void {
    const found = this.lines().map(({ item }) => item);
    const all = this.entries().filter((entry) => found.includes(entry) || entry.user?.inactive);
    this.ids.set(all.map(({ id }) => id));
  }

  protected selectNone(): void {
    this.ids.set([]);
  }

  protected toggleInactive(): void {
    this.includeInactive.update((shown) => !shown);
    this.ids.set(this.chosen().map(({ id }) => id));
  }

  protected save(): void {
    const choice = this.chosen().map((entry) =>
      entry.id === null ? { id: null, name: entry.name } : personOf(entry),
    );
    this.close()();
    this.report(choice);
  }

  private report(choice: PersonModel | (PersonModel | NotAssigned)[]): void {
    (this.onEstimatorChange() as ((reported: typeof choice) => void) | undefined)?.(choice);
  }

  /** The chosen entries, including those that the search doesn't show. */
  private chosen(): EstimatorEntry[] {
    return this.ids().flatMap((id) => this.entries().find((entry) => entry.id === id) ?? []);
  }

  private async submit(entry: EstimatorEntry): Promise<void> {
    if (this.isSaving()) return;
    const [type, entityId, before] = [this.type(), this.entityId(), this.ids()];
    const [seen] = this.estimatorId() ?? [];
    let chosen = entry;
    this.ids.set([entry.id]);
    if (entityId && (type === 'lead' || type === 'estimate')) {
      const records =
        type === 'lead' ? this.injector.get(LeadService) : this.injector.get(EstimateService);
      this.isSaving.set(true);
      // if a colleague has chosen too, the user may have let that stand
      const onTaken = (id: number | null) => {
        chosen = this.entries().find((one) => one.id === id) ?? entryOf(this.users.getUser(id!));
      };
      const { isWanted } = this;
      const outcome = await records.changeEstimator(entityId, entry.id, seen, onTaken, isWanted);
      this.isSaving.set(false);
      if (outcome === 'failed') return this.ids.set(before);
      if (type === 'lead') void this.injector.get(PlannedVisits).tellLeft(entityId, chosen.id);
    }
    // also when the user has closed the dialog meanwhile: the record has changed
    this.report(personOf(chosen));
    this.close()();
  }
}
