import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Message } from '../server/messaging/outbox.ts';
import { startServer } from '../server/server.ts';

/** A company server for tests, with data of its own that outlast a restart. */
export class Company {
  readonly port: number;
  readonly #data: string;
  #server: Awaited<ReturnType<typeof startServer>>;

  private constructor(data: string, server: Awaited<ReturnType<typeof startServer>>) {
    this.#data = data;
    this.#server = server;
    this.port = server.port;
  }

  static async start(): Promise<Company> {
    const data = await mkdtemp(join(tmpdir(), 'quorvin-company-'));
    return new Company(data, await startServer({ data, devAids: true }));
  }

  /** The server is gone; `restart` brings it back as it was. */
  async stop(): Promise<void> {
    await this.#server.close();
  }

  async restart(): Promise<void> {
    this.#server = await startServer({ data: this.#data, devAids: true, port: this.port });
  }

  async end(): Promise<void> {
    await this.stop();
    await rm(this.#data, { recursive: true });
  }

  /** Back to the seed. */
  async reset(): Promise<void> {
    await this.#ask('reset', {});
  }

  /** Makes it a large company, for this test. */
  async addClients(count: number): Promise<void> {
    await this.#ask('clients', { count });
  }

  /** So many more leads, all over the town. */
  async addLeads(count: number): Promise<void> {
    await this.#ask('leads', { count });
  }

  /** So many more estimates, each for a new lead: one client's, or those of all. */
  async addEstimates(count: number, client?: number): Promise<void> {
    await this.#ask('estimates', { count, client });
  }

  /** So many more work orders, each for a new lead. */
  async addWorkorders(count: number): Promise<void> {
    await this.#ask('workorders', { count });
  }

  /** So many more crews on a day, each with so many events one after the other. */
  async addCrews(day: string, crews: number, events: number): Promise<void> {
    await this.#ask('crews', { day, crews, events });
  }

  /** A project called "Forest", with so many trees. */
  async addTrees(client: number, count: number): Promise<void> {
    await this.#ask('trees', { client, count });
  }

  /** Gives a lead without an estimate a draft with so many priced lines. */
  async addDraft(lead: number, lines: number): Promise<void> {
    await this.#ask('drafts', { lead, lines });
  }

  /** Makes the talk of two users a long one, for this test. */
  async addMessages(from: number, to: number, count: number): Promise<void> {
    await this.#ask('messages', { from, to, count });
  }

  /** All tokens given out so far are too old now. */
  async expireTokens(): Promise<void> {
    await this.#ask('expire', {});
  }

  /** All that would have left: e-mails, text messages, pushes. Newest first. */
  async outbox(): Promise<Message[]> {
    return (await this.#ask('outbox')) as Message[];
  }

  async lastMail(): Promise<Message | undefined> {
    return (await this.outbox())[0];
  }

  async #ask(path: string, body?: object): Promise<unknown> {
    const reply = await fetch(`http://127.0.0.1:${this.port}/dev/${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { accept: 'application/json', 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    });
    if (!reply.ok) throw new Error(`${path}: ${reply.status} ${await reply.text()}`);
    return reply.json();
  }
}
