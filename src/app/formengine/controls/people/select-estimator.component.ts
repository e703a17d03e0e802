/*
 * Shows the estimators from the user service in a searchable select, with its own row template for
 * the entry that stands for nobody. The service supplies that entry as part of the list, and the
 * template recognises it by its `_id`. What the select returns is emitted unchanged.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { NOT_ASSIGNED } from '../../../signin/user.model';
import { EstimatorOption, UserService } from '../../../signin/user.service';
import { Picker } from '../select/picker.directive';
import { SelectItemDirective } from '../select/select-item.directive';
import { SelectRowComponent } from '../select/select-row.component';
import { SelectViewComponent } from '../select/select-view.component';
import { WSelectComponent } from '../select/wselect.component';

/** Picks the estimator of a lead or an estimate: nobody, the current user, or another. */
@Component({
  selector: 'select-estimator',
  imports: [
    IconComponent,
    SelectItemDirective,
    SelectRowComponent,
    SelectViewComponent,
    TranslatePipe,
    WSelectComponent,
  ],
  template: `<wselect
    name="fullName"
    value="_id"
    [label]="'u.estimator' | translate"
    [items]="estimators()"
    [set]="selected()"
    [returnType]="returnType()"
    [searchable]="true"
    [requiredIcon]="required()"
    [disabled]="disabled()"
    [fault]="fault()"
    (modelChange)="selectedChange.emit($event)"
  >
    <ng-template select-item let-item="item" let-select="select">
      @let isNobody = item._id === nobody;
      <select-row [select]="select" [item]="item">
        @if (isNobody) {
          <span class="ava _none"><app-icon name="user-x" /></span>
        }
        <select-view [kind]="isNobody ? '' : 'estimator'" [item]="item" [name]="item.fullName" />
      </select-row>
    </ng-template>
  </wselect>`,
})
export class SelectEstimatorComponent extends Picker {
  private readonly users = inject(UserService);

  /** The chosen estimator, or their `_id`. */
  readonly selected = input<unknown>(0);
  /**
   * With 'id', choosing nobody emits the number `NOT_ASSIGNED` and not null, so a parent must
   * handle that id as a value of its own.
   */
  readonly returnType = input<'id' | 'object'>('id');
  readonly required = input(false);
  readonly selectedChange = output<EstimatorOption | number | null>();

  /**
   * A template can read only members of its class, so the constant is repeated here. A row whose
   * `_id` equals it gets the crossed-out user icon and an empty `kind` in place of 'estimator'.
   */
  protected readonly nobody = NOT_ASSIGNED;
  /**
   * `getEstimators` is a plain call, and `computed` tracks the signals read inside it. The list is
   * therefore kept between renderings and rebuilt when the users have come, even if the select is
   * already open.
   */
  protected readonly estimators = computed(() => this.users.getEstimators());
}
