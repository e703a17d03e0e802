/*
 * Shows the payments of the project as one list and opens a payment's receipt in the gallery. The
 * list is derived from `projects.payments()`, which comes from the base class, so it follows that
 * source and keeps no copy of its own that could go stale. A receipt takes no part in this: it is
 * handed over from the payment as it is.
 */
import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalService } from '../../../core/modal/modal.service';
import { CleanHtmlPipe } from '../../../core/ui/clean-html.pipe';
import { IconComponent } from '../../../core/ui/icon.component';
import { ItemDirective } from '../../../formengine/controls/list/item.directive';
import { ListComponent } from '../../../formengine/controls/list/list.component';
import { PullToRefreshDirective } from '../../../formengine/controls/list/pull-to-refresh.directive';
import type { GalleryItem } from '../../../media/gallery/gallery-item';
import { SeenPictureDirective } from '../../../media/gallery/seen-picture.directive';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { PaymentModel } from '../../../company/models/payment.model';
import { ProjectTabBase } from '../project-tab.base';
import { wholePayments } from './whole-payments';

/** The project's tab with what the client has paid, and the receipts. */
@Component({
  selector: 'app-client-project-payment',
  imports: [
    CleanHtmlPipe,
    DateFormatPipe,
    IconComponent,
    ItemDirective,
    ListComponent,
    MoneyPipe,
    PullToRefreshDirective,
    SeenPictureDirective,
    TranslatePipe,
  ],
  templateUrl: './client-project-payment.component.html',
  styleUrl: './client-project-payment.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ClientProjectPaymentComponent extends ProjectTabBase {
  private readonly modal = inject(ModalService);

  /**
   * Joining first keeps `_id` unique, so `idOf` gives each entry its own value. Two parts of 5 and
   * 7 with the same `_id` become one entry of 12.
   */
  protected readonly payments = computed(() => wholePayments(this.projects.payments()));
  protected readonly idOf = ({ _id }: PaymentModel) => _id;

  /**
   * Needs a file with a `url`, while a missing name or extension becomes an empty text. The list
   * holds just this file, hence index 0.
   */
  protected openGallery({ url, name, ext, type }: NonNullable<PaymentModel['file']>): void {
    const file: GalleryItem = { url: url!, name: name ?? '', ext: ext ?? '', type };
    this.modal.open({
      component: 'gallery',
      files: [file],
      currentIndex: 0,
      actions: { allowDelete: false, allowDownload: true, allowEditing: false, allowHide: false },
    });
  }
}
