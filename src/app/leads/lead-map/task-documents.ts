import { Service } from '@angular/core';
import type { Task } from '../../../../server/estimatorhome/records';
import { DocumentStore } from '../../offline/document-store.base';
import type { Raw } from '../../signin/models/raw';

/** When everybody has something to do: the tasks that the lead map loaded last, with or without a place. */
@Service()
export class TaskDocuments extends DocumentStore<ReturnType<typeof taskDocument>> {
  constructor() {
    super('task');
  }
}

export function taskDocument(task: Raw<Task>) {
  return {
    id: Number(task.task_id),
    /** 0 for a time at which the user is busy. */
    category_id: Number(task.task_category),
    user_id: Number(task.task_assigned_user),
    date: task.task_date_clear ?? '',
    /** "HH:MM" */
    start: task.task_start?.slice(0, 5) ?? '',
    end: task.task_end?.slice(0, 5) ?? '',
  };
}
