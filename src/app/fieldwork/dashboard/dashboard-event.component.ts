/*
 * Renders one job of the crew's day as a card. Its texts derive from the `event` input through
 * computed signals, so a new job object refreshes the finished state, tools and tags together. It
 * changes nothing itself and relies on lists that `toFwDashboardData` has already turned into
 * arrays.
 */
import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { FINISHED } from '../job.model';
import { CrewAddonsComponent } from './crew-addons.component';
import type { CrewJob } from './dashboard.model';

/** Shows a job of the crew: when, where, and what it needs. */
@Component({
  selector: 'app-dashboard-event',
  imports: [CrewAddonsComponent, DateFormatPipe, TranslatePipe],
  host: { class: 'crew-job', '[class._finished]': 'isFinished()' },
  template: `@let job = event();
    <span class="crew-job-no num">{{ index() + 1 }}</span>
    <p>
      @if (job.start_formatted && job.end_formatted) {
        <b class="num" dir="ltr">
          {{ job.start_formatted | dateFormat: 'time' }} -
          {{ job.end_formatted | dateFormat: 'time' }}
        </b>
      }
      @if (isFinished()) {
        <span class="state _ok">{{ 'f.finished' | translate }}</span>
      }
    </p>
    <p>
      <bdi>{{ job.address }}</bdi>
    </p>
    <p class="muted">
      <bdi>{{ tools() || ('w.noSuggestedToolsAdded' | translate) }}</bdi>
    </p>
    <p class="tags">
      @for (tag of tags(); track $index) {
        <bdi class="tag">{{ tag }}</bdi>
      } @empty {
        <span class="muted">{{ 'f.noTags' | translate }}</span>
      }
    </p>
    <p><crew-addons [addons]="job.addons" /></p>`,
})
export class DashboardEventComponent {
  readonly event = input.required<CrewJob>();
  /**
   * Counts from 0; the template adds 1, so the job at index 0 is shown as number 1.
   */
  readonly index = input(0);

  /**
   * `Number` lets a state that comes as numeric text match too, which the strict comparison would
   * otherwise miss.
   */
  protected readonly isFinished = computed(() => Number(this.event().event_state) === FINISHED);
  /**
   * Without tools the join gives "", which makes the template fall back to its translated hint.
   */
  protected readonly tools = computed(() =>
    this.event()
      .suggested_tools.map(({ name }) => name)
      .join(', '),
  );
  /**
   * A tag is either plain text or a record. `||` rather than `??` makes an empty `name` fall
   * through to `text`.
   */
  protected readonly tags = computed(() =>
    this.event().tags.map((tag) => (typeof tag === 'string' ? tag : tag.name || tag.text)),
  );
}
