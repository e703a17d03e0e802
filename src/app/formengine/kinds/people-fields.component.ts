/*
 * Wraps the pickers for contacts, estimators, employees and assigned people as form fields. Data
 * runs from the stored value into the picker, and from the picker's event back into the
 * submission; only the contact leaves storing to a setting. The two kinds with a `returnType` can
 * hold either an id or a whole object, and their defaults differ.
 */
import { Component, computed, inject } from '@angular/core';
import { areIdsEqual } from '../../core/records';
import { UserService } from '../../signin/user.service';
import { SelectAssignedToComponent } from '../controls/people/select-assigned-to.component';
import { SelectContactComponent } from '../controls/people/select-contact.component';
import { SelectEmployeeComponent } from '../controls/people/select-employee.component';
import { SelectEstimatorComponent } from '../controls/people/select-estimator.component';
import { PickerKind } from './picker-kind';

/** Picks a contact. The screen stores the choice itself, in the setting `onChange`. */
@Component({
  selector: 'form-select-contact',
  imports: [SelectContactComponent],
  template: `<select-contact
    #control
    [id]="'formSelectContact_' + key()"
    [contacts]="$any(setting('items'))"
    [selected]="stored() || setting('selected')"
    [required]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (selectedChange)="call('onChange', $event)"
  />`,
})
export class SelectContactField extends PickerKind {}

/**
 * Holds an id unless the setting `returnType` is exactly `object`.
 */
@Component({
  selector: 'form-select-estimator',
  imports: [SelectEstimatorComponent],
  template: `<select-estimator
    #control
    [id]="'formSelectEstimator_' + key()"
    [selected]="stored()"
    [returnType]="text('returnType') === 'object' ? 'object' : 'id'"
    [required]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (selectedChange)="write($event)"
  />`,
})
export class SelectEstimatorField extends PickerKind {}

/**
 * Holds the whole user unless `returnType` is `id`, the reverse of the estimator's default.
 */
@Component({
  selector: 'form-select-employee',
  imports: [SelectEmployeeComponent],
  template: `<select-employee
    #control
    [id]="'formSelectEmployee_' + key()"
    [title]="label()"
    [selected]="stored()"
    [returnType]="returnType()"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (wChange)="write($event)"
  />`,
})
export class SelectEmployeeField extends PickerKind {
  protected readonly returnType = computed(() =>
    this.text('returnType') === 'id' ? 'id' : 'object',
  );

  constructor() {
    super();
    // `inject` works only while the field is being constructed, so the service is fetched here and
    // not in the function below.
    const { users } = inject(UserService);
    this.startWith(() => {
      // The setting holds an id, but the value may have to be the whole user, so it is looked up
      // among the users. With 7 selected, the field starts with 7 or with user 7, depending on
      // `returnType`. An id that no user has gives undefined in both cases.
      const user = users().find(({ id }) => areIdsEqual(id, this.setting('selected')));
      return this.returnType() === 'id' ? user?.id : user;
    });
  }
}

/**
 * The choice is written before `wChange` is called, so that a listener finds it in the submission.
 */
@Component({
  selector: 'form-assigned',
  imports: [SelectAssignedToComponent],
  template: `<select-assigned-to
    #control
    [id]="'formSelectAssignedTo_' + key()"
    [selected]="stored()"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (wChange)="write($event); context().wChange()"
  />`,
})
export class AssignedField extends PickerKind {}
