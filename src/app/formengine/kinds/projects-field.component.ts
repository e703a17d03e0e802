import { Component, computed } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyPipe } from '../../signin/format/money.pipe';
import { MoneyMaskDirective } from '../controls/money/money-mask.directive';
import { FaultComponent } from '../fault.component';
import { MaybeAsync, latestValueSignal } from '../latest-value-signal';
import { makeReactive } from '../reactive';
import { ControlKind } from './control-kind';

/** An estimate or an invoice on which something is due, and its share of a payment. */
export interface PayableProject {
  no: string;
  calculation: { total: number; totalDue: number };
  /** Its status, and the class that colours it. */
  state?: { name: string; tone: string };
  selected?: boolean;
  amount?: number | string | null;
}

/** What a payment is for. It changes the projects of its setting in place, and leaves the sums to the screen. */
@Component({
  selector: 'form-projects',
  imports: [FaultComponent, MoneyMaskDirective, MoneyPipe, TranslatePipe],
  templateUrl: './projects-field.component.html',
})
export class ProjectsField extends ControlKind {
  private readonly given = latestValueSignal(() =>
    this.setting<MaybeAsync<PayableProject[]>>('projects'),
  );
  /** The screen, too, ticks them and spreads amounts over them in place. */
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
