import type { Shared } from './colleague.ts';
import type { Dice } from './dice.ts';
import {
  type Attachment,
  type Chaos,
  type Edit,
  type FormKind,
  type Grounds,
  type LineState,
  ON_PAGE,
  type Project,
  type RecordKind,
  type Seen,
  type Shown,
} from './edits.ts';

export type StoredFile = Pick<Attachment, 'name' | 'content' | 'isShown'>;

/** A client with all that belongs to them, as the server has it or should have it. */
export interface ClientState<File = StoredFile> {
  name: string;
  contacts: string[];
  primary?: string | null;
  leads: LeadState<File>[];
}

export interface LeadState<File = StoredFile> {
  text: string;
  estimator: number | null;
  tasks: string[];
  files: File[];
  estimate?: EstimateState<File>;
}

interface EstimateState<File> {
  text: string;
  isSigned: boolean;
  hasWorkorder: boolean;
  files: File[];
  lines: { text: string; status: LineState['status']; files: File[] }[];
}

/** A crew of the user's own, with the hours at which its jobs begin. */
export interface CrewState {
  note: string;
  jobs: number[];
}

/** A tree's number, its note and the contents of its photos. */
export interface TreeState {
  tree: string;
  text: string;
  photos: string[];
}

/** The last texts of a job's forms and of its summary. */
export interface SiteState {
  safety?: string;
  finish?: string;
  summary?: string;
}

/** Values that the user has chosen in a form, by their names in the server's records. */
interface Chosen {
  values?: Record<string, unknown>;
}

interface Lead extends LeadState<Attachment>, Chosen {
  client: number;
  lead: number;
  estimate?: EstimateState<Attachment> & { isDraft?: boolean };
  /** Whether the user has deleted a draft of the estimate. */
  isDiscarded?: boolean;
  /** Name of the lead's contact; undefined for a new client's first lead, for which nobody has chosen one. */
  contact?: string | null;
  /** Whether a colleague prices the lead's estimate too, so that nobody signs it. */
  isShared?: boolean;
}

interface Client extends ClientState<Attachment>, Chosen {
  client: number;
  leads: Lead[];
}

const ESTIMATORS = [1, 2, 3];

/** Fields that have an edit of their own, or that the app fills in by itself. */
const OTHERS = ['description', 'estimatorId', 'name', 'latitude', 'longitude', 'fullAddress'];
/** What the fields take that aren't plain texts. */
const CHOICES: Record<string, readonly unknown[] | undefined> = {
  priority: ['Regular', 'Priority', 'Emergency'],
  isCallClient: [0, 1],
  tax: [{ name: 'GST' }, { name: 'HST' }],
  type: [1, 2, 3],
  brandId: [1, 2, 3],
  tags: [['Steep drive'], ['Dog', 'Gate']],
  tagNames: [['Steep drive'], ['Dog', 'Gate']],
  servicesId: [[101], [102, 103]],
};
/** Fields that a colleague changes too. */
const SHARED = ['priority', 'additionalInfo'];

/** Number of tasks that a colleague works on too, so that the user never deletes them. */
const KEPT_TASKS = 2;
/** Number of trees that a colleague works on too, so that the user never removes them. */
const KEPT_TREES = 2;

/** The result that a user's work must have. */
interface State {
  clients: Client[];
  /** The tasks that the user knows by their ids, with their projects. */
  tasks: { id: number; client: number; lead: number; text: string }[];
  trees: TreeState[];
  /** The jobs that the user has begun. */
  sites: SiteState[];
  /** What stood in drafts that the user has deleted: the texts of lines, and the `uuid`s of files. */
  discarded: string[];
  /** The lead whose project is open on the screen. */
  page?: number;
  /** Index in `STEPS` of the next step of the last job that was begun. */
  step: number;
  /** Number of the user's edits that no server will ever take. */
  hopeless: number;
}

/** A change that has a text or a number of its own. One that is `replaceable` may give way to a later one while it waits. */
interface Change {
  stamp: string;
  replaceable: boolean;
  isSummary?: boolean;
}

/**
 * The stamps of a record's changes that the server must have got, in their order. `came`: those that it has got. The summary
 * of a job takes the place of the one that gives way to it.
 */
export function expectedOrder(changes: Change[], came: string[]): string[] {
  const order = [...changes];
  const hasCome = ({ stamp }: Change) => came.includes(stamp);
  for (const [place, change] of order.entries()) {
    if (!change.isSummary || hasCome(change)) continue;
    const next = order.findIndex((it, at) => at > place && it.isSummary && hasCome(it));
    if (next > 0) [order[place]] = order.splice(next, 1) as [Change];
  }
  return order.filter((it) => !it.replaceable || hasCome(it)).map(({ stamp }) => stamp);
}

const isSaved = ({ estimate }: Lead) => !!estimate && !estimate.isDraft;

/** The kinds of edits that every second one should be, for whoever looks for faults in them. */
const FAVOURED = Object.fromEntries(
  (process.env.CHAOS_EDITS?.split(',') ?? []).map((kind) => [kind, 100]),
);

/** The steps of a job, from its first form to its summary. */
const STEPS = ['beginWork', 'endWork', 'summarize'] as const;

/** The edits that one user makes, and the result that they must have. All the user's texts bear the `tag`. */
export class Story {
  readonly username: string;
  readonly tag: string;

  /** The changes of each record, in their order. */
  readonly changes: Record<string, Change[]> = {};
  /** Texts of the forms that belong to no job. */
  readonly forms: string[] = [];
  readonly reports: { text: string; photos: string[] }[] = [];
  isClockedIn = false;
  fields: Chaos['fields'] = { lead: {}, client: {} };
  /** The leads whose estimates clients have signed at a colleague's. */
  signed: ReadonlySet<number> = new Set();
  /** How often each kind of edit was tried, and how often it wasn't possible. */
  readonly tries: Record<string, [tried: number, missed: number]> = {};

  readonly #dice: Dice;
  #state: State = {
    ...{ clients: [], tasks: [], trees: [], sites: [], discarded: [] },
    ...{ step: 0, hopeless: 0 },
  };
  /** The tree project that has all trees of this story. */
  #grounds: Grounds = { client: 0, grounds: 0 };
  readonly #crews: { id: number; note: string }[] = [];
  /** The job that the user moves from one crew to the other. */
  #job = { id: 0, crew: 0, hour: 0 };
  #jobs: number[] = [];
  #count = 0;
  #isOnline = false;
  /** Takes the last edit back. */
  #undo: () => void = () => undefined;

  constructor(username: string, dice: Dice) {
    this.username = username;
    this.tag = `by${username.split('.')[0]}`;
    this.#dice = dice;
  }

  /** Adds a client with a task, whom the server has from the start; `create` makes both there. */
  async addKnownClient(
    create: (name: string, text: string, task: string) => Promise<[number, number, number]>,
  ) {
    const [name, text, task] = [this.#text(), this.#text(), this.#text()];
    const [client, lead, id] = await create(name, text, task);
    const project = { client, lead, text, estimator: null, tasks: [], files: [] };
    const contacts = ['First contact'];
    const leads = [{ ...project, contact: contacts[0], isShared: true }];
    this.#state.clients.push({ client, name, contacts, primary: contacts[0], leads });
    this.#state.tasks.push({ id, client, lead, text: task });
  }

  /** Adds two trees that the server has from the start, in the project of a known client. */
  async addTrees(create: (client: number, trees: TreeState[]) => Promise<number>): Promise<void> {
    const make = () => ({ tree: this.#text(), text: this.#text(), photos: [] });
    this.#state.trees = Array.from({ length: KEPT_TREES }, make);
    const [{ client }] = this.#state.clients as [Client];
    this.#grounds = { client, grounds: await create(client, this.#state.trees) };
  }

  /** Adds two crews that the server has from the start; the first has a job. */
  async addCrews(
    create: (note: string) => Promise<number>,
    book: (crew: number) => Promise<number>,
  ) {
    for (let crew = 0; crew < 2; crew++) {
      const note = this.#text();
      this.#crews.push({ id: await create(note), note });
    }
    const crew = this.#crews[0]!.id;
    this.#job = { id: await book(crew), crew, hour: 8 };
  }

  /** Adds the jobs that the user leads. */
  async addSites(create: () => Promise<number[]>): Promise<void> {
    this.#jobs = await create();
  }

  get hopeless(): number {
    return this.#state.hopeless;
  }

  /** The jobs that the user has begun, with the result that they must have. */
  get sites(): { jobs: number[]; states: SiteState[] } {
    const states = this.#state.sites;
    return { jobs: this.#jobs.slice(0, states.length), states };
  }

  get trees(): { client: number; states: TreeState[] } {
    return { client: this.#grounds.client, states: this.#state.trees };
  }

  get crews(): CrewState[] {
    const { crew, hour } = this.#job;
    return this.#crews.map(({ id, note }) => ({ note, jobs: id === crew ? [hour] : [] }));
  }

  get expected(): ClientState[] {
    const { clients, tasks } = this.#state;
    const files = (list: Attachment[]) => list.map(({ uuid: _, ...file }) => file);
    return clients.map(({ name, contacts, primary, leads }) => ({
      name,
      contacts,
      primary,
      leads: leads.map(({ lead: id, text, estimator, estimate, ...lead }) => ({
        ...{ text, estimator },
        tasks: [...lead.tasks, ...tasks.flatMap((task) => (task.lead === id ? task.text : []))],
        files: files(lead.files),
        estimate: estimate && {
          ...estimate,
          isDraft: undefined,
          ...(this.signed.has(id) && { isSigned: true, hasWorkorder: true }),
          files: files(estimate.files),
          lines: estimate.lines.map((line) => ({ ...line, files: files(line.files) })),
        },
      })),
    }));
  }

  /** What the user has chosen in the forms of leads and clients, by the texts of the leads and the names of the clients. */
  get values(): Record<string, Record<string, unknown>> {
    const { clients } = this.#state;
    const ofLeads = clients
      .flatMap(({ leads }) => leads)
      .map(({ text, contact, values }) => {
        const lead_contact = contact && { cc_name: contact };
        return [text, { ...values, ...(contact !== undefined && { lead_contact }) }];
      });
    const ofClients = clients.map(({ name, values = {} }) => [name, values]);
    return Object.fromEntries([...ofLeads, ...ofClients]);
  }

  get discarded(): string[] {
    return this.#state.discarded;
  }

  /** The projects whose estimates are drafts, or have to be made anew as their drafts were deleted. */
  get drafted(): Project[] {
    const leads = this.#state.clients.flatMap((client) => client.leads);
    return leads.filter(({ estimate, isDiscarded }) => estimate?.isDraft ?? isDiscarded);
  }

  /** Saves the draft of a project's estimate. */
  save({ lead }: Project): Edit {
    this.#isOnline = true;
    const leads = this.#state.clients.flatMap((client) => client.leads);
    const edit = this.#workOnEstimate(
      'saveEstimate',
      leads.find((one) => one.lead === lead)!,
    )!;
    this.#noteEdit(edit);
    return structuredClone(edit);
  }

  /** The records that a colleague works on too. */
  get shared(): Shared {
    const clients = this.#state.clients.filter(({ leads }) => leads.some((it) => it.isShared));
    return {
      clients: clients.map(({ client }) => client),
      leads: clients.map(({ leads: [first] }) => first!.lead),
      tasks: this.#state.tasks.slice(0, KEPT_TASKS).map(({ id }) => id),
      crews: this.#crews.map(({ id }) => id),
      trees: this.#state.trees.slice(0, KEPT_TREES).map(({ tree }) => tree),
      grounds: this.#grounds,
    };
  }

  /** The records that the user looks at after a sign-in, which has found the cache empty. */
  get seen(): Seen {
    const clients = this.#state.clients.slice(-8);
    return {
      clients: clients.map(({ client }) => client),
      leads: clients.flatMap(({ leads }) => leads.slice(-2).map(({ lead }) => lead)),
      tasks: this.#state.tasks.map(({ id }) => id),
      trees: [this.#grounds.client],
    };
  }

  /** Makes the next edit. With network, it is none that the screens then make differently, such as a refused one. */
  next(isOnline = false): Edit {
    this.#isOnline = isOnline;
    const before = structuredClone(this.#state);
    for (;;) {
      const edit = this.#try();
      if (!edit) continue;
      const noted = this.#noteEdit(edit);
      (this.tries[edit.do] ??= [0, 0])[0]++;
      this.#undo = () => {
        this.#state = before;
        noted?.pop();
      };
      return structuredClone(edit);
    }
  }

  /** Notes what the user has seen after the last edit. */
  take(edit: Edit, shown: Shown): void {
    const { isMissing, hasNoFiles, hasNoForm, primary, completed = 0, isClockedIn } = shown;
    if (isMissing) this.tries[edit.do]![1]++;
    if (isMissing) return this.#undo();
    if (primary !== undefined) this.#client(edit).primary = primary;
    if (edit.do === 'addLead') this.#lead(edit).contact = shown.contact;
    if (edit.do === 'removeContact') this.#replaceContact(edit, primary);
    if (edit.do === 'renameContact') this.#replaceContact(edit, edit.name);
    if (hasNoFiles) {
      const { files } = this.#lead(edit).estimate!;
      files.splice(files.length - (edit as Extract<Edit, { do: 'saveEstimate' }>).files.length);
    }
    if (hasNoForm && 'job' in edit) {
      delete this.#state.sites.at(-1)![edit.do === 'beginWork' ? 'safety' : 'finish'];
      this.changes[`${this.tag} job ${edit.job}`]!.pop();
    }
    if (edit.do === 'summarize')
      for (let line = 0; line < completed; line++) this.#noteLine(edit.job);
    this.isClockedIn = isClockedIn ?? this.isClockedIn;
  }

  #client = (edit: Edit) =>
    this.#state.clients.find(({ client }) => 'client' in edit && client === edit.client)!;

  #lead = (edit: Edit) =>
    this.#client(edit).leads.find(({ lead }) => 'lead' in edit && lead === edit.lead)!;

  /** Replaces a contact in the client's projects. */
  #replaceContact(edit: Edit & { contact: string }, by?: string | null): void {
    for (const lead of this.#client(edit).leads)
      if (lead.contact === edit.contact) lead.contact = by;
  }

  /** Notes the change that an edit makes, and gives the list with the new entry. */
  #noteEdit(edit: Edit) {
    if (edit.do === 'setLine') return this.#noteLine(edit.job);
    const stamp = edit.do === 'renameClient' ? edit.name : 'text' in edit ? edit.text : '';
    const [record, count] = stamp.split(' #');
    // a form, what a draft of the server says and a record that is saved whole may be replaced before they are sent
    const replaceable = !['completeTask', 'changeTask'].includes(edit.do);
    const isSummary = edit.do === 'summarize';
    return count ? this.#note(record!, { stamp, replaceable, isSummary }) : undefined;
  }

  /** Notes a new status of a job's line. It has no text, so it is counted. */
  #noteLine(job: number) {
    const record = `${this.tag} job ${job}`;
    const lines = this.changes[record]?.filter(({ stamp }) => stamp.includes('#line')) ?? [];
    const stamp = `${record} #line ${lines.length + 1}`;
    return this.#note(record, { stamp, replaceable: false });
  }

  #note(record: string, change: Change) {
    const changes = (this.changes[record] ??= []);
    changes.push(change);
    return changes;
  }

  #stamp = (record: string, id: number) => `${this.tag} ${record} ${id} #${this.#count}`;

  #try(): Edit | undefined {
    const dice = this.#dice;
    const state = this.#state;
    const { page } = state;
    const isOnPage = !!page && dice.percent(60);
    // mostly what was made last, which may still wait
    const client = isOnPage
      ? state.clients.find(({ leads }) => leads.some((it) => it.lead === page))!
      : dice.of(state.clients.slice(dice.percent(60) ? -2 : 0));
    const lead = isOnPage
      ? client.leads.find((it) => it.lead === page)!
      : dice.of(client.leads.slice(dice.percent(60) ? -1 : 0));
    const project = { client: client.client, lead: lead.lead };
    const estimate = isSaved(lead) ? lead.estimate : undefined;
    const text = this.#text();
    // the ids are the same for both users, and for a client and their first lead
    const temporaryId = 1_800_000_000_000 + this.#count;
    const newLead = (client: number) => {
      const files = this.#files();
      return { client, lead: temporaryId, text, estimator: null, tasks: [], files };
    };

    const weights = {
      ...{ addClient: 3, renameClient: 2, addLead: 3, changeLead: 5, assignLead: 2 },
      ...{ addContact: 3, renameContact: 3, removeContact: 2, makePrimary: 2 },
      ...{ addTask: 4, changeTask: 2, completeTask: 2, deleteTask: 1, clock: 2 },
      ...{ addTree: 3, changeTree: 3, removeTree: 1 },
      ...{ noteCrew: 2, moveJob: 3, site: 7, fillForm: 2, report: 2 },
      ...{ saveEstimate: 6, sign: 2, confirm: 2, attach: 5, drawOn: 4, hopeless: 1 },
      ...{ deleteFile: 3, takeFileBack: 1, setStatus: 3 },
      ...{ draftEstimate: 4, deleteDraft: 1, openForm: 2, changeField: 8, openProject: 2 },
      ...(this.#isOnline && { renameClient: 6, assignLead: 12, drawOn: 0, hopeless: 0 }),
      ...(dice.percent(50) && FAVOURED),
    };
    for (const other of Object.keys(weights) as (keyof typeof weights)[])
      if (isOnPage && !ON_PAGE.includes(other)) weights[other] = 0;
    const kind = dice.weighed(weights);
    state.page = isOnPage || kind === 'openProject' ? lead.lead : undefined;
    switch (kind) {
      case 'addClient': {
        const first = newLead(temporaryId);
        const [name, contact] = [this.#text(), 'First contact'];
        const own = { name, contacts: [contact], primary: contact, leads: [first] };
        state.clients.push({ client: temporaryId, ...own });
        return { do: kind, ...first, name };
      }
      case 'renameClient':
        client.name = this.#stamp('client', client.client);
        return { do: kind, client: client.client, name: client.name };
      case 'addContact':
      case 'renameContact':
      case 'removeContact':
      case 'makePrimary':
        return this.#changeContact(client, kind, text);
      case 'addLead': {
        const added = newLead(client.client);
        client.leads.push(added);
        return { do: kind, ...added };
      }
      case 'changeLead': {
        const estimator = dice.percent(40) ? dice.of(ESTIMATORS) : undefined;
        lead.estimator = estimator ?? lead.estimator;
        lead.text = this.#stamp('lead', lead.lead);
        return { do: kind, ...project, text: lead.text, estimator };
      }
      case 'assignLead':
        lead.estimator = dice.of(ESTIMATORS);
        return { do: kind, ...project, estimator: lead.estimator };
      case 'addTask':
        lead.tasks.push(text);
        return { do: kind, ...project, text, end: '10:00' };
      case 'changeTask':
      case 'completeTask':
      case 'deleteTask': {
        if (!state.tasks.length) return undefined;
        if (kind === 'deleteTask') {
          // what a colleague has changed meanwhile isn't deleted without a question
          const [task] = state.tasks.splice(KEPT_TASKS, 1);
          return task && { do: kind, task: task.id };
        }
        const task = dice.of(state.tasks);
        task.text = this.#stamp('task', task.id);
        return { do: kind, task: task.id, text: task.text };
      }
      case 'openForm':
        return { do: kind, ...project, of: dice.of(['lead', 'client'] as const) };
      case 'changeField':
        return this.#changeField(client, lead, text);
      case 'saveEstimate':
      case 'draftEstimate':
        return this.#workOnEstimate(kind, lead);
      case 'deleteDraft': {
        const leads = state.clients.flatMap((it) => it.leads);
        const deleted = leads.findLast((it) => it.estimate?.isDraft);
        if (!deleted) return undefined;
        const { lines, files } = deleted.estimate!;
        const allFiles = [...files, ...lines.flatMap((line) => line.files)];
        state.discarded.push(...lines.map((it) => it.text), ...allFiles.map((it) => it.uuid));
        Object.assign(deleted, { estimate: undefined, isDiscarded: true });
        return { do: kind, client: deleted.client, lead: deleted.lead };
      }
      case 'openProject':
        return { do: kind, ...project };
      case 'setStatus': {
        // only with network is there a status to choose, and mostly the server has only the oldest estimates by then
        const saved = state.clients.flatMap(({ leads }) => leads).filter(isSaved);
        const changed = isOnPage && estimate ? lead : dice.of(saved.slice(0, 3));
        if (!this.#isOnline || !changed) return undefined;
        const line = dice.of(changed.estimate!.lines);
        const was = line.status;
        line.status = dice.of([0, 1, 2] as const);
        const change = { line: line.text, was, status: line.status };
        return { do: kind, client: changed.client, lead: changed.lead, ...change };
      }
      case 'sign':
      case 'confirm':
        if (!estimate || estimate.hasWorkorder || lead.isShared) return undefined;
        Object.assign(estimate, { hasWorkorder: true, isSigned: kind === 'sign' });
        return { do: kind, ...project };
      case 'attach': {
        const file = this.#file();
        const to = dice.percent(50) && estimate ? 'estimate' : 'lead';
        (to === 'estimate' ? estimate! : lead).files.push(file);
        return { do: kind, ...project, to, file };
      }
      case 'drawOn': {
        const pictures = [lead, estimate, ...(estimate?.lines ?? [])]
          .flatMap((record) => record?.files ?? [])
          .filter(({ name }) => name.endsWith('.png'));
        if (!pictures.length) return undefined;
        const file = dice.of(pictures);
        file.content += `, drawn on as ${text}`;
        return { do: kind, ...project, file };
      }
      case 'deleteFile': {
        const files = dice.of([lead, estimate ?? lead]).files;
        if (!files.length) return undefined;
        const [file] = files.splice(dice.below(files.length), 1);
        return { do: kind, ...project, file: file! };
      }
      case 'takeFileBack':
        return { do: kind, ...project, file: this.#file() };
      case 'addTree':
      case 'changeTree':
      case 'removeTree':
        return this.#changeTree(kind, text);
      case 'noteCrew': {
        const crew = dice.of(this.#crews);
        const was = crew.note;
        crew.note = this.#stamp('crew', crew.id);
        return { do: kind, crew: crew.id, text: crew.note, was };
      }
      case 'moveJob': {
        const crew = dice.of(this.#crews).id;
        const was = this.#job;
        this.#job = { id: was.id, crew, hour: 10 + dice.below(10) };
        return { do: kind, job: was.id, crew, hour: this.#job.hour, was };
      }
      case 'site':
        return this.#goOnAtSite();
      case 'clock':
        return { do: kind };
      case 'fillForm':
        this.forms.push(text);
        return { do: kind, text };
      case 'report': {
        const files = Array.from({ length: dice.below(3) }, () => this.#file());
        this.reports.push({ text, photos: files.map(({ content }) => content) });
        return { do: kind, isRepair: dice.percent(50), text, files };
      }
      case 'hopeless': {
        state.hopeless++;
        const file = { ...this.#file(), content: `\0\x01${text}` };
        return dice.percent(50)
          ? { do: 'addTask', ...project, text, end: '08:00' }
          : { do: 'attach', ...project, to: 'lead', file };
      }
    }
  }

  /** Takes the next step of a job's day, or begins the next job; now and then repeats the last step. */
  #goOnAtSite(): Edit | undefined {
    const state = this.#state;
    const isAgain = this.#dice.percent(25);
    if (!state.sites.length || (state.step === STEPS.length && !isAgain)) {
      if (state.sites.length === this.#jobs.length) return undefined;
      state.sites.push({});
      state.step = 0;
    }
    const site = state.sites.at(-1)!;
    const job = this.#jobs[state.sites.length - 1]!;
    const text = this.#stamp('job', job);
    if (state.step === 0 && isAgain) return { do: 'ride', job };
    if (state.step === STEPS.length) {
      if (this.#dice.percent(60)) return { do: 'setLine', job, status: this.#dice.of([0, 2]) };
      site.summary = text;
      return { do: 'summarize', job, text };
    }
    // without network that is possible only after a refusal
    if (isAgain && (this.#isOnline || this.#dice.percent(20))) {
      const kind: FormKind = state.step === 1 ? 'safety' : 'finish';
      if (!site[kind]) return undefined;
      site[kind] = text;
      return { do: 'changeForm', job, kind, text };
    }
    site[(['safety', 'finish', 'summary'] as const)[state.step]!] = text;
    return { do: STEPS[state.step++]!, job, text };
  }

  #changeContact(
    client: Client,
    kind: 'addContact' | 'renameContact' | 'removeContact' | 'makePrimary',
    name: string,
  ): Edit | undefined {
    const before = client.contacts;
    const project = { client: client.client };
    if (kind === 'addContact') {
      client.contacts = [...before, name];
      return { do: kind, ...project, name, isPrimary: this.#dice.percent(20) };
    }
    const contact = this.#dice.of(before);
    if (kind === 'renameContact') {
      client.contacts = before.map((other) => (other === contact ? name : other));
      return { do: kind, ...project, contact, name };
    }
    if (kind === 'removeContact') {
      // what a colleague has changed meanwhile isn't deleted without a question
      const isColleagues = contact === before[0] && client.leads.some(({ isShared }) => isShared);
      if (before.length < 2 || isColleagues) return undefined; // a client keeps the last one
      client.contacts = before.filter((other) => other !== contact);
    }
    return { do: kind, ...project, contact };
  }

  #changeTree(kind: 'addTree' | 'changeTree' | 'removeTree', text: string): Edit | undefined {
    const { trees } = this.#state;
    if (kind === 'removeTree') {
      // what a colleague has changed meanwhile isn't deleted without a question
      const [gone] = trees.splice(KEPT_TREES, 1);
      return gone && { do: kind, ...this.#grounds, tree: gone.tree };
    }
    if (kind === 'addTree') trees.push({ tree: this.#text(), text, photos: [] });
    const changed = kind === 'addTree' ? trees.at(-1)! : this.#dice.of(trees);
    const photos = this.#dice.percent(40) ? [this.#file(true)] : [];
    changed.text = text;
    changed.photos.push(...photos.map(({ content }) => content));
    return { do: kind, ...this.#grounds, tree: changed.tree, text, photos };
  }

  #changeField(client: Client, lead: Lead, text: string): Edit | undefined {
    const of = this.#dice.of<RecordKind>(['lead', 'client']);
    const record = of === 'lead' ? lead : client;
    const isShared = client.leads.some((one) => one.isShared);
    const names = Object.entries(this.fields[of]).filter(
      ([field]) => !OTHERS.includes(field) && !(isShared && SHARED.includes(field)),
    );
    const [field, name] = this.#dice.of(names);
    const edit = { do: 'changeField', client: client.client, lead: lead.lead, of, field } as const;
    if (field === 'projectContactId') {
      lead.contact = this.#dice.of(client.contacts);
      return { ...edit, value: lead.contact };
    }
    const isTaxOfClient = of === 'client' && field === 'tax';
    const choices = CHOICES[field] ?? [text];
    // a client without a tax of their own shows the company's, the second one: whoever chooses that changes nothing
    const value = this.#dice.of(isTaxOfClient ? choices.slice(0, 1) : choices);
    const shown = Array.isArray(value)
      ? value.map((it) => (typeof it === 'number' ? { id: it } : { name: it }))
      : value;
    // the server's record of a client has the members of the tax apart
    const chosen = isTaxOfClient ? (value as { name: string }).name : shown;
    record.values = { ...record.values, [name]: chosen };
    return { ...edit, value };
  }

  #workOnEstimate(kind: 'saveEstimate' | 'draftEstimate', lead: Lead): Edit | undefined {
    const isDraft = kind === 'draftEstimate';
    const wasSaved = isSaved(lead);
    if (lead.estimate?.hasWorkorder || (isDraft && wasSaved)) return undefined;
    const makesOrder = !isDraft && !lead.isShared && this.#dice.percent(15);
    const type = makesOrder ? 'workorder' : 'estimate';
    const estimate = (lead.estimate ??= {
      text: '',
      isSigned: false,
      hasWorkorder: false,
      files: [],
      lines: [],
    });
    const line = { text: this.#text(), files: this.#files(isDraft) };
    const files = this.#files(isDraft);
    const changed = this.#dice.percent(30) ? estimate.lines.at(-1) : undefined;
    const state = changed && { line: changed.text, status: this.#dice.of([0, 1] as const) };
    // work that is done stays done, also when its line becomes mandatory; only declining it counts
    if (state && (changed.status !== 2 || state.status === 1)) changed.status = state.status;
    const text = this.#stamp('estimate', lead.lead);
    const own = { text: undefined, files: estimate.files };
    const drafted = wasSaved ? [] : [own, ...estimate.lines].filter((it) => it.files.length);
    let removed: { line?: string; file: Attachment } | undefined;
    if (drafted.length && this.#dice.percent(50)) {
      const from = this.#dice.of(drafted);
      removed = {
        line: from.text,
        file: from.files.splice(this.#dice.below(from.files.length), 1)[0]!,
      };
    }
    Object.assign(estimate, { text, isDraft, hasWorkorder: type === 'workorder' });
    estimate.lines.push({ ...line, status: 0 });
    estimate.files.push(...files);
    const project = { client: lead.client, lead: lead.lead };
    const work = { text, line, state, removed, files };
    return isDraft
      ? { do: kind, ...project, ...work, staysOpen: this.#dice.percent(50) }
      : { do: 'saveEstimate', ...project, ...work, type };
  }

  #text(): string {
    return `${this.tag} ${++this.#count}`;
  }

  /** Picks files. `isDraft`: for an estimate that stays a draft, so that they have arrived before its save. */
  #files(isDraft = false): Attachment[] {
    if (this.#isOnline && !isDraft) return [];
    return Array.from({ length: this.#dice.of([0, 0, 1, 2]) }, () => this.#file());
  }

  /** Makes a file. Pictures all have the same name, as on a phone. */
  #file(isPicture = this.#dice.percent(60)): Attachment {
    const uuid = `${this.tag}-${++this.#count}`;
    const [name, start] = isPicture
      ? ['image.png', '\x89PNG\r\n\x1a\n']
      : ['plan.pdf', '%PDF-1.4\n'];
    const isShown = this.#isOnline || this.#dice.percent(65);
    return { uuid, name, content: `${start}\xff\0file(${uuid})`, isShown };
  }
}
