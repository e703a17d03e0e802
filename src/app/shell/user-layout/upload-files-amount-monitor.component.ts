/*
 * Draws a note with a paperclip and a count such as 2/5 from a shared upload signal, and hides its
 * host element while the total is 0.
 */
import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';
import { uploadedFilesAmount } from '../../offline/queue/upload-amount';

/** Shows the progress of the current upload. */
@Component({
  selector: 'app-upload-files-amount-monitor',
  imports: [IconComponent, TranslatePipe],
  host: { class: 'top-note _uploads', '[hidden]': '!amount().totalFilesToUpload' },
  template: `<app-icon name="paperclip" />
    <span class="cut">{{ 's.uploadingFiles' | translate }}&ngsp;</span>
    <span class="num">{{ amount().uploadedFiles }}/{{ amount().totalFilesToUpload }}</span>`,
})
export class UploadFilesAmountMonitorComponent {
  /**
   * Holds the signal itself, so the template and the host binding follow later changes.
   */
  protected readonly amount = uploadedFilesAmount;
}
