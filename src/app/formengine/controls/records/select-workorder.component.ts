import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { WorkorderModel } from '../../../company/models/workorder.model';
import { WorkorderService } from '../../../workorders/workorder.service';
import { WSelectComponent } from '../select/wselect.component';
import { RecordPicker } from './record-picker.base';

/** Picks one of the company's work orders, by its number. */
@Component({
  selector: 'select-workorder',
  imports: [TranslatePipe, WSelectComponent],
  template: `
    <wselect
      name="no"
      value="no"
      templateDom="lead"
      [label]="title() ?? ('c.workorder' | translate)"
      [placeholder]="placeholder()"
      [requiredIcon]="requiredIcon()"
      [disabled]="disabled()"
      [clearable]="clearable()"
      [fault]="fault()"
      [items]="shown()"
      [set]="chosen()"
      [searchable]="true"
      [disableSearchPipe]="true"
      [loading]="isWaiting()"
      [isAnswered]="isAnswered()"
      [failed]="pager.failed()"
      (search)="search($event)"
      (loadMore)="pager.more()"
      (modelChange)="wChangeWorkorder.emit($event)"
    />
  `,
})
export class SelectWorkorderComponent extends RecordPicker<WorkorderModel> {
  protected readonly records = inject(WorkorderService);
  protected readonly pager = this.records.newPager();

  readonly selected = input<string | null>();
  readonly wChangeWorkorder = output<string | null>();

  /** The shown choice. The number is enough, so the work order needn't be loaded. */
  protected readonly chosen = computed(() => (this.selected() ? { no: this.selected() } : null));
  /** The rows to show. They have no status, as the template would interpret it as that of a lead. */
  protected readonly shown = computed(() => this.rows().map(({ statusId: _, ...row }) => row));
}
