import { Service } from '@angular/core';
import { MarkersBaseService } from '../../maps/markers/markers.base';
import { type AgendaTask, taskMarker, type TaskPin } from './agenda-tasks';

/** The pins of the tasks that the agenda lists. */
@Service()
export class AgendaEstimatorService extends MarkersBaseService<TaskPin> {
  constructor() {
    super({ storeId: 'AgendaEstimatorMap', store: false });
  }

  addTask(task: AgendaTask): void {
    const marker = taskMarker(task);
    if (marker) this.addMarker(marker);
  }
}
