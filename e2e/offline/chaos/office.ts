/*
 * Creates the starting records on the server and later reads back what has become of them. The
 * creating methods give the ids that later steps need: a lead's client must exist before its
 * trees, and a crew before its jobs. The reading methods turn the server's rows into the state
 * types of `story.ts`, with lists in a fixed order and file contents as strings. Requests are made
 * as the user whose token the office holds, and `userOf` takes that user's id from the token.
 */
import type { Client } from '../../../server/clients/records.ts';
import type { Estimate } from '../../../server/estimates/records.ts';
import type {
  AgendaEntry,
  FormRef,
  FormServiceConfig,
  TrackerData,
} from '../../../server/fieldwork/records.ts';
import type { Lead } from '../../../server/leads/records.ts';
import type { FileRow } from '../../../server/media/records.ts';
import type { TreeInventoryData } from '../../../server/treeinventory/records.ts';
import type { Team } from '../../../server/workorders/records.ts';
import { Office } from '../../office.ts';
import { EXTRA, HALF_PAST } from './colleague.ts';
import { CREW_DAY } from './edits.ts';
import { userOf } from './road.ts';
import type {
  ClientState,
  CrewState,
  LeadState,
  SiteState,
  StoredFile,
  TreeState,
} from './story.ts';

/** Two work orders, each with an open line. The second one asks for forms. */
const [PLAIN, WITH_FORMS] = [
  { workorder_id: 60018, estimate_service_id: 40064 },
  { workorder_id: 60017, estimate_service_id: 40062 },
];

/** Reads from the server what has come of a story, and makes the records that stories need. */
export class StoryOffice extends Office {
  /** Reads the crews of one user, in the order of their making. */
  async crews(tag: string): Promise<(CrewState & { id: number })[]> {
    // Notes are matched by their beginning, as a story renames its crews but keeps the tag in
    // front. In `2031-05-06 08:00`, characters 11 and 12 give the hour 8, and 13 to 15 are the
    // minutes with their colon, `:00`. Jobs whose minutes equal `HALF_PAST` are left out, so an
    // hour is enough to describe each of the others.
    const { teams } = await this.reply<{ teams: Team[] }>(`/schedule/teams/get/${CREW_DAY}`, {});
    return teams
      .filter(({ team_note }) => team_note.startsWith(tag))
      .sort((one, other) => one.team_id - other.team_id)
      .map(({ team_id, team_note, events }) => ({
        id: team_id,
        note: team_note,
        jobs: events
          .filter(({ event_date_time }) => event_date_time.slice(13, 16) !== HALF_PAST)
          .map(({ event_date_time }) => Number(event_date_time.slice(11, 13))),
      }));
  }

  /** Makes a client with a lead and a task, and gives the ids of all three. */
  async addClient(name: string, lead: string, description: string) {
    const made = await this.ask<{ client_id: number; lead_id: number }>('/clients/create', {
      ...{ new_client_name: name, new_client_lead: lead, new_client_address: '4 Mill Race Lane' },
      ...{ client_name: ['First contact'], client_phone: ['7055550100'] },
    });
    // Spreading `made` ties the task to the new client and lead, so the client has to be created
    // first. `#client` later finds the task by its lead's id.
    const { task_id } = await this.ask<{ task_id: number }>('/tasks/create_task', {
      ...{ category: 1, assigned_id: userOf(this.token), description, ...made },
      ...{ start_date: '2030-05-07', start_time: '09:00', end_time: '10:00' },
    });
    // `Story.addKnownClient` takes the ids apart in this order. Without the cast the type would be
    // `number[]`.
    return [made.client_id, made.lead_id, task_id] as [number, number, number];
  }

  /** Makes a tree project with these trees, and gives its id. */
  async addTrees(tis_client_id: number, trees: TreeState[]): Promise<number> {
    // The project comes first, as each tree is saved with its id. The trees are awaited one after
    // another, so that they are made in the order of the list.
    const project = { tis_client_id, tis_name: 'Grounds', tis_address: '4 Mill Race Lane' };
    const request = { method: 'POST', body: JSON.stringify(project) };
    const { tis_id } = await this.reply<{ tis_id: number }>('/treeinventory/save_project', request);
    for (const { tree: ti_tree_number, text: ti_remark } of trees) {
      const named = { ti_tis_id: tis_id, ti_tree_number, ti_tree_priority: 'low', ti_remark };
      await this.ask('/treeinventory/save', named);
    }
    return tis_id;
  }

  /** Reads the trees of a client, in the order of their making. */
  async trees(client: number): Promise<TreeState[]> {
    // The trees of all the client's projects end up in one list. A photo's URL is cut down to the
    // part from `uploads/` on, because `content` puts the server's address in front again.
    // `Promise.all` keeps the order, whichever download ends first.
    const path = `/Treeinventory/fetch/${client}`;
    const { data } = await this.get<{ data: TreeInventoryData }>(path);
    const trees = data.client.schemes.flatMap(({ points }) => points);
    return Promise.all(
      trees.map(async ({ ti_tree_number: tree, ti_remark: text, ti_files }) => ({
        ...{ tree, text },
        photos: await Promise.all(
          ti_files.map((url) => this.content(url.slice(url.indexOf('uploads/')))),
        ),
      })),
    );
  }

  /**
   * Makes a crew for the planned day and finds its id by reading the crews again. The oldest crew
   * whose note begins with `team_note` is taken, so no earlier crew may have such a note.
   */
  async addCrew(team_note: string): Promise<number> {
    await this.ask('/schedule/team/create', { team_date: CREW_DAY, team_crew_id: 1, team_note });
    return (await this.crews(team_note))[0]!.id;
  }

  /** Books a job for a crew, and gives its id. */
  async addJob(team_id: number, hour = 8, line = PLAIN, minutes = ':00'): Promise<number> {
    // A job lasts one hour: 8 gives `2031-05-06 08:00` and `2031-05-06 09:00`. The hour has to
    // stay below 23, or the end would no longer be a time of that day.
    const [start_date, end_date] = [hour, hour + 1].map(
      (time) => `${CREW_DAY} ${String(time).padStart(2, '0')}${minutes}`,
    );
    const event = { team_id, wo_id: line!.workorder_id, start_date, end_date, services: [line] };
    return (await this.ask<{ id: number }>('/schedule/event/create', event)).id;
  }

  /** Makes a crew that the signed-in user leads, with jobs that nobody moves. Every third one asks for no forms. */
  async addSites(count: number): Promise<number[]> {
    // Forms are required by the work order, not by the single job, so this is set before the jobs
    // are booked.
    for (const form_type of ['start', 'finish']) {
      const change = { workorder_id: WITH_FORMS!.workorder_id, form_type, require_form: 1 };
      await this.ask('/workorders/change_require_forms', change);
    }
    const team_leader_user_id = userOf(this.token);
    // This note doesn't begin with a story's tag, so `crews(tag)` leaves these jobs out of the
    // crews that a story moves jobs between.
    const team_note = `sites of ${team_leader_user_id}`;
    const crew = { team_date: CREW_DAY, team_crew_id: 1, team_note, team_leader_user_id };
    await this.ask('/schedule/team/create', crew);
    const { id } = (await this.crews(team_note))[0]!;
    const jobs: number[] = [];
    // Each job gets an hour of its own, from 7 on: 7 and 8 ask for forms, 9 doesn't, 10 and 11 do,
    // 12 doesn't. The ids keep this order, in which the story begins the jobs.
    for (let hour = 7; jobs.length < count; hour++)
      jobs.push(await this.addJob(id, hour, hour % 3 ? WITH_FORMS : PLAIN));
    return jobs;
  }

  /** Reads what was filled in for these jobs, and their summaries. */
  async sites(jobs: number[]): Promise<SiteState[]> {
    const states = jobs.map(async (id) => {
      const path = `/jobs/fetch/${id}/${CREW_DAY}`;
      const { data } = await this.reply<{ data: AgendaEntry }>(path, {});
      // A form that nobody has filled in isn't fetched, and an empty summary becomes undefined,
      // just as a story has no entry for a step that wasn't taken.
      const { safety, finish } = data.forms;
      return {
        safety: safety && (await this.submission(safety)),
        finish: finish && (await this.submission(finish)),
        summary: data.event_report.ev_description || undefined,
      };
    });
    return Promise.all(states);
  }

  /**
   * Tells whether the tracker has an open login for today, which is the date in UTC. A missing or
   * zero id counts as clocked out.
   */
  async isClockedIn(): Promise<boolean> {
    const today = new Date().toISOString().slice(0, 10);
    const { data } = await this.reply<{ data: TrackerData }>(`/tracker/${today}`, {});
    return !!data.login_rec_id;
  }

  /** Reads the text in a filled form. */
  async submission({ form_id, submission_id }: FormRef): Promise<string> {
    // The form service has a token of its own, which goes into `x-jwt-token`. The company's token
    // is sent only to get this configuration.
    const { projectUrl, token } = await this.#config();
    const address = `${projectUrl}/form/${form_id}/submission/${submission_id}`;
    const answer = await fetch(address, { headers: { 'x-jwt-token': token } });
    return ((await answer.json()) as { data: { text: string } }).data.text;
  }

  async #config(): Promise<FormServiceConfig> {
    const headers = { authorization: this.token };
    return (await (await fetch(`${this.web}app/formio_config`, { headers })).json()) as never;
  }

  /** Replaces the bytes of a picture, as a drawing does. False if the picture is gone. */
  async drawOn(path: string, content: string): Promise<boolean> {
    const body = new FormData();
    body.append('file_url', path);
    body.append('objects', JSON.stringify({ objects: [{ type: 'Path', content }] }));
    // `latin1` writes one byte for each character and so reverses `content`. UTF-8 would turn
    // `\x89`, the start of a PNG, into two bytes.
    body.append('file', new Blob([Buffer.from(content, 'latin1')]), 'image.png');
    const request = { method: 'POST', body };
    const { data } = await this.reply<{ data: { filepath: string } }>('/paint/save', request);
    return data.filepath === path;
  }

  /** Reads the bytes of a file, a character for each. */
  async content(path: string): Promise<string> {
    const bytes = await (await fetch(this.web + path)).arrayBuffer();
    return Buffer.from(bytes).toString('latin1');
  }

  /** Reads the clients whose names contain this word, oldest first. */
  async clients(search: string): Promise<ClientState[]> {
    const states: ClientState[] = [];
    // The search is taken to list the newest client first, so putting each one in front turns 3,
    // 2, 1 into 1, 2, 3.
    for (const { client_id } of await this.#found(search))
      states.unshift(await this.#client(client_id));
    return states;
  }

  /** Reads the server's records of these clients and their leads, by the names of the clients and the texts of the leads. */
  async records(search: string): Promise<Record<string, Client | Lead>> {
    // Clients and leads share one object, with the same keys as `Story.values`. This needs names
    // and texts that are unique, as a later record replaces one with the same key.
    const records: Record<string, Client | Lead> = {};
    for (const { client_id } of await this.#found(search)) {
      const client = await this.ask<Client>(`/clients/details/${client_id}`);
      records[client.client_name] = client;
      for (const lead of client.leads ?? []) records[lead.lead_body] = lead;
    }
    return records;
  }

  /**
   * Collects the pages of a search until one comes back empty, so there is one request more than
   * there are filled pages.
   */
  async #found(search: string): Promise<Client[]> {
    const found: Client[] = [];
    for (let page = 1; ; page++) {
      const rows = await this.ask<Client[]>(`/clients/get/${page}`, { filters: { search } });
      if (!rows.length) return found;
      found.push(...rows);
    }
  }

  /**
   * Puts together a client's state from their details and one request for each lead's project. The
   * leads are read at the same time but stay in the client's order.
   */
  async #client(id: number): Promise<ClientState> {
    const client = await this.ask<Required<Client>>(`/clients/details/${id}`);
    const leads = client.leads.map(async ({ lead_id }): Promise<LeadState> => {
      const { lead, estimate } = await this.ask<{ lead: Lead; estimate?: Estimate }>(
        `/project/details/${lead_id}`,
      );
      // Signatures are stored among the client's files. They are kept out of the estimate's files,
      // and exactly one must be there for `isSigned`: a signature that was stored twice counts as
      // false.
      const isSignature = ({ filepath }: FileRow) => filepath.includes('signature');
      const own = estimate?.estimates_service.filter(
        ({ service_name }) => !service_name.startsWith(EXTRA),
      );
      // Without an estimate this is undefined, and `lines!` below is reached only when there is
      // one.
      const lines = own?.map(async (line) => ({
        text: line.service_description,
        status: line.service_status,
        files: await this.#files(line.files),
      }));
      return {
        text: lead.lead_body,
        estimator: Number(lead.lead_estimator) || null,
        tasks: client.tasks
          .filter((task) => task.task_lead_id === lead_id)
          .map((task) => task.task_desc),
        files: await this.#files(lead.files),
        estimate: estimate && {
          text: estimate.estimate_office_notes,
          isSigned: estimate.client_files.filter(isSignature).length === 1,
          hasWorkorder: !!estimate.workorder,
          files: await this.#files(estimate.client_files.filter((file) => !isSignature(file))),
          lines: await Promise.all(lines!),
        },
      };
    });
    const contacts = client.contacts.map(({ cc_name }) => cc_name);
    const primary = client.primary_contact?.cc_name;
    return { name: client.client_name, contacts, primary, leads: await Promise.all(leads) };
  }

  /**
   * Reads files with their contents, since pictures in a story share one name and only the bytes
   * tell them apart. A record without a list of files gives an empty one.
   */
  #files(rows: FileRow[] = []): Promise<StoredFile[]> {
    const read = async ({ filepath, original_filename, checked }: FileRow) => ({
      name: original_filename,
      content: await this.content(filepath),
      isShown: checked,
    });
    return Promise.all(rows.map(read));
  }
}
