import { isRecord } from '../core/records';
import type { Payload } from './queue/offline-request';

// The calls that change the company's records, one row for each. The services that send, queue or merge them take no other
// paths. What waits, how it is ordered, merged, joined and listed follows from the rows.

/**
 * - "makes": a record that didn't exist. Later work on what it belongs to waits for it.
 * - "changes", "deletes": later work on the same record waits. After a server error it is simply sent again.
 * - "decides": it is right only for what the user has seen, such as a signature.
 * - "adds": something of its own, such as a task, a note or a mail. Later work goes past it.
 */
type Deed = 'makes' | 'changes' | 'deletes' | 'decides' | 'adds';

/** The members that name a record, whichever call they stand in. */
const MEMBERS = {
  client_id: 'client',
  cc_client_id: 'client',
  new_client_id: 'client',
  lead_reffered_client: 'client',
  reff_id: 'client',
  lead_contact_id: 'contact',
  cc_id: 'contact',
  lead_id: 'lead',
  Lead_id: 'lead',
  estimate_id: 'estimate',
  estimate: 'estimate',
  workorder_id: 'workorder',
  wo_id: 'workorder',
  invoice_id: 'invoice',
  estimates_services_id: 'line',
  task_id: 'task',
  team_id: 'team',
  ti_id: 'tree',
} as const;

type Kind = (typeof MEMBERS)[keyof typeof MEMBERS] | 'address' | 'event' | 'job' | 'note';
type Members = Record<string, Kind | undefined>;

/**
 * For each subject, the kinds of records by which a call names it. Calls that name the same record keep their order.
 */
export const SUBJECTS = {
  /** The day of a crew, with its jobs. */
  day: ['team', 'event'],
  /** The crew itself. Its calls also keep their order with those of its day. */
  crew: ['team'],
  address: ['address'],
  note: ['note'],
  task: ['task'],
  project: ['lead', 'estimate', 'workorder', 'invoice'],
  work: ['line', 'job'],
  tree: ['tree'],
  client: ['client'],
  contact: ['contact'],
} as const satisfies Record<string, Kind[]>;

export type Subject = keyof typeof SUBJECTS;

interface Row {
  does: Deed | ((body: Payload) => Deed);
  /**
   * What the call is about: calls about the same record are sent in the order in which the user made them. Of several
   * subjects, the first one counts whose record the call names: a note on a lead is about the lead, and not about its
   * client. A function makes up a name where no id stands for the record, such as "times_7 2026-12-01" for the hours of
   * a day.
   */
  of: Subject | readonly Subject[] | ((body: Payload) => string);
  /** Members that name a record in this call only. `MEMBERS` are known, and so is an id in the path: ":lead". */
  names?: Members | ((body: Payload) => Members);
  /**
   * What becomes of an earlier call that still waits:
   * - "record": it is replaced if it saves the same record.
   * - "what it covers": it is replaced if the later call has all members of it, and the user saw what it had changed.
   * - "all": it is replaced.
   * - "joined": both become one call about the contact or tree, which is made as it is in the end.
   * - "rows": the body is a list; rows about the same record are joined.
   * - "last": it is replaced if nothing else was done in between.
   *
   * Except for "record", a call that has left the device stays, as its first try may still arrive. Once the server has
   * refused it, "all" replaces it, and so does "what it covers" if the call isn't merged.
   */
  replaces?: 'record' | 'what it covers' | 'all' | 'joined' | 'rows' | 'last';
  /**
   * Whether calls about other records of the same subject may need this one first: a person who has left a crew joins another
   * one, a job moves to a time that has become free, a crew is copied. Once such a call waits, this one isn't replaced, as the
   * later call comes after both.
   */
  isBasis?: true;
  /**
   * A member whose values must differ among the records with the same `within`, such as the numbers of the trees in a
   * project. A value that the app has only proposed gives way to a colleague's (`Note.proposed`).
   */
  unique?: { member: string; within: string };
  /**
   * The member that names the photos of this call, and the path to which they are uploaded first. If that is the call's own
   * path, they go in the same request.
   */
  photos?: { member: string; upload: string };
  /**
   * Whose files are uploaded here. The server has the "record" already. A "form", "draft", "report" or "message" is
   * still to be saved or sent, and then names its files. A "drawing" takes the place of a picture.
   */
  uploads?: 'record' | 'form' | 'draft' | 'report' | 'message' | 'drawing';
}

/**
 * A call that may wait has a `label` for the list of what waits: a text key and an icon. That of a deletion says so, as its
 * record is all that else is shown. Any other call goes at once or not at all.
 */
type Waiting =
  | { neverWaits: true; label?: never }
  | { label: readonly [text: string, icon: string]; neverWaits?: never };

/**
 * Whether the record is read again before the call is sent, and compared with what the user saw (`shell/shared-records.ts`
 * has the service for it); or why not.
 */
type Compared = { compared: true; notCompared?: never } | { notCompared: string; compared?: never };

const upload = {
  does: 'adds',
  of: [],
  label: ['a.libraryFile', 'paperclip'],
  notCompared: 'it adds a file',
} as const;

const libraryCopy = { ...upload, of: ['project', 'client'] } as const;

const hiding = {
  does: 'changes',
  of: 'project',
  label: ['a.libraryFile', 'paperclip'],
  notCompared: 'a switch: whoever sets it last is right',
} as const;

/** A step of an estimate that isn't saved yet. `DraftSender` sends again what the server doesn't have. */
const draft = {
  does: 'changes',
  of: 'project',
  neverWaits: true,
  notCompared: '`EstimateOpening.joinDraft` joins the draft with the screen before the save',
} as const;

/** Deletes a record with all that belongs to it. */
const deletion = {
  does: 'deletes',
  of: 'project',
  neverWaits: true,
  notCompared: '`ProjectDecisions` reads the project again before the user decides',
} as const;

/**
 * The kinds of records that a message names. `app_data.mail` says what the message is about, and `letter.mail` says the
 * same in what the user saw of it (`Note.seen`). `entityId` is the id of the client or, with any other `entityType`, of
 * the estimate. `id` is the id of the invoice, if there is one, and otherwise the same as `entityId`.
 */
function mailMembers({ app_data, letter }: Payload): Members {
  const { mail } = [app_data, letter].find(isRecord) ?? {};
  if (!isRecord(mail)) return {};
  const entityId = mail.entityType === 'client' ? 'client' : 'estimate';
  return {
    ...(!letter && { id: mail.invoiceId ? 'invoice' : entityId }),
    ...{ entityId, clientId: 'client', leadId: 'lead' },
    ...{ invoiceId: 'invoice', workorderId: 'workorder', taskId: 'task', jobId: 'event' },
  };
}

/** The form of a whole project: its lines, prices and notes. */
const projectSave = {
  does: 'makes',
  of: 'project',
  replaces: 'record',
  compared: true,
} as const;

/** A sum of an estimate that is changed without its editor. */
const pricing = {
  does: 'changes',
  of: 'project',
  neverWaits: true,
  compared: true,
} as const;

/** What a member of a crew has worked, or spent, on a day. */
const timesOf = ({ member, date }: Payload) => `times_${member} ${date}`;
const expensesOf = ({ user_id, date }: Payload) => `expenses_${user_id} ${date}`;

const CREW = ['c.crew', 'users'] as const;
const VISIT = ['w.workorderSchedule', 'clock'] as const;
const LEAD = ['c.lead', 'phone-incoming'] as const;
const CLIENT = ['c.client', 'user'] as const;
const ESTIMATE = ['c.estimate', 'clipboard'] as const;
const WORKORDER = ['c.workorder', 'briefcase'] as const;
const INVOICE = ['c.invoice', 'dollar-sign'] as const;
const FILE = upload.label;
const DELETE_FILE = ['x.deleteFile', 'trash'] as const;
const TASK = ['u.task', 'agenda'] as const;
const NOTE = ['c.note', 'edit-note'] as const;
const TREE = ['c.treeInventory', 'trees'] as const;

export const calls = {
  // ── clients ──
  '/clients/create': {
    does: 'makes',
    of: ({ client_id }) => `client_${client_id}`,
    replaces: 'record',
    label: CLIENT,
    notCompared: 'nobody else knows the client yet',
  },
  '/clients/update/:client': {
    does: 'changes',
    of: 'client',
    replaces: 'what it covers',
    label: CLIENT,
    compared: true,
  },
  '/contacts/create': {
    does: 'adds',
    of: 'client',
    replaces: 'joined',
    label: ['cl.addContact', 'user'],
    compared: true,
  },
  '/contacts/update/:contact': {
    does: 'changes',
    of: 'contact',
    replaces: 'joined',
    label: ['cl.editContact', 'user'],
    compared: true,
  },
  '/contacts/delete/:contact': {
    does: 'deletes',
    of: 'contact',
    replaces: 'joined',
    label: ['cl.deleteContact', 'trash'],
    compared: true,
  },
  '/leads/addresses/update': {
    does: 'changes',
    of: 'address',
    names: { id: 'address' },
    label: LEAD,
    compared: true,
  },
  '/leads/addresses/delete': {
    does: 'deletes',
    of: 'address',
    names: { id: 'address' },
    label: ['x.deleteAddress', 'trash'],
    notCompared: 'the server deletes no address at which a lead stands',
  },
  '/clientsNotes/addNote': {
    does: 'adds',
    of: ['project', 'client'],
    label: NOTE,
    notCompared: 'it adds a note',
  },
  '/clientsNotes/setTopNote': {
    does: 'changes',
    of: 'note',
    names: { id: 'note' },
    label: NOTE,
    notCompared: 'a switch: whoever sets it last is right',
  },

  // ── leads and tasks ──
  '/leads/create_lead': {
    does: 'makes',
    of: 'project',
    replaces: 'record',
    label: LEAD,
    notCompared: 'nobody else knows the lead yet',
  },
  '/leads/update_lead': {
    does: 'changes',
    of: 'project',
    replaces: 'what it covers',
    label: LEAD,
    compared: true,
  },
  '/leads/assign_lead': {
    does: 'changes',
    of: 'project',
    label: LEAD,
    compared: true,
  },
  '/leads/update_status': {
    does: 'changes',
    of: 'project',
    label: LEAD,
    notCompared: deletion.notCompared,
  },
  '/leads/delete': { ...deletion, names: { id: 'lead' } },
  '/leads/hide_photo': hiding,
  '/tasks/create_task': {
    does: 'adds',
    of: ['project', 'client'],
    label: TASK,
    notCompared: 'it adds a task',
  },
  '/leads/update_task': { does: 'changes', of: 'task', label: TASK, compared: true },
  '/tasks/change_status': { does: 'changes', of: 'task', label: TASK, compared: true },
  '/tasks/delete_task': {
    does: 'deletes',
    of: 'task',
    names: { id: 'task' },
    label: ['x.deleteTask', 'trash'],
    compared: true,
  },

  // ── estimates ──
  '/estimates/save': { ...projectSave, label: ESTIMATE },
  '/estimates/confirm': {
    does: 'decides',
    of: 'project',
    label: ['c.signature', 'draw'],
    compared: true,
  },
  '/estimates/update_status': { does: 'decides', of: 'project', label: ESTIMATE, compared: true },
  '/estimates/updateDiscount': pricing,
  '/estimates/updateTax': pricing,
  '/estimates/change_estimator': {
    does: 'changes',
    of: 'project',
    label: ESTIMATE,
    compared: true,
  },
  '/estimates/change_pw_certified_job': {
    does: 'changes',
    of: 'project',
    label: ESTIMATE,
    compared: true,
  },
  '/estimates/setEstimateDraftField': draft,
  '/estimates/setEstimateDraftService': draft,
  '/estimates/deleteEstimateDraftItem': draft,
  '/estimates/deleteDraftFile': draft,
  '/estimates/copyFast': {
    does: 'makes',
    of: 'project',
    neverWaits: true,
    notCompared: 'the server copies what it has by then',
  },
  '/estimates/delete': { ...deletion, names: { id: 'estimate' } },
  '/estimates/hide_photo': hiding,
  '/estimatesservices/add_additional_services': {
    does: 'adds',
    of: 'project',
    label: ['b.additionalWork', 'clipboard'],
    compared: true,
  },
  '/estimatesservices/update_status': {
    does: 'changes',
    of: 'work',
    names: { job_id: 'job' },
    label: ['e.changeStatus', 'status'],
    compared: true,
  },

  // ── work orders and invoices ──
  '/workorder/create_force': { ...projectSave, label: WORKORDER },
  '/workorders/update_status': {
    does: 'changes',
    of: 'project',
    label: WORKORDER,
    compared: true,
  },
  '/workorders/update_notes': {
    does: 'changes',
    of: 'project',
    names: { id: 'workorder' },
    label: NOTE,
    compared: true,
  },
  '/workorders/change_require_forms': {
    does: 'changes',
    of: 'project',
    label: WORKORDER,
    notCompared: 'a switch: whoever sets it last is right',
  },
  '/workorders/change_pw_certified_job': {
    does: 'changes',
    of: 'project',
    label: WORKORDER,
    compared: true,
  },
  '/workorders/delete': { ...deletion, names: { id: 'workorder' } },
  '/workorders/hide_photo': hiding,
  '/workorder/create_invoice': {
    does: 'decides',
    of: 'project',
    neverWaits: true,
    notCompared: 'the dialog reads the work order again before it makes the invoice',
  },
  '/invoices/create_force': { ...projectSave, label: INVOICE },
  '/invoices/update_status': {
    does: 'changes',
    of: 'project',
    names: { id: 'invoice' },
    label: INVOICE,
    notCompared: deletion.notCompared,
  },
  '/invoices/saveDate': {
    does: 'changes',
    of: 'project',
    names: { id: 'invoice' },
    label: INVOICE,
    compared: true,
  },
  '/invoices/delete': { ...deletion, names: { id: 'invoice' } },
  '/invoices/hide_photo': hiding,

  // ── files ──
  '/leads/preupload': { ...upload, uploads: 'form' },
  '/leads/upload': { ...upload, uploads: 'record' },
  '/estimates/preupload': { ...upload, uploads: 'draft' },
  '/estimates/upload': { ...upload, uploads: 'record' },
  '/estimates/services/preupload': { ...upload, uploads: 'draft' },
  '/estimates/services/upload': { ...upload, uploads: 'record' },
  '/workorders/upload': { ...upload, names: { id: 'workorder' }, uploads: 'record' },
  '/jobs/upload': { ...upload, names: { id: 'job' }, uploads: 'record' },
  '/safety/upload': { ...upload, uploads: 'report' },
  '/equipment/repairs/ajax_file_upload': { ...upload, uploads: 'report' },
  '/chat/attachment': { ...upload, uploads: 'message' },
  '/paint/save': { does: 'changes', of: [], uploads: 'drawing', label: FILE, compared: true },
  '/files/:file/delete': {
    does: 'deletes',
    of: [],
    label: DELETE_FILE,
    compared: true,
  },
  '/files/:file/copy/lead/:lead': libraryCopy,
  '/files/:file/copy/estimate/:estimate': libraryCopy,
  '/files/:file/copy/workorder/:workorder': libraryCopy,
  '/files/:file/copy/invoice/:invoice': libraryCopy,
  '/files/:file/copyDraft/:client/:lead': libraryCopy,
  '/jobs/delete_file': {
    does: 'deletes',
    of: 'work',
    names: { id: 'job' },
    label: DELETE_FILE,
    compared: true,
  },

  // ── the schedule ──
  '/schedule/event/create': {
    does: 'makes',
    of: 'day',
    label: VISIT,
    compared: true,
  },
  '/schedule/event/update': {
    does: 'changes',
    of: 'day',
    names: { id: 'event' },
    replaces: 'rows',
    isBasis: true,
    label: VISIT,
    compared: true,
  },
  '/schedule/event/delete': {
    does: 'deletes',
    of: 'day',
    names: { id: 'event' },
    label: ['x.deleteJob', 'trash'],
    compared: true,
  },
  '/schedule/team/create': {
    does: 'makes',
    of: 'crew',
    label: CREW,
    notCompared: 'the server refuses whoever is in another crew',
  },
  '/schedule/team/update': {
    does: 'changes',
    of: 'crew',
    replaces: 'what it covers',
    isBasis: true,
    label: CREW,
    compared: true,
  },
  '/schedule/team/delete/:team': {
    does: 'deletes',
    of: 'crew',
    label: ['c.deleteThisCrew', 'trash'],
    compared: true,
  },
  '/schedule/copy_team': {
    does: 'makes',
    of: 'crew',
    names: { crew_id: 'team' },
    label: ['c.copyCrew', 'copy'],
    notCompared: 'the server refuses whoever is in another crew',
  },
  '/schedule/save_team_note': {
    does: 'changes',
    of: 'crew',
    replaces: 'what it covers',
    isBasis: true,
    label: ['c.teamNote', 'edit-note'],
    compared: true,
  },
  '/schedule/change_team_man_hours': {
    does: 'changes',
    of: 'crew',
    replaces: 'what it covers',
    label: CREW,
    compared: true,
  },
  '/schedule/close_team': {
    does: 'changes',
    of: 'crew',
    label: CREW,
    notCompared: 'a switch: whoever sets it last is right',
  },

  // ── field work ──
  '/jobs/ride/:job': {
    does: 'changes',
    of: 'work',
    label: ['b.startTravel', 'navigation'],
    notCompared: "only the job's own crew sends it",
  },
  '/jobs/start/:job': {
    does: 'changes',
    of: 'work',
    names: { entity_id: 'job' },
    label: ['f.startWork', 'helmet'],
    notCompared: "only the job's own crew sends it",
  },
  // The report of the finish form, which ends the work. The job's summary has a call of its own.
  '/jobs/stop/:job': {
    does: 'changes',
    of: 'work',
    names: { entity_id: 'job', ev_event_id: 'job' },
    label: ['b.jobFinish', 'clipboard'],
    notCompared: "only the job's own crew sends it",
  },
  '/jobs/stop_summary/:job': {
    does: 'changes',
    of: 'work',
    replaces: 'all',
    label: ['f.jobSummary', 'helmet'],
    compared: true,
  },
  '/jobs/change_pw_work_classification': {
    does: 'changes',
    of: 'work',
    names: { event_id: 'job' },
    label: ['f.workClassification', 'helmet'],
    notCompared: "only the crew's leader sends it",
  },
  '/jobs/save_expenses/:expense': {
    does: 'changes',
    of: expensesOf,
    replaces: 'what it covers',
    label: ['f.expenses', 'dollar-sign'],
    compared: true,
  },
  '/payroll/setTeamMemberTime': {
    does: 'changes',
    of: timesOf,
    replaces: 'last',
    label: ['f.workTime', 'clock'],
    compared: true,
  },
  '/payroll/delTeamMemberTime': {
    does: 'deletes',
    of: timesOf,
    label: ['x.deleteWorkTime', 'trash'],
    compared: true,
  },
  '/tracker/timer': {
    does: 'changes',
    of: () => 'clock_own',
    label: ['s.locTimeTracker', 'clock'],
    notCompared: 'everybody has a clock of their own',
  },
  '/safety/incident': {
    does: 'adds',
    of: [],
    photos: { member: 'uploads', upload: '/safety/upload' },
    label: ['s.incidentForm', 'alert-circle'],
    notCompared: 'it adds a report',
  },
  '/equipment/repairs/ajax_create_repair': {
    does: 'adds',
    of: [],
    photos: { member: 'tmp_files', upload: '/equipment/repairs/ajax_file_upload' },
    label: ['s.repairRequest', 'wrench'],
    notCompared: 'it adds a report',
  },
  '/formio/submission': {
    does: 'adds',
    of: [],
    label: ['x.form', 'clipboard'],
    notCompared: 'it adds a report',
  },
  '/formio/deleteCache': {
    does: 'changes',
    of: [],
    label: ['x.form', 'clipboard'],
    notCompared: 'it only asks for a new document of a form',
  },

  // ── trees ──
  '/treeinventory/save': {
    does: ({ tmp_ti_id }) => (tmp_ti_id ? 'makes' : 'changes'),
    of: 'tree',
    replaces: 'joined',
    unique: { member: 'ti_tree_number', within: 'ti_tis_id' },
    photos: { member: 'files', upload: '/treeinventory/save' },
    uploads: 'report',
    label: TREE,
    compared: true,
  },
  '/treeinventory/delete': {
    does: 'deletes',
    of: 'tree',
    replaces: 'joined',
    label: ['x.deleteTree', 'trash'],
    compared: true,
  },
  '/treeinventory/save_project': { does: 'changes', of: [], neverWaits: true, compared: true },
  '/treeinventory/delete_project': { does: 'deletes', of: [], neverWaits: true, compared: true },
  '/treeinventory/create_estimate': {
    does: 'decides',
    of: [],
    neverWaits: true,
    notCompared: 'the dialog reads the trees again before it makes the estimate',
  },

  // ── money ──
  '/projects/process-payment': {
    does: 'adds',
    of: 'project',
    neverWaits: true,
    notCompared: 'the dialog reads what is due again before it pays',
  },
  '/creditcards/delete_card': {
    does: 'deletes',
    of: 'client',
    neverWaits: true,
    notCompared: 'nobody can change a card',
  },

  // ── messages, and the user's own ──
  '/chat/sendMessage': {
    does: 'adds',
    of: [],
    neverWaits: true,
    notCompared: 'it adds a message',
  },
  '/users/picture': {
    does: 'changes',
    of: [],
    neverWaits: true,
    notCompared: 'everybody has a picture of their own',
  },
  '/templates/sendEmail': {
    does: 'adds',
    of: ['task', 'project', 'client'],
    names: mailMembers,
    label: ['c.email', 'mail'],
    compared: true,
  },
  '/templates/sendSms': {
    does: 'adds',
    of: ['task', 'project', 'client'],
    names: mailMembers,
    label: ['md.smsText', 'sms'],
    compared: true,
  },
} as const satisfies Record<string, Row & Waiting & Compared>;

type Calls = typeof calls;
export type CallKey = keyof Calls;

/**
 * A key of the table with ids in the places of ":lead" and the like: "/jobs/start/:job" becomes
 * `/jobs/start/${number}`.
 */
type Filled<
  K extends string,
  Id extends string | number = number,
> = K extends `${infer Head}:${infer Tail}`
  ? Tail extends `${string}/${infer Rest}`
    ? `${Head}${Id}/${Filled<Rest, Id>}`
    : `${Head}${Id}`
  : K;

/** Keys of the rows that have this member. */
type With<Member extends object> = { [K in CallKey]: Calls[K] extends Member ? K : never }[CallKey];

/** A path that may be sent. One that the compiler refuses lacks its row in `calls`. */
export type CallPath = Filled<CallKey>;

/** A path that only reads, although the server takes it as a POST. */
export type ReadPath =
  | '/search'
  | '/paint/source'
  | `/chat/get${string}`
  | '/estimates/getDraftEstimate'
  | '/leads/addresses'
  | '/estimates/scheme'
  | '/clients/get_client_leads'
  | '/clients/get_us_autotax'
  | '/creditcards/get_cards'
  | '/schedule/statistics'
  | '/treeinventory/get_tree_history_data'
  | '/equipment/ajax_get_equipment'
  | '/equipment/ajax_get_types'
  | `/clientsNotes/get${'' | 'Call' | 'Sms'}Notes`
  | `/clients/details/${string}`
  | `/templates/get${string}`
  | `/${string}/list/${number}/${number}`;

/**
 * A path whose call may wait for the network. One that the compiler refuses lacks its row in `calls`, or never waits.
 */
export type WaitingPath = Filled<With<{ label: unknown }>>;

/**
 * A path whose call may wait, and is compared with what the user saw. One that the compiler refuses lacks `compared` in
 * its row.
 */
export type ComparedPath = Filled<With<{ label: unknown; compared: true }>>;

/** A path to which files are uploaded. */
export type UploadPath = Filled<With<{ uploads: unknown }>>;

/** A path with names in the places of its ids, such as "/files/:id/delete". `filledPath` replaces them. */
export type PathTemplate = Filled<With<{ label: unknown }>, `:${string}`>;

export const filledPath = (template: PathTemplate, valueOf: (name: string) => unknown) =>
  template.replace(/:(\w+)/g, (place, name) => String(valueOf(name) ?? place)) as WaitingPath;

/**
 * Lets a path pass that the compiler can't check, as it comes from a caller of `OfflineCrudService`, or from a call in
 * the queue. One without a row is sent as `UNKNOWN` says. Screens name the paths of the table.
 */
export const anyPath = (path: string) => path as WaitingPath;

/** Keys of the calls that are compared with what the user saw. */
export type ComparedKey = With<{ compared: true }>;

/** The row for what a much older version has left in the queue: it keeps its order, and is never done twice. */
export const UNKNOWN = {
  does: 'makes',
  of: Object.keys(SUBJECTS) as Subject[],
  label: ['x.change', 'pencil'],
} as const satisfies Row & Waiting;

const shapeOf = (path: string) => path.replace(/\/(?:-?\d+|:\w+)(?=\/|$)/g, '/:');
const keys = new Map(Object.keys(calls).map((key) => [shapeOf(key), key as CallKey]));

/** The key of a path in `calls`; undefined for one that no screen sends. */
export const keyOf = (path: string): CallKey | undefined => keys.get(shapeOf(path));

/** The row of a path. */
export function rowOf(path: string): Row & Waiting {
  const key = keyOf(path);
  return key ? calls[key] : UNKNOWN;
}

export function isCompared(path: WaitingPath): path is ComparedPath {
  const key = keyOf(path);
  return !!key && 'compared' in calls[key];
}

/** Where the photos of a call are uploaded, and the member that names them. Nothing for a call without photos. */
export function photosOf(path: string): { member: string; upload: UploadPath } | undefined {
  const key = keyOf(path);
  const row = key && calls[key];
  return row && 'photos' in row ? row.photos : undefined;
}

/** Whether a call at this path is about one of these subjects. */
export const isAbout = (path: string, ...subjects: Subject[]) =>
  subjects.some((subject) => subject === rowOf(path).of);

/** Whether a call at this path copies a file of the company's library to a record. */
export const isLibraryCopy = (path: string) => rowOf(path) === libraryCopy;

export function deedOf({ path, body }: { path: string; body: Payload }): Deed {
  const { does } = rowOf(path);
  return typeof does === 'function' ? does(body) : does;
}

/**
 * The kinds of records by the members that name them, such as "lead" for `lead_id`. These may stand anywhere in the
 * body.
 */
export function membersOf({ path, body }: { path: string; body: Payload }): Members {
  const { names = {} } = rowOf(path);
  return { ...MEMBERS, ...(typeof names === 'function' ? names(body) : names) };
}
