/*
 * Shows one bundle of an estimate as a row with its lines, and passes edits on to the estimate
 * service. The bundle is read through `live`; `lines` and `shown` are derived from that, each with
 * an equality of its own, so neither changes until its content differs. The quantity field has a
 * writable signal that follows the shown quantity but can run ahead of it while the user types.
 */
import {
  afterNextRender,
  Component,
  computed,
  inject,
  Injector,
  input,
  linkedSignal,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { deepEqual } from '../../core/records';
import { IconComponent } from '../../core/ui/icon.component';
import { DECLINED } from '../../fieldwork/job-items/job-line';
import { LineStatusComponent } from '../../fieldwork/job-items/line-status.component';
import { MoneyMaskDirective } from '../../formengine/controls/money/money-mask.directive';
import { WTextareaComponent } from '../../formengine/controls/textarea/wtextarea.component';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateService } from '../estimate.service';
import { EstimateLineComponent } from './estimate-line.component';
import { LineMenuService } from './line-menu.service';
import { keyOfLine } from './line-order';
import { isLocked, isMarkedDeclined, isSettled, remarksOn, SavedLines } from './line-states';
import { ServicePickerComponent } from './service-picker.component';

/** A bundle of the estimate that is being edited, with its lines. */
@Component({
  selector: 'estimate-bundle',
  imports: [
    EstimateLineComponent,
    IconComponent,
    LineStatusComponent,
    MoneyMaskDirective,
    MoneyPipe,
    ServicePickerComponent,
    TranslatePipe,
    WTextareaComponent,
  ],
  host: { class: 'bundle', '[class._disabled]': 'shown().isLocked' },
  templateUrl: './estimate-bundle.component.html',
})
export class EstimateBundleComponent {
  protected readonly estimates = inject(EstimateService);
  protected readonly menu = inject(LineMenuService);
  private readonly injector = inject(Injector);

  readonly bundle = input.required<ServiceModel>();
  readonly saved = input.required<SavedLines>();

  /**
   * Edits change the bundle in place, so the input keeps the same reference and wouldn't tell a
   * computed signal that anything is new.
   */
  private readonly current = this.estimates.live(() => this.bundle());
  /**
   * The array is copied because lines are pushed and spliced in place: without a copy, the old and
   * the new value would be the same array and compare as equal.
   */
  protected readonly lines = computed(() => [...(this.current().items ?? [])], {
    equal: (a, b) => a.length === b.length && a.every((line, i) => line === b[i]),
  });
  /** What the row shows of the bundle. The record stays the same until there is something new to show. */
  protected readonly shown = computed(
    () => {
      const bundle = this.current();
      const { name, position, price, quantity, description = '', invoiceId } = bundle;
      return {
        name,
        position,
        price,
        quantity,
        description,
        remarks: remarksOn(bundle),
        isDeclined: isMarkedDeclined(bundle),
        isInvoiced: !!invoiceId,
        isSettled: isSettled(bundle, this.saved()),
        isLocked: isLocked(bundle, this.saved()),
      };
    },
    { equal: deepEqual },
  );
  /** The bundle's quantity as it is being typed. An emptied field goes back to the present one. */
  protected readonly quantity = linkedSignal(computed(() => this.shown().quantity ?? null));

  protected readonly declined = DECLINED;
  protected readonly keyOfLine = keyOfLine;
  protected readonly quantityFormat = {
    prefix: '',
    suffix: '',
    thousands: '',
    isQuantity: true,
    decimals: 0,
  };

  /** Puts the present quantity back into an emptied field, once the page has shown that as empty: otherwise it wouldn't change. */
  protected restoreQuantity(): void {
    if (this.quantity() !== null) return;
    // The linked signal starts over only when its source changes, and emptying the field leaves
    // the bundle's quantity as it was, so the value is set by hand.
    const restore = () => this.quantity.set(this.shown().quantity ?? null);
    // This runs outside an injection context, so the injector has to be passed.
    afterNextRender({ write: restore }, { injector: this.injector });
  }

  /**
   * Null and 0 stay in the field and don't reach the bundle. Scaling by 0 would lose the
   * proportions: a product with 6 pieces in 3 bundles would drop to 0, and the next quantity would
   * be worked out from that 0.
   */
  protected enterQuantity(quantity: number | null): void {
    this.quantity.set(quantity);
    if (quantity) this.estimates.setBundleQuantity(this.bundle(), quantity);
  }

  protected describe(description: string): void {
    // A plain assignment notifies no signal, hence the explicit `redraw` at the end.
    this.bundle().description = description;
    this.estimates.setDraftItem(this.bundle());
    this.estimates.redraw();
  }
}
