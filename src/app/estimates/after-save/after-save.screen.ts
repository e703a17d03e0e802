/*
 * Confirms a save and leads on from it, to the records made, the client, a PDF, a letter, the
 * signature or the editor. The constructor sets the title and starts `open`, which reads the
 * stored navigation info into `info` and then has `load` fetch the estimate into `estimate`. Links
 * and permissions are computed from these two signals, so they follow when a sync makes `load` run
 * again. Ids come from the estimate if it is there, otherwise from the info.
 */
import { Component, computed, DestroyRef, inject, signal, ViewEncapsulation } from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, NavigationStart, Params, Router, RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, merge, take } from 'rxjs';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { ModalService } from '../../core/modal/modal.service';
import { isTemporaryId } from '../../core/records';
import { ScreensService } from '../../core/screens.service';
import { IconComponent } from '../../core/ui/icon.component';
import { UiService } from '../../core/ui/ui.service';
import { ConfigService } from '../../signin/config.service';
import type { EstimateModel } from '../../signin/models/estimate.model';
import { UxService } from '../../signin/ux.service';
import { EstimateService } from '../estimate.service';
import { NAVIGATION_INFO, NavigationInfo } from '../saving/navigation-info';

const EDITOR = '/estimator/estimate/create';

interface RecordLink {
  id: string;
  label: string;
  /** Only the server gives numbers. */
  no?: string;
  /**
   * Undefined while the server doesn't have the estimate, or if the app has no such screen.
   */
  path?: string;
  /**
   * Set just for the way into the editor, which finds the estimate by its query.
   */
  query?: Params;
}

/** Follows a save: says what was made, and offers what an estimator does with it next. */
@Component({
  selector: 'estimate-navigate',
  imports: [IconComponent, RouterLink, TranslatePipe],
  templateUrl: './after-save.screen.html',
  styleUrl: './after-save.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateNavigateComponent {
  private readonly core = inject(CoreService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly estimates = inject(EstimateService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly screens = inject(ScreensService);
  private readonly store = inject(DataStoreService);
  private readonly ux = inject(UxService);
  protected readonly config = inject(ConfigService);

  /**
   * The route gives its parameters at once, so the signal has a value from the start and the
   * constructor can read `entity` and `outcome` for the title.
   */
  private readonly path = toSignal(inject(ActivatedRoute).paramMap, { requireSync: true });
  protected readonly entity = computed(() => this.path().get('entity') ?? 'estimate');
  protected readonly outcome = computed(() =>
    this.path().get('type') === 'update' ? 'e.isUpdated' : 'e.isCreated',
  );

  protected readonly info = signal<NavigationInfo | undefined>(undefined);
  protected readonly estimate = signal<EstimateModel | undefined>(undefined);
  /** Temporary until the server has the estimate. */
  private readonly estimateId = computed(() => this.estimate()?._id ?? this.info()?.estimate_id);
  protected readonly isOnServer = computed(() => !isTemporaryId(this.estimateId()));

  private readonly leadId = computed(() => this.estimate()?.lead?._id ?? this.info()?.lead_id ?? 0);
  private readonly clientId = computed(
    () => this.estimate()?.client?._id ?? this.info()?.client_id ?? 0,
  );

  /**
   * Empty until `open` has set the info. Then the estimate comes first, followed by one further
   * record at most, as an invoice goes before a work order. `hasActions` relies on this: a length
   * of 1 means a mere estimate.
   */
  protected readonly records = computed((): RecordLink[] => {
    const info = this.info();
    if (!info) return [];
    const { workorder_id, workorder_no, invoice_id, invoice_no } = info;
    const records = [this.estimateLink(info)];
    const link = (id: string, kind: string, no = '', ...more: unknown[]): RecordLink => {
      // With lead 12 and invoice 34 this is "/estimator/client/project/invoice/12/34"; a work
      // order's path ends with the lead.
      const path = ['/estimator/client/project', kind, this.leadId(), ...more].join('/');
      const isThere = this.isOnServer() && this.screens.hasScreen(path);
      return { id, label: `e.${kind}`, no, path: isThere ? path : undefined };
    };
    if (invoice_id) records.push(link('openInvoice', 'invoice', invoice_no, invoice_id));
    else if (workorder_id) records.push(link('openWo', 'workorder', workorder_no));
    return records;
  });
  protected readonly clientPath = computed(() => {
    const path = `/estimator/client/profile/${this.clientId()}`;
    return this.config.online() && this.screens.hasScreen(path) ? path : undefined;
  });
  /** What follows a mere estimate; a work order and an invoice have gone further. */
  protected readonly hasActions = computed(() => !!this.estimate() && this.records().length === 1);
  protected readonly canSign = computed(() => {
    // A status that isn't found counts as not confirmed, so it doesn't prevent signing.
    const status = this.config.estimateStatus(this.estimate()?.statusId ?? 0);
    const path = `/estimator/estimate/sign/${this.estimateId()}`;
    return this.hasActions() && !status?.confirmed && this.screens.hasScreen(path);
  });

  constructor() {
    const translate = inject(TranslateService);
    const title = [`e.${this.entity()}`, this.outcome()].map((key) => translate.instant(key));
    inject(UiService).pageTitle.set(title.join(' '));
    this.ux.setIosBack(false);
    // The setting belongs to a service that outlives this screen, so it has to be put back on
    // leaving.
    this.destroyRef.onDestroy(() => this.ux.setIosBack(true));
    // Has to be called from the constructor, because `takeUntilDestroyed()` without an argument
    // needs an injection context.
    this.leadBackToSaved();
    void this.open();
  }

  protected openEstimatePdf(): Promise<void> {
    return this.estimates.showPdf({ leadId: this.leadId(), clientId: this.clientId() });
  }

  protected openSendEmail(): void {
    // Needs the info: before `open` has set it, this line would throw.
    const { cc_email, cc_phone } = this.info()!;
    this.modal.open({
      component: 'email',
      templates: { email: ['new_estimate_for'], sms: ['new_estimate_sms'] },
      mail: {
        ...{ entityType: 'estimate', entityId: this.estimateId() },
        ...{ clientId: this.clientId(), leadId: this.leadId() },
        ...{ emails: [cc_email].filter(Boolean), phones: [cc_phone].filter(Boolean) },
      },
    });
  }

  protected openEdit(): void {
    this.estimates.close();
    void this.router.navigate([EDITOR], { queryParams: this.editorQuery() });
  }

  protected openSign(): Promise<void> {
    return this.estimates.navigateToSign(this.estimateId());
  }

  private async open(): Promise<void> {
    const info = await this.store.getJsonAsync<NavigationInfo>(NAVIGATION_INFO);
    // The user may have left during the wait; the redirect below would then take them away from
    // another screen.
    if (this.destroyRef.destroyed) return;
    // Replaces the address, so that "back" doesn't return to a screen that has nothing to show.
    if (!info) return void this.router.navigateByUrl('/', { replaceUrl: true });
    this.info.set(info);
    // the replay brings the server's ids
    merge(this.core.on('sync'), this.core.on('online').pipe(filter(() => !this.estimate())))
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe(() => void this.load(info));
    // Comes after the subscription, so that a sync during this first fetch isn't missed.
    await this.load(info);
  }

  private async load({ estimate_id = 0 }: NavigationInfo): Promise<void> {
    const estimate = await this.estimates.fetch(estimate_id);
    // A fetch without a result leaves the estimate that is already shown.
    if (estimate) this.estimate.set(estimate);
  }

  private estimateLink(info: NavigationInfo): RecordLink {
    const no = this.isOnServer() ? (info.estimate_no ?? this.estimate()?.no ?? '') : '';
    // In order of preference: the project's page, which needs the server's id, then the estimate's
    // own profile. If the app has neither screen, the link opens the editor with the ids in its
    // query.
    const paths = [
      this.isOnServer() && `/estimator/client/project/estimate/${this.leadId()}`,
      `/estimator/estimate/profile/${this.estimateId()}`,
    ];
    const path = paths.find((one) => one && this.screens.hasScreen(one));
    const label = { id: 'openEstimate', label: 'e.estimate', no };
    return path ? { ...label, path } : { ...label, path: EDITOR, query: this.editorQuery() };
  }

  private editorQuery(): Params {
    return {
      ...{ type: this.entity(), estimate_id: this.estimateId() },
      ...{ client_id: this.clientId(), lead_id: this.leadId() },
    };
  }

  /** The editor stands behind this screen with the address of a new estimate. Who goes back wants the saved one. */
  private leadBackToSaved(): void {
    this.router.events
      .pipe(
        filter((event) => event instanceof NavigationStart),
        filter(({ url }) => url.includes(EDITOR)),
        take(1),
        takeUntilDestroyed(),
      )
      .subscribe(({ url }) => {
        // Runs at the start of the navigation, before the editor is opened. An address that names
        // an estimate, as that of `openEdit` does, is left alone.
        const { queryParams } = this.router.parseUrl(url);
        const estimate_id = this.estimateId();
        if (queryParams['estimate_id'] || !estimate_id) return;
        // Takes the place of the navigation that has just begun: with estimate 57, "?lead_id=12"
        // becomes "?lead_id=12&estimate_id=57". `take(1)` has ended the subscription by then, so
        // this navigation isn't caught in turn.
        void this.router.navigate([EDITOR], {
          queryParams: { ...queryParams, estimate_id },
          replaceUrl: true,
        });
      });
  }
}
