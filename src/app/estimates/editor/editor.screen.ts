/*
 * Keeps the editor in step with its address. The route's parameters become a target, and each new
 * target runs open, which sets the title, fetches the lead's draft unless a fitting estimate is
 * open already, and then sets the kind of document and the scroll position. The estimate itself is
 * held by EstimateService and changed in place, so this screen shows it only while it matches the
 * target.
 */
import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  Injector,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { deepEqual, isTemporaryId } from '../../core/records';
import { ScreensService } from '../../core/screens.service';
import { UiService } from '../../core/ui/ui.service';
import { SelectBrandComponent } from '../../formengine/controls/brand/select-brand.component';
import { SelectorTagComponent } from '../../formengine/controls/tags/selector-tag.component';
import { WTextareaComponent } from '../../formengine/controls/textarea/textarea.component';
import { ConfigService } from '../../signin/config.service';
import { MoneyPipe } from '../../signin/format/money.pipe';
import { UxService } from '../../signin/ux.service';
import { EstimateService } from '../estimate.service';
import type { WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf } from './draft-fields';
import { EditorTarget, isMeant, targetOf, titleOf } from './editor-target';
import { EstimateEditing } from './estimate-editing.service';
import { EstimateSendingComponent } from './estimate-sending.component';
import { EstimateTotalsComponent } from './estimate-totals.component';
import { emailsOf, phonesOf } from './recipients';

const LIST = '/estimator/estimate/list';

/** Where an estimator prices the work for one lead, and where a crew adds work to the estimate of its job. */
@Component({
  selector: 'estimate-create',
  imports: [
    EstimateSendingComponent,
    EstimateTotalsComponent,
    MoneyPipe,
    SelectBrandComponent,
    SelectorTagComponent,
    TranslatePipe,
    WTextareaComponent,
  ],
  templateUrl: './editor.screen.html',
  styleUrl: './editor.screen.css',
  encapsulation: ViewEncapsulation.None,
})
export class EstimateCreateComponent {
  private readonly alert = inject(AlertService);
  private readonly injector = inject(Injector);
  private readonly router = inject(Router);
  private readonly screens = inject(ScreensService);
  private readonly translate = inject(TranslateService);
  private readonly ui = inject(UiService);
  private readonly ux = inject(UxService);
  private readonly destroyRef = inject(DestroyRef);
  protected readonly config = inject(ConfigService);
  protected readonly estimates = inject(EstimateService);
  protected readonly editing = inject(EstimateEditing);
  private readonly page = viewChild<ElementRef<HTMLElement>>('page');

  /**
   * requireSync works because the route's maps emit on subscription; the signals thus have a value
   * from the start and target never meets undefined.
   */
  private readonly path = toSignal(inject(ActivatedRoute).paramMap, { requireSync: true });
  private readonly query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
  /**
   * targetOf builds a new object each time. Comparing by content keeps the old one when nothing
   * has changed, so the effect doesn't open the estimate again and the identity check in open
   * holds.
   */
  protected readonly target = computed(() => targetOf(this.path(), this.query()), {
    equal: deepEqual,
  });
  protected readonly isJob = computed(() => !!this.target().jobId);
  /** Another lead's estimate may still be open for a moment. */
  protected readonly estimate = computed(
    () => {
      // The object stays the same when its fields change, so the comparison below never reports
      // equality; otherwise a redraw would stop here and the template would keep old values.
      const estimate = this.estimates.estimate();
      return isMeant(estimate, this.target()) ? estimate : undefined;
    },
    { equal: () => false },
  );

  constructor() {
    effect(() => {
      const target = this.target();
      // open reads signals before its first await. Tracked, they would make the effect run again
      // whenever the open estimate changes, not just for a new target.
      untracked(() => void this.open(target));
    });
    this.destroyRef.onDestroy(() => void this.editing.flush());
  }

  private async open(target: EditorTarget): Promise<void> {
    const text = (key: string): string => this.translate.instant(key);
    const [first, ...more] = titleOf(target).map(text);
    this.ui.pageTitle.set([first, ...more.map((word) => word.toLowerCase())].join(' '));
    // With network, a temporary id ends here before anything is fetched; without network the draft
    // is still looked up.
    if (this.config.online() && isTemporaryId(target.estimateId)) {
      this.alert.destroy();
      this.alert.warning(text('a.chooseEstimateFromList'));
      return this.leave();
    }

    // Compared by identity: once the user has moved to another address or left, an answer that
    // comes late must neither change the estimate nor navigate.
    const isWanted = () => !this.destroyRef.destroyed && this.target() === target;
    // An estimate that fits is kept as it is, so begin doesn't replace its recipients when the
    // user returns to it.
    if (!isMeant(this.estimates.estimate(), target)) {
      try {
        const opened = await this.estimates.getDraft(target.clientId, target.leadId);
        if (!isWanted()) return;
        if (!opened) return this.ux.historyBack();
        this.begin(opened);
      } catch (error) {
        console.error('Error while get estimate draft: ', error);
        if (isWanted()) this.leave();
        return;
      }
    }
    // Relies on getDraft having made its result the open estimate.
    const estimate = this.estimates.estimate()!;
    // Both flags are set each time, so one left from an earlier visit is cleared: with type
    // estimate both become false.
    estimate.isWoCreating = target.type === 'workorder';
    estimate.isInvoiceCreating = target.type === 'invoice';
    const scroll = () => (this.page()!.nativeElement.scrollTop = this.editing.scrollTop);
    // The page can scroll only once its content is rendered. The injector is passed because code
    // after an await has no injection context.
    afterNextRender(scroll, { injector: this.injector });
  }

  /** The server's draft begins with who gets the estimate. */
  private begin(estimate: WorkingEstimate): void {
    estimate.emails = emailsOf(estimate);
    estimate.phones = phonesOf(estimate);
    this.estimates.redraw();
    // Only an estimate without an id goes on to fill the server's draft; a saved one just gets its
    // recipients on the screen.
    if (estimate._id) return;
    const { officeNotes, emails, phones } = estimate;
    void this.estimates.setDraftField(draftFieldsOf({ officeNotes, emails, phones }));
  }

  private leave(): void {
    // Replacing the address keeps the back button from leading into the editor that was just left.
    if (this.screens.hasScreen(LIST)) void this.router.navigateByUrl(LIST, { replaceUrl: true });
    else this.ux.historyBack();
  }
}
