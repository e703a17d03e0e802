import type { Page } from '@playwright/test';
import type { AgendaEntry } from '../../server/fieldwork/records.ts';
import type { Company } from '../company.ts';
import { skipAroundMidnight } from './midnight.ts';

/** Reads a crew leader's jobs of today from the server, in their order. */
export async function todaysJobs(
  company: Company,
  username = 'diego.ramos',
): Promise<AgendaEntry[]> {
  const app = `http://127.0.0.1:${company.port}/app`;
  const ask = async (path: string, init: RequestInit): Promise<Record<string, never>> =>
    (await fetch(app + path, init)).json();
  const headers = { 'content-type': 'application/json' };
  const body = JSON.stringify({ username: `${username}@example.com`, password: 'fernhollow' });
  const { data: session } = await ask('/auth', { method: 'POST', headers, body });
  const today = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/Toronto' }).format();
  const { data } = await ask(`/jobs/agenda/${today}/${today}`, {
    headers: { authorization: session['Token'] },
  });
  return data['jobs']['events'];
}

export const addressOf = ({ id, formatted_event_start }: AgendaEntry) =>
  `/fieldworker/job/${id}/${formatted_event_start.slice(0, 10)}`;

/** Opens the editor in which a crew adds work to the estimate of its job. */
export async function openAdditionalWork(page: Page, job: AgendaEntry): Promise<void> {
  await page.goto(addressOf(job));
  await page.locator('#jobMenu').click();
  await page.getByRole('button', { name: 'Additional work' }).click();
}

/** Enters times of the first minutes of the day into a job's summary. */
export async function fillTimes(page: Page): Promise<void> {
  skipAroundMidnight();
  await page.getByLabel('Ride time').fill('00:01');
  await page.getByLabel('Start work').fill('00:02');
  await page.getByLabel('Finish work').fill('00:03');
}
