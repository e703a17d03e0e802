/*
 * Maps the path of a server call to a function that loads the class for merging that call's
 * records. Importing this table loads none of these classes; a module is fetched when one of its
 * loaders is first called. Modules that serve several paths have a helper above the table, while
 * those used once are imported in their own entry. Some helpers return the module, from which the
 * entry picks a class, and others return the class itself. The parts beginning with a colon stand
 * for a value in the path.
 */
import type { SharedRecordLoaders } from '../offline/merge/shared-record';

/**
 * The arrow function delays the import until an entry calls it. Calling it from several entries is
 * cheap, as a module that has been imported is reused. Updating, deleting and creating an event
 * each take a different class from this module.
 */
const events = () => import('../workorders/schedule/sharing/shared-events.service');
/**
 * Serves four calls with four classes: changing a crew, deleting it, saving its note and changing
 * its hours.
 */
const crews = () => import('../workorders/schedule/sharing/shared-crews.service');
/**
 * Serves `/leads/update_task` as well as two paths under `/tasks`, so the beginning of a path
 * doesn't tell which module merges it.
 */
const tasks = () => import('../estimatorhome/task/shared-task.service');
/**
 * Trees and their projects share this module, with separate classes for saving and for deleting.
 */
const trees = () => import('../treeinventory/shared-trees.service');
/**
 * Discount and tax have a class each, both for calls under `/estimates`.
 */
const sums = () => import('../estimates/pricing/shared-sums.service');
/**
 * Creating, updating and deleting a contact use three classes of this module.
 */
const contacts = () => import('../clients/contacts/shared-contact.service');
/**
 * Two classes for three calls: `/files/:file/delete` and `/jobs/delete_file` both lead to
 * `SharedPictureDeletion`.
 */
const pictures = () => import('../media/gallery/shared-pictures.service');
const times = () => import('../fieldwork/dashboard/shared-times.service');
/**
 * The assignee of a lead and the estimator of an estimate are changed by different calls, whose
 * classes live together here.
 */
const assignees = () => import('../leads/shared-assignee.service');
/**
 * Resolves to the class and not to the module, so the table can name this function directly. The
 * calls for estimates and for workorders share the one class.
 */
const classification = async () =>
  (await import('../clients/projects/tab-parts/shared-classification.service'))
    .SharedClassification;
/**
 * Sending an email and sending a text message are merged by the same class, so both entries name
 * this function.
 */
const letters = async () => (await import('../messaging/shared-letter.service')).SharedLetter;
/**
 * Saving an estimate and the `create_force` calls of workorders and invoices all use this one
 * class.
 */
const estimates = async () =>
  (await import('../estimates/merging/shared-estimate.service')).SharedEstimate;

/** The services that merge changes of records by several people: one for each call that `calls` marks as compared. */
export const sharedRecords: SharedRecordLoaders = {
  '/schedule/event/update': async () => (await events()).SharedEvents,
  '/schedule/event/delete': async () => (await events()).SharedEventDeletions,
  '/schedule/event/create': async () => (await events()).SharedBookings,
  '/schedule/team/update': async () => (await crews()).SharedCrews,
  '/schedule/team/delete/:team': async () => (await crews()).SharedCrewDeletions,
  '/schedule/save_team_note': async () => (await crews()).SharedTeamNotes,
  '/schedule/change_team_man_hours': async () => (await crews()).SharedCrewHours,
  '/leads/update_task': async () => (await tasks()).SharedTask,
  '/tasks/change_status': async () => (await tasks()).SharedTaskState,
  '/tasks/delete_task': async () => (await tasks()).SharedTaskDeletion,
  '/treeinventory/save': async () => (await trees()).SharedTree,
  '/treeinventory/save_project': async () => (await trees()).SharedTreeProject,
  '/treeinventory/delete': async () => (await trees()).SharedTreeDeletion,
  '/treeinventory/delete_project': async () => (await trees()).SharedProjectDeletion,
  '/estimates/updateDiscount': async () => (await sums()).SharedDiscount,
  '/estimates/updateTax': async () => (await sums()).SharedTax,
  '/invoices/saveDate': async () =>
    (await import('../clients/invoices/shared-dates.service')).SharedDates,
  '/payroll/setTeamMemberTime': async () => (await times()).SharedTime,
  '/payroll/delTeamMemberTime': async () => (await times()).SharedTimeDeletion,
  '/jobs/save_expenses/:expense': async () =>
    (await import('../fieldwork/dashboard/shared-expenses.service')).SharedExpenses,
  '/estimatesservices/add_additional_services': async () =>
    (await import('../estimates/editor/shared-added-work.service')).SharedAddedWork,
  '/estimatesservices/update_status': async () =>
    (await import('../fieldwork/job-items/shared-line-status.service')).SharedLineStatus,
  '/jobs/stop_summary/:job': async () =>
    (await import('../fieldwork/job/shared-summary.service')).SharedSummary,
  '/clients/update/:client': async () =>
    (await import('../clients/shared-client.service')).SharedClient,
  '/contacts/create': async () => (await contacts()).SharedNewContact,
  '/contacts/update/:contact': async () => (await contacts()).SharedContact,
  '/contacts/delete/:contact': async () => (await contacts()).SharedContactDeletion,
  '/leads/update_lead': async () => (await import('../leads/shared-lead.service')).SharedLead,
  '/leads/addresses/update': async () =>
    (await import('../clients/profile/info/shared-address-name.service')).SharedAddressName,
  '/leads/assign_lead': async () => (await assignees()).SharedLeadAssignee,
  '/estimates/change_estimator': async () => (await assignees()).SharedEstimateAssignee,
  '/estimates/change_pw_certified_job': classification,
  '/workorders/change_pw_certified_job': classification,
  '/estimates/save': estimates,
  '/workorder/create_force': estimates,
  '/invoices/create_force': estimates,
  '/estimates/confirm': async () =>
    (await import('../estimates/sign/shared-signature.service')).SharedSignature,
  '/estimates/update_status': async () =>
    (await import('../clients/projects/decisions/shared-confirmation.service')).SharedConfirmation,
  '/workorders/update_status': async () =>
    (await import('../clients/projects/decisions/shared-finish.service')).SharedFinish,
  '/workorders/update_notes': async () =>
    (await import('../workorders/shared-notes.service')).SharedNotes,
  '/templates/sendEmail': letters,
  '/templates/sendSms': letters,
  '/paint/save': async () => (await pictures()).SharedPictures,
  '/files/:file/delete': async () => (await pictures()).SharedPictureDeletion,
  '/jobs/delete_file': async () => (await pictures()).SharedPictureDeletion,
};
