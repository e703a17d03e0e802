/*
 * Turns agenda tasks into numbered pins and hands them to the base class at the place that
 * `placeOf` reads from the task.
 */
import { Service } from '@angular/core';
import { MarkersBaseService } from '../../maps/markers/markers.base';
import { placeOf } from '../../company/models/task.model';
import { type AgendaTask, taskMarker, type TaskPin } from './agenda-tasks';

/** The pins of the tasks that the agenda lists. */
@Service()
export class AgendaEstimatorService extends MarkersBaseService<TaskPin> {
  constructor() {
    super({ storeId: 'AgendaEstimatorMap', store: false });
  }

  addTask(task: AgendaTask): void {
    // A category that is missing, empty, 0 or not a number gives no pin.
    if (!Number(task.category_id)) return;
    this.addAt(placeOf(task), taskMarker(task));
    void this.findPlaces();
  }
}
