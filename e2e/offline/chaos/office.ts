import type { Client } from '../../../server/clients/records.ts';
import type { Estimate } from '../../../server/estimates/records.ts';
import type { Lead } from '../../../server/leads/records.ts';
import type { FileRow } from '../../../server/media/records.ts';
import type { Team } from '../../../server/workorders/records.ts';
import { CREW_DAY } from '../../../src/bench/offline-edit.model.ts';
import type { ClientState, CrewState, LeadState, StoredFile } from './story.ts';

/** Somebody at a desk, who asks the company server directly. */
export class Office {
  readonly #web: string;
  readonly #username: string;
  token = '';

  constructor(port: number, username: string) {
    this.#web = `http://127.0.0.1:${port}/`;
    this.#username = username;
  }

  async signIn(): Promise<this> {
    const user = { username: `${this.#username}@example.com`, password: 'fernhollow' };
    this.token = (await this.ask<{ Token: string }>('/auth', user)).Token;
    return this;
  }

  /** Gives the reply's `data`. */
  async ask<T>(path: string, body: object = {}): Promise<T> {
    return (await this.#reply<{ data: T }>(path, { method: 'POST', body: JSON.stringify(body) }))
      .data;
  }

  async #reply<T>(path: string, request: RequestInit): Promise<T> {
    const headers = { authorization: this.token };
    const answer = await fetch(`${this.#web}app${path}`, { ...request, headers });
    const reply = (await answer.json()) as T & { status: boolean };
    if (!reply.status) throw new Error(`${path}: ${JSON.stringify(reply)}`);
    return reply;
  }

  /** Of one user, in the order of their making. */
  async crews(tag: string): Promise<(CrewState & { id: number })[]> {
    const { teams } = await this.#reply<{ teams: Team[] }>(`/schedule/teams/get/${CREW_DAY}`, {});
    return teams
      .filter(({ team_note }) => team_note.startsWith(tag))
      .sort((one, other) => one.team_id - other.team_id)
      .map(({ team_id, team_note, events }) => ({
        id: team_id,
        note: team_note,
        jobs: events.map(({ event_date_time }) => Number(event_date_time.slice(11, 13))),
      }));
  }

  async addCrew(team_note: string): Promise<number> {
    await this.ask('/schedule/team/create', { team_date: CREW_DAY, team_crew_id: 1, team_note });
    return (await this.crews(team_note))[0]!.id;
  }

  /** Gives its id. */
  async addJob(team_id: number): Promise<number> {
    const [start_date, end_date] = [`${CREW_DAY} 08:00`, `${CREW_DAY} 09:00`];
    const services = [{ workorder_id: 60017, estimate_service_id: 40062 }];
    const event = { team_id, wo_id: 60017, start_date, end_date, services };
    return (await this.ask<{ id: number }>('/schedule/event/create', event)).id;
  }

  /** Those whose names hold this word, oldest first. */
  async clients(search: string): Promise<ClientState[]> {
    const states: ClientState[] = [];
    for (let page = 1; ; page++) {
      const rows = await this.ask<Client[]>(`/clients/get/${page}`, { filters: { search } });
      if (!rows.length) return states;
      for (const { client_id } of rows) states.unshift(await this.#client(client_id));
    }
  }

  async #client(id: number): Promise<ClientState> {
    const client = await this.ask<Required<Client>>(`/clients/details/${id}`);
    const leads = client.leads.map(async ({ lead_id }): Promise<LeadState> => {
      const { lead, estimate } = await this.ask<{ lead: Lead; estimate?: Estimate }>(
        `/project/details/${lead_id}`,
      );
      const isSignature = ({ filepath }: FileRow) => filepath.includes('signature');
      const lines = estimate?.estimates_service.map(async (line) => ({
        text: line.service_description,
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

  #files(rows: FileRow[] = []): Promise<StoredFile[]> {
    const read = async ({ filepath, original_filename, checked }: FileRow) => {
      const bytes = await (await fetch(this.#web + filepath)).arrayBuffer();
      return {
        name: original_filename,
        content: Buffer.from(bytes).toString('latin1'),
        isShown: checked,
      };
    };
    return Promise.all(rows.map(read));
  }
}
