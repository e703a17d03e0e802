import type { Company } from '../company.ts';

/** A user of the seed company with a device of their own. */
export async function colleague(company: Company, username: string) {
  const app = `http://127.0.0.1:${company.port}/app`;
  const credentials = { username: `${username}@example.com`, password: 'fernhollow' };
  const { Token } = (await post(`${app}/auth`, credentials)) as { Token: string };
  return {
    write: (to: number, message: string) =>
      post(`${app}/chat/sendMessage`, { to, message, type: 'text' }, Token),
    read: (to: number) => post(`${app}/chat/getHistoryRoom`, { to }, Token),
  };
}

async function post(url: string, body: object, authorization = ''): Promise<unknown> {
  const headers = { authorization, 'content-type': 'application/json' };
  const reply = await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) });
  const { status, data } = (await reply.json()) as { status: boolean; data: unknown };
  if (!status) throw new Error(`${url}: ${reply.status}`);
  return data;
}
