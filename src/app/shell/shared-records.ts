import type { SharedRecordLoaders } from '../offline/merge/shared-record';

/** The records that several people change at the same time, by the paths of the calls that change them. */
export const sharedRecords: SharedRecordLoaders = [
  [
    /^\/leads\/update_task$/,
    async () => (await import('../estimatorhome/task/shared-task.service')).SharedTask,
  ],
  [
    /^\/tasks\/change_status$/,
    async () => (await import('../estimatorhome/task/shared-task.service')).SharedTaskState,
  ],
  [
    /^\/workorders\/update_notes$/,
    async () => (await import('../workorders/shared-notes')).SharedNotes,
  ],
];
