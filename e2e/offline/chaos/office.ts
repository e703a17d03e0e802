import type { Client } from '../../../server/clients/records.ts';
import type { Estimate } from '../../../server/estimates/records.ts';
import type { Lead } from '../../../server/leads/records.ts';
import type { FileRow } from '../../../server/media/records.ts';
import type { ClientState, LeadState, StoredFile } from './story.ts';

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
    const headers = { authorization: this.token };
    const answer = await fetch(`${this.#web}app${path}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    });
    const reply = (await answer.json()) as { status: boolean; data: T };
    if (!reply.status) throw new Error(`${path}: ${JSON.stringify(reply)}`);
    return reply.data;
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
