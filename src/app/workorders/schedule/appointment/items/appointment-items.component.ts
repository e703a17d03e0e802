import {
  Component,
  computed,
  inject,
  input,
  OnInit,
  output,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { formatDate } from '../../../../core/dates';
import { inOrder } from '../../../../core/language/language';
import { ColonPipe } from '../../../../core/ui/colon.pipe';
import { ConfigService } from '../../../../company/config.service';
import { PlannedJobs } from '../../../planned-jobs.service';
import { LineRowComponent } from '../../../../clients/projects/lines/line-row.component';
import { BookableLine, checkedIds, isServiceSelectable } from './booked-lines';
import { BookedLineDetailsComponent } from './booked-line-details.component';

/** Lists the lines of an appointment's work order, and lets the user check those to be done at the appointment. */
@Component({
  selector: 'appointment-items',
  imports: [BookedLineDetailsComponent, ColonPipe, LineRowComponent, TranslatePipe],
  template: `
    @if (free().length > 1) {
      <button type="button" id="appointmentAll" class="link-btn" (click)="checkFree()">
        {{ 'c.all' | translate }}
      </button>
    }
    <div class="card booked-lines">
      @for (shown of lines(); track shown.line._id; let index = $index) {
        @let line = shown.line;
        <line-row [line]="shown.copy" [rowId]="'appointmentItem' + index">
          <!-- the row takes the first template, and each @if is one -->
          <ng-template>
            <booked-line-details
              [line]="line"
              [workorderId]="workorderId()"
              [status]="shown.copy.statusId ?? 0"
              [isFinancialLocked]="isFinancialLocked()"
              (statusChange)="changeStatus(line, $event)"
            />
          </ng-template>
          <label class="check" [class._disabled]="!shown.isSelectable">
            <input
              #box
              type="checkbox"
              [id]="'appointmentCheck' + index"
              [attr.aria-label]="line.TI?.title || line.name"
              [checked]="shown.copy.checked"
              [disabled]="!shown.isSelectable"
              (change)="check(line, box.checked)"
            />
          </label>
          @if (line.type !== 'bundle') {
            <span class="line-remark">
              {{ 'e.serviceTime' | translate }}
              {{ line.time || 0 }}&nbsp;{{ 'c.h' | translate }}
              {{ 'e.travelTime' | translate }}
              {{ line.travelTime || 0 }}&nbsp;{{ 'c.h' | translate }}
            </span>
          }
          @if (otherDays()?.get(line._id!); as days) {
            <span class="line-remark">
              {{ 'f.scheduled' | translate | colon }} {{ daysText(days) }}
            </span>
          }
        </line-row>
      }
    </div>
  `,
  styleUrl: './booked-lines.css',
  encapsulation: ViewEncapsulation.None,
})
export class AppointmentItemsComponent implements OnInit {
  /** The work order's lines. The component changes their `checked` and their status in place. */
  readonly items = input<BookableLine[]>([]);
  readonly workorderId = input<number>();
  readonly isFinancialLocked = input(false);
  /** The appointment's id, unless it is new. */
  readonly eventId = input<number | null>();
  /** Ids of lines that the appointment has already. They stay in it when they are declined or completed. */
  readonly booked = input<readonly number[]>([]);
  /** Emits the ids of the checked lines, also initially. */
  readonly selectedChange = output<number[]>();

  private readonly config = inject(ConfigService);
  private readonly planned = inject(PlannedJobs);
  private readonly changes = signal(0);
  /** The days of the lines' other jobs: who doesn't see them would send a second crew to the same tree. */
  protected readonly otherDays = signal<ReadonlyMap<number, string[]> | undefined>(undefined);
  /** The lines with a copy each, as a row is only redrawn for a new object. */
  protected readonly lines = computed(() => {
    this.changes();
    return this.items().map((line) => ({
      line,
      copy: { ...line },
      isSelectable: isServiceSelectable(line),
    }));
  });
  /** The lines that "All" checks: those that can be planned and are in no other job. Empty until the other jobs are known. */
  protected readonly free = computed(() => {
    const days = this.otherDays();
    if (!days) return [];
    return this.lines().flatMap(({ line, isSelectable }) =>
      isSelectable && !days.has(line._id!) ? line : [],
    );
  });

  ngOnInit(): void {
    this.onChangeSelected();
    const id = this.workorderId();
    if (id)
      void this.planned.daysOfLines(id, this.eventId()).then((days) => this.otherDays.set(days));
  }

  protected daysText(days: string[]): string {
    const shown = days.map((day) =>
      inOrder(formatDate(this.config, day, 'date'), this.config.lang()),
    );
    return shown.join(', ');
  }

  protected check(line: BookableLine, isChecked: boolean): void {
    line.checked = isChecked;
    this.onChangeSelected();
  }

  protected checkFree(): void {
    for (const line of this.free()) line.checked = true;
    this.onChangeSelected();
  }

  protected changeStatus(line: BookableLine, statusId: number): void {
    line.statusId = statusId;
    const isBooked = this.booked().includes(line._id!);
    if (!isBooked && !isServiceSelectable(line)) line.checked = false;
    this.onChangeSelected();
  }

  private onChangeSelected(): void {
    this.changes.update((count) => count + 1);
    this.selectedChange.emit(checkedIds(this.items()));
  }
}
