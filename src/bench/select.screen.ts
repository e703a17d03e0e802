import { Component, inject, signal } from '@angular/core';
import { ModalService } from '../app/core/modal/modal.service';
import { WSelectComponent } from '../app/formengine/controls/select/wselect.component';
import { ReportsComponent } from './reports.component';

const crews = [
  { id: 1, name: 'Climbers' },
  { id: 2, name: 'Ground crew', showAfterNameInSelect: '(4)' },
  { id: 3, name: 'Bucket operator' },
  { id: 4, name: 'Stump grinder' },
];
const trees = Array.from({ length: 10_000 }, (_, index) => ({
  id: index + 1,
  name: `${['Oak', 'Maple', 'Ash', 'Birch'][index % 4]} ${index + 1}`,
}));

@Component({
  selector: 'bench-select-in-dialog',
  imports: [WSelectComponent],
  template: `<h3 class="modal-head">Job</h3>
    <div class="modal-scroll"><wselect label="Job's crew" [items]="crews" /></div>`,
})
class InDialog {
  protected readonly crews = crews;
}

@Component({
  selector: 'bench-select',
  imports: [ReportsComponent, WSelectComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      <div class="form-row">
        <wselect
          label="Crew"
          [items]="crews"
          [disabledItems]="[3]"
          [clearable]="true"
          [requiredIcon]="true"
          (modelChange)="reports.add('crew', $event)"
        />
        <wselect
          label="Crews"
          placeholderName="crew"
          [items]="crews"
          [set]="[1]"
          [multiple]="true"
          [searchable]="true"
          [disabledItems]="[3]"
          [filtersClearBtn]="true"
          (modelChange)="reports.add('crews', $event)"
        />
      </div>
      <div class="form-row">
        <wselect
          label="Tree"
          [items]="trees"
          [set]="5000"
          [searchable]="true"
          (modelChange)="reports.add('tree', $event)"
        />
        <wselect
          label="Lead"
          name="no"
          templateDom="lead"
          [items]="leads()"
          [searchable]="true"
          (loadMore)="more()"
        />
      </div>
      <div class="form-row">
        <wselect label="Disabled" [items]="crews" [set]="2" [disabled]="true" />
        <wselect label="Wrong" fault="Choose a crew" [items]="crews" [allowNotSelected]="true" />
      </div>
      <wselect type="link" innerLabel="Unit" set="Inches" [items]="['Inches', 'Centimetres']" />
      <button type="button" class="btn _secondary" (click)="openDialog()">In a dialog</button>
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class SelectScreen {
  private readonly modal = inject(ModalService);

  protected readonly crews = crews;
  protected readonly trees = trees;
  protected readonly leads = signal<object[]>([]);

  constructor() {
    this.more();
  }

  protected more(): void {
    this.leads.update((leads) => [
      ...leads,
      ...trees.slice(leads.length, leads.length + 20).map(({ id, name }) => ({
        id,
        no: `${10400 + id}-L`,
        statusId: id % 5 && 1,
        dateCreated: '2025-03-15 14:30:00',
        address: `${name} Street`,
        city: 'Fernhollow',
        zip: 'M4B 1B3',
      })),
    ]);
  }

  protected openDialog(): void {
    this.modal.show(InDialog);
  }
}
