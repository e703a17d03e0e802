/** The edits that the users of the chaos test make in the app, as plain data. */

export interface Attachment {
  uuid: string;
  name: string;
  /** The file's bytes, a character for each. */
  content: string;
  isShown: boolean;
}

/** A file that may have reached the server, with its path there. */
interface SentFile {
  file: Attachment;
  path?: string;
}

export interface Project {
  client: number;
  lead: number;
}

/** A client's tree project, by the ids of both. */
export interface Grounds {
  client: number;
  grounds: number;
}

/** The status that a line of an estimate gets: 0 is new, 1 declined, 2 completed. */
export interface LineState {
  line: string;
  status: 0 | 1 | 2;
}

/** What the user changes in the editor of an estimate. */
interface EstimateWork {
  text: string;
  /** A new line. */
  line: { text: string; files: Attachment[] };
  /** An earlier line that the client declines, or wants after all. */
  state?: LineState;
  /** A file that the user removes from a draft, or from an earlier line of it. */
  removed?: { line?: string } & SentFile;
  files: Attachment[];
}

export type RecordKind = 'lead' | 'client';

/** The kind of a job's form. */
export type FormKind = 'safety' | 'finish';

export type Edit =
  | ({ do: 'addClient'; name: string; text: string; files: Attachment[] } & Project)
  | { do: 'renameClient'; client: number; name: string }
  | { do: 'addContact'; client: number; name: string; isPrimary: boolean }
  | { do: 'renameContact'; client: number; contact: string; name: string }
  | { do: 'removeContact' | 'makePrimary'; client: number; contact: string }
  | ({ do: 'addLead'; text: string; files: Attachment[] } & Project)
  | ({ do: 'changeLead'; text: string; estimator?: number } & Project)
  | ({ do: 'assignLead'; estimator: number } & Project)
  /** Opens the form of a lead or client, which the next change of one of its fields finds as it is now. */
  | ({ do: 'openForm'; of: RecordKind } & Project)
  | ({ do: 'changeField'; of: RecordKind; field: string; value: unknown } & Project)
  | ({ do: 'addTask'; text: string; end: string } & Project)
  | { do: 'changeTask' | 'completeTask'; task: number; text: string }
  | { do: 'deleteTask'; task: number }
  | ({ do: 'saveEstimate'; type: 'estimate' | 'workorder' } & EstimateWork & Project)
  /** Leaves an estimate as a draft, or goes on without leaving its editor. */
  | ({ do: 'draftEstimate'; staysOpen: boolean } & EstimateWork & Project)
  /** Deletes an estimate's draft in the list of the drafts. */
  | ({ do: 'deleteDraft' } & Project)
  /** Opens a project. The next edits of it are made on its open page. */
  | ({ do: 'openProject' } & Project)
  /** `was`: the status that the user sees. */
  | ({ do: 'setStatus'; was: LineState['status'] } & LineState & Project)
  | ({ do: 'sign' | 'confirm' } & Project)
  | ({ do: 'attach'; to: 'lead' | 'estimate'; file: Attachment } & Project)
  | ({ do: 'drawOn' } & SentFile & Project)
  | ({ do: 'deleteFile' } & SentFile & Project)
  /** Adds a file to the lead, and deletes it while it is being uploaded. */
  | ({ do: 'takeFileBack'; file: Attachment } & Project)
  | ({ do: 'addTree' | 'changeTree'; tree: string; text: string; photos: Attachment[] } & Grounds)
  | ({ do: 'removeTree'; tree: string } & Grounds)
  | { do: 'noteCrew'; crew: number; text: string; was: string }
  | { do: 'moveJob'; job: number; crew: number; hour: number; was: { crew: number; hour: number } }
  | { do: 'ride'; job: number }
  | { do: 'beginWork' | 'endWork' | 'summarize'; job: number; text: string }
  /** Opens a form of the job again, and changes it. */
  | { do: 'changeForm'; job: number; kind: FormKind; text: string }
  | { do: 'setLine'; job: number; status: number }
  | { do: 'clock' }
  | { do: 'fillForm'; text: string }
  | { do: 'report'; isRepair: boolean; text: string; files: Attachment[] };

/** The kinds of edits that are made on the page of a project once it is open. */
export const ON_PAGE: string[] = [
  'setStatus',
  'sign',
  'confirm',
  'attach',
  'deleteFile',
  'takeFileBack',
  'assignLead',
];

/** The day for which the crews are planned. */
export const CREW_DAY = '2031-05-06';

/** What the user sees after an edit. */
export interface Shown {
  /** Whether the user could do nothing, as the device lacks what the edit needs, or offers no such step now. */
  isMissing?: boolean;
  /** Whether the files of an estimate couldn't be picked. */
  hasNoFiles?: boolean;
  /** Whether the job asks for no form at this step. */
  hasNoForm?: boolean;
  /** Name of the client's primary contact. */
  primary?: string | null;
  /** Name of the contact that the user has chosen for a new lead. */
  contact?: string | null;
  /** Number of the job's lines that a summary has completed. */
  completed?: number;
  isClockedIn?: boolean;
}

/** Ids of the records that the device should know, as if the user had looked at them. */
export interface Seen {
  clients: number[];
  leads: number[];
  tasks: number[];
  /** Ids of the clients whose trees the user looks at. */
  trees: number[];
}

/** The interface of `window.chaos` in the build for this test. */
export interface Chaos {
  /** The fields that the forms of leads and clients save, with the members of the server's records that show them. */
  fields: Record<RecordKind, Record<string, string>>;
  play(edit: Edit): Promise<Shown>;
  look(seen: Seen): Promise<void>;
  /** Begins a small change of a client or a lead, and ends when that is on the device, even if it isn't finished. */
  begin(edit: Edit): Promise<void>;
  isOnline(): boolean;
  tryAgain(): Promise<void>;
  /** Sends what waits, and goes on with what a colleague has decided otherwise meanwhile. */
  goOn(): Promise<void>;
}
