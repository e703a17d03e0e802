import {
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  signal,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { newTemporaryId } from '../../core/records';
import { TransportService } from '../../core/transport.service';
import { FrameService } from '../../core/frame.service';
import { MoneyMaskDirective } from '../../formengine/controls/money/money-mask.directive';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { ServiceModel } from '../../company/models/service.model';
import { UxService } from '../../company/ux.service';
import { EditorNavigation } from '../editor-navigation.service';
import { EstimateService } from '../estimate.service';
import { allLines, sameLine } from '../lines/line-order';
import type { WorkingEstimate } from '../working-estimate.model';
import { CalculatorComponent } from './calculator/calculator.component';
import { LineDetailsComponent } from './line-details.component';
import { completeLine } from './line-rules';

/**
 * The editor of one service or product of the open estimate. It changes the estimate's own line, so each change counts at
 * once. A new line leaves the estimate again when the user goes back without having changed it.
 */
@Component({
  selector: 'estimate-service',
  imports: [CalculatorComponent, LineDetailsComponent, MoneyMaskDirective, TranslatePipe],
  templateUrl: './estimate-service.screen.html',
  styleUrl: './estimate-service.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateServiceComponent {
  private readonly estimates = inject(EstimateService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly editor = inject(EditorNavigation);
  private readonly machines = inject(TransportService);
  private readonly config = inject(ConfigService);
  private readonly frame = inject(FrameService);
  private readonly ux = inject(UxService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly details = viewChild(LineDetailsComponent);

  private readonly position = Number(inject(ActivatedRoute).snapshot.paramMap.get('position'));
  /**
   * The line as it was opened or found last. Its `position` only counts when the browser's history has led here: what a
   * colleague adds or deletes gives it to another line, even while this screen opens.
   */
  private known = inject(Router).currentNavigation()?.extras.info as ServiceModel | undefined;

  private readonly isOwn = this.editor.hasOwnEstimate();

  /** The edited line. If the server's draft replaces the estimate meanwhile, it's the same line in that. */
  protected readonly line = computed(
    () => (this.isOwn ? this.findLine(this.estimates.estimate()) : undefined),
    { equal: () => false },
  );
  protected readonly toggleCalc = signal(false);
  protected readonly isInvoiced = computed(() => !!this.line()?.invoiceId);
  /** Whether the line was saved in a period that the company has closed. */
  protected readonly isFinancialLocked = computed(() => {
    const created = this.estimates.estimate()?.dateCreated;
    return !!this.line()?._id && this.config.financialLocked(created || 0);
  });
  protected readonly isPriceFixed = computed(
    () => this.isInvoiced() || this.isFinancialLocked() || !!this.line()?.TI,
  );

  /** Whether the calculator is offered: it shows the company's costs, which not every user may see. */
  protected readonly canCalculate = computed(
    () => !this.isPriceFixed() && this.estimates.showsPrices(),
  );

  protected defaultMarkup = 0;
  private isSubmitClicked = false;
  private isViewPdf = false;

  constructor() {
    if (this.position === -1) {
      inject(AlertService).error(inject(TranslateService).instant('a.somethingWrong'));
    } else if (!this.line()) {
      void this.editor.returnToEditor();
    } else {
      this.open(this.line()!);
      this.destroyRef.onDestroy(() => this.leave());
      effect(() => {
        // a colleague has deleted it
        if (this.estimates.estimate() && !this.line()) void this.submit();
      });
    }
  }

  protected setPrice(price: number | null): void {
    const line = this.line()!;
    Object.assign(line, { isNewItem: false, price: price ?? 0 });
    this.estimates.calculateItem(line);
  }

  protected async submit(): Promise<void> {
    // a second tap would leave the estimate as well
    if (this.isSubmitClicked) return;
    this.isSubmitClicked = true;
    await this.details()?.files().finishAdding();
    if (!this.destroyRef.destroyed) this.ux.historyBack();
  }

  /** Opens or closes the calculator, which takes the place of the line's files. */
  protected async switchCalculator(): Promise<void> {
    await this.details()?.files().finishAdding();
    this.toggleCalc.update((isOpen) => !isOpen);
  }

  /** Notes that the PDF viewer takes the place of this screen, and leads back to it. */
  protected viewPdf(): void {
    this.isViewPdf = true;
  }

  private open(line: ServiceModel): void {
    const crew = (id: number) => this.catalogue.crew(id);
    completeLine(line, { crew, machines: this.machines });
    line.tempId ??= newTemporaryId();
    this.estimates.calculateItem(line, false);
    this.defaultMarkup = line.markup ?? 0;
    this.frame.pageTitle.set(line.name);
  }

  private leave(): void {
    const line = this.line();
    if (!line || this.isViewPdf) return;
    if (line.isNewItem && !this.isSubmitClicked) return this.estimates.removeItem(line.position!);
    if (line.isNewItem) {
      line.isNewItem = false;
      this.estimates.calculateItem(line);
    }
    this.estimates.calculateEstimate();
  }

  private findLine(estimate: WorkingEstimate | undefined): ServiceModel | undefined {
    const line = this.known
      ? sameLine(estimate, this.known)
      : allLines(estimate?.items ?? []).find(({ position }) => position === this.position);
    this.known = line ?? this.known;
    return line;
  }
}
