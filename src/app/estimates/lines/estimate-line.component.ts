/*
 * Shows one service or product as a button that opens its editor, beside a second button for its
 * menu. Both buttons hand over the line object itself, while the texts come from `shown`, a record
 * of copied fields. That record is built again when the live line or the `saved` rules change, and
 * is replaced only if its content differs. The texts for quantity and description are derived from
 * the record, so they too are left alone until then.
 */
import { Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { writeQuantity } from '../../clients/projects/lines/line-texts';
import { deepEqual } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { DECLINED } from '../../fieldwork/job-items/job-line';
import { LineStatusComponent } from '../../fieldwork/job-items/line-status.component';
import { toMarkup } from '../../formengine/controls/textarea/markup';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';
import { LineMenuService } from './line-menu.service';
import { isLocked, isMarkedDeclined, remarksOn, SavedLines } from './line-states';

/** A service or a product of the estimate that is being edited. */
@Component({
  selector: 'estimate-line',
  imports: [IconComponent, LineStatusComponent, MoneyPipe, TranslatePipe],
  host: { class: 'est-line', '[class._disabled]': 'shown().isLocked' },
  template: `
    @let line = shown();
    <button
      type="button"
      class="row"
      [id]="'estimateLine' + line.position"
      [disabled]="line.isLocked"
      (click)="estimates.openLine(this.line())"
    >
      <app-icon
        [name]="line.type === 'product' ? 'cart' : 'briefcase'"
        [class.cl-red]="line.isDeclined"
      />
      <span class="row-text">
        <span>
          <bdi>{{ line.name }}</bdi>
          @if (line.type === 'product') {
            ({{ quantity() }})
          }
        </span>
        @if (line.description) {
          <span class="cut" dir="auto" [innerHTML]="description()"></span>
        }
        <span>
          @for (remark of line.remarks; track remark) {
            <span>{{ remark | translate }}{{ $last ? '' : ', ' }}</span>
          }
        </span>
        @if (line.isDeclined) {
          <app-line-status [status]="declined" />
        }
      </span>
      @if (saved().showPrice || !line.isLocked) {
        @if (line.price) {
          <b class="num">{{ line.price | money }}</b>
        } @else {
          <span class="muted">{{ 'e.noPrice' | translate }}</span>
        }
      }
    </button>
    <button
      type="button"
      class="ibtn"
      [id]="'estimateLineMenu' + line.position"
      [attr.aria-label]="'x.menu' | translate"
      [disabled]="line.isLocked"
      (click)="menu.open(this.line(), saved())"
    >
      <app-icon name="more-vert" />
    </button>
  `,
})
export class EstimateLineComponent {
  private readonly config = inject(ConfigService);
  protected readonly estimates = inject(EstimateService);
  protected readonly menu = inject(LineMenuService);

  readonly line = input.required<ServiceModel>();
  /**
   * Decides both whether the row is disabled and whether it has a price. With `areLocked` set, a
   * line that has an `_id` is locked and a new one isn't; if `showPrice` is false, the locked line
   * shows neither its price nor the text for a missing one.
   */
  readonly saved = input.required<SavedLines>();

  protected readonly declined = DECLINED;
  private readonly current = this.estimates.live(() => this.line());
  /** What the row shows; the same record until something is new, as an estimate may have many lines. */
  protected readonly shown = computed(
    () => {
      // The line may be changed in place, so its fields are copied into a new record. Comparing
      // the line with itself would never show a difference.
      const line = this.current();
      const { type, name, position, price, quantity, description } = line;
      return {
        type,
        name,
        position,
        price,
        quantity,
        description,
        remarks: remarksOn(line),
        isDeclined: isMarkedDeclined(line),
        isLocked: isLocked(line, this.saved()),
      };
    },
    { equal: deepEqual },
  );

  /**
   * Whitespace is collapsed before `toMarkup`, so "two", a line break and "rows" become "two
   * rows". Link tags are taken out afterwards, when those that `toMarkup` may write are there too;
   * the text between them stays. The pattern ends the tag name at `a`, so a tag like `abbr` is
   * kept.
   */
  protected readonly description = computed(() => oneLine(this.shown().description ?? ''));
  /**
   * The template puts this in brackets after the name of a product; a service has no quantity in
   * its row.
   */
  protected readonly quantity = computed(() =>
    writeQuantity(this.shown().quantity, this.config.currency().separator),
  );
}

/** The description in one line, and without links, because the row is a button itself. */
const oneLine = (description: string) =>
  toMarkup(description.replace(/\s+/g, ' ')).replace(/<\/?a\b[^>]*>/g, '');
