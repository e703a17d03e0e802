import { Service } from '@angular/core';
import { MarkersBaseService } from '../../maps/markers/markers.base';
import { placeOf, type Position } from '../../signin/models/task.model';
import { type AgendaTask, taskMarker, type TaskPin } from './agenda-tasks';

/** The pins of the tasks that the agenda lists. */
@Service()
export class AgendaEstimatorService extends MarkersBaseService<TaskPin> {
  constructor() {
    super({ storeId: 'AgendaEstimatorMap', store: false });
  }

  addTask(task: AgendaTask, position?: Position): void {
    const marker = taskMarker(task, position);
    if (marker) this.addMarker(marker);
    else if (Number(task.category_id) && task.task_lead_id)
      void this.locate(placeOf(task), (found) => this.addTask(task, found));
  }
}
