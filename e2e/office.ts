/** A user at a desk, who asks the company's server directly. */
export class Office {
  /** Address of the company's server. */
  protected readonly web: string;
  readonly #username: string;
  token = '';

  constructor(port: number, username: string) {
    this.web = `http://127.0.0.1:${port}/`;
    this.#username = username;
  }

  async signIn(): Promise<this> {
    const user = { username: `${this.#username}@example.com`, password: 'fernhollow' };
    this.token = (await this.ask<{ Token: string }>('/auth', user)).Token;
    return this;
  }

  /** Posts a request, and gives the reply's `data`. */
  async ask<T>(path: string, body: object = {}): Promise<T> {
    return (await this.reply<{ data: T }>(path, { method: 'POST', body: JSON.stringify(body) }))
      .data;
  }

  /** Gets a whole reply. `mayLack`: a reply without the record is no failure. */
  get<T>(path: string, mayLack = false): Promise<T> {
    return this.reply(path, {}, mayLack);
  }

  protected async reply<T>(path: string, request: RequestInit, mayLack = false): Promise<T> {
    const headers = { authorization: this.token };
    const answer = await fetch(`${this.web}app${path}`, { ...request, headers });
    const reply = (await answer.json()) as T & { status: boolean };
    if (!reply.status && !mayLack) throw new Error(`${path}: ${JSON.stringify(reply)}`);
    return reply;
  }
}
