import {
  ChangeDetectorRef,
  Component,
  computed,
  inject,
  input,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { IconComponent } from '../../core/ui/icon.component';
import { writeAmount } from '../../formengine/controls/money/money-mask';
import { MoneyMaskDirective } from '../../formengine/controls/money/money-mask.directive';
import { EditFontPipe } from '../../formengine/controls/textarea/edit-font.pipe';
import { PhotosComponent } from '../../media/photos/photos.component';
import { MoneyPipe } from '../../company/format/money.pipe';
import { ConfigService } from '../../company/config.service';
import { EventsService } from '../events.service';
import {
  descriptionOf,
  hasPrice,
  iconOf,
  isBundle,
  isProduct,
  isSettled,
  type JobLine,
  type LinesJob,
  lookOf,
  NEW,
  setStatus,
  statusOf,
  titleOf,
} from './job-line';
import { LineStatusComponent } from './line-status.component';

/**
 * The lines of a job, as rows that unfold; the caller puts them into a card. Changed statuses and used add-ons are
 * written into the given lines, where the job's total and summary read them.
 */
@Component({
  selector: 'app-estimate-items',
  imports: [
    EditFontPipe,
    IconComponent,
    LineStatusComponent,
    MoneyMaskDirective,
    MoneyPipe,
    PhotosComponent,
    TranslatePipe,
  ],
  templateUrl: './estimate-items.component.html',
  styleUrl: './estimate-items.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateItemsComponent {
  private readonly config = inject(ConfigService);
  private readonly events = inject(EventsService);
  private readonly modal = inject(ModalService);
  private readonly online = inject(NetworkService).isOnline;
  private readonly view = inject(ChangeDetectorRef);

  readonly items = input<JobLine[]>();
  readonly data = input<LinesJob>();
  /** Whether the user may change a line's status, as they lead the crew. */
  readonly changeStatus = input(true);
  readonly showPrice = input(true);
  /** Whether the component is part of the job's summary, and asks how much of each add-on was used. */
  readonly isSummary = input(false);
  readonly disabled = input(false);
  /** Whether these are the lines of a bundle, which have no status of their own. */
  readonly bundle = input(false);

  protected readonly rules = {
    descriptionOf,
    hasPrice,
    iconOf,
    isBundle,
    isProduct,
    lookOf,
    statusOf,
    titleOf,
  };
  /** Whether a line is unfolded, by its id. Once unfolded, it is only hidden, as its photos may still be uploading. */
  protected readonly unfolded = signal<Record<number, boolean | undefined>>({});
  protected readonly quantityFormat = computed(() => ({
    prefix: '',
    suffix: '',
    thousands: this.config.currency().separator,
    isQuantity: true,
  }));

  private readonly mayChangeStatus = computed(
    () =>
      this.changeStatus() &&
      !this.bundle() &&
      !this.disabled() &&
      this.online() &&
      !!Number(this.config.permissions().FWSS),
  );
  private readonly areBooksClosed = computed(() => {
    const created = this.data()?.estimate_creation_date;
    return !!created && this.config.financialLocked(created);
  });

  protected toggle({ id }: JobLine): void {
    this.unfolded.update((lines) => ({ ...lines, [id]: !lines[id] }));
  }

  protected quantity(amount: unknown): string {
    return writeAmount(Number(amount) || 0, this.quantityFormat());
  }

  /** Updates the cached job after a photo of a line has changed, so that it is there without network too. */
  protected refreshCached({ id, date }: LinesJob): void {
    if (date) void this.events.fetch(id, date);
  }

  protected canChangeStatus(line: JobLine): boolean {
    return this.mayChangeStatus() && !line.isWaiting && !isSettled(line, this.areBooksClosed());
  }

  protected openStatus(line: JobLine): void {
    this.modal.open({
      component: 'changeJobStatus',
      class: '_popup',
      service: line,
      data: this.data(),
      status: statusOf(line, this.data()),
      onChange: (status: number, lineId: number) => {
        // the job may have been loaded anew meanwhile
        for (const one of this.items() ?? []) if (one.id === lineId) setStatus(one, status);
        if (status === NEW) this.data()?.onReopened?.(lineId);
        this.view.markForCheck();
        // the job's other screens read it from the device
        this.events.changeLine(lineId, status).catch(console.error);
      },
    });
  }
}
