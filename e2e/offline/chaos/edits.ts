/** What the users of the chaos test do in the app, as plain data. */

export interface Attachment {
  uuid: string;
  name: string;
  /** Its bytes, a character each. */
  content: string;
  isShown: boolean;
}

export interface Project {
  client: number;
  lead: number;
}

/** A client's tree project. */
export interface Grounds {
  client: number;
  grounds: number;
}

/** Of a job. */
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
  | ({ do: 'addTask'; text: string; end: string } & Project)
  | { do: 'changeTask' | 'completeTask'; task: number; text: string }
  | { do: 'deleteTask'; task: number }
  | ({
      do: 'saveEstimate';
      type: 'estimate' | 'workorder';
      text: string;
      line: { text: string; files: Attachment[] };
      files: Attachment[];
    } & Project)
  | ({ do: 'sign' | 'confirm' } & Project)
  | ({ do: 'attach'; to: 'lead' | 'estimate'; file: Attachment } & Project)
  | ({ do: 'drawOn'; file: Attachment; path?: string } & Project)
  | ({ do: 'addTree' | 'changeTree'; tree: string; text: string; photos: Attachment[] } & Grounds)
  | ({ do: 'removeTree'; tree: string } & Grounds)
  | { do: 'noteCrew'; crew: number; text: string; was: string }
  | { do: 'moveJob'; job: number; crew: number; hour: number; was: { crew: number; hour: number } }
  | { do: 'ride'; job: number }
  | { do: 'beginWork' | 'endWork' | 'summarize'; job: number; text: string }
  /** A form of the job is opened again. */
  | { do: 'changeForm'; job: number; kind: FormKind; text: string }
  | { do: 'setLine'; job: number; status: number }
  | { do: 'clock' }
  | { do: 'fillForm'; text: string }
  | { do: 'report'; isRepair: boolean; text: string; files: Attachment[] };

/** The day for which the crews are planned. */
export const CREW_DAY = '2031-05-06';

/** What the user sees afterwards. */
export interface Shown {
  /** The device lacks what the edit needs, or offers no such step now: the user could do nothing. */
  isMissing?: boolean;
  /** The files of an estimate couldn't be picked. */
  hasNoFiles?: boolean;
  /** The job asks for no form here. */
  hasNoForm?: boolean;
  /** Of the client's contacts. */
  primary?: string | null;
  /** Whom the user has chosen for the new lead. */
  contact?: string | null;
  /** How many lines of the job a summary has completed. */
  completed?: number;
  isClockedIn?: boolean;
}

/** What the device should know, as if the user had looked at it. */
export interface Seen {
  clients: number[];
  leads: number[];
  tasks: number[];
  /** The clients whose trees the user looks at. */
  trees: number[];
}

/** `window.chaos` in the build for this test. */
export interface Chaos {
  play(edit: Edit): Promise<Shown>;
  look(seen: Seen): Promise<void>;
  /** Of a small change of a client or a lead. Over when it is on the device, whether or not it has ended. */
  begin(edit: Edit): Promise<void>;
  isOnline(): boolean;
  tryAgain(): Promise<void>;
}
