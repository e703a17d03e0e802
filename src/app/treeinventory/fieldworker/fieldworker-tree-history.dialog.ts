import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** The place of what was done to a tree before. It holds a sample. */
@Component({
  selector: 'app-tree-history',
  imports: [TranslatePipe],
  template: `
    <h2 class="modal-head">{{ 's.treeHistory' | translate }}</h2>
    <p class="modal-scroll">Earlier work on this tree</p>
    <div class="modal-footer">
      <button type="button" id="closeBtn" class="btn _light" (click)="close()()">
        {{ 'c.close' | translate }}
      </button>
    </div>
  `,
})
export class FieldworkerTreeHistoryComponent {
  readonly close = input.required<() => void>();
}
