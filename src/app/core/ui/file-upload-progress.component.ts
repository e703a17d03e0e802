import { Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** A ring that fills as a file is uploaded. */
@Component({
  selector: 'file-upload-progress',
  imports: [TranslatePipe],
  template: `<svg
    viewBox="0 0 24 24"
    role="progressbar"
    [attr.aria-label]="'c.loading' | translate"
    [attr.aria-valuenow]="part()"
  >
    <circle cx="12" cy="12" r="10" />
    <circle cx="12" cy="12" r="10" pathLength="100" [style.stroke-dashoffset]="100 - part()" />
  </svg>`,
})
export class FileUploadProgressComponent {
  /** Per cent; no value counts as 0. */
  readonly progress = input<number | null>();

  protected readonly part = computed(() => Math.max(0, Math.min(100, this.progress() || 0)));
}
