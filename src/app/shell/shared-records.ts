import type { SharedRecordLoaders } from '../offline/merge/shared-record';

const events = () => import('../workorders/schedule/sharing/shared-events.service');
const crews = () => import('../workorders/schedule/sharing/shared-crews.service');

/** The records that several people change at the same time, by the paths of the calls that change them. */
export const sharedRecords: SharedRecordLoaders = [
  [/^\/schedule\/event\/update$/, async () => (await events()).SharedEvents],
  [/^\/schedule\/event\/delete$/, async () => (await events()).SharedEventDeletions],
  [/^\/schedule\/event\/create$/, async () => (await events()).SharedBookings],
  [/^\/schedule\/team\/update$/, async () => (await crews()).SharedCrews],
  [/^\/schedule\/save_team_note$/, async () => (await crews()).SharedCrewNotes],
  [/^\/schedule\/change_team_man_hours$/, async () => (await crews()).SharedCrewHours],
  [
    /^\/clients\/update\//,
    async () => (await import('../clients/shared-client.service')).SharedClient,
  ],
  [
    /^\/contacts\/update\//,
    async () => (await import('../clients/contacts/shared-contact.service')).SharedContact,
  ],
  [/^\/leads\/update_lead$/, async () => (await import('../leads/shared-lead.service')).SharedLead],
  [
    /^\/treeinventory\/save$/,
    async () => (await import('../treeinventory/shared-trees.service')).SharedTree,
  ],
  [
    /^\/treeinventory\/save_project$/,
    async () => (await import('../treeinventory/shared-trees.service')).SharedTreeProject,
  ],
  [
    /^\/leads\/update_task$/,
    async () => (await import('../estimatorhome/task/shared-task.service')).SharedTask,
  ],
  [
    /^\/tasks\/change_status$/,
    async () => (await import('../estimatorhome/task/shared-task.service')).SharedTaskState,
  ],
  [
    /^\/(estimates\/save|workorder\/create_force|invoices\/create_force)$/,
    async () => (await import('../estimates/merging/shared-estimate.service')).SharedEstimate,
  ],
  [
    /^\/estimates\/confirm$/,
    async () => (await import('../estimates/sign/shared-signature.service')).SharedSignature,
  ],
  [
    /^\/workorders\/update_notes$/,
    async () => (await import('../workorders/shared-notes')).SharedNotes,
  ],
];
