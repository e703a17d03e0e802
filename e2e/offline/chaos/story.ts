import type {
  Attachment,
  Edit,
  FormRef,
  Line,
  ShownContacts,
} from '../../../src/bench/offline-edit.model.ts';
import type { Dice } from './dice.ts';

export type StoredFile = Pick<Attachment, 'name' | 'content' | 'isShown'>;

/** A client with all that belongs to him, as the server has him or should. */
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
  lines: { text: string; files: File[] }[];
}

/** A crew of the user's own, with the hours at which its jobs begin. */
export interface CrewState {
  note: string;
  jobs: number[];
}

/** Jobs that the user leads, and the forms that he fills. */
export interface Sites {
  jobs: number[];
  forms: FormRef[];
}

/** The last texts of a job's forms and of its summary. */
export interface SiteState {
  safety?: string;
  finish?: string;
  summary?: string;
}

interface Lead extends LeadState<Attachment> {
  client: number;
  lead: number;
  estimate?: Omit<EstimateState<Attachment>, 'lines'> & { id: number; lines: Line[] };
}

interface Client extends ClientState<Attachment> {
  client: number;
  leads: Lead[];
}

const ESTIMATORS = [1, 2, 3];

/** What one user does, and what must have become of it in the end. All his texts bear his `tag`. */
export class Story {
  readonly username: string;
  readonly tag: string;
  /** How many of his edits no server will ever take. */
  hopeless = 0;

  /** The changes of each record, in their order. One that is `replaceable` may give way to a later one while it waits. */
  readonly changes: Record<string, { stamp: string; replaceable: boolean }[]> = {};

  readonly #dice: Dice;
  readonly #clients: Client[] = [];
  readonly #crews: { id: number; note: string }[] = [];
  /** It goes from one of the crews to the other. */
  #job = { id: 0, crew: 0, hour: 0 };
  #sites: Sites = { jobs: [], forms: [] };
  readonly #siteStates: SiteState[] = [];
  /** The forms that belong to no job. */
  readonly forms: string[] = [];
  readonly reports: { text: string; photos: string[] }[] = [];
  #count = 0;
  #isOnline = false;
  #contactEdits = 0;
  #missed = 0;
  /** The client whose contacts were changed last, and how it was before. */
  #edited?: Client;
  #takeBack?: () => void;

  constructor(username: string, dice: Dice) {
    this.username = username;
    this.tag = `by${username.split('.')[0]}`;
    this.#dice = dice;
  }

  /** A client that the server has from the start; `create` makes him there. */
  async addKnownClient(create: (name: string, text: string) => Promise<[number, number]>) {
    const [name, text] = [this.#text(), this.#text()];
    const [client, lead] = await create(name, text);
    const leads = [{ client, lead, text, estimator: null, tasks: [], files: [] }];
    const contacts = ['First contact'];
    this.#clients.push({ client, name, contacts, primary: contacts[0], leads });
  }

  /** Two crews that the server has from the start; the first has a job. */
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

  async addSites(create: () => Promise<Sites>): Promise<void> {
    this.#sites = await create();
  }

  /** The jobs that he has begun, with what must have become of them. */
  get sites(): { jobs: number[]; states: SiteState[] } {
    return { jobs: this.#sites.jobs.slice(0, this.#siteStates.length), states: this.#siteStates };
  }

  get crews(): CrewState[] {
    const { crew, hour } = this.#job;
    return this.#crews.map(({ id, note }) => ({ note, jobs: id === crew ? [hour] : [] }));
  }

  get expected(): ClientState[] {
    const files = (list: Attachment[]) => list.map(({ uuid: _, ...file }) => file);
    return this.#clients.map(({ name, contacts, primary, leads }) => ({
      name,
      contacts,
      primary,
      leads: leads.map(({ client: _, lead: __, estimate, ...lead }) => ({
        ...lead,
        files: files(lead.files),
        estimate: estimate && {
          text: estimate.text,
          isSigned: estimate.isSigned,
          hasWorkorder: estimate.hasWorkorder,
          files: files(estimate.files),
          lines: estimate.lines.map((line) => ({ text: line.text, files: files(line.files) })),
        },
      })),
    }));
  }

  /** With network it leaves out what the screens do in another way then: the files of forms, hiding, drawing, refusals. */
  next(isOnline = false): Edit {
    this.#isOnline = isOnline;
    for (;;) {
      const edit = this.#try();
      if (edit) return structuredClone({ ...edit, stamp: this.#stamp(edit) });
    }
  }

  /** How many changes of contacts were made, and for how many the device didn't know the client. */
  get contactEdits(): string {
    return `${this.#contactEdits} of contacts, ${this.#missed} not possible`;
  }

  get clients(): number[] {
    return this.#clients.map(({ client }) => client);
  }

  /** What the screen has shown after the last edit, if that was one of a contact. */
  take({ isMissing, primary }: ShownContacts): void {
    this.#contactEdits++;
    if (isMissing) {
      this.#missed++;
      this.#takeBack?.();
    } else if (this.#edited) this.#edited.primary = primary;
  }

  #stamp(edit: Edit): string | undefined {
    const record =
      (edit.do === 'changeLead' && `lead ${edit.lead}`) ||
      (edit.do === 'assignLead' && edit.isPlainPost && `lead ${edit.lead}`) ||
      (edit.do === 'saveEstimate' && `estimate ${edit.estimate}`) ||
      (edit.do === 'noteCrew' && `crew ${edit.crew}`) ||
      ('job' in edit && edit.do !== 'moveJob' && edit.job && `job ${edit.job}`);
    if (!record) return undefined;
    const stamp = `${this.tag} ${record} #${this.#count}`;
    this.#note(record, stamp, ['changeLead', 'saveEstimate', 'fillForm'].includes(edit.do));
    return stamp;
  }

  #note(record: string, stamp: string, replaceable: boolean): void {
    (this.changes[`${this.tag} ${record}`] ??= []).push({ stamp, replaceable });
  }

  #try(): Edit | undefined {
    const dice = this.#dice;
    // mostly what was made last, which may still wait
    const client = dice.of(this.#clients.slice(dice.percent(60) ? -2 : 0));
    const lead = dice.of(client.leads.slice(dice.percent(60) ? -1 : 0));
    const project = { client: client.client, lead: lead.lead };
    const { estimate } = lead;
    const text = this.#text();
    // the same for both users, and for a client and his first lead
    const temporaryId = 1_800_000_000_000 + this.#count;
    const newLead = (client: number) => {
      const files = this.#files();
      return { client, lead: temporaryId, text, estimator: null, tasks: [], files };
    };

    const kind = dice.weighed({
      ...{ addClient: 3, renameClient: 2, addLead: 3, changeLead: 5, assignLead: 2 },
      ...{ addContact: 3, renameContact: 3, removeContact: 2, makePrimary: 2 },
      ...{ noteCrew: 2, moveJob: 3, site: 5, fillForm: 2, report: 2 },
      ...{ addTask: 4, saveEstimate: 5, sign: 2, confirm: 2, attach: 4, drawOn: 4, hopeless: 1 },
      ...(this.#isOnline && { renameClient: 6, assignLead: 12, drawOn: 0, hopeless: 0 }),
    });
    switch (kind) {
      case 'addClient': {
        const first = newLead(temporaryId);
        const name = this.#text();
        this.#clients.push({
          client: temporaryId,
          name,
          contacts: ['First contact'],
          primary: 'First contact',
          leads: [first],
        });
        return { do: kind, ...first, name };
      }
      case 'renameClient':
        // the app sends no stamp with this one, so the name is that
        client.name = `${this.tag} client ${client.client} #${this.#count}`;
        this.#note(`client ${client.client}`, client.name, true);
        return { do: kind, ...project, name: client.name };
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
        // the app sends no stamp with this one, so its text is that
        lead.text = `${this.tag} lead ${lead.lead} #${this.#count}`;
        return { do: kind, ...project, text: lead.text, estimator };
      }
      case 'assignLead':
        lead.estimator = dice.of(ESTIMATORS);
        return { do: kind, ...project, estimator: lead.estimator, isPlainPost: dice.percent(40) };
      case 'addTask':
        lead.tasks.push(text);
        return { do: kind, ...project, text, end: '10:00', isHeldCall: dice.percent(50) };
      case 'saveEstimate':
        return this.#saveEstimate(lead, temporaryId);
      case 'sign':
      case 'confirm':
        if (!estimate || estimate.hasWorkorder) return undefined;
        Object.assign(estimate, { hasWorkorder: true, isSigned: kind === 'sign' });
        return { do: kind, ...project, estimate: estimate.id };
      case 'attach': {
        const file = this.#file();
        const toEstimate = dice.percent(50) ? estimate : undefined;
        (toEstimate ?? lead).files.push(file);
        return { do: 'attach', ...project, estimate: toEstimate?.id, file };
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
      case 'noteCrew': {
        const crew = dice.of(this.#crews);
        // the app sends no stamp with this one, so the note is that
        crew.note = `${this.tag} crew ${crew.id} #${this.#count}`;
        return { do: kind, crew: crew.id, text: crew.note };
      }
      case 'moveJob': {
        const crew = dice.of(this.#crews).id;
        this.#job = { id: this.#job.id, crew, hour: 10 + dice.below(10) };
        return { do: kind, job: this.#job.id, crew, hour: this.#job.hour };
      }
      case 'site':
        return this.#goOnAtSite(text);
      case 'fillForm': {
        this.forms.push(text);
        return { do: kind, form: this.#form('other'), text };
      }
      case 'report': {
        const files = Array.from({ length: dice.below(3) }, () => this.#file());
        this.reports.push({ text, photos: files.map(({ content }) => content) });
        return { do: kind, isRepair: dice.percent(50), text, files };
      }
      case 'hopeless':
        this.hopeless++;
        return dice.percent(50)
          ? { do: 'addTask', ...project, text, end: '08:00', isHeldCall: dice.percent(50) }
          : { do: 'attach', ...project, file: { ...this.#file(), content: `\0\x01${text}` } };
    }
  }

  #form = (kind: FormRef['kind']) => this.#sites.forms.find((form) => form.kind === kind)!;

  /** Safety form, finish form, summary, statuses of lines, and on to the next job; now and then the last step once more. */
  #goOnAtSite(text: string): Edit | undefined {
    const isRepeat = this.#dice.percent(25);
    let site = this.#siteStates.at(-1);
    if (!site || (site.summary && !isRepeat)) {
      if (this.#siteStates.length === this.#sites.jobs.length) return undefined;
      this.#siteStates.push((site = {}));
    }
    const job = this.#sites.jobs[this.#siteStates.length - 1]!;
    if (site.summary && this.#dice.percent(60))
      return { do: 'setLine', job, status: this.#dice.of([0, 2]) };
    const steps = ['safety', 'finish', 'summary'] as const;
    const done = steps.filter((step) => site[step]).length;
    const step = steps[Math.min(isRepeat && done ? done - 1 : done, 2)]!;
    site[step] = text;
    if (step === 'summary') return { do: 'summarize', job, text };
    return { do: 'fillForm', form: this.#form(step), job, text };
  }

  #changeContact(
    client: Client,
    kind: 'addContact' | 'renameContact' | 'removeContact' | 'makePrimary',
    name: string,
  ): Edit | undefined {
    const before = client.contacts;
    this.#edited = client;
    this.#takeBack = () => (client.contacts = before);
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
      if (before.length < 2) return undefined; // a client keeps the last one
      client.contacts = before.filter((other) => other !== contact);
    }
    return { do: kind, ...project, contact };
  }

  #saveEstimate(lead: Lead, id: number): Edit | undefined {
    if (lead.estimate?.hasWorkorder) return undefined;
    const type = this.#dice.percent(15) ? 'workorder' : 'estimate';
    const estimate = (lead.estimate ??= {
      id,
      text: '',
      isSigned: false,
      hasWorkorder: false,
      files: [],
      lines: [],
    });
    const line = { tempId: id, text: this.#text(), files: this.#files() };
    const files = this.#files();
    const lines = [...estimate.lines.map((older) => ({ ...older, files: [] })), line];
    // the app sends no stamp with this one, so its notes are that
    const text = `${this.tag} estimate ${estimate.id} #${this.#count}`;
    Object.assign(estimate, { text, hasWorkorder: type === 'workorder' });
    estimate.lines.push(line);
    estimate.files.push(...files);
    const project = { client: lead.client, lead: lead.lead };
    return { do: 'saveEstimate', ...project, estimate: estimate.id, type, text, lines, files };
  }

  #text(): string {
    return `${this.tag} ${++this.#count}`;
  }

  #files(): Attachment[] {
    if (this.#isOnline) return [];
    return Array.from({ length: this.#dice.of([0, 0, 1, 2]) }, () => this.#file());
  }

  /** A phone calls all its pictures alike. */
  #file(): Attachment {
    const uuid = `${this.tag}-${++this.#count}`;
    const [name, start] = this.#dice.percent(60)
      ? ['image.png', '\x89PNG\r\n\x1a\n']
      : ['plan.pdf', '%PDF-1.4\n'];
    const isShown = this.#isOnline || this.#dice.percent(65);
    return { uuid, name, content: `${start}\xff\0file(${uuid})`, isShown };
  }
}
