import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { uploadedFilesAmount } from '../../offline/queue/upload-amount';

/** Shows the progress of the current upload. */
@Component({
  selector: 'app-upload-files-amount-monitor',
  imports: [TranslatePipe],
  host: { class: 'top-note', '[hidden]': '!amount().totalFilesToUpload' },
  template: `{{ 's.uploadingFiles' | translate }}
    <span class="num">{{ amount().uploadedFiles }}/{{ amount().totalFilesToUpload }}</span>`,
})
export class UploadFilesAmountMonitorComponent {
  protected readonly amount = uploadedFilesAmount;
}
