/*
 * Builds the list of users for a select and passes the choice on unchanged through `wChange`. The
 * list is computed from the inputs, the user's permissions and the loaded users, so it is rebuilt
 * when one of these changes, also while users are still arriving. Label, search and selection are
 * left to the inner select; `disabled` and `fault` come from `Picker`.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ConfigService } from '../../../company/config.service';
import { NOT_ASSIGNED } from '../../../signin/user.model';
import { UserService } from '../../../signin/user.service';
import { Picker } from '../select/picker.directive';
import type { SelectItems } from '../select/select-items';
import { WSelectComponent } from '../select/wselect.component';

/** Picks the user to whom a record is assigned, from the company's users grouped by role. */
@Component({
  selector: 'select-assigned-to',
  imports: [TranslatePipe, WSelectComponent],
  template: `<wselect
    [label]="'c.assignedTo' | translate"
    [items]="items()"
    [grouped]="!onlyEstimators()"
    [set]="selected()"
    [multiple]="multiple()"
    [searchable]="true"
    [placeholder]="placeholder()"
    [placeholderName]="placeholderName()"
    [disabled]="disabled()"
    [requiredIcon]="requiredIcon()"
    [wrapperClass]="class()"
    [fault]="fault()"
    (modelChange)="wChange.emit($event)"
  />`,
})
export class SelectAssignedToComponent extends Picker {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);

  /** Id of the chosen user, or a list of ids. */
  readonly selected = input<unknown>();
  readonly requiredIcon = input(false);
  readonly wChange = output<number | number[] | null>();

  /**
   * The order of the checks decides: `onlyEstimators` wins over `usePermission`, so a user with
   * restricted access still sees all estimators there. That case returns a flat list and the
   * others return groups, which must agree with `[grouped]` in the template.
   */
  protected readonly items = computed<SelectItems>(() => {
    const nobody = this.notAssignedOption()
      ? [{ id: NOT_ASSIGNED, name: this.translate.instant('c.notAssigned') }]
      : [];
    if (this.onlyEstimators()) return [...nobody, ...this.users.estimators()];
    // Converted because the access may be the text "1" as well as the number 1. Any other value,
    // also a missing one, leaves only the current user.
    if (this.usePermission() && Number(this.config.permissions().CL) !== 1) {
      return { groups: [{ items: [...nobody, this.users.user()] }] };
    }
    const all = this.users.users();
    // The groups appear in the order of these keys. They may overlap: a user with both roles is
    // listed in the first two, but never among the others.
    const byRole = Object.entries({
      'c.estimators': all.filter((user) => user.isEstimator),
      'c.fieldworkers': all.filter((user) => user.isFieldworker),
      'c.others': all.filter((user) => !user.isEstimator && !user.isFieldworker),
    }).map(([title, items]) => ({ title: this.translate.instant(title), expanded: true, items }));
    // Without `notAssignedOption` the first group is empty.
    return { groups: [{ items: nobody }, ...byRole] };
  });

  constructor() {
    super();
    // Loads only if no users are there yet. Nothing waits for the result, as `items` follows the
    // service's list.
    if (!this.users.users().length) void this.users.loadUsers();
  }

  // Part of the component's interface, not used by the app's screens.

  readonly multiple = input(false);
  readonly onlyEstimators = input(false);
  readonly notAssignedOption = input(false);

  /** Whether users without full access to clients and leads can choose only themselves. */
  readonly usePermission = input(false);

  readonly placeholder = input<string>();
  readonly placeholderName = input('');
  readonly class = input('');
}
