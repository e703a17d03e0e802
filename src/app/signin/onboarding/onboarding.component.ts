import { Component, computed, inject, input, signal, ViewEncapsulation } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { DataStoreService } from '../../core/data-store.service';
import { environment } from '../../core/environment';
import { BROWSER } from '../../core/platform/browser';
import { ConfigService } from '../../company/config.service';
import { isRightToLeft } from '../../core/language/language';
import { demoUrl } from './demo-url';
import { OnboardingPicturesComponent } from './onboarding-pictures.component';
import { ONBOARDING_KEY } from './store-keys';

/** Headings of the steps, line by line. */
const HEADINGS: { parts: string[]; isAside?: boolean }[][] = [
  [
    { parts: ['lg.quorvinCreatedByTreeExperts'], isAside: true },
    { parts: ['lg.everythingInOnePlace'] },
  ],
  [{ parts: ['lg.effortless', 'lg.projectManagement', '&'] }, { parts: ['lg.customerRelations'] }],
  [{ parts: ['lg.realTime'] }, { parts: ['lg.gpsTracking', '&', 'lg.fieldManagement'] }],
  [
    { parts: ['lg.simplified', 'lg.billing', '&'] },
    { parts: ['lg.invoicing', 'lg.manageFinancesEasily'] },
  ],
  [{ parts: ['lg.readyToSeeQuorvin'] }, { parts: ['lg.inAction'] }],
];
const LAST_STEP = HEADINGS.length - 1;
/** Pixels of a drag after which the next step is shown. */
const SWIPE = 50;

/** The onboarding: five steps that present the product to a new user. */
@Component({
  selector: 'app-onboarding',
  imports: [OnboardingPicturesComponent, TranslatePipe],
  templateUrl: './onboarding.component.html',
  styleUrls: ['../sign-page.css', './onboarding.component.css'],
  encapsulation: ViewEncapsulation.None,
})
export class OnboardingComponent {
  readonly actionsCompleted = input.required<() => void>();

  private readonly browser = inject(BROWSER);
  private readonly config = inject(ConfigService);
  private readonly router = inject(Router);
  private readonly store = inject(DataStoreService);

  protected readonly headings = HEADINGS;
  protected readonly dots = [...Array(LAST_STEP).keys()];
  protected readonly index = signal(0);
  protected readonly isLast = computed(() => this.index() === LAST_STEP);
  protected readonly isLeaving = signal(false);

  private startX = 0;
  protected readonly dragging = signal(false);
  /** Pixels of the drag along the text direction: below zero towards the next step. */
  private readonly deltaX = signal(0);
  /**
   * Pixels by which the pictures follow the finger: twice as far when there is no picture to drag to, back from the
   * first or on from the fourth.
   */
  protected readonly publicDeltaX = computed(() => {
    const end = this.deltaX() > 0 ? 0 : LAST_STEP - 1;
    return this.deltaX() * (this.index() === end ? 2 : 1);
  });

  protected moveTo(step: number): void {
    this.index.set(Math.min(Math.max(step, 0), LAST_STEP));
  }

  protected startDrag(event: PointerEvent): void {
    if (event.button) return;
    (event.currentTarget as Element).setPointerCapture(event.pointerId);
    this.startX = event.clientX;
    this.dragging.set(true);
  }

  protected onDrag(event: PointerEvent): void {
    if (!this.dragging() || !event.isPrimary) return;
    const deltaX = (event.clientX - this.startX) * (isRightToLeft(this.config.lang()) ? -1 : 1);
    if (Math.abs(deltaX) < SWIPE) return this.deltaX.set(deltaX);
    this.moveTo(this.index() - Math.sign(deltaX));
    this.endDrag();
  }

  protected endDrag(): void {
    this.dragging.set(false);
    this.deltaX.set(0);
  }

  protected setOnbording(): void {
    void this.store.setJson(ONBOARDING_KEY, true);
    this.config.onboardingPassed.set(true);
    this.actionsCompleted()();
  }

  protected openCalendly(): void {
    this.browser.openPage(demoUrl(environment.demo, this.config.platform)).catch(console.error);
    this.setOnbording();
  }

  /**
   * Opens the screen that requests a company ID. The onboarding stays until then, or the sign-in form would show in
   * between.
   */
  protected async getStarted(): Promise<void> {
    if (this.isLeaving()) return;
    this.isLeaving.set(true);
    await this.router.navigateByUrl('/request-id').catch(console.error);
    this.setOnbording();
  }
}
