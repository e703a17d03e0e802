/*
 * Offers the service's list of users in a searchable select and emits what the select returns. It
 * holds no state of its own: the choice comes in through `selected` and has to be bound back by
 * the parent.
 */
import { Component, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { UserModel } from '../../../signin/user.model';
import { UserService } from '../../../signin/user.service';
import { Picker } from '../select/picker.directive';
import { WSelectComponent } from '../select/wselect.component';

/** Picks one of all users of the company. */
@Component({
  selector: 'select-employee',
  imports: [TranslatePipe, WSelectComponent],
  template: `<wselect
    templateDom="estimator"
    [label]="title() || ('cl.employee' | translate)"
    [items]="users()"
    [set]="selected()"
    [returnType]="returnType()"
    [searchable]="true"
    [placeholder]="placeholder()"
    [requiredIcon]="requiredIcon()"
    [wrapperClass]="class()"
    [disabled]="disabled()"
    [fault]="fault()"
    (modelChange)="wChange.emit($event)"
  />`,
})
export class SelectEmployeeComponent extends Picker {
  /** The chosen user, or their id. */
  readonly selected = input<unknown>();
  /**
   * Decides what `wChange` emits: the whole user by default, or the number with 'id'.
   */
  readonly returnType = input<'object' | 'id'>('object');
  /**
   * Replaces the translated default label; an empty title keeps the default.
   */
  readonly title = input('');
  readonly requiredIcon = input(false);
  readonly wChange = output<UserModel | number | null>();

  /**
   * This is the service's signal itself, so users loaded later appear by themselves. Unlike
   * `SelectAssignedToComponent`, this class doesn't call `loadUsers`.
   */
  protected readonly users = inject(UserService).users;

  // Part of the component's interface, not used by the app's screens.

  readonly placeholder = input<string>();
  readonly class = input('');
}
