/*
 * Lists lines with checkboxes, one box for all of them, and the details of each. The choice and
 * the status live in the line objects of the `items` input, which the parent shares and which are
 * changed in place. Signals don't notice such changes, so each handler first writes to the lines
 * and then calls `redraw`, which makes `lines` build new rows. The remaining computed values and
 * the template follow from those rows.
 */
import { Component, computed, input, output, signal, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ColonPipe } from '../../../../core/ui/colon.pipe';
import { MoneyPipe } from '../../../../company/format/money.pipe';
import { BookableLine, isServiceSelectable } from './booked-lines';
import { BookedLineDetailsComponent } from './booked-line-details.component';
import { ServiceTimePipe, ServiceTravelTimePipe } from './service-time.pipe';

/** Lists the lines of a work order, to choose what a crew will do. The choice is stored in the lines' `checked`. */
@Component({
  selector: 'workorder-appointment-select-workorder-items',
  imports: [
    BookedLineDetailsComponent,
    ColonPipe,
    MoneyPipe,
    ServiceTimePipe,
    ServiceTravelTimePipe,
    TranslatePipe,
  ],
  template: `
    <div class="card booked-lines">
      @if (isAvailableServices()) {
        <label class="row check">
          <input
            type="checkbox"
            id="selectAllServices"
            [checked]="itemsChecked()"
            (change)="checkAllServices()"
          />
          <b>{{ itemsChecked() ? 'Unselect all' : 'Select all' }}</b>
        </label>
      }
      @for (shown of lines(); track shown.line._id; let index = $index) {
        @let line = shown.line;
        <div class="line" [class._settled]="!shown.isSelectable">
          <label class="row check" [class._disabled]="!shown.isSelectable">
            <input
              type="checkbox"
              [id]="'selectService' + index"
              [checked]="shown.isChecked"
              [disabled]="!shown.isSelectable"
              (change)="checkService(line._id)"
            />
            <span class="row-text">
              <span>
                @if (line.TI?.title) {
                  <bdi>{{ line.TI?.title }}</bdi> {{ 'c.priority' | translate | colon }}
                  {{ line.TI?.priority }}
                } @else {
                  <bdi>{{ line.name }}</bdi>
                }
              </span>
              <span>
                {{ 'e.serviceTime' | translate }}
                {{ line | serviceTime }}&nbsp;{{ 'c.h' | translate }}
                {{ 'e.travelTime' | translate }}
                {{ line | serviceTravelTime }}&nbsp;{{ 'c.h' | translate }}
              </span>
            </span>
            <b class="num" dir="ltr">{{ line.price | money }}</b>
          </label>
          <booked-line-details
            [line]="line"
            [workorderId]="workorderId()"
            [status]="shown.status"
            [isFinancialLocked]="isFinancialLocked()"
            (statusChange)="changeStatus(line, $event)"
          />
        </div>
      }
    </div>
  `,
  styleUrl: './booked-lines.css',
  encapsulation: ViewEncapsulation.None,
})
export class SelectWorkorderItemsComponent {
  /** The work order's lines. The component changes their `checked` and their status in place. */
  readonly items = input<BookableLine[]>([]);
  readonly workorderId = input<number>();
  readonly isFinancialLocked = input(false);
  /** Emits a line that the user has checked or unchecked individually. */
  readonly checkedService = output<BookableLine>();

  /**
   * The value itself has no meaning; only its change matters, as it invalidates `lines`.
   */
  private readonly changes = signal(0);
  protected readonly lines = computed(() => {
    // Read only to depend on the counter. Without it, the rows would keep the old check marks and
    // statuses until `items` got another array.
    this.changes();
    // Each row copies the state that can change, so the details component gets a new `status`
    // value even though `line` is still the same object. A missing status counts as 0.
    return this.items().map((line) => ({
      line,
      isChecked: !!line.checked,
      status: line.statusId ?? 0,
      isSelectable: isServiceSelectable(line),
    }));
  });
  private readonly selectable = computed(() =>
    this.lines().filter(({ isSelectable }) => isSelectable),
  );
  /**
   * Hides the box for all lines when none is selectable; `itemsChecked` would be true then, as
   * `every` holds for an empty list.
   */
  protected readonly isAvailableServices = computed(() => this.selectable().length > 0);
  /**
   * Declined and completed lines don't count: with two selectable lines checked and one completed
   * line unchecked, this is true.
   */
  protected readonly itemsChecked = computed(() =>
    this.selectable().every(({ isChecked }) => isChecked),
  );

  protected checkAllServices(): void {
    // A partial choice is completed first: with one of three lines checked all three become
    // checked, and the next click clears them.
    const isChecked = !this.itemsChecked();
    // Writes only to selectable lines and doesn't emit `checkedService`, which is for single
    // lines.
    for (const { line } of this.selectable()) line.checked = isChecked;
    this.redraw();
  }

  protected checkService(id: number | undefined): void {
    const line = this.items().find(({ _id }) => _id === id);
    if (!line) return;
    // The row is redrawn and the line emitted after the toggle, so a listener reads the new
    // `checked` from the parent's own object.
    line.checked = !line.checked;
    this.redraw();
    this.checkedService.emit(line);
  }

  /** Changes the status of a line, and unchecks it if it can no longer be planned. */
  protected changeStatus(line: BookableLine, statusId: number): void {
    line.statusId = statusId;
    // A line that becomes selectable again later stays unchecked until the user chooses it.
    // Clearing the check here emits nothing.
    if (!isServiceSelectable(line)) line.checked = false;
    this.redraw();
  }

  /**
   * Must follow each change to a line, or the screen keeps showing the old state.
   */
  private redraw(): void {
    this.changes.update((count) => count + 1);
  }
}
