/*
 * Shows the drafts kept on the device and lets the user go on with one, call its client or delete
 * it. A single `load` fills the `drafts` signal when the screen opens, on each 'sync' event and
 * through `onReturn`, replacing the whole list every time. A deletion instead takes its one row
 * out of the signal, without reading the drafts again. Rows are told apart by the id of their
 * lead.
 */
import { Component, inject, signal, ViewEncapsulation } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { RouterLink } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { onReturn } from '../../core/on-return';
import { isTemporaryId } from '../../core/records';
import { questionAbout } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import type { MenuItem } from '../../core/ui/menu-actions';
import { FrameService } from '../../core/frame.service';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { ItemDirective } from '../../formengine/controls/list/item.directive';
import { listPlace } from '../../formengine/controls/list/list-place';
import { ListComponent } from '../../formengine/controls/list/list.component';
import { PhonePipe } from '../../formengine/controls/phone/phone.pipe';
import { ClientSheetService } from '../../clients/client-card/client-sheet.service';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import { EstimateService } from '../estimate.service';
import type { WorkingEstimate } from '../working-estimate.model';

/** Days from its last change until a draft counts as expired. An expired draft isn't deleted. */
const LIFE = 14;

/** The estimates that the user has begun on this device and not saved yet. */
@Component({
  selector: 'estimate-drafts',
  imports: [
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
    MoneyPipe,
    PhonePipe,
    RouterLink,
    TranslatePipe,
    ViewAddressComponent,
  ],
  templateUrl: './estimate-drafts.screen.html',
  styleUrls: ['../estimate-rows.css', './estimate-drafts.screen.css'],
  encapsulation: ViewEncapsulation.None,
})
export class EstimateDraftsComponent {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly estimates = inject(EstimateService);
  private readonly sheet = inject(ClientSheetService);
  private readonly translate = inject(TranslateService);

  /** The drafts on this device; undefined until they are loaded. */
  protected readonly drafts = signal<WorkingEstimate[] | undefined>(undefined);

  /**
   * A template reaches only members of its class, so the constant is repeated here for it.
   */
  protected readonly LIFE = LIFE;
  protected readonly place = listPlace('drafts');
  protected readonly idOf = ({ leadId }: WorkingEstimate) => leadId;
  protected readonly isTemporaryId = isTemporaryId;

  constructor() {
    inject(FrameService).pageTitle.set(this.translate.instant('c.drafts'));
    // If `waiting` fails, the error is logged and the drafts are read all the same; otherwise the
    // list would stay undefined.
    const load = async () => {
      // a draft goes when the device hears that the server has its estimate
      await this.estimates.waiting().catch(console.error);
      this.drafts.set(await this.estimates.estimateDrafts());
    };
    void load();
    // `takeUntilDestroyed` without an argument needs the injection context, so this has to run in
    // the constructor itself and not after an `await`.
    inject(CoreService).on('sync').pipe(takeUntilDestroyed()).subscribe(load);
    // another window may have changed them
    onReturn(load);
  }

  /**
   * Builds the menu of one row. 'call' is hidden without a phone number, which is why its handler
   * may use `phone!`.
   */
  protected menu(draft: WorkingEstimate): void {
    const { client, clientId } = draft;
    const phone = client?.primaryContact?.phone;
    const items: MenuItem[] = [
      { name: 'edit', click: () => this.editDraft(draft) },
      { name: 'call', hidden: !phone, click: () => this.sheet.call(phone!, { clientId }) },
      { name: 'delete', click: () => this.delete(draft) },
    ];
    this.config.openMenu(items, draft.client?.name, draft.lead?.no);
  }

  protected editDraft({ leadId, clientId }: WorkingEstimate): void {
    void this.estimates.navigateToEstimateCreating(leadId, clientId);
  }

  /**
   * Deletes a draft once the user has confirmed it. The row goes last: if `deleteDraft` throws,
   * the draft stays in the list.
   */
  private async delete(draft: WorkingEstimate): Promise<void> {
    this.alert.destroy();
    const names = [draft.client?.name, draft.lead?.no];
    const question = questionAbout(this.translate.instant('a.confirmDeletionDraft'), ...names);
    if (!(await this.alert.confirm(question, { class: '_danger' }))) return;
    await this.estimates.deleteDraft(draft);
    // Compares ids and not objects, as a `load` during the question may have put new objects into
    // the list. With leads 5, 8 and 9, deleting 8 leaves 5 and 9. A list that isn't loaded stays
    // undefined.
    this.drafts.update((drafts) => drafts?.filter(({ leadId }) => leadId !== draft.leadId));
  }
}
