/*
 * Loads a sample work order and shows its lines either in the job view or inside a summary form,
 * depending on a switch. The data flows one way: the answer goes into one signal, the job is
 * computed from it, and the form is computed from the job. Picking another sample only replaces
 * the work order, and the rest follows.
 */
import { Component, computed, inject, signal } from '@angular/core';
import type { Workorder } from '../../server/workorders/records';
import { EstimateItemsComponent } from '../app/fieldwork/job-items/estimate-items.component';
import { RadioInputComponent } from '../app/formengine/controls/radio/radio-input.component';
import { FormComponent } from '../app/formengine/form.component';
import { WFormService } from '../app/formengine/form.service';
import { AskService } from '../app/signin/ask.service';
import { UserService } from '../app/signin/user.service';
import { ReportsComponent } from './reports.component';

/** The lines of a work order as its crew sees them: on the job, and in the summary. The user leads the crew. */
@Component({
  selector: 'bench-job',
  imports: [EstimateItemsComponent, FormComponent, RadioInputComponent, ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad form">
      <radio-input [items]="samples" [selected]="job()?.woId" (selectedChange)="load($event)" />
      <label class="check">
        <input type="checkbox" role="switch" (change)="isSummary.set(!isSummary())" />Summary
      </label>
      @if (job(); as job) {
        @if (isSummary()) {
          <wnform
            [config]="summary()"
            (wSubmit)="reports.add('used', used()); summary().clearSubmition()"
          />
        } @else {
          <section class="card">
            <app-estimate-items [data]="job" [items]="job.services" />
          </section>
        }
      }
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class JobScreen {
  private readonly ask = inject(AskService);
  private readonly forms = inject(WFormService);
  private readonly users = inject(UserService);

  /**
   * The values are work order ids, which the radio control passes to `load` and compares with the
   * `woId` of the current job.
   */
  protected readonly samples = [
    { name: 'Add-ons', value: 60028 },
    { name: 'Product', value: 60026 },
    { name: 'Bundle', value: 60015 },
    { name: 'Invoiced', value: 60013 },
  ];
  protected readonly isSummary = signal(false);
  /**
   * Undefined until the first answer arrives; the template shows neither view until then.
   */
  private readonly workorder = signal<Workorder | undefined>(undefined);

  /**
   * Reshapes the work order into what the items component takes. The id is given twice, as `id`
   * and `woId`, and the signed-in user is named as leader whoever is on the crew.
   */
  protected readonly job = computed(() => {
    // The empty object lets the destructuring work before anything is loaded; both values are then
    // undefined and so is the job.
    const { id, estimate } = this.workorder() ?? {};
    if (!id || !estimate) return undefined;
    return {
      id,
      woId: id,
      leaderId: this.users.user().id,
      estimate_creation_date: estimate.date_created,
      services: estimate.estimates_service,
    };
  });
  /**
   * Asks the service for the form again when the job changes, since the lines are passed inside
   * the field values and not as an input. As a computed signal it returns the same form between
   * changes, so the template and the submit handler work on one object.
   */
  protected readonly summary = computed(() => {
    const fields = Object.entries({
      Data: this.job(),
      Items: this.job()?.services,
      Services: this.users,
      showPrice: true,
      isSummary: true,
    }).map(([name, value]) => ({ name, value }));
    return this.forms.getForm('summary', {
      components: [
        { name: 'EstimateItems', key: 'items', fields },
        { name: 'Button', fields: [{ name: 'Label', value: 'Save' }] },
      ],
    });
  });

  /**
   * Starts with the first sample, 60028. The promise isn't awaited, as a constructor can't wait
   * for it.
   */
  constructor() {
    void this.load(this.samples[0].value);
  }

  protected async load(id: number): Promise<void> {
    const answer = await this.ask.get<Workorder>(`/workorders/fetch/${id}`);
    // After a failure the user is told and the previous work order stays on the page, so the
    // radio's bound value stays with it too.
    if (answer.failure) this.ask.tell(answer);
    else this.workorder.set(answer.data);
  }

  /**
   * Flattens the add-ons of all lines into one list in line order: a line with add-ons used 2 and
   * 0 followed by one used 5 gives [2, 0, 5]. A line with an empty add-on list contributes
   * nothing, and without a job the result is undefined.
   */
  protected used(): number[] | undefined {
    return this.job()?.services.flatMap(({ addons }) => addons.map(({ used }) => used));
  }
}
