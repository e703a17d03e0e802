import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/** A placeholder for the history of work on a tree, with sample content. */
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
