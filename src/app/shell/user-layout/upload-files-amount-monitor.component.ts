import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { uploadedFilesAmount } from '../../offline/upload-amount';

/** How far the upload under way has come. */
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
