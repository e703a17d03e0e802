/*
 * Hands a job and its lines from the field's settings to the component that draws them. It has no
 * output to listen to and writes nothing itself; the flags and the leader check only decide what
 * the inner component is told to allow or show.
 */
import { Component, computed } from '@angular/core';
import { areIdsEqual } from '../../core/records';
import { EstimateItemsComponent } from '../../fieldwork/job-items/estimate-items.component';
import type { JobLine, LinesJob } from '../../fieldwork/job-items/job-line';
import type { UserService } from '../../signin/user.service';
import { readFlag } from '../form-rules';
import type { Flag } from '../form.model';
import { ControlKind } from './control-kind';

/** Shows the lines of a job. The user's input is written into these lines, not into the submission. */
@Component({
  selector: 'form-estimate-items',
  imports: [EstimateItemsComponent],
  template: `
    @if (items().length) {
      <section class="card">
        <app-estimate-items
          [id]="'formEstimateItemsBox_' + key()"
          [data]="job()"
          [items]="items()"
          [disabled]="flag('Disabled')"
          [changeStatus]="isLeader()"
          [showPrice]="flag('showPrice')"
          [isSummary]="flag('isSummary')"
        />
      </section>
    }
  `,
})
export class EstimateItemsField extends ControlKind {
  protected readonly job = computed(() => this.setting<LinesJob & { leaderId?: number }>('Data'));
  /**
   * Without the setting the list is empty, and then the template draws no card at all.
   */
  protected readonly items = computed(() => this.setting<JobLine[]>('Items') ?? []);
  protected readonly isLeader = computed(() => {
    const user = this.setting<UserService>('Services')?.user();
    // The user's id is checked first, so that a job without a leader can't match a session without
    // a user.
    return !!user?.id && areIdsEqual(this.job()?.leaderId, user.id);
  });

  protected flag(name: string): boolean {
    return readFlag(this.setting<Flag>(name));
  }
}
