/*
 * Shows a text of HTML, passed through the `cleanHtml` pipe, in a scrolling box that also takes
 * keyboard focus, above one button that runs the function its opener passed in.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CleanHtmlPipe } from '../../core/ui/clean-html.pipe';

/** The terms and conditions that a client agrees to by signing. */
@Component({
  selector: 'terms-conditions-modal',
  imports: [CleanHtmlPipe, TranslatePipe],
  template: `
    <h2 class="modal-head">{{ 'st.termsConditions' | translate }}</h2>
    <div class="modal-scroll" tabindex="0" dir="auto" [innerHTML]="terms() | cleanHtml"></div>
    <div class="modal-footer">
      <button type="button" class="btn _light" (click)="close()()">
        {{ 'c.close' | translate }}
      </button>
    </div>
  `,
})
export class TermsConditionsModalComponent {
  readonly terms = input('');
  /**
   * The input holds a function, so the template writes `close()()`: the first call reads the input
   * and the second runs it.
   */
  readonly close = input.required<() => void>();
}
