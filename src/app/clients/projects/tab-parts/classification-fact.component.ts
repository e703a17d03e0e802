import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { ChangesService } from '../../../offline/changes.service';
import { ConfigService } from '../../../signin/config.service';
import { ProjectService } from '../project.service';

/** What kind of work the payroll takes it for, where the company asks that: a row of a tab's facts. */
@Component({
  selector: 'classification-fact',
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
          (modelChange)="change($event)"
        />
      </dd>
    }
  `,
})
export class ClassificationFactComponent {
  private readonly changes = inject(ChangesService);
  protected readonly config = inject(ConfigService);
  private readonly projects = inject(ProjectService);

  /** The record that the change is sent for. Both have the same classification. */
  readonly stage = input.required<'estimate' | 'workorder'>();

  protected readonly chosen = computed(
    () => Number(this.projects.estimate()?.pw_certified_job_id) || 0,
  );

  protected async change(choice: unknown): Promise<void> {
    const id = Number(choice) || 0;
    const [estimate, record] = [this.projects.estimate(), this.projects[this.stage()]()];
    const before = this.chosen();
    if (!estimate || !record || id === before) return;
    const set = (pw_certified_job_id: number) =>
      this.projects.change('estimate', estimate._id, { pw_certified_job_id });

    set(id);
    const stage = this.stage();
    const body = { [`${stage}_id`]: record._id, pw_certified_job_id: id };
    const outcome = await this.changes.send(`/${stage}s/change_pw_certified_job`, body);
    // the user may have chosen again since
    if (outcome === 'failed' && this.chosen() === id) set(before);
  }
}
