import { Service } from '@angular/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { DocumentStore } from '../../offline/cache/document-store.base';
import type { Raw } from '../../company/models/raw';

/** Cache of the tasks that the lead map loaded last, which tell when each user is busy. */
@Service()
export class TaskDocuments extends DocumentStore<ReturnType<typeof taskDocument>> {
  constructor() {
    super('task');
  }
}

export function taskDocument(task: Raw<Task>) {
  return {
    id: Number(task.task_id),
    /** Id of the task's category; 0 for a time at which the user is busy. */
    category_id: Number(task.task_category),
    user_id: Number(task.task_assigned_user),
    date: task.task_date_clear ?? '',
    /** The start of the task, as "HH:MM". */
    start: task.task_start?.slice(0, 5) ?? '',
    end: task.task_end?.slice(0, 5) ?? '',
  };
}
