import { Component, inject, viewChild } from '@angular/core';
import { ModalService } from '../app/core/modal/modal.service';
import type { WorkorderModel } from '../app/signin/models/workorder.model';
import { checkedIds } from '../app/workorders/schedule/appointment/items/booked-lines';
import { SelectWorkorderModalComponent } from '../app/workorders/select/select-workorder.dialog';
import { ReportsComponent } from './reports.component';

/** The dialog in which a work order is chosen. It reports the work order and its checked lines. */
@Component({
  selector: 'bench-workorders',
  imports: [ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      <button type="button" class="btn _light" (click)="select()">Select</button>
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class WorkordersScreen {
  private readonly modal = inject(ModalService);
  private readonly reports = viewChild.required(ReportsComponent);

  protected select(): void {
    this.modal.show({
      component: SelectWorkorderModalComponent,
      size: 'big',
      onWorkorderSelected: ({ no, estimate }: WorkorderModel) =>
        this.reports().add('selected', [no, ...checkedIds(estimate?.items ?? [])]),
    });
  }
}
