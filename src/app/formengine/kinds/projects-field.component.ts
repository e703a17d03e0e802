import { Component, computed } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyPipe } from '../../company/format/money.pipe';
import { MoneyMaskDirective } from '../controls/money/money-mask.directive';
import { FaultComponent } from '../fault.component';
import { MaybeAsync, latestValueSignal } from '../latest-value-signal';
import { makeReactive } from '../reactive';
import { ControlKind } from './control-kind';

/** An estimate or an invoice with an amount due, and its share of a payment. */
export interface PayableProject {
  no: string;
  calculation: { total: number; totalDue: number };
  /** Name of the project's status, and the CSS class for its colour. */
  state?: { name: string; tone: string };
  selected?: boolean;
  amount?: number | string | null;
}

/**
 * Chooses what a payment is for. The projects in the field's setting are changed in place, and the screen computes the
 * totals.
 */
@Component({
  selector: 'form-projects',
  imports: [FaultComponent, MoneyMaskDirective, MoneyPipe, TranslatePipe],
  templateUrl: './projects-field.component.html',
})
export class ProjectsField extends ControlKind {
  private readonly given = latestValueSignal(() =>
    this.setting<MaybeAsync<PayableProject[]>>('projects'),
  );
  /** The projects, which redraw when the screen selects them or changes their amounts in place. */
  protected readonly projects = computed(() =>
    (this.given() ?? []).map((project) => makeReactive(project, ['selected', 'amount'])),
  );

  protected readonly hasChosen = computed(() => this.projects().some(({ selected }) => selected));

  protected tick(project: PayableProject, selected: boolean): void {
    project.selected = selected;
    this.call('handleModelChange', project);
  }

  protected edit(project: PayableProject, amount: number | null): void {
    project.amount = amount;
    this.call('onChangeProjectAmount', project, amount);
  }
}
