/*
 * Shows the schedules it is given as one foldable card and changes none of them. The header button
 * flips isOpen, and the rows are in the page only while it is true, so isOneDay and membersOf run
 * only for an unfolded card. The count in the header comes from the same list and stays visible
 * when the card is folded. A job without members or equipment gets no line for them, so no label
 * stands without a value.
 */
import { Component, input, model } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ColonPipe } from '../../../core/ui/colon.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { WorkorderScheduleModel } from '../../../company/models/workorder.model';

/** The jobs of a work order, with their times and crews, in a card that unfolds. */
@Component({
  selector: 'workorder-jobs',
  imports: [ColonPipe, DateFormatPipe, IconComponent, MoneyPipe, TranslatePipe],
  template: `
    <section class="card">
      <button
        type="button"
        id="woShowEvents"
        class="row"
        [attr.aria-expanded]="isOpen()"
        (click)="isOpen.set(!isOpen())"
      >
        <app-icon name="trello" />
        <span class="row-text">
          <span>{{ 'w.jobs' | translate }} ({{ schedules().length }})</span>
        </span>
        <app-icon [name]="isOpen() ? 'chevron-up' : 'chevron-down'" />
      </button>
      @if (isOpen()) {
        @for (job of schedules(); track $index) {
          <div class="row">
            <span class="row-text">
              <span>
                <bdi class="num">{{ job.startDate | dateFormat: 'date' }}</bdi>
                @if (!isOneDay(job)) {
                  - <bdi class="num">{{ job.endDate | dateFormat: 'date' }}</bdi>
                }
              </span>
              <span>
                <bdi class="num" dir="ltr"
                  >{{ job.startDate | dateFormat: 'time' }} -
                  {{ job.endDate | dateFormat: 'time' }}</bdi
                >
              </span>
              @if (job.team.members.length) {
                <span
                  >{{ 'w.team' | translate | colon }} <bdi>{{ membersOf(job) }}</bdi></span
                >
              }
              @if (job.team.equipments.length) {
                <span
                  >{{ 's.equipment' | translate | colon }}
                  <bdi>{{ job.team.equipments.join(', ') }}</bdi></span
                >
              }
            </span>
            <span>
              <span class="muted small">{{ 'e.price' | translate }}</span>&ngsp;
              <b class="num"
                ><bdi dir="ltr">{{ job.price | money }}</bdi></b
              >
            </span>
          </div>
        }
      }
    </section>
  `,
})
export class WorkorderJobsComponent {
  readonly schedules = input.required<WorkorderScheduleModel[]>();
  /**
   * Starts folded. As a model it can be bound both ways, so a parent can open the card or learn
   * that the user did.
   */
  readonly isOpen = model(false);

  /**
   * Compares the first ten characters, which hold the day in texts of the form YYYY-MM-DD followed
   * by a time. A job from 08:00 to 16:00 of one day thus shows a single date. Two missing dates
   * count as equal, while one missing date does not.
   */
  protected isOneDay({ startDate, endDate }: WorkorderScheduleModel): boolean {
    return startDate?.slice(0, 10) === endDate?.slice(0, 10);
  }

  /**
   * The comma separates people and the space separates the two names of one person. An empty team
   * would give an empty text, but the template checks the length first.
   */
  protected membersOf({ team }: WorkorderScheduleModel): string {
    return team.members.map(({ firstName, lastName }) => `${firstName} ${lastName}`).join(', ');
  }
}
