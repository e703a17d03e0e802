/** What a test can have done on the page "offline", as plain data. */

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

export interface FormRef {
  id: string;
  kind: 'safety' | 'finish' | 'other';
}

export interface Line {
  tempId: number;
  text: string;
  files: Attachment[];
}

/** `stamp` goes to the server with a change, which ignores it: a test reads from it in which order changes came. */
export type Edit = { stamp?: string } & (
  | ({ do: 'addClient'; name: string; text: string; files: Attachment[] } & Project)
  | { do: 'renameClient'; client: number; name: string }
  | { do: 'addContact'; client: number; name: string; isPrimary: boolean }
  | { do: 'renameContact'; client: number; contact: string; name: string }
  | { do: 'removeContact' | 'makePrimary'; client: number; contact: string }
  | ({ do: 'addLead'; text: string; files: Attachment[] } & Project)
  | ({ do: 'changeLead'; text: string; estimator?: number } & Project)
  | ({ do: 'assignLead'; estimator: number; isPlainPost: boolean } & Project)
  | ({ do: 'addTask'; text: string; end: string; isHeldCall: boolean } & Project)
  | ({
      do: 'saveEstimate';
      estimate: number;
      type: 'estimate' | 'workorder';
      text: string;
      lines: Line[];
      files: Attachment[];
    } & Project)
  | ({ do: 'sign' | 'confirm'; estimate: number } & Project)
  | ({ do: 'attach'; estimate?: number; file: Attachment } & Project)
  | ({ do: 'drawOn'; file: Attachment; path?: string } & Project)
  | { do: 'noteCrew'; crew: number; text: string }
  | { do: 'moveJob'; job: number; crew: number; hour: number }
  | { do: 'fillForm'; form: FormRef; text: string; job?: number }
  | { do: 'summarize'; job: number; text: string }
  | { do: 'setLine'; job: number; status: number }
  | { do: 'report'; isRepair: boolean; text: string; files: Attachment[] }
);

/** The day for which the crews are planned. */
export const CREW_DAY = '2031-05-06';

/** What the screen shows after a contact was changed. */
export interface ShownContacts {
  /** The device doesn't know the client, so the user could change nothing. */
  isMissing?: boolean;
  primary?: string | null;
}

/** The page's `window.bench`. */
export interface OfflineBench {
  play(edit: Edit): Promise<ShownContacts | void>;
  /** Opens these clients' profiles, so that the device knows them. */
  open(clients: number[]): Promise<void>;
  /** Over when the changes that have been begun are on the device, whether or not they have ended. */
  stored(): Promise<void>;
  isOnline(): boolean;
  tryAgain(): Promise<void>;
}
