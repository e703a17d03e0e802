/*
 * Fetches one work order, reduces its estimate's lines to id, name and status, and shows a button
 * for each. A click opens the status dialog for that line, and the dialog's change callback writes
 * the new status back into the local list, so the caption changes without another fetch.
 */
import { Component, inject, signal } from '@angular/core';
import type { Workorder } from '../../server/workorders/records';
import { ModalService } from '../app/core/modal/modal.service';
import { AskService } from '../app/signin/ask.service';

/** One of the seed's, with several lines. */
const WORKORDER = 60028;

/** The dialog that changes the status of a saved estimate's line. */
@Component({
  selector: 'bench-line-status',
  template: `<div class="scroll-box">
    <div class="pad">
      @for (line of lines(); track line._id) {
        <button type="button" class="btn _light" (click)="open(line)">
          {{ line.name }}: {{ line.statusId }}
        </button>
      }
    </div>
  </div>`,
})
export default class LineStatusScreen {
  private readonly ask = inject(AskService);
  private readonly modal = inject(ModalService);

  protected readonly lines = signal<{ _id: number; name: string; statusId: number }[]>([]);

  constructor() {
    void this.load();
  }

  protected open(line: { _id: number; statusId: number }): void {
    this.modal.show({
      component: 'changeServiceStatus',
      class: '_popup',
      item: line,
      // Finds the line by id in the current list, not in the one from when the dialog was opened.
      // The changed line becomes a new object and the others are kept; a new array is needed for
      // the signal to notify the template.
      onChange: (statusId: number) =>
        this.lines.update((lines) =>
          lines.map((other) => (other._id === line._id ? { ...other, statusId } : other)),
        ),
    });
  }

  private async load(): Promise<void> {
    const answer = await this.ask.get<Workorder>(`/workorders/fetch/${WORKORDER}`);
    // Leaves before the list is touched, so after a failure it stays empty.
    if (answer.failure) return this.ask.tell(answer);
    // A work order without an estimate or lines gives an empty list. The status is turned into a
    // number below, as the list and the callback both use numbers.
    const lines = answer.data?.estimate?.estimates_service ?? [];
    this.lines.set(
      lines.map(({ id, service_name, service_status }) => ({
        _id: id,
        name: service_name,
        statusId: Number(service_status),
      })),
    );
  }
}
