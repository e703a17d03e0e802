import type { SharedRecordLoaders } from '../offline/merge/shared-record';

/** The records that several people change at the same time, by the paths of the calls that change them. */
export const sharedRecords: SharedRecordLoaders = [
  [
    /^\/workorders\/update_notes$/,
    async () => (await import('../workorders/shared-notes')).SharedNotes,
  ],
];
