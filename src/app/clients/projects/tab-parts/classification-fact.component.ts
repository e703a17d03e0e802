import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { EstimateCache } from '../../../estimates/list/estimate-cache.service';
import { ChangesService } from '../../../offline/changes.service';
import { ConfigService } from '../../../company/config.service';
import { ProjectService } from '../project.service';

/** A row of a tab's facts: the work's classification for the payroll, where the company uses that. */
@Component({
  selector: 'div[classification-fact]',
  imports: [TranslatePipe, WSelectComponent],
  template: `
    @if (config.payroll_pw_state()) {
      <dt>{{ 'f.workClassification' | translate }}</dt>
      <dd>
        <wselect
          type="link"
          [innerLabel]="'f.workClassification' | translate"
          [items]="config.pw_certified_jobs()"
          [allowNotSelected]="true"
          [set]="chosen()"
          [disabled]="projects.isSaving('estimate')"
          (modelChange)="change($event)"
        />
      </dd>
    }
  `,
})
export class ClassificationFactComponent {
  private readonly changes = inject(ChangesService);
  private readonly estimates = inject(EstimateCache);
  protected readonly config = inject(ConfigService);
  protected readonly projects = inject(ProjectService);

  /** The record for which the change is sent. An estimate and its work order have the same classification. */
  readonly stage = input.required<'estimate' | 'workorder'>();

  protected readonly chosen = computed(
    () => Number(this.projects.estimate()?.pw_certified_job_id) || 0,
  );

  protected async change(choice: unknown): Promise<void> {
    const pw_certified_job_id = Number(choice) || 0;
    const [estimate, record] = [this.projects.estimate(), this.projects[this.stage()]()];
    if (!estimate || !record || pw_certified_job_id === this.chosen()) return;
    const stage = this.stage();
    const bodyOf = (job: number) => ({ [`${stage}_id`]: record._id, pw_certified_job_id: job });
    const [body, seen] = [pw_certified_job_id, this.chosen()].map(bodyOf);
    let taken = body;
    const outcome = await this.projects.save('estimate', estimate, { pw_certified_job_id }, () =>
      this.changes.update(`/${stage}s/change_pw_certified_job`, {
        body,
        seen,
        onTaken: (_, saved = body) => (taken = saved as typeof body),
      }),
    );
    // the user may have let a colleague's choice stand
    if (taken.pw_certified_job_id !== pw_certified_job_id)
      this.projects.change('estimate', estimate._id, taken);
    if (outcome === 'failed') return;
    // the next save of an estimate that waits is shown with what this copy says
    const { pw_certified_job_id: saved } = taken;
    await this.estimates.change(estimate._id, (copy) => ({ ...copy, pw_certified_job_id: saved }));
  }
}
