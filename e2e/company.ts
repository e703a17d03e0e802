import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Configuration } from '../server/company/records.ts';
import type { FormComponent } from '../server/fieldwork/records.ts';
import type { Message } from '../server/messaging/outbox.ts';
import type { Permissions } from '../server/signin/records.ts';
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

  /** Stops the server; `restart` brings it back as it was. */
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

  /** Whether a user has a live connection. Without one, they get a push for each message. */
  isOnline(user: number): boolean {
    return this.#server.isOnline(user);
  }

  /** Resets the company to its seed data. */
  async reset(): Promise<void> {
    await this.#ask('reset', {});
  }

  /** Adds `count` clients, to make it a large company for this test. */
  async addClients(count: number): Promise<void> {
    await this.#ask('clients', { count });
  }

  /** Adds `count` leads, all over the town. */
  async addLeads(count: number): Promise<void> {
    await this.#ask('leads', { count });
  }

  /** Adds `count` estimates, each for a new lead: of one client, or spread over all. */
  async addEstimates(count: number, client?: number): Promise<void> {
    await this.#ask('estimates', { count, client });
  }

  /** Adds `count` work orders, each for a new lead. */
  async addWorkorders(count: number): Promise<void> {
    await this.#ask('workorders', { count });
  }

  /** Adds crews to a day, each with `events` events one after the other. */
  async addCrews(day: string, crews: number, events: number): Promise<void> {
    await this.#ask('crews', { day, crews, events });
  }

  /** Adds a project called "Forest" to a client, with `count` trees. */
  async addTrees(client: number, count: number): Promise<void> {
    await this.#ask('trees', { client, count });
  }

  /** Gives a lead without an estimate a draft with `lines` priced lines. */
  async addDraft(lead: number, lines: number): Promise<void> {
    await this.#ask('drafts', { lead, lines });
  }

  /** Adds `count` messages to the chat of two users. */
  async addMessages(from: number, to: number, count: number): Promise<void> {
    await this.#ask('messages', { from, to, count });
  }

  /** Gives a general form other fields, and adds it if there is none of this title. Without fields it is deleted. */
  async setForm(title: string, components?: FormComponent[]): Promise<void> {
    await this.#ask('forms', { title, components });
  }

  /** Gives and takes rights and roles of a user, which their next token has. */
  async setRights(
    user: number,
    permissions: Partial<Permissions>,
    roles: { estimator?: boolean; fieldworker?: boolean } = {},
  ): Promise<void> {
    await this.#ask(`users/${user}`, { permissions, ...roles });
  }

  /** Lets all tokens expire that were given out so far. */
  async expireTokens(): Promise<void> {
    await this.#ask('expire', {});
  }

  /** Changes settings of the company, until the next reset. */
  async changeSettings(changes: Partial<Configuration>): Promise<void> {
    await this.#ask('settings', changes);
  }

  /** Whether a token is valid. */
  async accepts(token: string): Promise<boolean> {
    const url = `http://127.0.0.1:${this.port}/app/configurations`;
    return (await fetch(url, { headers: { authorization: token } })).ok;
  }

  /** Reads all e-mails, text messages and pushes that would have been sent, newest first. */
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
